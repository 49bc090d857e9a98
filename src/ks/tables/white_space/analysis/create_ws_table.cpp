#include "ks/tables/white_space/analysis/create_ws_table.h"

#include "ks/tables/ruled/virtual_beams.h"
#include "ks/tables/white_space/analysis/blocks.h"
#include "ks/tables/white_space/analysis/column_separators.h"
#include "ks/tables/white_space/analysis/grid_completion.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/ruled_grid.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "ks/text/lines/line_tools.h"
#include "model/table.h"

namespace wst {
namespace {

constexpr int32_t kDeviationPerRow = 5;  // units

/// Joins the lines of wrapped cells: by the gaps between rows where many are clearly wider, else by the text.
void ReGetYSegs(const zqPickedTable& table, OneDSet& rows) {
  if (const auto gaps = GetVariation(Gaps(rows)); gaps && gaps->ShowsTwoKinds(rows.Count(), kDeviationPerRow))
    rows.CloseSmallGaps((rows.MinGapSize() + gaps->mean) / 2);
  else
    JoinWrappedRows(table.page.rules, table.matrix, table.columns, rows);
}

/// Joins a label that stands alone with the indented line that completes its row. False when too few lines
/// begin at the table's left edge for that.
bool GroupYSegs(const zqLineMatrix& matrix, OneDSet& rows, int32_t leftEdge) {
  constexpr int32_t kAtEdge = 3, kNearEdge = 110, kIndent = 10;  // units
  if (rows.Count() == 1) return true;
  const auto atEdge = std::ranges::count_if(
      matrix, [&](const zqWSTLine& row) { return Apart(row.lines[0].rect.left, leftEdge) < kAtEdge; });
  if (RowCount(matrix) > 3 * atEdge + 5) return false;

  const auto gaps = GetVariation(Gaps(rows));
  if (!gaps || !gaps->ShowsTwoKinds(rows.Count(), kDeviationPerRow)) return true;
  for (size_t i = 0; i + 1 < matrix.size(); ++i) {
    const zqRect &label = matrix[i].lines[0].rect, &rest = matrix[i + 1].lines[0].rect;
    if (matrix[i].lines.size() == 1 && matrix[i + 1].lines.size() > 1 && label.left <= leftEdge + kNearEdge &&
        rest.left - label.left > kIndent)
      rows += zqSegm(label.top, rest.bottom);
  }
  return true;
}

/// The body first, then the blocks below it, then those above: each leads the separators on that it can.
void DivideBlocks(const zqPickedTable& table, const OneDSet& rows) {
  const zqRowBlocks blocks(table);
  const std::optional<zqRowBlock> body = blocks.SeekTableBody();
  if (!body) return;
  const int32_t count = RowCount(table.matrix);
  const zqSegs bodySegs = GetBlockXYSegs(table, *body);
  zqSeparators separators = SetBodyVertBeams(table, bodySegs);

  int32_t edge = bodySegs.y.End();
  for (zqRowBlock block = *body; block.end < count;) {
    block = blocks.GetTableBlock(block.end);
    edge = SetVertBeams(table, separators, block, edge);
  }

  edge = bodySegs.y.Start();
  ResetBeamEndFlag(separators, edge, true);
  for (zqRowBlock block = *body; block.first > 0 && !(block.first == 1 && IsTitleLine(table, *body));) {
    block = blocks.GetHeaderBlock(block.first - 1);
    edge = SetHeaderVertBeams(table, separators, block, edge);
  }

  StretchVertBeamTops(table.matrix, separators, rows, table.rect);
  StretchVertBeamBottoms(separators, rows, table.rect);
  AdjustHangingVertBeams(table, separators);
  if (rows.Count() == count) SeparateRemainingCells(table, rows, separators);
  ConvertFormTableVertBeams(table.page.rules, separators);
}

void MakeWSTbyAnalysis(zqPickedTable& table) {
  constexpr int32_t kTouching = 3;  // units
  OneDSet rows = table.lines;
  if (!ContainsBlocks(table)) {
    ReGetYSegs(table, rows);
    table.page.rules.AddFormTableBeams(table.rect, Gaps(rows), true);
    table.page.rules.AddFormTableBeams(table.rect, Gaps(table.columns), false);
    return;
  }
  rows.CloseSmallGaps(kTouching);
  if (!GroupYSegs(table.matrix, rows, table.columns.Start())) ReGetYSegs(table, rows);
  AddRowSeparators(table, rows, table.rect);
  DivideBlocks(table, rows);
}

}  // namespace
}  // namespace wst

bool zqCreateWSTableKS::Process(zqCSO* object) {
  using namespace wst;
  if (!object || !object->IsOfType(zqTypePage)) return false;
  if (RecognitionMode() == zqModeForm) return true;
  zqWSTPage page(*this, *object);
  std::vector<zqRect> rowSeparators;
  for (zqTable* found : TablesUnder(*object)) {
    zqTblPrototype grid(PlaceOf(*found));
    const bool ruled = BeDoneRawTable(grid);
    if (ruled && MixedTableWasProcessed(PlaceOf(*found))) continue;

    zqPickedTable table(page, PlaceOf(*found), rowSeparators);
    if (!ruled) {
      MakeWSTbyAnalysis(table);
      DeleteEmptyKidContainers(*found);
      continue;
    }
    CheckRawProtoType(table, grid);
    if (RecognitionMode() == zqModeTableCells) {
      found->m_horzWhiteSpace = true;
      found->m_vertWhiteSpace = false;
    }
  }
  return page.Finish();
}
