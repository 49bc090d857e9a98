#include "ks/tables/cells/join_tables.h"

#include <algorithm>
#include <memory>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/table_content.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

/// What the text of a table covers.
struct TextOfTable {
  explicit TextOfTable(zqTable& table) : rows(table.NumRows()), columns(table.NumCols()) {
    for (zqTableCell* cell : CellsUnder(table)) {
      zqRect text;
      for (zqCSO* line : ObjectsUnder(*cell, zqAnyText)) {
        text.Enclose(VisibleRectOf(*line));
        farthest = std::max(farthest, VisibleRectOf(*line).Height());
      }
      if (!text.IsValid()) continue;
      const auto row = static_cast<size_t>(cell->m_rowIndex), column = static_cast<size_t>(cell->m_colIndex);
      if (cell->m_rowSpan <= 1 && row < rows.size()) rows[row].Enclose(text);
      if (cell->m_colSpan <= 1 && column < columns.size()) columns[column].Enclose(text);
    }
    for (size_t i = 1; i < rows.size(); ++i)
      if (rows[i - 1].IsValid() && rows[i].IsValid())
        farthest = std::max(farthest, segm::Length({rows[i - 1].bottom, rows[i].top}));
  }

  std::vector<zqRect> rows, columns;  ///< what spans several is in none
  int32_t farthest = 0;               ///< from row to row, a line at least
};

/// Whether the texts of two tables stand in the same columns, clear of the others.
bool HaveSameColumns(const std::vector<zqRect>& upper, const std::vector<zqRect>& lower) {
  int32_t end = INT32_MIN, shared = 0;
  for (size_t i = 0; i < upper.size(); ++i) {
    const zqRect both = Enclosing(upper[i], lower[i]);
    if (!both.IsValid()) continue;
    if (both.left < end) return false;
    end = both.right;
    shared += zqXProjOverlap(upper[i], lower[i]) > 0;
  }
  return shared > 1;
}

/// Whether the names of the lower table's rows stand left of the upper one, which has no cell above them.
bool LacksCorner(zqTable& upper, zqTable& lower, const TextOfTable& text) {
  return upper.NumCols() + 1 == lower.NumCols() && text.columns.front().IsValid() &&
         text.columns.front().right <= VisibleRectOf(upper).left;
}

/// Whether nothing but words stands in the table, as in a row of heads.
bool HoldsNoNumbers(zqTable& table) {
  return std::ranges::none_of(ObjectsUnder(table, zqAnyText), [](zqCSO* text) {
    return std::ranges::any_of(View(WideTextOf(*text)), IsPlainDigit);
  });
}

/// Whether a table is nothing but heads: words in one row, or in several that have cells in common. A list of
/// names has a whole row for each.
bool HoldsOnlyHeads(zqTable& table) {
  std::vector<bool> whole(table.NumRows(), true);
  for (zqTableCell* cell : CellsUnder(table))
    for (int32_t row = cell->m_rowIndex; row < cell->m_rowIndex + std::max(cell->m_rowSpan, 1); ++row)
      if (const auto at = static_cast<size_t>(row);
          at < whole.size() && (cell->m_rowSpan > 1 || cell->m_colSpan > 1))
        whole[at] = false;
  return std::ranges::count(whole, true) < 2 && HoldsNoNumbers(table);
}

/// The columns of a table, as far as any cell stands in one alone.
std::vector<zqSegm> PlacesOfColumns(zqTable& table) {
  std::vector<zqSegm> columns(table.NumCols(), {0, 0});
  for (zqTableCell* cell : CellsUnder(table))
    if (const auto column = static_cast<size_t>(cell->m_colIndex);
        cell->m_colSpan <= 1 && column < columns.size())
      columns[column] = VisibleRectOf(*cell).XProj();
  return columns;
}

/// Which columns of ruled heads each column of the rows below them fills. Some may have no values at all, and
/// where two run together, these have both heads. Empty when two share a head, or one has none.
std::vector<zqSegm> ColumnsOfHeads(zqTable& heads, const TextOfTable& rows) {
  constexpr int32_t kSlack = 4;  // units that a text may reach into the next cell
  const std::vector<zqSegm> cells = PlacesOfColumns(heads);
  std::vector<zqSegm> columns;
  for (const zqRect& text : rows.columns) {
    if (!text.IsValid()) return {};
    const auto isOver = [&](const zqSegm& cell) {
      return cell.start + kSlack < text.right && text.left + kSlack < cell.end;
    };
    const auto first = std::ranges::find_if(cells, isOver);
    const auto end = std::find_if_not(first, cells.end(), isOver);
    const zqSegm column(static_cast<int32_t>(first - cells.begin()),
                        static_cast<int32_t>(end - cells.begin()));
    if (first == end || (!columns.empty() && column.start < columns.back().end)) return {};
    columns.push_back(column);
  }
  return columns;
}

/// Puts an empty cell into each row of the table where heads have no values below them.
bool FitToHeads(zqTable& table, const std::vector<zqSegm>& columns, const zqTable& heads) {
  const size_t lastColumn = columns.size() - 1;
  for (zqTableCell* cell : CellsUnder(table)) {
    const size_t first = std::min(static_cast<size_t>(cell->m_colIndex), lastColumn),
                 last = std::min(first + static_cast<size_t>(std::max(cell->m_colSpan, 1)) - 1, lastColumn);
    const auto add = [&](int32_t count, int32_t x, bool (zqCSO::*how)(zqCSO*)) {
      for (; count > 0; --count) {
        auto empty = std::make_unique<zqTableCell>();
        PlaceContainer(*empty, {VisibleRectOf(*cell).top, VisibleRectOf(*cell).bottom, x, x});
        empty->m_rowSpan = cell->m_rowSpan;
        empty->SetModified(true);
        if (!zqPlace(std::move(empty), *cell, how)) return false;
      }
      return true;
    };
    cell->m_colSpan = columns[last].end - columns[first].start;
    const int32_t before = columns[first].start - (first > 0 ? columns[first - 1].end : 0);
    const int32_t behind = last == lastColumn ? static_cast<int32_t>(heads.NumCols()) - columns[last].end : 0;
    if (!add(before, VisibleRectOf(*cell).left, &zqCSO::InsertBefore) ||
        !add(behind, VisibleRectOf(*cell).right, &zqCSO::InsertAfter))
      return false;
  }
  table.m_cols = heads.m_cols;
  return true;
}

