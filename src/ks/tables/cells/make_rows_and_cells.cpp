/*
 * Builds the rows and cells of a table that has none from the beams found on the page, and hands
 * each new cell to a zqCellFiller to take in content. Orientation is settled first, because the
 * same rotation in degrees then goes into the repairs, the list of cells and the row rectangles.
 * FindGrid fills a zqTblPrototype by reference. MakeRows turns that into rows and cells with the
 * spans from CellsOf, and MakeSingleCellTable steps in where no grid holds.
 */
#include "ks/tables/cells/make_rows_and_cells.h"

#include <algorithm>
#include <memory>
#include <numeric>

#include "foundation/histogram.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/cells/cell_filler.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

/// In degrees; a table of no one direction is made upright.
int32_t FindAndSetTableOrientation(zqTable& table) {
  const zqOrientation orientation = table.Orientation(false);
  // The value counts quarter turns, so 2 would give 180 degrees; a negative one gives 0.
  if (orientation <= zqOrientCW) return 90 * std::max<int32_t>(orientation, 0);
  table.SetOrientation(zqOrientUpright, true);
  table.SetOrientation(zqOrientUpright, false);
  return 0;
}

/// Whether a cell lies in the gap between the two lines of a rule, which is no row or column.
bool IsGapOfRule(zqRect cell, const zqRect& all, const zqObjectCache& lines) {
  constexpr int32_t kHalf = 50;  // percent
  if (ShorterSide(cell) >= kMaxDoubleLineDist) return false;
  // The strip is stretched along its longer side over the whole table, so that a narrow cell
  // without text stays if its column or row has text elsewhere. A square one is taken for a piece
  // of a row.
  if (cell.Width() < cell.Height())
    cell.top = all.top, cell.bottom = all.bottom;
  else
    cell.left = all.left, cell.right = all.right;
  return lines.In(cell, kHalf).empty();
}

/// What an outermost column of the grid is.
enum class Side {
  kColumn,
  kOneCell,  ///< over all rows
  kBeside,   ///< blank, and open to the page: a rule of the table only runs on above it
};

// Only a cell that spans all rows, in a grid of at least two rows and two columns, can be more
// than a plain column. Whether something of the table lies in it then decides between the other
// two answers.
Side WhatIsAtSide(const zqTblPrototype& grid, int32_t col, zqTable& table) {
  constexpr int32_t kHalf = 50;  // percent
  int32_t rowSpan = 0;
  zqRect strip;
  if (grid.GetNumbOfRows() < 2 || grid.GetNumbOfCols() < 2 ||
      !grid.GetCell(0, col, &rowSpan, nullptr, nullptr, &strip, 0) || rowSpan < grid.GetNumbOfRows())
    return Side::kColumn;
  // With its outer side, if that is drawn.
  const zqRect all = VisibleRectOf(table);
  if (col == 0)
    strip.left = all.left;
  else
    strip.right = all.right;
  const auto isInside = [&](zqCSO* kid) { return strip.Contains(VisibleRectOf(*kid), kHalf); };
  return std::ranges::any_of(zqKids(table, zqAllTypes), isInside) ? Side::kOneCell : Side::kBeside;
}

/// Closes the corner below a rule that begins before the table or ends behind it. Names of rows that stand
/// there would become one cell.
bool CloseCornersBeside(zqTblPrototype& grid, int32_t rotation, zqTable& table) {
  // CloseCorners comes before the sides are looked at, since they are judged by the closed grid.
  // It changes the grid even if the answer is false in the end.
  if (rotation != 0 || !grid.CloseCorners()) return false;
  const Side left = WhatIsAtSide(grid, 0, table);
  const Side right = WhatIsAtSide(grid, grid.GetNumbOfCols() - 1, table);
  return left != Side::kOneCell && right != Side::kOneCell &&
         (left == Side::kBeside || right == Side::kBeside);
}

