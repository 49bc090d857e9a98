/*
 * Tells lists side by side from one wide table by comparing what kind of values their columns
 * have. Below the first row each number adds one to its column and each other text takes one away,
 * so a sum above zero means numbers, while a tie or an empty column passes for words.
 */
#include "ks/tables/heads/lists_in_tables.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <string>

#include "model/table_cell.h"

namespace head_cells {

std::optional<int32_t> ListWithoutHeads(const Cells& cells) {
  struct Column {
    bool named = false, amount = false;
    int32_t numbers = 0;  ///< more than words, below the first row
  };
  std::map<int32_t, Column> columns;
  for (zqTableCell* cell : cells) {
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex != 0) {
      if (cell->FirstKid()) column.numbers += IsNumber(*cell) ? 1 : -1;
    } else if (cell->m_colSpan > 1 || !cell->FirstKid()) {
      // Without a single filled cell on top of each column, names and values cannot be paired.
      return std::nullopt;
    } else {
      column.amount = IsAmount(TextOf(*cell));
      column.named = !IsNumber(*cell);
    }
  }
  const auto start = std::ranges::find_if(columns, [](const auto& column) { return column.second.amount; });
  const auto width = std::distance(start, columns.end());
  // The second list begins at the first amount on top and may be no wider than what stands before
  // it. With "No.", "Name", "4", "Smith" it starts at column 2 and has a width of 2, and its
  // columns are compared with 0 and 1. Without an amount the width is 0, so start is not read.
  if (width < 2 || width > std::distance(columns.begin(), start)) return std::nullopt;
  int32_t numbers = 0, words = 0;
  for (auto own = start, other = columns.begin(); own != columns.end(); ++own, ++other) {
    const bool number = own->second.numbers > 0;
    if (number != (other->second.numbers > 0) || number != own->second.amount || !other->second.named)
      return std::nullopt;
    ++(number ? numbers : words);
  }
  return numbers > 0 && words > 0 ? std::optional(start->first) : std::nullopt;
}

bool HoldListsSideBySide(const Cells& cells) {
  std::map<int32_t, std::wstring> heads;
  std::map<int32_t, int32_t> numbers;  // more than words, by columns
  for (zqTableCell* cell : cells) {
    const std::wstring text = TextOf(*cell);
    if (text.empty()) continue;
    if (cell->m_rowIndex == 0)
      heads.emplace(cell->m_colIndex, text);
    else
      numbers[cell->m_colIndex] += IsNumber(*cell) ? 1 : -1;
  }
  if (heads.size() < 2 || !heads.contains(0) || numbers.empty()) return false;
  const auto second = std::next(heads.begin()), third = std::next(second);
  const auto recurs = [&](const auto& head) { return head.second == heads.begin()->second; };
  if (std::any_of(second, heads.end(), recurs)) return true;
  // Heads at columns 0 and 3 with values up to column 5 give 3 and 6, so 3 is compared with 0, 4
  // with 1 and 5 with 2.
  const int32_t start = second->first,
                end = third != heads.end() ? third->first : numbers.rbegin()->first + 1;
  if (start < 2 || end - start < 2) return false;
  for (int32_t column = start; column < end; ++column)
    if ((numbers[column] > 0) != (numbers[column - start] > 0)) return false;
  return true;
}

}  // namespace head_cells
