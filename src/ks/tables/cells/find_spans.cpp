#include "ks/tables/cells/find_spans.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <vector>

#include "ks/common/tree_tools.h"
#include "ks/tables/cells/ruled_heads.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Twice the height of a text's middle, by its baselines; letters reach up and down unequally.
std::optional<float> MiddleOf(zqTableCell& cell) {
  const std::vector<zqTextLine*> lines = zqLinesOf(cell);
  if (lines.empty()) return std::nullopt;
  const auto [first, last] =
      std::ranges::minmax(lines, {}, [](zqTextLine* line) { return line->BaseLine(false); });
  return first->BaseLine(false) + last->BaseLine(false);
}

struct Row {
  std::vector<zqTableCell*> before;  ///< the cells before the first column that has text in each row
  float middle = 0;                  ///< of the text in that
  std::optional<float> value;        ///< that of the first cell, if it has a text

  bool IsEmpty() const {
    return std::ranges::all_of(before, [](zqTableCell* cell) { return cell->FirstKid(true) == nullptr; });
  }
};

/// How many rows the head has.
size_t HeadOf(const std::vector<zqTableRow*>& tableRows) {
  int32_t rows = 1;
  for (const zqTableCell* cell : CellsUnder(*tableRows[0])) rows = std::max(rows, cell->m_rowSpan);
  return static_cast<size_t>(rows);
}

/// The rows below the head. None when no column has text in each of them, or when cells span rows already.
std::vector<Row> RowsBelowHead(const std::vector<zqTableRow*>& tableRows, size_t head) {
  for (zqTableCell* full : CellsUnder(*tableRows[head])) {
    std::vector<Row> rows;
    for (size_t i = head; i < tableRows.size(); ++i) {
      Row row;
      bool found = false;
      for (zqTableCell* cell : CellsUnder(*tableRows[i])) {
        if (cell->m_rowSpan > 1) return {};
        if (cell->m_colIndex < full->m_colIndex) row.before.push_back(cell);
        if (cell->m_colIndex != full->m_colIndex) continue;
        if (const auto middle = MiddleOf(*cell)) found = true, row.middle = *middle;
      }
      if (!found) break;
      if (!row.before.empty()) row.value = MiddleOf(*row.before.front());
      rows.push_back(std::move(row));
    }
    if (rows.size() + head == tableRows.size()) return full->m_colIndex > 0 ? rows : std::vector<Row>();
  }
  return {};
}

/// Some rows, and the one that holds their values.
struct Group {
  size_t first, end, value;
};

/// Empty unless each value stands in the middle of its rows, and these are all rows. Where the first is level
/// with the first row, they may as well all stand at the top of theirs: then each other one has as many rows
/// above as below.
std::vector<Group> GroupsOf(const std::vector<Row>& rows) {
  std::vector<Group> groups;
  for (size_t value = 0; value < rows.size(); ++value) {
    if (!rows[value].value) {
      if (!rows[value].IsEmpty()) return {};
      continue;
    }
    const size_t first = groups.empty() ? 0 : groups.back().end;
    // Beside an even number of rows it is level with none, and then it may have come to either.
    const auto apart = [&](size_t end) {
      return std::abs((rows[first].middle + rows[end - 1].middle) / 2 - *rows[value].value);
    };
    size_t end = value + 1;
    while (end < rows.size() && !rows[end].value && apart(end + 1) < apart(end)) ++end;
    const float step = rows.size() > 1
                           ? (rows.back().middle - rows.front().middle) / static_cast<float>(rows.size() - 1)
                           : 0;
    if (4 * apart(end) > step) return {};
    groups.push_back({first, end, value});
  }
  const bool areCentred = !groups.empty() && groups.front().end > 1 && groups.back().end == rows.size();
  return areCentred ? groups : std::vector<Group>();
}

/// Gives the values that stand in the middle beside several rows, such as the names of groups, one cell over
/// all of these. Without it only the row that they are level with would have them, and the others empty
/// cells. The cells must be numbered; answers whether any has changed, and they want new numbers.
bool SpanCentredValues(zqTable& table) {
  const std::vector<zqTableRow*> tableRows = RowsUnder(table);
  if (tableRows.size() < 3) return false;
  const size_t head = HeadOf(tableRows);
  if (head + 1 >= tableRows.size()) return false;
  const std::vector<Row> rows = RowsBelowHead(tableRows, head);
  const std::vector<Group> groups = GroupsOf(rows);
  // One value may stand in the middle by chance.
  size_t values = 0;
  for (const Group& group : groups)
    if (group.end - group.first > 1)
      values += std::ranges::count_if(rows[group.value].before,
                                      [](zqTableCell* cell) { return cell->FirstKid(true) != nullptr; });
  if (values < 2) return false;

  for (const auto& [first, end, value] : groups) {
    if (end - first == 1) continue;
    for (size_t row = first; row < end; ++row)
      if (row != value)
        for (zqTableCell* cell : rows[row].before) zqCSO::Delete(cell, false);
    zqTableRow& top = *tableRows[first + head];
    for (size_t i = rows[value].before.size(); i-- > 0;) {
      zqTableCell* cell = rows[value].before[i];
      cell->m_rowSpan = static_cast<int32_t>(end - first);
      if (value != first && !top.Prepend(cell)) break;
    }
  }
  return true;
}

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
