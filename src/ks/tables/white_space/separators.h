#pragma once
#include <cstdint>
#include <vector>

#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/page_rules.h"

// Where the columns change from one band of rows to the next, their separators are grown band by band, and
// become beams of the page when the table is done.
namespace wst {

/// A column separator in the making.
struct zqWSTBeamRect {
  zqRect rect;
  bool open = true;  ///< the next band may extend it
};
using zqSeparators = std::vector<zqWSTBeamRect>;

/// Whether a gap has room for a separator.
inline bool IsRealGap(const zqSegm& gap) { return Length(gap) > 2; }

/// A new one in each gap.
void AccumulateFormTableBeams(const zqRect& band, const OneDSet& gaps, zqSeparators& separators);
/// Leads open ones on through the gaps of the band's text, and closes those that would cut it. Answers
/// whether any has grown.
bool ExpandFormTableBeams(zqSeparators& separators, const zqRect& band, const OneDSet& xSegs, bool upward);
/// After that: a new one in each gap that none has reached.
void AddNewFormTableVertBeams(zqSeparators& separators, const zqRect& band, const OneDSet& xSegs,
                              bool upward);
/// Opens those again that begin, or end, at this height.
void ResetBeamEndFlag(zqSeparators& separators, int32_t y, bool atTop);
bool IntersectVertBeams(const zqSeparators& separators, const zqRect& area);

// Ends that lie on the edge of a row move on to the row separator, or to the table's edge.
void StretchVertBeamTops(const zqLineMatrix& matrix, zqSeparators& separators, const OneDSet& rows,
                         const zqRect& table);
void StretchVertBeamBottoms(zqSeparators& separators, const OneDSet& rows, const zqRect& table);

void ConvertFormTableVertBeams(zqPageRules& rules, const zqSeparators& separators);

/// Leads rules that part only some columns on to the table's edge, where there is text above and below.
void DoShortHorzLines(zqPageRules& rules, const zqLineMatrix& matrix, const zqRect& table,
                      const OneDSet& columns, const OneDSet& rows);

}  // namespace wst
