/*
 * Decides where one table ends and the next begins when they stand close below each other. The
 * rows are compared by the columns that their cells form, by the kinds of their texts and by the
 * blanks between them. HeadsAnotherTable brings these together for one row, and
 * IsAnotherTableBelow asks it about two sets of rows by putting them into one.
 * BeginWithTitleAndNames goes by the look of the letters instead.
 */
#include "ks/tables/white_space/tables_below.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/segments.h"
#include "ks/text/paragraphs/sort_lines.h"

namespace wst {
namespace {

using Rows = std::span<const zqWSTLine>;

constexpr int32_t kSamePlace = 8;  // units

std::vector<zqSegm> CellsOf(Rows rows) {
  std::vector<zqSegm> cells;
  for (const zqWSTLine& row : rows)
    if (HasCells(row)) std::ranges::copy(GetLineSegs(row), std::back_inserter(cells));
  return cells;
}

ptrdiff_t CountValues(const zqWSTLine& row) { return std::ranges::count(KindsOf(row), zqTextKind::kValue); }

/// Whether cells of the others reach into a column behind the first, but are not set as its own are. An empty
/// one is still common.
bool HasOwnColumn(Rows rows, Rows others) {
  constexpr ptrdiff_t kCommon = 4;  // one in so many rows has a cell in a column of its table
  const std::vector<zqSegm> cells = CellsOf(rows), otherCells = CellsOf(others);
  OneDSet columns;
  for (const zqSegm& cell : cells) columns += cell;
  const auto isCommon = [&](const zqSegm& cell) {
    const auto like = std::ranges::count_if(
        otherCells, [&](const zqSegm& other) { return AreSetAlike(cell, other, kSamePlace); });
    // With 9 rows of cells among the others, three cells set alike make this one common, as 4 * 3
    // >= 9, and two do not.
    return kCommon * like >= std::ranges::count_if(others, HasCells);
  };
  for (int32_t i = 1; i < columns.Count(); ++i) {
    const zqSegm column = columns.GetSegm(i);
    // The column counts as their own only if the others have something there; one that they leave
    // blank is no difference.
    if (std::ranges::any_of(otherCells, [&](const zqSegm& other) { return Overlap(column, other); }) &&
        std::ranges::none_of(cells,
                             [&](const zqSegm& cell) { return Holds(column, cell) && isCommon(cell); }))
      return true;
  }
  return false;
}

}  // namespace

bool HasCells(const zqWSTLine& row) {
  return row.lines.size() > 1 && WideGaps(GetLineSegs(row), row.height) > 0;
}

bool HaveOtherColumns(Rows rows, Rows others) {
  // Asked both ways, as HasOwnColumn looks only at the columns of its first argument.
  return HasOwnColumn(rows, others) || HasOwnColumn(others, rows);
}

bool HeadsAnotherTable(Rows rows, size_t row) {
  constexpr int32_t kFewestNames = 3;  // two may be a name and what belongs to it
  // The rows before and after are read below, and two rows above are the fewest that can both have
  // cells.
  if (row < 2 || row + 1 >= rows.size()) return false;
  const zqWSTLine &last = rows[row - 1], &head = rows[row], &first = rows[row + 1];
  const Rows above = rows.first(row), below = rows.subspan(row);
  const int32_t names = GetLineSegs(head).Count();
  const auto isName = [](zqTextKind kind) { return kind == zqTextKind::kWords; };
  // The blank above the head must exceed that below it by more than half its height. With a height
  // of 10 and 4 below, 9 above is too little and 10 is enough.
  return names >= kFewestNames && std::ranges::all_of(KindsOf(head), isName) && CountValues(first) > 1 &&
         head.bounds.top - last.bounds.bottom > first.bounds.top - head.bounds.bottom + head.height / 2 &&
         std::ranges::count_if(above, HasCells) > 1 &&
         std::ranges::any_of(above, [](const zqWSTLine& other) { return CountValues(other) > 0; }) &&
         HaveOtherColumns(below, above);
}

bool IsAnotherTableBelow(zqLineMatrix above, const zqLineMatrix& rows) {
  // The first new row gets this index once the rows are joined. If there are none, it lies past
  // the end and the answer is false.
  const size_t first = above.size();
  above.insert(above.end(), rows.begin(), rows.end());
  return HeadsAnotherTable(above, first);
}

bool BeginWithTitleAndNames(std::span<const zqWSTLine> rows) {
  if (rows.size() < 2 || rows[0].lines.size() > 1 || !HasCells(rows[1])) return false;
  const zqWSTText &title = rows[0].lines[0], &first = FirstOf(rows[1]);
  const auto isName = [](const zqWSTText& text) {
    return KindOf(text.text, false) == zqTextKind::kWords && zqSortLines::IsTitleFont(text.line);
  };
  const auto isLikeFirst = [&](const zqWSTText& text) { return LookAlike(text, first); };
  // The title may begin up to its own row's height left or right of the first name. With only two
  // rows there is no text below the names to compare, and they pass.
  return !LookAlike(title, first) && Apart(title.rect.left, first.rect.left) <= rows[0].height &&
         std::ranges::all_of(rows[1].lines, isName) &&
         (rows.size() == 2 || !std::ranges::all_of(rows[2].lines, isLikeFirst));
}

}  // namespace wst
