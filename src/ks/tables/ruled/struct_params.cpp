#include "ks/tables/ruled/struct_params.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "run/session.h"

namespace {

/// How high a line is taken to be when the distance to the end of the text is judged.
int32_t TallestLine(const zqTablePageText& text, const zqTblStructParams& params) {
  if (params.ContentCount() > 0) return std::max(params.lines.largest, params.annots.largest);
  const auto& [lines, annots] = text.heights;
  return lines.count + annots.count > 0 ? std::max(lines.largest, annots.largest)
                                        : text.textArea.Height() / 16;
}

/// Whether the band between a table and an end of the page's text is lower than a line, and empty.
bool IsMereMargin(const zqTablePageText& text, const zqRect& band, int32_t lineHeight) {
  const int64_t height = int64_t{band.bottom} - band.top;
  if (height >= lineHeight) return false;
  if (text.heights.lines.count == 0 || height <= 0 || height < text.heights.lines.smallest) return true;
  const auto [lines, annots] = EvalTextLines(&text.page, &band);
  return lines.count + annots.count == 0;
}

void CountFilledCells(const zqTablePageText& text, const zqTblPrototype& grid, zqTblStructParams& params) {
  std::vector<zqCSO*> objects =
      ObjectsUnder(text.page, (text.tagging ? uint32_t{zqTypeTextLine} : zqAnyText) | zqTypeAnnot,
                   zqTypePage | zqTypeTable);
  std::erase_if(objects,
                [&](zqCSO* object) { return !RectsOverlap(grid.outerRect, VisibleRectOf(*object)); });
  OneDSet heights;
  for (zqCSO* object : objects) heights += VisibleRectOf(*object).YProj();
  const zqObjectCache content(std::move(objects));

  for (int32_t row = 0; row < params.rows; ++row) {
    zqRect reach;
    grid.GetRowRect(row, &reach, nullptr, 0);
    if (params.maxRowSpan == 1 && !(heights & reach.YProj())) continue;
    bool filled = false;
    for (int32_t col = 0; col < params.cols; ++col) {
      zqRect cell;
      if (!grid.GetCell(row, col, nullptr, nullptr, nullptr, &cell, 0) || !(heights & cell.YProj())) continue;
      const std::vector<zqCSO*> held = content.In(cell, 50);
      const auto annots =
          std::ranges::count_if(held, [](zqCSO* object) { return object->IsOfType(zqTypeAnnot); });
      params.cellsWithAnnots += annots > 0;
      params.cellsWithText += annots < std::ssize(held);
      filled = filled || !held.empty();
    }
    params.rowsWithContent += filled;
  }
}

}  // namespace

zqTablePageText::zqTablePageText(zqCSO& page)
    : page(page),
      heights(EvalTextLines(&page, nullptr)),
      looseTexts(EvalTextElemsInsideRect(&page, &VisibleRectOf(page))) {
  PageRectWithoutMargins(&page, textArea);
  if (!textArea.IsValid()) textArea = VisibleRectOf(page);
  const zqSessionData* session = zqSession::GetSessionData();
  tagging = session != nullptr && session->m_process.m_mode == zqModeTag;
}

zqTblStructParams CalcTblStructParams(const zqTablePageText& text, const zqTblPrototype& grid) {
  zqTblStructParams params;
  const zqTblComponent table = grid.depot.FindTableParams(0);
  const zqRect& rect = table.outer;
  params.rows = grid.GetNumbOfRows();
  params.cols = grid.GetNumbOfCols();
  grid.GetMaxSpans(&params.maxRowSpan, &params.maxColSpan);

  const zqAreaHeights inside = EvalTextLines(&text.page, &rect);
  params.lines = inside.lines;
  params.annots = inside.annots;
  const int32_t lineHeight = TallestLine(text, params);
  params.onPageTop = IsMereMargin(text, {text.textArea.top, rect.top, rect.left, rect.right}, lineHeight);
  params.onPageBottom =
      IsMereMargin(text, {rect.bottom, text.textArea.bottom, rect.left, rect.right}, lineHeight);

  const auto drawn = [&](zqLineAxis axis, int32_t line, zqEdgeState state) {
    return table.IsEmpty() || grid.depot.Lines(axis)[line].type == zqBeamVirtual ? zqEdgeOpen : state;
  };
  params.topClosed = drawn(zqHorzLines, table.horz.first, table.horz.firstEdge);
  params.bottomClosed = drawn(zqHorzLines, table.horz.last, table.horz.lastEdge);
  params.leftClosed = drawn(zqVertLines, table.vert.first, table.vert.firstEdge);
  params.rightClosed = drawn(zqVertLines, table.vert.last, table.vert.lastEdge);

  if (params.ContentCount() > 0) CountFilledCells(text, grid, params);
  return params;
}
