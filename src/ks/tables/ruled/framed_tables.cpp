#include "ks/tables/ruled/framed_tables.h"

#include <algorithm>

#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/tables_below.h"
#include "model/text_line.h"

bool FramesTables(zqCSO& page, const zqTblPrototype& grid) {
  constexpr std::ptrdiff_t kFewestRows = 3;
  constexpr int32_t kInside = 50;    // percent
  constexpr int32_t kThickest = 24;  // units; more is the room between two boxes
  const std::vector<zqCSO*> texts = LooseTexts(&page);
  wst::zqLineMatrix above;
  bool apart = false;
  for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row) {
    int32_t columns = 0;
    zqRect box;
    // The rows of a table whose columns have no rules share theirs.
    apart |= segm::Length(grid.horzLines.GetSegm(row)) > kThickest;
    if (!grid.GetCell(row, 0, nullptr, &columns, nullptr, &box, 0) || columns < grid.GetNumbOfCols()) {
      apart = true;
      continue;
    }
    std::vector<zqTextLine*> lines;
    for (zqCSO* text : texts)
      if (text->IsOfType(zqTypeTextLine) && box.Contains(VisibleRectOf(*text), kInside))
        lines.push_back(static_cast<zqTextLine*>(text));
    wst::zqLineMatrix rows = wst::CollectTextLines(lines);
    if (std::ranges::count_if(rows, wst::HasCells) < kFewestRows) continue;
    if (!above.empty() && apart && wst::HaveOtherColumns(above, rows)) return true;
    above = std::move(rows);
    apart = false;
  }
  return false;
}
