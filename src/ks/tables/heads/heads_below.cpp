/*
 * Marks more cells as heads of columns, in three passes that set the header mark and never take it
 * away. Two of them do nothing unless the first row is headed already, so that must be settled
 * before: one goes down from it through its subheadings, the other looks for its copies amid the
 * rows. The third finds names below a title without such help.
 */
#include "ks/tables/heads/heads_below.h"

#include <algorithm>
#include <map>

#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/heads/names_of_columns.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace head_cells {
namespace {

/// Whether this row has the names of columns that a heading above it has in common, and not the first values
/// of columns that have their names already.
bool IsLowerStorey(const zqTable& table, const Cells& cells, int32_t row) {
  // Holds the cells that end right above this row, entered under each column they span: one at
  // column 1 with a span of 3 is found from columns 1, 2 and 3.
  std::map<int32_t, const zqTableCell*> above;  // by all columns
  for (const zqTableCell* cell : cells)
    if (const zqRect slots = SlotsOf(*cell); slots.bottom == row)
      for (int32_t column = slots.left; column < slots.right; ++column) above[column] = cell;
  std::map<const zqTableCell*, int32_t> names;  // below each
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex != row || cell->FirstKid() == nullptr) continue;
    if (IsAmount(TextOf(*cell))) return false;
    const auto head = above.find(cell->m_colIndex);
    if (head == above.end() || head->second->FirstKid() == nullptr) continue;
    // A head no wider than the cell names its column already, so values follow: a span of 1 over 1
    // fails, 2 over 1 passes.
    if (head->second->m_colSpan <= std::max(cell->m_colSpan, 1)) return false;
    ++names[head->second];
  }
  return std::ranges::any_of(names, [](const auto& group) { return group.second > 1; }) &&
         NamesColumns(table, cells, row);
}

}  // namespace

void HeadSubheadings(const zqTable& table, const Cells& cells) {
  int32_t foot = 1;
  bool spansColumns = false;
  for (const zqTableCell* cell : cells) {
    if (cell->m_rowIndex != 0) continue;
    if (!cell->m_header) return;
    foot = std::max(foot, SlotsOf(*cell).bottom);
    spansColumns |= cell->m_colSpan > 1 && cell->m_rowSpan <= 1;
  }
  const auto rows = static_cast<int32_t>(table.NumRows());
  // At least one row must be left below the heads, and the loop keeps to that by stopping at the
  // last row.
  if (foot >= rows || !(spansColumns || (foot > 1 && AreWordsOverNumbers(cells, foot - 1)))) return;
  while (foot + 1 < rows && IsLowerStorey(table, cells, foot)) ++foot;
  for (zqTableCell* cell : cells)
    if (!cell->m_header && SlotsOf(*cell).bottom <= foot && !cell->HasDescendentsOfType(zqTypeAnnot))
      cell->SetHeader(true);
}

void HeadNamesBelowTitles(const zqTable& table, const Cells& cells) {
  constexpr size_t kFewest = 3;  // columns
  std::map<int32_t, Cells> rows = FilledRowsOf(cells);
  const auto isWide = [](const zqTableCell* cell) { return cell->m_colSpan > 1; };
  const auto isShared = [](zqTableCell* cell) { return cell->m_colSpan > 1 && !IsAmount(TextOf(*cell)); };
  const auto isOfTable = [&](const auto& row) { return std::ranges::none_of(row.second, isWide); };
  const auto names = std::ranges::find_if(rows, isOfTable);
  if (names == rows.end() || names->first == 0 || table.NumCols() < kFewest ||
      names->second.size() != table.NumCols() || std::ranges::all_of(names->second, &zqTableCell::m_header) ||
      !NamesColumns(table, cells, names->first))
    return;
  int32_t first = names->first;
  // Rows above the names join them while all their cells span columns and are no amounts. The
  // first row that differs ends the climb.
  for (auto row = names; row != rows.begin() && std::ranges::all_of((--row)->second, isShared);)
    first = row->first;
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex >= first && cell->m_rowIndex <= names->first) cell->SetHeader(true);
}

void HeadRepeatedNames(const zqTable& table, const Cells& cells) {
  std::map<int32_t, Cells> rows = FilledRowsOf(cells);
  const Cells& heads = rows[0];
  if (heads.size() < 3 || !std::ranges::all_of(heads, &zqTableCell::m_header) || !StandsOut(table, cells))
    return;
  // Only the first head may read differently: after "Town", "Price", "Size" a row "Village",
  // "Price", "Size" is a repeat, if columns and fonts agree.
  const auto repeats = [&](zqTableCell* cell, zqTableCell* head) {
    return cell->m_colIndex == head->m_colIndex && AreOfOneFont(*cell, *head) &&
           (head == heads.front() || TextOf(*cell) == TextOf(*head));
  };
  for (const auto& [index, row] : rows)
    if (index > 0 && std::ranges::equal(row, heads, repeats))
      for (zqTableCell* cell : row) cell->SetHeader(true);
}

}  // namespace head_cells
