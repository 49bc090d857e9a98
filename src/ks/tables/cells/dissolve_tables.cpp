#include "ks/tables/cells/dissolve_tables.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "foundation/list_labels.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/rating.h"
#include "ks/tables/ruled/unruled.h"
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

/// A row has two cells, unless these are boxes side by side, each with a text below a title of its own.
bool IsRowOfTable(zqTableRow* row, size_t rows) {
  std::vector<std::vector<zqTextLine*>> texts;
  for (zqTableCell* cell : CellsUnder(*row)) texts.push_back(zqLinesOf(*cell));
  return texts.size() > 1 && (rows > 1 || !std::ranges::all_of(texts, HasTitleOfItsOwn) ||
                              !(AreWrittenByCells(texts) || std::ranges::all_of(texts, IsArticle)));
}

/// Whether some lines below the first begin with one sign, written apart from their text or not.
bool HoldsList(const std::vector<zqTextLine*>& lines) {
  constexpr std::ptrdiff_t kFewestItems = 2;
  const auto signOf = [](zqTextLine* line) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
    return View(text).size() == 1 || IsBulletShape(text[0]) ? text[0] : L'\0';
  };
  return std::ranges::any_of(lines, [&](zqTextLine* line) {
    const wchar_t sign = signOf(line);
    return sign != L'\0' && !IsPlainDigit(sign) && line != lines.front() &&
           std::ranges::count(lines, sign, signOf) >= kFewestItems;
  });
}

/// Whether the only cell of a row holds a text of its own, some lines of sentences or a list, where the title
/// of a table says no more than what the table tells.
bool IsBoxOfText(zqTableRow* row) {
  constexpr size_t kFewestLines = 3;
  const std::vector<zqTableCell*> cells = CellsUnder(*row);
  if (cells.size() != 1 || cells[0]->m_rowSpan > 1 || HoldsColumns(cells[0])) return false;
  const std::vector<zqTextLine*> lines = zqLinesOf(*cells[0]);
  return lines.size() >= kFewestLines &&
         (HoldsList(lines) ||
          (IsRunningText(lines) && EndsWithStop(View(Trimmed(WideTextOf(*lines.back()))))));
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
    return TakeOffBoxes(static_cast<zqTable&>(*object), rows) || SetError(zqStatusNoMemory);
  if (std::ranges::any_of(CellsUnder(*object), HoldsColumns)) return true;

  for (zqTableCell* cell : CellsUnder(*object))
    if (!TakeOutOfCell(*cell, *object)) return SetError(zqStatusNoMemory);
  zqObjList<zqCSO> drawn;
  for (zqCSO* drawing : zqCollectAll(*object, zqAnyLeaf)) drawn.add(*drawing);
  if (!drawn.isEmpty()) {
    zqArtifact* const rules = CreateArtifacts(&drawn, zqArtLayout, 100);
    if (rules == nullptr || !object->InsertBefore(rules)) return SetError(zqStatusNoMemory);
  }
  return zqCSO::Delete(object, false) || SetError(zqStatusNoMemory);
}

bool zqDissolveTables::TakeOutOfCell(zqTableCell& cell, zqCSO& before) {
  if (cell.FirstKid(true) == nullptr) return true;
  zqRegion* const region = zqPlace(std::make_unique<zqRegion>(true), before, &zqCSO::InsertBefore);
  if (region == nullptr || !zqMoveKids(cell, *region)) return false;
  PlaceContainer(*region, VisibleRectOf(cell));
  SetConfidence(*region, 100);
  return true;
}

bool zqDissolveTables::TakeOffBoxes(zqTable& table, const std::vector<zqTableRow*>& rows) {
  const auto isRow = [](zqTableRow* row) { return CellsUnder(*row).size() > 1; };
  const auto first = std::ranges::find_if(rows, isRow);
  const auto end = std::find_if(std::reverse_iterator(first), rows.rend(), IsBoxOfText).base();
  if (end == rows.begin()) return true;
  for (auto row = rows.begin(); row != end; ++row) {
    for (zqTableCell* cell : CellsUnder(**row))
      if (!TakeOutOfCell(*cell, table) || !zqCSO::Delete(cell, false)) return false;
    // Loose content, such as rules, stays in the table.
    if (!zqMoveKids(**row, table) || !zqCSO::Delete(*row, false)) return false;
  }
  const auto taken = static_cast<int32_t>(end - rows.begin());
  for (int32_t row = 0; row < taken && table.NumRows() > 0; ++row) table.m_rows.Remove(0);
  for (zqTableCell* cell : CellsUnder(table)) cell->m_rowIndex -= taken;
  zqRect place = VisibleRectOf(table);
  place.top = VisibleRectOf(**end).top;
  PlaceContainer(table, place);
  return true;
}
