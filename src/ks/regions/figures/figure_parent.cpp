/*
 * Finds the text region that a figure belongs to, or answers null when it stands by itself.
 * FindFigureParent first lets a large image prove that it is a block of its own, for which
 * NegligibleIntersectionWithText gathers how it meets the regions. Any other figure, or an image
 * that fails this proof, is tried against the enabled candidates in list order, and the first that
 * fits is taken. The overlap tests may calculate the figure's outline on the way, so figure and
 * page can change.
 */
#include "ks/regions/figures/figure_parent.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_overlap.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/shapes.h"

namespace {

/// A large figure that has less than half of the text's width, and stands out of it.
bool StandsBeyondText(const zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr int32_t kInText = 90;  // percent
  // Figures up to an eighth of the page are never taken to stand out.
  if (!IsQuarterTurn(page.pageOrientation) || figure.rect.Area() <= page.pageRect.Area() / 8) return false;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm text = axes.Column(page.textRect), own = axes.Column(figure.rect);
  // Two conditions across the columns: less than 90 percent of the figure's width lies within the
  // text, and the shared width is at most half of the text's.
  return !text.Contains(own, kInText) && text.OverlapSize(own) <= segm::Length(text) / 2;
}

/// A picture in a long text that covers no more than a few characters of it.
bool CoversFewCharacters(const zqGraphicElem& figure, const zqRegCandidate& region) {
  constexpr int32_t kLongText = 12;  // lines
  constexpr int32_t kFewLines = 4;
  // A thinnest line of 10 gives a side of 20, so up to 400 units of crossed line area are
  // forgiven.
  const double side = 2.0 * region.minThickness;
  return figure.csoType == zqTypeImage && region.lineCount > kLongText &&
         figure.partlyCoveredLineCount + figure.crossedLineCount <= kFewLines && figure.crossedLineArea > 0 &&
         static_cast<double>(figure.crossedLineArea) <= side * side;
}

bool WrapsOrPokes(const zqRegionPage& page, const zqComplex& shape, const zqRegCandidate& region) {
  int32_t percent = 0;
  zqComplex rest;
  // The second rating is only made when the first is not convincing. What is left of the region is
  // not asked for here.
  return L_ShapedFigureAroundTextReg(page, shape, region, percent) > zqWrapsOrPokes ||
         FigurePenetratesTextReg(page, shape, region, percent, false, rest) > zqWrapsOrPokes;
}

/// A narrow picture at one side of a text that is nearly as wide as the page's.
bool IsInset(const zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& region) {
  if (region.commonOrientation != page.pageOrientation) return false;
  const zqAxes axes{AreLinesHorizontal(page.pageOrientation, page.pageWritingMode)};
  const zqSegm own = axes.Column(figure.rect), lines(region.alongProjs.Start(), region.alongProjs.End());
  // Lines of 12 at most and 10 on average give a reach of 42. The figure must start or end within
  // that distance of the text's edge, and one that sticks out beyond the edge qualifies too.
  const int64_t reach = region.maxThickness + 3 * int64_t{region.avgThickness};
  return segm::Length(lines) > zqScaled(axes.ColumnSize(page.textRect), 3, 4) &&
         segm::Length(own) < zqScaled(segm::Length(lines), 3, 4) &&
         (int64_t{own.start} - lines.start < reach || int64_t{lines.end} - own.end < reach);
}

/// Whether a large picture is a block of the page, although it may touch regions.
bool BigImageStandsAlone(zqRegionPage& page, zqGraphicElem& figure, const zqComplex& shape, bool keepInset) {
  zqTextIntersection overlap;
  if (NegligibleIntersectionWithText(page, figure, page.regionList.get(), overlap)) return true;
  // No overlap at all was answered above, so a missing region means that two or more are touched,
  // and no single one can be judged.
  if (overlap.region == nullptr) return false;
  if (overlap.beyondText) return true;
  int32_t compactness = 0;
  ComplexIsCompact(shape, compactness);
  // The ratings of wrapping and poking are only asked for when the shape is loose enough, no text
  // lines lie in the figure's outline, and the figure is not mostly within the region.
  if (compactness <= zqMostCompactnessToPoke && overlap.withLines == 0 &&
      !overlap.region->complex.BoundRect().Contains(figure.rect, zqMostInsideToPoke) &&
      WrapsOrPokes(page, shape, *overlap.region))
    return true;
  // With keepInset a picture at the side of a wide text is not set apart here, so it can still
  // find its parent.
  return !keepInset && IsInset(page, figure, *overlap.region);
}

/// The two share no more than a sliver, thinner than a line.
bool MerelyGrazes(const zqGraphicElem& figure, const zqRegCandidate& region) {
  const zqRect& bounds = region.complex.BoundRect();
  zqRect common;
  // Also keeps the divisions below from meeting a zero.
  if (!zqRect::Intersection(figure.rect, bounds, common) || ShorterSide(common) <= 1) return true;
  const int32_t times = std::min(ShorterSide(bounds), ShorterSide(figure.rect)) / ShorterSide(common);
  // With an average line of 12, a common strip of 5 and a shorter side of 60, times is 12 and the
  // contact is a graze. A shorter side of 30 gives 6, which is enough only if the figure covers no
  // lines.
  return ShorterSide(common) < region.avgThickness && times > (CoveredLineCount(figure) == 0 ? 4 : 8);
}

/// Whether a figure across a gutter has most of its width in the region, or takes half of the region's.
bool LiesMostlyInColumn(const zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& region) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm own = axes.Column(figure.rect), column = axes.Column(region.complex.BoundRect());
  // The easier condition decides: for a figure 240 wide and a column of 400, more than 160 must be
  // shared, two thirds of the figure, and not 200.
  return own.OverlapSize(column) > std::min(zqScaled(segm::Length(own), 2, 3), segm::Length(column) / 2);
}

}  // namespace

