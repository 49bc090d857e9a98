/*
 * Measures how a graphic element lies to text and to other rectangles, chooses the area that
 * stands for it, and walks element lists. The methods work on the element's own counts, rectangle
 * and outlines, which must be filled in beforehand. The list walk passes over components, so
 * callers see one element for each group.
 */
#include "ks/regions/graphics/graphic_element.h"

#include "ks/common/directions.h"
#include "model/cso.h"

bool zqGraphicElem::SignifTextOverlapping() const {
  constexpr int64_t kTolerancePercent = 40;
  if (crossedLineCount > 0) return true;
  // The product avoids a division, so two zero areas give false. With 100 of overlapped area, 41
  // crossed is enough and 40 is not.
  return partlyCoveredLineCount != 0 && crossedLineArea * 100 > textOverlapArea * kTolerancePercent;
}

int32_t zqGraphicElem::DistFromEdgeToRect(zqDirection side, const zqRect& other) const {
  switch (side) {
    case zqDirTop:
      return zqClampCoord(int64_t{rect.top} - other.bottom);
    case zqDirLeft:
      return zqClampCoord(int64_t{rect.left} - other.right);
    case zqDirRight:
      return zqClampCoord(int64_t{other.left} - rect.right);
    default:
      return zqClampCoord(int64_t{other.top} - rect.bottom);
  }
}

int32_t zqGraphicElem::EffectiveDistFromEdgeToRect(int32_t orientation, zqDirection side,
                                                   const zqRect& other) const {
  if (!IsQuarterTurn(orientation)) return INT32_MAX;
  // Each quarter turn of the text moves a side one place on.
  constexpr zqDirection kSides[] = {zqDirTop, zqDirLeft, zqDirBottom, zqDirRight};
  // Upright text leaves the side alone. With orientation 1, the top becomes place 0 + 1, the
  // page's left; with orientation 3, the left wraps round to the top.
  const int32_t place = side == zqDirTop ? 0 : side == zqDirLeft ? 1 : side == zqDirRight ? 3 : 2;
  return DistFromEdgeToRect(kSides[(place + orientation) % 4], other);
}

int16_t zqGraphicElem::SetOutlineRect(const zqRect& shape) {
  outlineSet = true;
  return outline.GetComplex().Set(shape);
}

zqComplex* zqGraphicElem::GetLocationPtr() {
  // The element's own outline wins over its location, and the page object's outline comes last.
  // Without an object the result is the empty location, not null.
  if (!outline.GetComplex().IsEmpty()) return &outline.GetComplex();
  if (!location.IsEmpty() || cso == nullptr) return &location;
  return &cso->GetOutline(zqPathVisible)->GetComplex();
}

namespace {
zqListElement* PrincipalFrom(zqListElement* element) {
  while (element != nullptr && !zqGraphicElem::Of(element)->IsPrincipal()) element = element->Next();
  return element;
}
}  // namespace

zqListElement* zqGraphicElem::FirstPrincipal(const zqList* list) {
  return list != nullptr ? PrincipalFrom(list->Head()) : nullptr;
}

zqListElement* zqGraphicElem::NextPrincipal(const zqListElement* element) {
  return element != nullptr ? PrincipalFrom(element->Next()) : nullptr;
}
