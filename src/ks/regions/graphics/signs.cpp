/*
 * Decides whether a small drawing takes the place of a word: its size is checked first, then the
 * graphics touching it, then the text lines across the column, and any of these checks may reject
 * it.
 */
#include "ks/regions/graphics/signs.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

bool IsSmall(const zqRegionPage& page, const zqRect& rect, zqAxes axes) {
  constexpr int32_t kHighest = 2, kWidest = 4;  // lines
  return segm::Length(axes.Flow(rect)) <= kHighest * page.avgLineSize &&
         axes.ColumnSize(rect) <= kWidest * page.avgLineSize;
}

}  // namespace

bool StandsForWord(const zqRegionPage& page, const zqElemIndex& index, const zqGraphicElem& element) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  if (!IsSmall(page, element.rect, axes)) return false;
  // The rules and the tint of the row say nothing, and a sign may have several parts, but is no mere rule.
  bool isRule = element.IsLine();
  for (const zqGraphicElem* other : index.Near(Inflated(element.rect, 1))) {
    if (other == &element || !RectsOverlap(other->rect, Inflated(element.rect, 1))) continue;
    if (IsSmall(page, other->rect, axes)) {
      // One small neighbour is enough to make a lone line part of a sign, as the strokes of an
      // arrow are.
      isRule = false;
    } else if (!other->IsLine() && !(IsFilled(other->cso) && other->rect.Contains(element.rect, 100))) {
      return false;
    }
  }
  if (isRule) return false;

  const zqSegm own = axes.Flow(element.rect);
  bool inRow = false;
  const auto isOnIt = [&](const zqTxtLn& line) {
    const zqRect& place = line.cso->m_visRect;
    const zqSegm row = axes.Flow(place);
    inRow |= line.IsFree() && line.IsTxtLine() && !line.IsRunningText() &&
             (own.IsValInside(segm::Middle(row)) || row.IsValInside(segm::Middle(own)));
    return RectsOverlap(place, element.rect);
  };
  // The search must run before inRow is read, since isOnIt sets it on the way; with the operands
  // swapped the answer would be false for every drawing.
  return !AnyLineNear(page, axes.Rect(axes.Column(page.textRect), own), isOnIt) && inRow;
}
