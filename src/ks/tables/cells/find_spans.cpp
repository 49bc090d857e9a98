#include "ks/tables/cells/find_spans.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "ks/common/tree_tools.h"
#include "ks/tables/cells/centred_spans.h"
#include "ks/tables/cells/ruled_heads.h"
#include "ks/tables/table_content.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_run.h"

namespace {

/// The value, of 0 to last, that most of the table's characters have; the lowest of equals.
template <auto last, class ValueOf>
auto OfMostText(zqTable& table, ValueOf valueOf) {
  std::array<int64_t, last + 1> characters{};
  for (zqCSO* run : ObjectsUnder(table, zqTypeTextRun)) {
    const int32_t value = valueOf(*run);
    if (value >= 0 && value <= last) characters[value] += static_cast<zqTextRun*>(run)->m_text.length();
  }
  return static_cast<decltype(last)>(std::ranges::max_element(characters) - characters.begin());
}

/// Cells are made from left to right and down the page. A table that is read from the right, and one of mixed
/// text, is turned round to the direction of most.
bool SettleDirection(zqTable& table) {
  for (const bool nearest : {false, true}) {
    if (table.Orientation(nearest) < zqOrientOther) continue;
    table.SetOrientation(
        OfMostText<zqOrientMixed>(table, [=](zqCSO& run) { return run.Orientation(nearest); }), nearest);
  }
  zqWritingMode mode = table.WritingMode() == zqWriteRlTb ? zqWriteRlTb : zqWriteLrTb;
  if (table.WritingMode() >= zqWriteHorz)
    mode = OfMostText<zqWriteMixed>(table, [](zqCSO& run) { return run.WritingMode(); });
  const auto onPage = [&](zqWritingMode m) {
    return zqCSO::CalcEffectiveWritingMode(m, table.Orientation(true));
  };
  if (mode != zqWriteLrTb && zqEdges::IsDirected(mode) && !table.Translate(onPage(zqWriteLrTb), onPage(mode)))
    return false;
  table.SetWritingMode(mode, true);
  return true;
}

/// The first cell of a row or column says where it begins.
bool MeasureGrid(zqTable& table, const std::vector<zqTableCell*>& cells) {
  const zqEdges edges = table.Edges();
  const zqRect& whole = VisibleRectOf(table);
  table.ClearRowCoords();
  table.SetRowCoord(0, edges.Before(whole));
  table.SetRowCoord(table.NumRows(), edges.After(whole));
  table.ClearColCoords();
  table.SetColCoord(0, edges.Start(whole));
  table.SetColCoord(table.NumCols(), edges.End(whole));
  for (zqTableCell* cell : cells) {
    const auto row = static_cast<uint32_t>(cell->m_rowIndex), col = static_cast<uint32_t>(cell->m_colIndex);
    if (!table.IsRowCoordSet(row) && !table.SetRowCoord(row, edges.Before(VisibleRectOf(*cell))))
      return false;
    if (!table.IsColCoordSet(col) && !table.SetColCoord(col, edges.Start(VisibleRectOf(*cell)))) return false;
  }
  return table.AreAllCoordsSet();
}

void SnapToGrid(zqTableCell& cell, const zqTable& table, const zqEdges& edges) {
  constexpr int32_t kReach = 8;  // units: a thin rule
  const auto snap = [](int32_t edge, const zqGridCoords& lines, int32_t index, int32_t span) {
    const int32_t line = lines.Coord(static_cast<uint32_t>(index + span));
    return std::abs(int64_t{edge} - line) <= kReach ? line : edge;
  };
  zqRect rect = *cell.GetRect(zqPathOwn);
  edges.SetBefore(snap(edges.Before(rect), table.m_rows, cell.m_rowIndex, 0), rect);
  edges.SetAfter(snap(edges.After(rect), table.m_rows, cell.m_rowIndex, std::max(cell.m_rowSpan, 1)), rect);
  edges.SetStart(snap(edges.Start(rect), table.m_cols, cell.m_colIndex, 0), rect);
  edges.SetEnd(snap(edges.End(rect), table.m_cols, cell.m_colIndex, std::max(cell.m_colSpan, 1)), rect);
  PlaceContainer(cell, rect);
  cell.m_width = edges.Inline(rect);
  cell.m_height = edges.Block(rect);
  cell.m_widthFixed = cell.m_heightFixed = true;
  cell.SetModified(true);
}

}  // namespace

zqFindSpans::zqFindSpans(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeTable | zqTypeTableCell;
}

bool zqFindSpans::Process(zqCSO* object) {
  if (!object->IsOfType(zqTypeTable)) return SetError(zqStatusNoObject);
  auto& table = static_cast<zqTable&>(*object);
  if (!table.SetCellIndices() || (MendRuledHead(table) && !table.SetCellIndices()) ||
      (SpanCentredValues(table) && !table.SetCellIndices()) || !SettleDirection(table) ||
      !MeasureGrid(table, CellsUnder(table))) {
    table.SetRowSpan(0);
    table.SetColSpan(0);
    return true;
  }
  const zqEdges edges = table.Edges();
  for (zqTableCell* cell : CellsUnder(table)) SnapToGrid(*cell, table, edges);
  for (zqTableRow* row : RowsUnder(table)) row->CalculateBounds(false, zqDefaultShift);
  return true;
}
