#pragma once
#include <cstdint>

#include "ks/tables/white_space/line_matrix.h"

// Tables grow row by row and region by region. These tell whether the cells of the next one go with the
// columns so far. A gap is wide when it is wider than minGap.
namespace wst {

/// As many columns, each with the left or the right edge of its partner.
bool BeSameVAlignment(const OneDSet& a, const OneDSet& b);
/// The same, where the middle will do as well.
bool ShareEdgeOrMiddle(const OneDSet& a, const OneDSet& b, int32_t tolerance);
/// Each column touches its partner. Sets of different counts are not compared, and pass.
bool BeOverlappedSegs(const OneDSet& a, const OneDSet& b);
/// Whether each heading belongs to a column of its own. Over two columns that may be chance.
bool StandsOverEach(const OneDSet& head, const OneDSet& columns);
/// Whether b leaves the wide gaps of a as they are. Without force b must be one piece of text.
bool BeAlignedWithTextlines(const OneDSet& a, const OneDSet& b, int32_t minGap, bool force);
/// Both have wide gaps, and the row is no label with a long text.
bool BeSameSizeSegs(const OneDSet& columns, const OneDSet& row, int32_t minGap);
/// A row of two cells that begin in two of three columns.
bool HaveExcactAlignements(const OneDSet& columns, const OneDSet& row);
/// Whether a row fits columns with so many wide gaps. It is united into them, also when it does not.
bool CheckSegs(OneDSet& columns, const OneDSet& row, int32_t minGap, int32_t gapCount, bool farEast);
/// Whether the segments that overlap agree roughly on the left, in the middle or on the right.
bool BeLeftCenterRight(const OneDSet& a, const OneDSet& b, int32_t tolerance);
/// No segment of b bridges a gap of a.
bool BeUniqueForm(const OneDSet& a, const OneDSet& b);

// Whether each line of a row shares an edge, or the middle, with the segments that it meets.
bool BeLeftRightLines(const zqWSTLine& row, const OneDSet& segs);
bool BeCenterLines(const zqWSTLine& row, const OneDSet& segs);

/// Whether the text stands in two diagonally opposite quarters only, as the addresses of a letter do.
bool BeIsolatedBlocks(const zqLineMatrix& matrix, const OneDSet& xSegs, const OneDSet& ySegs, int32_t minGap);
/// Whether one of two neighbouring columns is empty, or the right one holds hardly more than a heading.
bool BeHeaderOnlyColumn(const zqLineMatrix& matrix, int32_t left, int32_t middle, int32_t right);

struct zqColumnLines {
  int32_t count = 0;
  int32_t meanHeight = 0;
  int32_t top = kUnmeasured;
};
zqColumnLines GetAveTHeightByColumn(const zqLineMatrix& matrix, const zqSegm& column);

}  // namespace wst
