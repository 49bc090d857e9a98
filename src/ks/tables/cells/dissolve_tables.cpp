#include "ks/tables/cells/dissolve_tables.h"

#include <algorithm>
#include <memory>

#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/rating.h"
#include "ks/tables/table_content.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Only in a cell does text that stands side by side stay as it was written. The rows of a form are written
/// one after the other.
bool HoldsColumns(zqTableCell* cell) {
  constexpr int32_t kLeastGutter = zqUnitsPerInch / 6;  // a sign before a line is no column
  if (!StandInColumns(ObjectsUnder(*cell, zqTypeTextLine))) return false;
  const std::vector<zqTextLine*> lines = zqLinesOf(*cell);
  OneDSet columns;
  for (const zqTextLine* line : lines) columns += line->m_visRect.XProj();
  columns.CloseSmallGaps(kLeastGutter);
  std::vector<std::vector<zqTextLine*>> texts;
  for (const zqSegm& column : columns) {
    texts.emplace_back();
    std::ranges::copy_if(lines, std::back_inserter(texts.back()), [&](const zqTextLine* line) {
      return segm::Overlap(column, line->m_visRect.XProj());
    });
  }
  return AreWrittenInTurn(texts);
}

/// A row has two cells, unless these are articles in boxes side by side.
bool IsRowOfTable(zqTableRow* row, size_t rows) {
  const std::vector<zqTableCell*> cells = CellsUnder(*row);
  const auto isArticle = [](zqTableCell* cell) { return IsArticle(zqLinesOf(*cell)); };
  return cells.size() > 1 && (rows > 1 || !std::ranges::all_of(cells, isArticle));
}

}  // namespace

zqDissolveTables::zqDissolveTables(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeTable | zqTypeTableRow | zqTypeTableCell;
  m_changes[zqModifyCreated] = zqTypeRegion | zqTypeArtifact;
}

bool zqDissolveTables::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

bool zqDissolveTables::Process(zqCSO* object) {
  const std::vector<zqTableRow*> rows = RowsUnder(*object);
  if (rows.empty() ||
      std::ranges::any_of(rows, [&](zqTableRow* row) { return IsRowOfTable(row, rows.size()); }))
    return true;
  if (std::ranges::any_of(CellsUnder(*object), HoldsColumns)) return true;

  for (zqTableCell* cell : CellsUnder(*object)) {
    if (cell->FirstKid(true) == nullptr) continue;
    zqRegion* const region = zqPlace(std::make_unique<zqRegion>(true), *object, &zqCSO::InsertBefore);
    if (region == nullptr || !zqMoveKids(*cell, *region)) return SetError(zqStatusNoMemory);
    PlaceContainer(*region, VisibleRectOf(*cell));
    SetConfidence(*region, 100);
  }
  zqObjList<zqCSO> drawn;
  for (zqCSO* drawing : zqCollectAll(*object, zqAnyLeaf)) drawn.add(*drawing);
  if (!drawn.isEmpty()) {
    zqArtifact* const rules = CreateArtifacts(&drawn, zqArtLayout, 100);
    if (rules == nullptr || !object->InsertBefore(rules)) return SetError(zqStatusNoMemory);
  }
  return zqCSO::Delete(object, false) || SetError(zqStatusNoMemory);
}
