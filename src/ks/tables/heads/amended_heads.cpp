/*
 * Amends the header flags that a first typing of a table's cells has set, working on the cell list
 * and on the flags themselves. Most functions read m_header as the steps before them left it, so
 * their order matters: the caller first settles the names of the rows, then unheads what names
 * nothing, and only then looks for further heads and for titles that head nothing. AreRowsNamed
 * changes no flag; it tells the caller whether the first column may be heads, and
 * KeepOneNameToARow asks it again for numbered rows. Evidence comes from spans, positions, texts
 * and fonts, mostly weighed by majorities.
 */
#include "ks/tables/heads/amended_heads.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/value_names.h"
#include "ks/tables/cells/ruled_heads.h"
#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/heads/first_row.h"
#include "ks/tables/table_content.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace head_cells {
namespace {

/// Whether this row has the names of columns that a heading above it has in common, and not the first values
/// of columns that have their names already. A line below it tells so, whatever the names and the values are.
bool IsLowerStorey(zqTable& table, const Cells& cells, int32_t row) {
  // Bottoms are exclusive, so a cell whose bottom equals the row ends right above it. It is
  // entered under each column it covers, because a name below looks it up by its own left column.
  std::map<int32_t, const zqTableCell*> above;  // by all columns
  for (const zqTableCell* cell : cells)
    if (const zqRect slots = SlotsOf(*cell); slots.bottom == row)
      for (int32_t column = slots.left; column < slots.right; ++column) above[column] = cell;
  std::map<const zqTableCell*, int32_t> names;  // below each
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex != row || cell->FirstKid() == nullptr) continue;
    // One amount is enough to make this a row of values.
    if (IsAmount(TextOf(*cell))) return false;
    const auto head = above.find(cell->m_colIndex);
    if (head == above.end() || head->second->FirstKid() == nullptr) continue;
    // A name must be narrower than the heading above it. One of equal width would be a value below
    // its own column's name.
    if (head->second->m_colSpan <= std::max(cell->m_colSpan, 1)) return false;
    ++names[head->second];
  }
  // One heading must have two names or more below it, such as "Men" and "Women" under "Visitors".
  // As values can stand like that too, the wording of the row or a line below it must confirm it.
  return std::ranges::any_of(names, [](const auto& group) { return group.second > 1; }) &&
         (NamesColumns(table, cells, row) || AreFirstRowsRuledOff(table, row));
}

/// Whether a first cell is empty or has nothing but bullets.
bool IsNameless(zqTableCell& cell) {
  if (cell.FirstKid() == nullptr) return true;
  // A cell with content but no text, such as a picture, is not nameless; all_of alone would hold
  // for its empty text.
  const std::wstring text = TextOf(cell);
  return !text.empty() && std::ranges::all_of(text, [](wchar_t c) { return c == L' ' || IsBulletShape(c); });
}

/// Whether a cell holds a value with its name, which stands above or below it in clearly smaller letters.
/// Below a title in bold ones stands some text.
bool NamesItself(zqTableCell& cell) {
  const std::vector<zqCSO*> lines = ObjectsUnder(cell, zqTypeTextLine);
  const auto names = [&](size_t name, size_t value) {
    auto &small = static_cast<zqTextLine&>(*lines[name]), &large = static_cast<zqTextLine&>(*lines[value]);
    return IsSetAsNameOf(large.AverageScaleY(), small.AverageScaleY()) && !EndsSentence(small) &&
           (name < value || !zqSortLines::IsTitleFont(&large));
  };
  // Only the first two and the last two lines are compared: the name is either the first line,
  // above its value, or the last, below it.
  return lines.size() > 1 && (names(0, 1) || names(lines.size() - 1, lines.size() - 2));
}

/// A number or a date, which may only count a row.
bool IsRowNumber(zqTableCell& cell) {
  const std::wstring text = TextOf(cell);
  return cell.m_colSpan <= 1 && !HasLetter(text) && std::ranges::any_of(text, IsPlainDigit);
}

/// The column in which the names of the rows stand: the first, or the one behind it where the first counts
/// the rows or numbers their goods, or has dates that recur, and few names beside them do.
int32_t ColumnOfNames(const Cells& cells) {
  // Counts cells of the first column that have text: those that may be row numbers, and the rest,
  // such as the column's own heading.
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
      // Only these can be names in the second column; numbers and sentences there count for
      // neither side.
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
  // Plain digits may count rows even if each is different. Numbers with other signs, such as
  // dates, must recur, since distinct ones may well be the names themselves.
  const bool countsRows = onlyDigits || std::ssize(firsts) < numbers;
  // With "No." over 1 to 5, numbers is 5 and others 1. Six different texts beside them give 12 >
  // 5, so the names stand in column 1, provided a third column has some text.
  return hasValues && countsRows && numbers > 1 && numbers >= 2 * others && 2 * unique > numbers ? 1 : 0;
}

}  // namespace

