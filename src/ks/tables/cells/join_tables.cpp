#include "ks/tables/cells/join_tables.h"

#include <algorithm>
#include <memory>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/cells/cell_types.h"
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

/// Whether the rows of the lower table are as near as those of one, stand in its columns and have no heads of
/// their own.
bool AreOneTable(zqTable& upper, zqTable& lower) {
  if (upper.NumCols() < 2 || !IsUpright(upper) || !IsUpright(lower) ||
      upper.WritingMode() != lower.WritingMode())
    return false;
  TextOfTable a(upper);
  const TextOfTable b(lower);
  if (LacksCorner(upper, lower, b))
    a.columns.insert(a.columns.begin(), zqRect());
  else if (upper.NumCols() != lower.NumCols())
    return false;
  const zqRect &above = VisibleRectOf(upper), &below = VisibleRectOf(lower);
  return below.top > segm::Middle(above.YProj()) &&
         below.top - above.bottom <= std::max(a.farthest, b.farthest) &&
         HaveSameColumns(a.columns, b.columns) && !FirstRowStandsOut(lower);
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
    if (!follows || !AreOneTable(*above, *table)) {
      above = table;
      continue;
    }
    const zqRect whole = Enclosing(VisibleRectOf(*above), VisibleRectOf(*table));
    if ((above->NumCols() < table->NumCols() && !AddCorner(*above, whole.left)) ||
        !above->CombineVert(*table))
      return SetError(zqStatusNoMemory);
    PlaceContainer(*above, whole);
  }
  return true;
}
