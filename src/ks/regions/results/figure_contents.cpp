#include "ks/regions/results/figure_contents.h"

#include <cwchar>
#include <cwctype>
#include <set>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/common/texts.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/figures/post_process.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "model/cso_types.h"

namespace {

/// A chart or diagram of many parts keeps the text that is its own.
bool KeepsItsText(const zqGraphicElem& figure) {
  constexpr int32_t kMany = 8;
  const int32_t inside = figure.crossedLineCount, moved = figure.captionLineCount;
  return figure.componentCount > kMany && (inside > kMany || (moved > 0 && inside - moved > 1));
}

/// Such as "Figure 3: Rain in June".
bool BeginsCaption(const zqTxtLn& line) {
  constexpr size_t kShortestWord = 3;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line.cso));
  const std::wstring_view words = View(text);
  const size_t number = words.find(L' ') + 1, title = words.find(L' ', number) + 1;
  return number > kShortestWord && title > 0 && IsLetter(words[0]) && !IsNoCapital(words[0]) &&
         std::iswdigit(static_cast<wint_t>(words[number])) != 0 &&
         std::wcschr(L".:", words[title - 2]) != nullptr;
}

zqRect DrawnPartOf(const zqGraphicElem& figure) {
  zqRect drawn = figure.cso->m_visRect;
  for (const zqGraphicElem* component : figure.components) drawn.Enclose(component->cso->m_visRect);
  return drawn;
}

/// Leaves a figure its labels: of its text, only a caption beside the drawing is marked as moved into it,
/// with the lines of that size that follow.
void MarkCaptionOnly(zqRegionPage& page, const zqGraphicElem& figure) {
  const zqRect drawn = DrawnPartOf(figure);
  const zqTxtLn* caption = nullptr;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb != figure.id || !line.IsFree()) continue;
    const bool beside = line.IsTxtLine() && !RectsOverlap(line.cso->m_visRect, drawn);
    if (beside && BeginsCaption(line)) caption = &line;
    if (!beside || (caption != nullptr && line.fontHeight != caption->fontHeight)) caption = nullptr;
    line.movedToFigure = caption != nullptr;
  }
}

/// The drawing with the labels that are left.
void FitOutline(zqRegionPage& page, zqGraphicElem& figure) {
  zqRect bounds = DrawnPartOf(figure);
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb == figure.id) bounds.Enclose(line.cso->m_visRect);
  }
  bounds.ClipTo(page.pageRect);
  Succeeded(page, figure.outline.Set(bounds));
  figure.outlineSet = true;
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
  std::set<const zqGraphicElem*> labelled;
  for (const zqGraphicElem& figure : Principals(page)) {
    if (!figure.IsGrFigure() || !KeepsItsText(figure)) continue;
    labelled.insert(&figure);
    MarkCaptionOnly(page, figure);
  }
  bool made = false;
  for (const zqTxtLn& line : page.lines) {
    if (line.containerCSO != nullptr || !line.movedToFigure || line.figureNumb < 0) continue;
    zqGraphicElem* figure = GetFigureFromNumber(page, line.figureNumb);
    if (figure == nullptr) continue;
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
    figure->captionLineCount = 0;
    if (labelled.contains(figure)) {
      FitOutline(page, *figure);
    } else {
      figure->firstLine = figure->lastLine = -1;
      ContractFigure(page, figure);
    }
    made = true;
  }
  return made;
}
