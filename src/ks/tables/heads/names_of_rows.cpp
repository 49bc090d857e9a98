/*
 * Finds the column that names the rows, judges whether it does so for most of them, and leaves one
 * header cell to a row. The choice between the first and the second column is made once for the
 * whole table, and both the judgement and the marking build on it. The marking also reads the
 * header marks that cells have by then and clears those it does not want, so heads of columns must
 * be set before it.
 */
#include "ks/tables/heads/names_of_rows.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "model/table_cell.h"

namespace head_cells {
namespace {

/// A number or a date, which may only count a row.
bool IsRowNumber(zqTableCell& cell) {
  const std::wstring text = TextOf(cell);
  return cell.m_colSpan <= 1 && !HasLetter(text) && std::ranges::any_of(text, IsPlainDigit);
}

/// The column in which the names of the rows stand: the first, or the one behind it where the first counts
/// the rows or numbers their goods, or has dates that recur, and few names beside them do.
int32_t ColumnOfNames(const Cells& cells) {
  int32_t numbers = 0, others = 0;
  bool onlyDigits = true, hasValues = false;
  std::set<std::wstring> firsts;
  std::map<std::wstring, int32_t> names;
  for (zqTableCell* cell : cells) {
    const std::wstring text = TextOf(*cell);
    if (text.empty()) continue;
    if (cell->m_colIndex > 1) {
      hasValues = true;
    } else if (cell->m_colIndex == 1) {
      const bool isName = HasLetter(text) && !BeginsWithNumber(text) && !IsSentence(text);
      if (isName) ++names[text];
    } else if (IsRowNumber(*cell)) {
      ++numbers;
      onlyDigits &= std::ranges::all_of(text, IsPlainDigit);
      firsts.emplace(text);
    } else {
      ++others;
    }
  }
  const auto unique = std::ranges::count_if(names, [](const auto& name) { return name.second == 1; });
  // Plain digits count rows even if all differ, but dates do so only when one recurs, as when
  // three rows share two dates.
  const bool countsRows = onlyDigits || std::ssize(firsts) < numbers;
  // "No." over 1 to 4 beside "Name" and four different names gives 4 numbers, 1 other and 5 unique
  // names, so the second column is chosen. Without a text in a third column the first one stays.
  return hasValues && countsRows && numbers > 1 && numbers >= 2 * others && 2 * unique > numbers ? 1 : 0;
}

}  // namespace

bool AreRowsNamed(const Cells& cells) {
  struct Column {
    int64_t values = 0, numbers = 0, length = 0;
    std::map<std::wstring, int32_t> words{};
  };
  const int32_t first = ColumnOfNames(cells);
  std::map<int32_t, std::wstring> firsts;  // by rows
  std::set<int32_t> rows;
  std::map<int32_t, Column> columns;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex == 0 || cell->m_colIndex < first || cell->FirstKid() == nullptr) continue;
    const std::wstring text = TextOf(*cell);
    const bool number = IsDash(*cell) || BeginsWithNumber(text);
    if (cell->m_colIndex == first) {
      if (!number && !IsSentence(text)) firsts.emplace(cell->m_rowIndex, text);
      continue;
    }
    // Only rows with something behind the name are counted, so a title or a note alone in its row
    // does not weigh against the names.
    rows.insert(cell->m_rowIndex);
    Column& column = columns[cell->m_colIndex];
    ++column.values;
    column.length += text.length();
    if (number)
      ++column.numbers;
    else
      ++column.words[text];
  }
  int64_t nameLength = 0;
  std::set<std::wstring_view> names;
  // The views point into the strings of firsts, which must not change while names is in use. A
  // name that recurs counts once.
  for (const auto& [row, name] : firsts)
    if (rows.contains(row) && names.insert(name).second) nameLength += std::ssize(name);
  const auto hasValues = [&](const auto& entry) {
    const Column& column = entry.second;
    int64_t recurring = 0;
    for (const auto& [word, count] : column.words)
      if (count > 1) recurring += count;
    // The averages are multiplied out to avoid division. Four names of 24 letters and four values
    // of 40 give 320 against 288, so these texts are long enough to be values.
    return 2 * (column.numbers + recurring) > column.values ||
           2 * column.length * std::ssize(names) > 3 * nameLength * column.values;  // by half, on the average
  };
  return 2 * names.size() > rows.size() && std::ranges::any_of(columns, hasValues);
}

void KeepOneNameToARow(const Cells& cells) {
  const auto namesSeveral = [](const zqTableCell* cell) {
    return cell->m_colIndex == 0 && cell->m_rowSpan > 1 && cell->FirstKid() != nullptr;
  };
  if (std::ranges::any_of(cells, namesSeveral)) return;
  const bool numbered = ColumnOfNames(cells) > 0, named = numbered && AreRowsNamed(cells);
  for (const auto& [index, row] : FilledRowsOf(cells)) {
    const auto heads = std::ranges::count_if(row, &zqTableCell::m_header);
    // Rows are left as they are if nothing marks them as named, if their first column is empty, or
    // if they consist of heads. So is a first row with several heads, which name columns.
    if (!(named || row.front()->m_header) || row.front()->m_colIndex > 0 || heads == std::ssize(row) ||
        (index == 0 && heads > 1))
      continue;
    // In "3", "Smith", "12" the mark goes to "Smith" and the others lose it. A row that does not
    // begin with a number keeps its first cell as the name, even in a numbered table.
    const size_t name =
        numbered && row.size() > 1 && row[1]->m_colIndex == 1 && IsRowNumber(*row.front()) ? 1 : 0;
    for (size_t i = 0; i < row.size(); ++i) row[i]->SetHeader(i == name);
  }
}

}  // namespace head_cells
