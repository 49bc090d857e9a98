#include "ks/regions/results/confidence.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"

// How sure region finding is of a region or figure. A region with the lines of a whole column, or as wide as
// the page, is a sure one; figures over it and the looks of a table speak against it.

namespace {

int32_t EvalFigureOverlap(const zqRegionPage& page, const zqRegCandidate& candidate) {
  const uint64_t area = candidate.complex.Area();
  uint64_t covered = 0;
  for (const zqGraphicElem& figure : zqPrincipals(page.graphicList.get())) {
    if (figure.grType != zqGrFigure && figure.grType != zqGrBackground) continue;
    if (!RectsOverlap(figure.rect, candidate.complex.BoundRect()) || figure.outline.IsEmpty()) continue;
    covered += figure.outline.GetComplex().OverlapArea(candidate.complex);
  }
  const auto percent = area == 0 ? 0 : static_cast<int32_t>(std::min<uint64_t>(100, 100 * covered / area));
  return percent == 0 ? 0 : zqRamp(percent, {5, 0}, {100, 50});
}

}  // namespace

int32_t EvalStandardTextCapacity(const zqRegionPage& page, int32_t regionCount) {
  constexpr int32_t kFewLines = 16;
  const int32_t lines = regionCount > 1 ? page.LineCount() / regionCount : page.LineCount();
  return lines > kFewLines ? 2 * lines / 3 : lines;
}

int32_t TextCapacityCompon(const zqRegionPage& page, const zqRegCandidate& candidate, int32_t capacity) {
  constexpr int32_t kLongRegion = 20;                                        // lines
  constexpr int32_t kLeast = 40, kSure = 89, kWide = 50, kMostByWidth = 95;  // percent
  constexpr int32_t kFullWidth = 80;                                         // percent of the page
  int32_t result = 100;
  if (candidate.headerFooter == 0 && candidate.lineCount < kLongRegion)
    result = zqRamp(candidate.lineCount, {0, kLeast}, {capacity, 100});
  if (result > kSure || candidate.commonOrientation != page.pageOrientation ||
      !IsQuarterTurn(page.pageOrientation))
    return result;
  const zqRect& bounds = candidate.complex.BoundRect();
  const bool upright = CountsAsLevel(page.pageOrientation);
  const int64_t pageWidth = LengthAlong(page.pageRect, upright);
  const int32_t width = zqRamp(LengthAlong(bounds, upright), {0, kLeast},
                               {static_cast<int32_t>(kFullWidth * pageWidth / 100), 100});
  return width > kWide ? zqRamp(width, {0, result}, {100, kMostByWidth}) : result;
}

int32_t ColumnCapacityCompon(const zqRegCandidate& candidate, int32_t capacity) {
  return candidate.columnNumb < 0 ? 0 : zqRamp(candidate.lineCount, {0, 50}, {capacity, 100});
}

int32_t EvalConfidenceReg(const zqRegionPage& page, zqRegCandidate& candidate, int32_t regionCount) {
  constexpr int32_t kLikeTable = 70;  // percent
  const int32_t capacity = EvalStandardTextCapacity(page, regionCount);
  const int32_t column = ColumnCapacityCompon(candidate, capacity);
  const int32_t text = TextCapacityCompon(page, candidate, capacity);
  const int32_t figures = EvalFigureOverlap(page, candidate);
  int32_t sure = std::max(0, candidate.confidence);
  if (sure < 100 && column > 0) sure = zqRamp(column, {0, sure}, {100, 100});
  if (sure < 100 && text > 0) sure = zqRamp(text, {0, sure}, {100, 100});
  if (figures > 0) sure = zqRamp(figures, {0, sure}, {100, sure / 4});
  if (candidate.tableLike) {
    sure = zqRamp(kLikeTable, {0, sure}, {100, sure / 2});
    candidate.tableConf = sure / 2;
  }
  candidate.confidence = sure;
  return candidate.tableLike ? kLikeTable : 0;
}

int32_t EvalConfidenceFig(zqGraphicElem& element) {
  switch (element.figureOrigin) {
    case zqFigFromTable:
      element.figureConfidence = 60;
      return element.tableConfidence = 40;
    default:
      element.figureConfidence = element.figureOrigin == zqFigPlain ? 100 : 95;
      return element.figureOrigin;
  }
}