/// The cells in reading order. Rows and columns in which no cell starts are not counted in the spans: a table
/// cannot have them.
std::vector<zqGridCell> CellsOf(const zqTblPrototype& grid, int32_t rotation, zqTable& table) {
  int32_t rows = grid.GetNumbOfRows(), cols = grid.GetNumbOfCols();
  if (rotation == 90 || rotation == 270) std::swap(rows, cols);
  std::vector<zqGridCell> cells = grid.Cells(rotation);
  std::vector<int32_t> rowsBefore(rows + 1), colsBefore(cols + 1);
  const zqObjectCache lines(zqCollect(table, zqTypeTextLine));
  // These go before the counting below, so that a row or column that held nothing else drops out
  // of the spans, too.
  std::erase_if(cells, [&](const zqGridCell& cell) {
    const bool atSide = rotation == 0 && cell.row == 0 && (cell.col == 0 || cell.col + 1 == cols);
    return IsGapOfRule(cell.inner, VisibleRectOf(table), lines) ||
           (atSide && WhatIsAtSide(grid, cell.col, table) == Side::kBeside);
  });
  // After the sums, rowsBefore[n] tells in how many of the first n rows a cell starts. With starts
  // in rows 0 and 2 of three, it is 0, 1, 1, 2: a cell over rows 0 and 1 gets a span of 1, and one
  // over all three gets 2.
  for (const zqGridCell& cell : cells) rowsBefore[cell.row + 1] = colsBefore[cell.col + 1] = 1;
  std::partial_sum(rowsBefore.begin(), rowsBefore.end(), rowsBefore.begin());
  std::partial_sum(colsBefore.begin(), colsBefore.end(), colsBefore.begin());
  for (zqGridCell& cell : cells) {
    // The clamp keeps the end within the grid and at least one row on, so a span is never below 1:
    // the cell itself starts in its row. Its row number stays that of the grid, which MakeRows
    // needs for GetRowRect.
    cell.rowSpan = rowsBefore[std::clamp(cell.row + cell.rowSpan, cell.row + 1, rows)] - rowsBefore[cell.row];
    cell.colSpan = colsBefore[std::clamp(cell.col + cell.colSpan, cell.col + 1, cols)] - colsBefore[cell.col];
  }
  return cells;
}

// Null instead of an empty histogram tells RepairBeams that there is no text to go by.
bool RepairWithText(zqTblPrototype& grid, zqCSO& context, const zqRect& rect, int32_t rotation) {
  zqHistogram textRows;
  EvalTextElemsInsideRect(&context, &rect, &textRows);
  return grid.RepairBeams(rotation, textRows.Count() > 0 ? &textRows : nullptr);
}

}  // namespace

zqMakeRowsAndCells::zqMakeRowsAndCells(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeTable | zqTypeTableCell;
}

bool zqMakeRowsAndCells::Process(zqCSO* object) {
  if (object->IsOfType(zqTypePage)) {
    // Stops at the first table that fails; those after it are left as they are.
    return std::ranges::all_of(TablesUnder(*object),
                               [&](zqTable* table) { return ProcessOneTable(*table, *object); }) ||
           SetError(zqStatusRefused);
  }
  if (!object->IsOfType(zqTypeTable)) return false;
  // A table without a valid place gets one around its content. With no content either there is
  // nothing to do, which counts as success.
  if (!VisibleRectOf(*object).IsValid()) {
    zqRect content;
    for (zqCSO* kid : zqKids(*object, zqAnyText | zqTypeAnnot | zqTypeArtifact))
      content.Enclose(VisibleRectOf(*kid));
    if (!content.IsValid()) return true;
    PlaceContainer(*object, content);
  }
  return ProcessOneTable(static_cast<zqTable&>(*object), *object) || SetError(zqStatusRefused);
}

bool zqMakeRowsAndCells::ProcessOneTable(zqTable& table, zqCSO& context) {
  if (!VisibleRectOf(table).IsValid()) return true;
  const int32_t rotation = FindAndSetTableOrientation(table);
  // The orientation has been set by now, also for a table that keeps its rows.
  if (table.HasDescendentsOfType(zqTypeTableRow)) return true;
  zqTblPrototype grid(VisibleRectOf(table));
  return FindGrid(table, context, rotation, grid) ? MakeRows(table, grid, rotation)
                                                  : MakeSingleCellTable(table);
}