void HeadSubheadings(zqTable& table, const Cells& cells) {
  // The first row not yet known to be heads. A cell of the first row that spans two rows moves it
  // to 2, so that the cells beside its lower half become heads.
  int32_t foot = 1;
  bool spansColumns = false;
  for (const zqTableCell* cell : cells) {
    if (cell->m_rowIndex != 0) continue;
    // A first row with any data cell in it is no row of headings to build on.
    if (!cell->m_header) return;
    foot = std::max(foot, SlotsOf(*cell).bottom);
    spansColumns |= cell->m_colSpan > 1 && cell->m_rowSpan <= 1;
  }
  const auto rows = static_cast<int32_t>(table.NumRows());
  if (foot >= rows || !(spansColumns || (foot > 1 && AreWordsOverNumbers(cells, foot - 1)))) return;
  while (foot + 1 < rows && IsLowerStorey(table, cells, foot)) ++foot;
  // The bottom decides: a cell that begins above the foot but reaches past it keeps its type, and
  // so does one with an annotation in it.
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
  // Only the first filled row without a spanning cell is tried. If it leaves a column empty,
  // nothing is changed.
  const auto names = std::ranges::find_if(rows, isOfTable);
  if (names == rows.end() || names->first == 0 || table.NumCols() < kFewest ||
      names->second.size() != table.NumCols() || std::ranges::all_of(names->second, &zqTableCell::m_header) ||
      !NamesColumns(table, cells, names->first))
    return;
  int32_t first = names->first;
  // Climbs from the names as long as the filled row above has nothing but spanning texts. The test
  // for begin() must come before the decrement.
  for (auto row = names; row != rows.begin() && std::ranges::all_of((--row)->second, isShared);)
    first = row->first;
  // Goes over all cells and not just the filled ones, so empty cells between these rows become
  // heads as well.
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex >= first && cell->m_rowIndex <= names->first) cell->SetHeader(true);
}

void HeadRepeatedNames(const zqTable& table, const Cells& cells) {
  std::map<int32_t, Cells> rows = FilledRowsOf(cells);
  const Cells& heads = rows[0];
  if (heads.size() < 3 || !std::ranges::all_of(heads, &zqTableCell::m_header) || !StandsOut(table, cells))
    return;
  // The first cell may differ in text, but not in font: "2020, Q1, Q2" repeats "2019, Q1, Q2".
  const auto repeats = [&](zqTableCell* cell, zqTableCell* head) {
    return cell->m_colIndex == head->m_colIndex && AreOfOneFont(*cell, *head) &&
           (head == heads.front() || TextOf(*cell) == TextOf(*head));
  };
  for (const auto& [index, row] : rows)
    if (index > 0 && std::ranges::equal(row, heads, repeats))
      for (zqTableCell* cell : row) cell->SetHeader(true);
}

void UnheadNameless(const zqTable& table, const Cells& cells) {
  // Collected before the loop below clears any flag, so that its own changes cannot add rows. An
  // empty corner in a row of heads stays a head, as its row is not in here.
  std::set<int32_t> rows;  // that have values
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex > 0 && !cell->m_header) rows.insert(cell->m_rowIndex);
  const std::optional<int32_t> headless = ListWithoutHeads(cells);
  const bool lists = headless || HoldListsSideBySide(cells);
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  for (zqTableCell* cell : cells) {
    if (headless && cell->m_rowIndex == 0 && cell->m_colIndex >= *headless) cell->SetHeader(false);
    if (!cell->m_header || cell->m_colIndex > 0) continue;
    // In a single column each cell would span the table, hence the test of the width.
    const bool note = cell->m_rowIndex > 0 && width > 1 && cell->m_colSpan >= width &&
                      (SlotsOf(*cell).bottom == end || IsSentence(TextOf(*cell)));
    if (note || (rows.contains(cell->m_rowIndex) && ((lists && cell->m_rowIndex > 0) || IsNameless(*cell))))
      cell->SetHeader(false);
  }
}

