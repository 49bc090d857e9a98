#include "ks/regions/captions/region_captions.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_parent.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/figures/surroundings.h"
#include "ks/regions/graphics/text_relation.h"

namespace {

/// Of the text that a caption is set off from.
constexpr int32_t kFewestLines = 10;
/// How far from its figure a caption may reach, in line sizes.
constexpr int64_t kCaptionReach = 3;

/// The stretch of this length that is read next after an extent.
zqSegm StretchAfter(const zqRegionPage& page, const zqSegm& extent, int64_t length) {
  return ReadsBackwards(page.pageOrientation) ? zqSegm(zqClampCoord(extent.start - length), extent.start)
                                              : zqSegm(extent.end, zqClampCoord(extent.end + length));
}

/// Whether the first row is a single line, nearer to the figure than to the rows after it, and set off from
/// these by more than they are from each other.
bool BeginsWithCaption(const zqRegionPage& page, const zqRegCandidate& region, int32_t distanceFromFigure) {
  const bool backwards = ReadsBackwards(page.pageOrientation);
  const OneDSet &rows = region.crossProjs, &gaps = region.crossGaps;
  const int64_t row = segm::Length(backwards ? rows.GetLastSegm() : rows.GetFirstSegm());
  const int32_t gap = segm::Length(backwards ? gaps.GetLastSegm() : gaps.GetFirstSegm());
  const int32_t usualGap = gaps.SumLength() / std::max(1, gaps.Count());
  return row > 0 && 7 * row <= 8 * int64_t{region.minThickness} && distanceFromFigure <= gap / 2 &&
         gap >= zqScaled(usualGap, 3, 2);
}

/// The region just after the figure, and as wide, that begins with its caption; or null.
const zqRegCandidate* FindCaptionHoldingRegion(const zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr int32_t kSameWidth = 90;  // percent
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm width = axes.Column(figure.rect), height = axes.Flow(figure.rect);
  const zqSegm window = StretchAfter(page, height, kCaptionReach * page.avgLineSize);
  for (const zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    if (region.commonOrientation != page.pageOrientation || region.headerFooter != 0 ||
        region.lineBands < kFewestLines)
      continue;
    const zqSegm lines = axes.Column(region.complex.BoundRect()),
                 rows = axes.Flow(region.complex.BoundRect());
    if (segm::Overlap(rows, window) && !segm::Overlap(rows, height) && width.Contains(lines, kSameWidth) &&
        lines.Contains(width, kSameWidth) && BeginsWithCaption(page, region, rows.DistFrom(height)))
      return &region;
  }
  return nullptr;
}

const zqRegCandidate* RegionWithCaptionOf(zqRegionPage& page, zqGraphicElem& figure) {
  const zqRegCandidate* parent =
      figure.parentRegion != nullptr ? figure.parentRegion : FindFigureParent(page, figure, true);
  if (parent == nullptr) return FindCaptionHoldingRegion(page, figure);
  return IsPagewide(page, parent->complex.BoundRect(), true, true) ? parent : nullptr;
}

/// The only line of the region just after the figure, if it keeps to the figure's width; else -1.
int32_t FindCaptionLine(const zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& region) {
  constexpr int32_t kInside = 90;  // percent
  if (region.commonOrientation != page.pageOrientation || region.lineCount < kFewestLines ||
      region.complex.GetNumberOfEntries() != 1)
    return -1;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect& bounds = region.complex.BoundRect();
  const zqSegm width = axes.Column(figure.rect), lines = axes.Column(bounds);
  // The figure stands against one side of the text.
  if (std::min(int64_t{width.start} - lines.start, int64_t{lines.end} - width.end) > region.avgThickness)
    return -1;

  zqSegm after = StretchAfter(page, axes.Flow(figure.rect), kCaptionReach * region.minThickness);
  if (ReadsBackwards(page.pageOrientation)) {
    after.start = std::max(after.start, axes.Flow(bounds).start);
  } else {
    after.end = std::min(after.end, axes.Flow(bounds).end);
  }
  zqTxtLnSelector selector = SelectorFor(region);
  selector.rectToCheck = axes.Rect(lines, after);
  selector.checkMode = kInside;
  const std::vector<int32_t> found = SelectLinesInRect(page, selector);
  if (found.size() != 1) return -1;
  return axes.Rect(width, after).Contains(page.lines[static_cast<size_t>(found[0])].CombinedFrame(), kInside)
             ? found[0]
             : -1;
}

}  // namespace

int32_t AttachCaptionsToFinalRegions(zqRegionPage& page) {
  constexpr uint64_t kPartOfText = 10;
  const uint64_t smallest = page.textRect.Area() / kPartOfText;
  if (!IsQuarterTurn(page.pageOrientation) ||
      CountPrincipalElems(page, zqGrFigure, static_cast<int64_t>(smallest), zqAnyDrawing, nullptr, nullptr) ==
          0)
    return 0;
  int32_t count = 0;
  for (zqGraphicElem& figure : Principals(page)) {
    if (figure.grType != zqGrFigure || figure.captionLineCount != 0 || figure.rect.Area() < smallest ||
        !ItIsBigImage(page, figure))
      continue;
    if (const zqRegCandidate* region = RegionWithCaptionOf(page, figure))
      AttachOneTextLineToFigure(page, figure, FindCaptionLine(page, figure, *region), count);
  }
  return count;
}
