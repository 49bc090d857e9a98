#include "ks/regions/figures/figure_tools.h"

#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

std::span<zqTxtLn> LinesBetween(zqRegionPage& page, int32_t first, int32_t last) {
  last = std::min(last, page.LineCount() - 1);
  if (first < 0 || last < first) return {};
  return {page.lines.begin() + first, page.lines.begin() + last + 1};
}

const zqComplex& VisibleShape(const zqGraphicElem& element) {
  return element.cso != nullptr ? *element.cso->GetComplex(zqPathVisible) : element.location;
}

std::vector<int32_t> SelectLinesInRect(const zqRegionPage& page, const zqTxtLnSelector& selector) {
  std::vector<int32_t> picked;
  if (!selector.rectToCheck.IsValid()) return picked;
  for (int32_t i : LinesNear(page, selector.rectToCheck)) {
    // A bullet is judged by its line, wherever it lies itself.
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if ((line.bulletOwner >= 0 && line.bulletOwner != i) || !line.SelectIt(selector)) continue;
    picked.push_back(i);
    if (line.charBulletLine >= 0 && line.charBulletLine != i) picked.push_back(line.charBulletLine);
  }
  std::ranges::sort(picked);
  return picked;
}

void SetAreaToCheck(zqTxtLnSelector& selector, const zqComplex& area, int32_t percent) {
  if (area.GetNumberOfEntries() == 1) {
    selector.rectToCheck = area.BoundRect();
    selector.checkMode = percent;
  } else {
    selector.SetComplexToCheck(&area, percent);
  }
}
