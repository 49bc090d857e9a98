/*
 * Gathers the text of a picked table, finds its lines and columns as segments, and puts separators
 * into the gaps between rows.
 */
#include "ks/tables/white_space/analysis/picked_table.h"

namespace wst {

zqPickedTable::zqPickedTable(zqWSTPage& page, const zqRect& rect, std::vector<zqRect>& rowSeparators)
    : page(page), rect(rect), horzBeamRects(rowSeparators) {
  // The order matters below: the columns are read from the histogram, and that is built from the
  // matrix.
  zqAreaText text = LineUpTextLines(page.cso, rect);
  matrix = std::move(text.matrix);
  lineHeight = text.meanLineHeight;
  lines = text.ySegs;
  xHist = GroupListLines(matrix, 0);
  columns = GetXSegs(xHist, lineHeight);
}

void AddRowSeparators(zqPickedTable& table, const OneDSet& rows, const zqRect& area) {
  constexpr int32_t kUnderline = 15;  // units; a rule may lie so far up in the row above
  for (const zqSegm& gap : Gaps(rows)) {
    // For a gap from 100 to 110 the search starts at 85, and a rule found there makes a new one
    // needless.
    if (table.page.rules.ExistingBeam(area, {gap.start - kUnderline, gap.end}, true)) continue;
    table.horzBeamRects.push_back(RowSeparator(Middle(gap), area));
    table.page.rules.Add(table.horzBeamRects.back());
  }
}

zqSegs GetBlockXYSegs(const zqPickedTable& table, zqRowBlock block) {
  constexpr int32_t kTouching = 2;  // units
  zqSegs segs;
  for (int32_t row = block.first; row < block.end; ++row) {
    segs.x += GetLineSegs(table.matrix[row]);
    for (const zqWSTText& line : table.matrix[row].lines) segs.y += line.rect.YProj();
  }
  const int32_t rows = block.end - block.first, line = table.lineHeight;
  // With a mean height of 12 the limit is 24 for one row, 12 for two and 4 for more.
  segs.x.CloseSmallGaps(rows == 1 ? 2 * line : rows == 2 ? line : line / 3);
  segs.y.CloseSmallGaps(kTouching);
  return segs;
}

}  // namespace wst
