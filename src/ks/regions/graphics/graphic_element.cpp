#include "ks/regions/graphics/graphic_element.h"

#include "model/cso.h"

zqComplex* zqGraphicElem::GetLocationPtr() {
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
