#include "ks/regions/figures/figure_tools.h"

#include "model/cso.h"

std::span<zqTxtLn> LinesBetween(zqRegionPage& page, int32_t first, int32_t last) {
  last = std::min(last, page.LineCount() - 1);
  if (first < 0 || last < first) return {};
  return {page.lines.begin() + first, page.lines.begin() + last + 1};
}

const zqComplex& VisibleShape(const zqGraphicElem& element) {
  return element.cso != nullptr ? *element.cso->GetComplex(zqPathVisible) : element.location;
}

void SetAreaToCheck(zqTxtLnSelector& selector, const zqComplex& area, int32_t percent) {
  if (area.GetNumberOfEntries() == 1) {
    selector.rectToCheck = area.BoundRect();
    selector.checkMode = percent;
  } else {
    selector.SetComplexToCheck(&area, percent);
  }
}