bool NegligibleIntersectionWithText(zqRegionPage& page, zqGraphicElem& figure, const zqList* regions,
                                    zqTextIntersection& overlap) {
  // Discards what the caller's structure held. beyondText starts from the page's text as a whole
  // and can only be withdrawn in the loop.
  overlap = {.beyondText = StandsBeyondText(page, figure)};
  int32_t lineLength = 0;
  for (zqRegCandidate& region : zqEnabledCandidates(regions)) {
    // Text that was taken out of this very figure does not count as foreign to it.
    const bool ownText = region.fromFigure && region.sourceFigure == figure.id;
    if (ownText || !FigOverlapsReg(page, figure, region, true)) continue;
    // Set for the first region and cleared by the second, so it is only there when exactly one
    // overlaps.
    overlap.region = ++overlap.count == 1 ? &region : nullptr;
    overlap.withLines += TextlinesInsideFigure(page, figure, &region) > 0;
    const zqAxes axes = AxesOf(region.commonOrientation);
    lineLength = axes.ColumnSize(region.complex.BoundRect());
    zqRect common;
    zqRect::Intersection(figure.rect, region.complex.BoundRect(), common);
    overlap.area += static_cast<int64_t>(common.Area());
    overlap.maxThickness = std::max(overlap.maxThickness, ShorterSide(common));
    // A contact wider than four of the region's thickest lines means that the figure does reach
    // into the text.
    if (axes.ColumnSize(common) > 4 * int64_t{region.maxThickness}) overlap.beyondText = false;
  }
  const auto area = static_cast<int64_t>(figure.rect.Area());
  // For a figure of 8000 units, less than 1000 shared is negligible. Less than 1600 also is, if
  // the contact is thinner than a 16th of the line length, as under 20 for lines of 320.
  return overlap.count == 0 || overlap.area < area / 8 ||
         (overlap.area < area / 5 && overlap.maxThickness < lineLength / 16) ||
         (overlap.region != nullptr && CoversFewCharacters(figure, *overlap.region));
}

zqRegCandidate* FindFigureParent(zqRegionPage& page, zqGraphicElem& figure, bool keepInset) {
  // Cleared for the search; the region found is only passed back as the answer and not stored
  // here.
  figure.parentRegion = nullptr;
  const zqComplex& outline = figure.outline.GetComplex();
  const zqComplex& shape = figure.IsFigureOrBlock() && !outline.IsEmpty() ? outline : figure.location;
  if (ItIsBigImage(page, figure) && BigImageStandsAlone(page, figure, shape, keepInset)) return nullptr;

  // Exactly one separator must be crossed. A figure across several is handled like any other.
  const bool acrossOneGutter = IsQuarterTurn(page.pageOrientation) && figure.grType == zqGrFigure &&
                               RectObstructsSeparators(page, shape.BoundRect(), page.pageSeparators) == 1;
  for (zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    // Candidates on a stamp layer are not considered, nor those with a mere sliver in common.
    if (region.stampLayer != 0 || MerelyGrazes(figure, region)) continue;
    const bool besideColumn =
        acrossOneGutter && region.commonOrientation == page.pageOrientation && region.columnNumb >= 0;
    // Beside a gutter the column with enough of the figure's width qualifies. In the other cases a
    // post-processed figure gets no parent.
    if (besideColumn ? !LiesMostlyInColumn(page, figure, region) : figure.figureOrigin == zqFigPostProcessed)
      continue;
    // For a figure across a gutter its own area may decide instead of the outline. One that
    // obstructs separators is refused by a region that has a column number.
    if (FigOverlapsReg(page, figure, region, !besideColumn) &&
        (figure.obstructedSeparators <= 0 || region.columnNumb < 0))
      return &region;
  }
  return nullptr;
}
