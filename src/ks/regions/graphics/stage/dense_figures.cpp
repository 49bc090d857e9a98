#include "ks/regions/graphics/stage/steps.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"

namespace {

// Numbers of elements.
constexpr uint32_t kFewestOnPage = 64;
constexpr uint32_t kMostOnPage = 2048;
constexpr int32_t kCrowd = 16;  ///< behind each other, seen along either axis
constexpr size_t kFewestInFigure = 24;

/// The stretches of an axis in which a crowd stands somewhere.
std::vector<zqSegm> CrowdedBands(const zqHistogram& elements) {
  OneDSet taken;
  elements.GetSegments(&taken);
  std::vector<zqSegm> bands;
  for (const zqSegm& band : taken) {
    if (elements.GetMax(&band) >= kCrowd) bands.push_back(band);
  }
  return bands;
}

/// Titles whose letters are drawn stand among the tables of a sheet as close as the parts of a picture do.
bool ReachesTable(const zqRegionPage& page, const zqRect& place) {
  return std::ranges::any_of(page.lines, [&](const zqTxtLn& line) {
    return line.tableNumb >= 0 && RectsOverlap(place, line.cso->m_visRect);
  });
}

int16_t ProcessDenseFigureCandidate(zqRegionPage& page, const zqRect& place) {
  constexpr int32_t kTouches = 5;  // percent of a line
  if (ReachesTable(page, place)) return page.status;
  if (RectsOverlap(place, page.textRect) &&
      CountLinesInRect(page, Inflated(place, page.minLineSize / 2), kTouches) > 0)
    return page.status;
  std::vector<zqGraphicElem*> inside;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || !RectsOverlap(element.rect, place)) continue;
    // The crowd is part of something larger.
    if (!place.Contains(element.rect, 100)) return page.status;
    inside.push_back(&element);
  }
  if (inside.size() < kFewestInFigure) return page.status;

  zqGraphicElem& figure = *inside.front();
  for (zqGraphicElem* element : inside) {
    if (!element->IsGrFigure() && MergeGrElems(page, *element, figure) != zqStatusOK) return page.status;
  }
  figure.grType = zqGrFigure;
  figure.figureOrigin = zqFigDense;
  figure.outline.Set(place);
  GraphicsToTextRelation(page, &figure);
  return page.status;
}

}  // namespace

int16_t DetectGraphicIntensiveSmallFigures(zqRegionPage& page) {
  const uint32_t all = page.graphicList->GetCount();
  if (all < kFewestOnPage || all > kMostOnPage || page.lines.empty() || page.minLineSize <= 0)
    return page.status;

  // Small is what would fit into a margin four times, one way or the other.
  const zqRect &text = page.textRect, &sheet = page.pageRect;
  const int64_t highest = std::max(int64_t{text.top} - sheet.top, int64_t{sheet.bottom} - text.bottom) / 4;
  const int64_t widest = std::max(int64_t{text.left} - sheet.left, int64_t{sheet.right} - text.right) / 4;
  zqHistogram x, y;
  uint32_t small = 0;
  for (const zqGraphicElem& element : Principals(page)) {
    if (element.IsArtifact() || (element.rect.Height() > highest && element.rect.Width() > widest)) continue;
    const zqRect around = Inflated(element.rect, page.minLineSize / 2);
    x += around.XProj();
    y += around.YProj();
    ++small;
  }
  if (small < kFewestOnPage) return page.status;

  const std::vector<zqSegm> rows = CrowdedBands(y);
  for (const zqSegm& column : CrowdedBands(x)) {
    for (const zqSegm& row : rows) {
      if (ProcessDenseFigureCandidate(page, RectOfLine(column, row, true)) != zqStatusOK) return page.status;
    }
  }
  return page.status;
}
