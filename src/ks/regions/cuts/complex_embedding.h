#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/complex.h"
#include "foundation/status.h"

/// The connected parts of an area, and which of them lie inside others: the boxes of a form in its frame, a
/// logo in a border. A drawing that falls apart becomes one figure for each outermost part, with all that
/// lies in it.
class zqComplexEmbedding {
 public:
  void Clear();
  /// An area in one piece leaves no parts to ask for.
  int16_t Set(const zqComplex& complex);
  /// For other callers: 1 when b lies inside a, holes included, -1 when they overlap otherwise, 0 when they
  /// don't.
  int32_t EnclosedComplex(const zqComplex& a, const zqComplex& b);
  /// The outermost parts.
  int32_t NumbOfBigComp();
  void CountBigComponents();
  /// Unites the n-th outermost part with all that lies in it; count tells how many parts these are.
  int16_t CopyHereNthComponent(int32_t n, zqComplex& out, int32_t* count);

 private:
  int16_t m_status = zqStatusOK;
  int32_t m_count = 0;
  int32_t m_bigCount = 0;
  std::vector<std::unique_ptr<zqComplex>> m_components;
  std::vector<int32_t> m_parents;  ///< the outermost part around each, -1 for an outermost one
};
