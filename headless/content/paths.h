#pragma once
#include <vector>

#include "headless/content/content.h"

namespace headless {

/// An operator of a path under construction, with its numbers as they were written.
struct Segment {
  std::int32_t op;  ///< HostPathOperator
  double p[6];
};

/// Whether lines of one width look alike in all directions.
bool isEven(const Matrix&);

/// Fills in the element's data and matrix. The transformation goes into the points; only lines under one that
/// stretches them unevenly keep a matrix, and so do paths that reach beyond the range of the numbers. Answers
/// by how much the element's line width and dashes are scaled.
double placePath(PathElem&, const std::vector<Segment>&, const Matrix& transformation, bool stroked,
                 bool dashed);

}  // namespace headless
