#pragma once
#include <cstdint>
#include <vector>

#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// The text of one table, for as long as "Analyze White Space Table" works on it.
struct zqPickedTable {
  zqPickedTable(zqWSTPage& page, const zqRect& rect, std::vector<zqRect>& rowSeparators);

  zqWSTPage& page;
  zqRect rect;
  zqLineMatrix matrix;
  int32_t lineHeight;  ///< the mean
  OneDSet lines;       ///< where there is text, from the top down
  zqHistogram xHist;
  OneDSet columns;                     ///< of all rows together
  std::vector<zqRect>& horzBeamRects;  ///< what AddRowSeparators has added on the page so far
};

/// A separator across the area in each gap between rows that has no rule yet.
void AddRowSeparators(zqPickedTable& table, const OneDSet& rows, const zqRect& area);

/// Rows of the matrix that share their columns; end is not one of them.
struct zqRowBlock {
  int32_t first, end;
};
/// The fewer rows there are to confirm a gap, the wider it must be.
zqSegs GetBlockXYSegs(const zqPickedTable& table, zqRowBlock block);

}  // namespace wst
