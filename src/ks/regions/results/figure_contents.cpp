#include "ks/regions/results/figure_contents.h"

#include "foundation/rect_index.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/post_process.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "model/cso_types.h"

namespace {

/// A chart or diagram of many parts that has text of its own keeps its caption too.
bool KeepsItsText(const zqGraphicElem& figure) {
  constexpr int32_t kMany = 8;
  const int32_t inside = figure.crossedLineCount, moved = figure.captionLineCount;
  return figure.componentCount > kMany && (inside > kMany || (moved > 0 && inside - moved > 1));
}

}  // namespace

int16_t MergeEnclosedGraphics(zqRegionPage& page) {
  constexpr int32_t kLoose = zqGrVertLine | zqGrHorzLine | zqGrTextBox | zqGrReserved | zqGrImage |
                             zqGrOther | zqGrHorzArrow | zqGrVertArrow | zqGrCheckBox | zqGrAnnotFrame |
                             zqGrFrame | zqGrArtifact | zqGrDifficult;
  OneDSet figuresX, figuresY;
  if (CountPrincipalElems(page, zqGrFigure, 0, zqAnyDrawing, &figuresX, &figuresY) == 0) return page.status;
  std::vector<zqGraphicElem*> figures;
  zqRectIndex places;
  for (zqGraphicElem& figure : Principals(page)) {
    if (figure.grType != zqGrFigure || figure.outline.GetComplex().IsEmpty()) continue;
    places.Add(static_cast<int32_t>(figures.size()), figure.outline.GetComplex().BoundRect());
    figures.push_back(&figure);
  }
  for (zqGraphicElem& element : Principals(page)) {
    if (!element.ContainsSubType(kLoose) || !figuresX.Contains(element.rect.XProj()) ||
        !figuresY.Contains(element.rect.YProj()))
      continue;
    for (const int32_t near : places.Near(element.rect)) {
      zqGraphicElem& figure = *figures[static_cast<size_t>(near)];
      if (!figure.outline.GetComplex().Contains(element.rect, 100)) continue;
      if (!Succeeded(page, MergeGrElems(page, element, figure))) return page.status;
      break;
    }
  }
  return page.status;
}

bool MakeRegionsOfFigureText(zqRegionPage& page) {
  bool made = false;
  for (const zqTxtLn& line : page.lines) {
    if (line.containerCSO != nullptr || !line.movedToFigure || line.figureNumb < 0) continue;
    zqGraphicElem* figure = GetFigureFromNumber(page, line.figureNumb);
    if (figure == nullptr || KeepsItsText(*figure)) continue;
    zqTxtLnSelector selector;
    selector.figTextOnly = true;
    selector.figureNumb = figure->id;
    zqRegCandidate* region;
    if (MakeRegAndPutInList(page, page.regionList.get(), selector, &region, true) != zqStatusOK) break;
    if (region == nullptr) continue;
    region->fromFigure = true;
    region->origin = zqRegFigureText;
    region->sourceFigure = figure->id;
    region->state = zqRegFinal;
    region->confidence = 100;
    region->columnNumb = figure->columnNumber;
    figure->figureOrigin = zqFigTextTakenOut;
    figure->firstLine = figure->lastLine = -1;
    figure->captionLineCount = 0;
    ContractFigure(page, figure);
    made = true;
  }
  return made;
}
