#include "ks/tables/white_space/ruled_grid.h"

#include "engine/ks.h"
#include "ks/common/keeper_lists.h"
#include "ks/tables/white_space/geometry.h"
#include "run/keeper_names.h"

namespace wst {

int16_t LoadGrid(zqTblPrototype& grid) {
  int32_t horizontal = 0, vertical = 0;
  grid.LoadBeamsIntoTable(PageBeams(), &horizontal, &vertical, false);
  return grid.RecalculateTable(nullptr);
}

bool BeDoneRawTable(zqTblPrototype& grid) {
  if (!PageBeams()) return false;
  const zqRect table = grid.outerRect;
  LoadGrid(grid);
  const int32_t most = std::max(grid.GetNumbOfRows(), grid.GetNumbOfCols());
  if (most != 1) return most > 1;
  const zqRect frame = Tamed(grid.outerRect);
  return std::max({Apart(frame.top, table.top), Apart(frame.bottom, table.bottom),
                   Apart(frame.left, table.left), Apart(frame.right, table.right)}) > 1;
}

zqTblPrototype* GetTopLogicalTableData(const zqRect& rect) {
  for (const char* keeper : {kHighConfTablesListKeeper, kLowConfTablesListKeeper})
    for (zqTblPrototype* grid : TablePrototypesIn(FindGlobalKeeperList(zqKeeperPage, keeper)))
      if (grid->outerRect == rect) return grid;
  return nullptr;
}

zqRect RowRect(const zqTblPrototype& grid, int32_t row) {
  zqRect outer;
  grid.GetRowRect(row, &outer, nullptr, 0);
  return Tamed(outer);
}

std::optional<zqRect> CellRect(const zqTblPrototype& grid, int32_t row, int32_t column) {
  zqRect inner;
  if (!grid.GetCell(row, column, nullptr, nullptr, nullptr, &inner, 0)) return std::nullopt;
  return Tamed(inner);
}

}  // namespace wst