bool zqMakeRowsAndCells::FindGrid(zqTable& table, zqCSO& context, int32_t rotation,
                                  zqTblPrototype& grid) const {
  // A finder has left the lines of its table among the page's beams. A picked table has only what is drawn,
  // and what was added for its white space.
  const bool picked = RecognitionMode() == zqModeTable || RecognitionMode() == zqModeTableCells;
  const bool whiteSpace = table.IsWhiteSpace(true, true) || table.IsWhiteSpace(false, true);
  const zqRect rect = VisibleRectOf(table);
  for (const bool ownBeamsFirst : {false, true}) {
    // A table that was not picked gets the first round only, and a picked one the second. A picked
    // one with white space gets both, the second if the first yields no usable grid.
    if (ownBeamsFirst ? picked && !whiteSpace : !picked) continue;
    // Starts afresh, as the round before has loaded beams and may have repaired or closed corners.
    grid = zqTblPrototype(rect);
    int32_t horzCount = 0, vertCount = 0;
    grid.LoadBeamsIntoTable(PageBeams(), &horzCount, &vertCount, ownBeamsFirst);
    // It takes two beams each way to enclose even one cell.
    if (horzCount < 2 || vertCount < 2 || grid.RecalculateTable(&rect) != zqStatusOK) return false;
    // The order matters: each later attempt works on the grid as the one before has left it, and
    // runs only if that has failed. A grid of one cell is refused here and left to
    // MakeSingleCellTable.
    if ((grid.IsValid(true, true) || RepairWithText(grid, context, rect, rotation) ||
         CloseCornersBeside(grid, rotation, table)) &&
        grid.GetNumbOfCells() > 1 && grid.GetNumbOfRows() > 0 && grid.GetNumbOfCols() > 0 &&
        grid.SpanSumIsCorrect())
      return true;
  }
  return false;
}

template <class Container>
Container* zqMakeRowsAndCells::AppendNew(zqCSO& parent, const zqRect& rect) {
  auto made = std::make_unique<Container>();
  PlaceContainer(*made, rect);
  SetConfidence(*made, 100);
  return zqPlace(std::move(made), parent, &zqCSO::Append);
}

bool zqMakeRowsAndCells::MakeRows(zqTable& table, const zqTblPrototype& grid, int32_t rotation) {
  zqCellFiller filler(table, Name());
  zqTableRow* row = nullptr;
  int32_t rowNumber = -1;
  for (const zqGridCell& place : CellsOf(grid, rotation, table)) {
    // Relies on reading order: the cells of a row must come together, or it would be made twice.
    // Starting from -1, the first cell opens a row, and a grid row in which no cell starts gets
    // none.
    if (place.row != rowNumber) {
      zqRect rect;
      grid.GetRowRect(rowNumber = place.row, nullptr, &rect, rotation);
      row = AppendNew<zqTableRow>(table, rect);
    }
    zqTableCell* cell = row ? AppendNew<zqTableCell>(*row, place.inner) : nullptr;
    if (!cell) return false;
    cell->m_rowSpan = place.rowSpan;
    cell->m_colSpan = place.colSpan;
    cell->SetModified(true);
    if (!filler.FillUpCell(*cell, false)) return false;
  }
  // Only after all cells are filled does it show which sections have lost their content to them.
  for (zqCSO* section : zqCollectAll(table, zqTypeSection))
    if (!section->FirstKid(true)) zqCSO::Delete(section, false);
  return filler.CatchFugitives();
}

bool zqMakeRowsAndCells::MakeSingleCellTable(zqTable& table) {
  zqCellFiller filler(table, Name());
  const zqRect rect = VisibleRectOf(table);
  auto* row = AppendNew<zqTableRow>(table, rect);
  auto* cell = row ? AppendNew<zqTableCell>(*row, rect) : nullptr;
  if (!cell) return false;
  cell->SetModified(true);
  return filler.FillUpCell(*cell, true);
}
