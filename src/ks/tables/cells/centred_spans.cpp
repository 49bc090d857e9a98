#include "ks/tables/cells/centred_spans.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "ks/common/tree_tools.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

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

/// Empty unless each value stands in the middle of its rows, and these are all rows.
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
  return !groups.empty() && groups.back().end == rows.size() ? groups : std::vector<Group>();
}

}  // namespace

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