/// Gives each row such a cell.
bool AddCorner(zqTable& heads, int32_t left) {
  for (zqCSO* row : zqCollectAll(heads, zqTypeTableRow)) {
    auto corner = std::make_unique<zqTableCell>();
    const zqRect place = VisibleRectOf(*row);
    PlaceContainer(*corner, {place.top, place.bottom, left, place.left});
    corner->SetModified(true);
    if (zqPlace(std::move(corner), *row, &zqCSO::Prepend) == nullptr) return false;
  }
  return heads.SetCellIndices();
}

/// How many cells of a row say something, if that is nothing but words, or numbers behind the first one.
int32_t CountOnly(bool numbers, zqTable& table, int32_t row = 0) {
  int32_t count = 0;
  for (zqTableCell* cell : CellsUnder(table)) {
    if (cell->m_rowIndex != row || !cell->FirstKid() || (numbers && cell->m_colIndex == 0)) continue;
    if (std::ranges::any_of(View(WideTextOf(*cell)), IsPlainDigit) != numbers) return 0;
    ++count;
  }
  return count;
}

/// Whether the first row names columns of numbers. Two words may be a row without any.
bool NamesNumbers(zqTable& table) { return CountOnly(false, table) > 2 && CountOnly(true, table, 1) > 1; }

/// Whether rows of numbers stand an empty row or two below rows that begin with heads, with the same rules
/// between their columns.
bool GoOnBelowEmptyRows(zqTable& upper, zqTable& lower) {
  constexpr int32_t kSameRule = 8;  // units
  const std::vector<zqSegm> above = PlacesOfColumns(upper), below = PlacesOfColumns(lower);
  const auto isSame = [](const zqSegm& a, const zqSegm& b) {
    return std::abs(a.start - b.start) <= kSameRule && std::abs(a.end - b.end) <= kSameRule;
  };
  const int64_t gap = int64_t{VisibleRectOf(lower).top} - VisibleRectOf(upper).bottom;
  const int64_t rows = std::max<int64_t>(lower.NumRows(), 1);
  return gap * rows <= 2 * int64_t{VisibleRectOf(lower).Height()} && above.size() > 2 &&
         std::ranges::equal(above, below, isSame) && CountOnly(false, upper) > 0 &&
         CountOnly(true, lower) > 0;
}

/// Whether the lower table has no heads of its own, and is none: words alone, below numbers, are the heads of
/// what follows.
bool MayGoOn(zqTable& upper, zqTable& lower) {
  return VisibleRectOf(lower).top > segm::Middle(VisibleRectOf(upper).YProj()) &&
         !head_cells::FirstRowStandsOut(lower) &&
         (HoldsNoNumbers(upper) || !(HoldsNoNumbers(lower) || NamesNumbers(lower)));
}

/// Gives both tables the same columns, if they are parts of one.
bool FitTogether(zqTable& upper, zqTable& lower) {
  if (upper.NumCols() < 2 || !IsUpright(upper) || !IsUpright(lower) ||
      upper.WritingMode() != lower.WritingMode() || !MayGoOn(upper, lower))
    return false;
  if (GoOnBelowEmptyRows(upper, lower)) return true;
  TextOfTable a(upper);
  const TextOfTable b(lower);
  if (VisibleRectOf(lower).top - VisibleRectOf(upper).bottom > std::max(a.farthest, b.farthest)) return false;
  if (upper.NumCols() > lower.NumCols() && lower.NumCols() > 1 && HoldsOnlyHeads(upper)) {
    const std::vector<zqSegm> columns = ColumnsOfHeads(upper, b);
    return !columns.empty() && FitToHeads(lower, columns, upper);
  }
  const bool lacksCorner = LacksCorner(upper, lower, b);
  if (lacksCorner)
    a.columns.insert(a.columns.begin(), zqRect());
  else if (upper.NumCols() != lower.NumCols())
    return false;
  return HaveSameColumns(a.columns, b.columns) &&
         (!lacksCorner || AddCorner(upper, VisibleRectOf(lower).left));
}

}  // namespace

zqJoinTables::zqJoinTables(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = m_changes[zqModifyContainer] = zqTypeTable;
  m_changes[zqModifyMoved] = zqTypeTableRow;
}

bool zqJoinTables::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

bool zqJoinTables::Process(zqCSO* page) {
  constexpr uint32_t kCompany = zqAllTypes & ~(zqAnyDrawing | zqTypeArtifact);  // a rule parts rows
  zqTable* above = nullptr;
  for (zqTable* table : TablesUnder(*page)) {
    const bool follows = above != nullptr && table->PrevSiblingOfType(kCompany) == above;
    if (!follows || !FitTogether(*above, *table)) {
      above = table;
      continue;
    }
    const zqRect whole = Enclosing(VisibleRectOf(*above), VisibleRectOf(*table));
    if (!above->CombineVert(*table)) return SetError(zqStatusNoMemory);
    PlaceContainer(*above, whole);
  }
  return true;
}