void UnheadSections(const zqTable& table, const Cells& cells) {
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  // The list must not be empty; the caller returns early if it is.
  zqTableCell& first = *cells.front();
  if (!first.m_header || first.m_rowIndex != 0 || width < 2 || first.m_colSpan < width || !first.FirstKid())
    return;
  bool over = false, alone = false, withValues = false;
  for (const auto& [index, row] : FilledRowsOf(cells)) {
    zqTableCell& other = *row.front();
    if (index == 0 || other.m_colIndex > 0 || !LookAlike(other, first)) continue;
    // A row at the foot, such as a total, may look like the title without beginning a part of the
    // table.
    const bool last = SlotsOf(other).bottom >= end;
    over |= !last && !other.m_header && other.m_colSpan >= width;
    alone |= !last && row.size() == 1;
    withValues |= row.size() > 1;
  }
  // Another data cell across the table suffices. Names that are merely alone in their rows count
  // only if no name of this look has values beside it, since they may be ordinary rows with
  // missing values.
  if (over || (alone && !withValues)) first.SetHeader(false);
}

void UnheadNamedValues(const Cells& cells) {
  std::vector<zqTableCell*> named;
  int64_t texts = 0;
  for (zqTableCell* cell : cells) {
    texts += cell->FirstKid() != nullptr;
    if (NamesItself(*cell)) named.push_back(cell);
  }
  // Three of five filled cells suffice, as 6 > 5; two of four do not.
  if (named.size() < 2 || 2 * std::ssize(named) <= texts) return;
  for (zqTableCell* cell : named) cell->SetHeader(false);
}

bool AreRowsNamed(const Cells& cells) {
  struct Column {
    int64_t values = 0, numbers = 0, length = 0;
    std::map<std::wstring, int32_t> words{};
  };
  const int32_t first = ColumnOfNames(cells);
  std::map<int32_t, std::wstring> firsts;  // by rows
  std::set<int32_t> rows;
  std::map<int32_t, Column> columns;
  int32_t width = 0;
  for (const zqTableCell* cell : cells) width = std::max(width, SlotsOf(*cell).right);
  size_t filled = 0;  // rows, by one cell
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex == 0 || cell->m_colIndex < first || cell->FirstKid() == nullptr) continue;
    // Cells across the whole table; in a table of one column none are counted.
    filled += width > 1 && SlotsOf(*cell).Width() >= width;
    const std::wstring text = TextOf(*cell);
    const bool number = IsDash(*cell) || BeginsWithNumber(text);
    if (cell->m_colIndex == first) {
      if (!number && !IsSentence(text)) firsts.emplace(cell->m_rowIndex, text);
      continue;
    }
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
  // A name counts once, and only if its row has values. The views stay valid because firsts is not
  // changed any more.
  for (const auto& [row, name] : firsts)
    if (rows.contains(row) && names.insert(name).second) nameLength += std::ssize(name);
  const auto hasValues = [&](const auto& entry) {
    const Column& column = entry.second;
    int64_t recurring = 0;
    for (const auto& [word, count] : column.words)
      if (count > 1) recurring += count;
    // Either more than half of the values are numbers or recurring words, or they are longer than
    // the names. The products avoid a division: with names of 10 letters on average, values need
    // more than 15.
    return 2 * (column.numbers + recurring) > column.values ||
           2 * column.length * std::ssize(names) > 3 * nameLength * column.values;  // by half, on the average
  };
  // Of ten rows with values, at least six must have different names.
  return 2 * names.size() > rows.size() && filled <= rows.size() && std::ranges::any_of(columns, hasValues);
}

void KeepOneNameToARow(const Cells& cells) {
  const auto namesSeveral = [](const zqTableCell* cell) {
    return cell->m_colIndex == 0 && cell->m_rowSpan > 1 && cell->FirstKid() != nullptr;
  };
  // Where a name covers several rows, further names may stand behind it, so all flags are kept.
  if (std::ranges::any_of(cells, namesSeveral)) return;
  const bool numbered = ColumnOfNames(cells) > 0, named = numbered && AreRowsNamed(cells);
  for (const auto& [index, row] : FilledRowsOf(cells)) {
    const auto heads = std::ranges::count_if(row, &zqTableCell::m_header);
    // Rows made up of heads alone name columns, as does a first row with several heads. Other rows
    // are changed only if they begin in the first column, with a head or in a table whose numbered
    // rows are named.
    if (!(named || row.front()->m_header) || row.front()->m_colIndex > 0 || heads == std::ssize(row) ||
        (index == 0 && heads > 1))
      continue;
    const size_t name =
        numbered && row.size() > 1 && row[1]->m_colIndex == 1 && IsRowNumber(*row.front()) ? 1 : 0;
    // Of "3, Smith, 12" in a numbered table only "Smith" stays a head; the number before it
    // becomes data like the value behind it.
    for (size_t i = 0; i < row.size(); ++i) row[i]->SetHeader(i == name);
  }
}

}  // namespace head_cells
