/*
 * Sorts shapes into lines, arrows and others, and answers how the page's ruling lines bear on
 * regions and frames. A shape is first judged by its size and then held against the recorded
 * ruling lines: lying wholly inside one makes it a line, bulging from one makes it an arrow. The
 * ruling lines are shared state. Those that a photo's border disables here drop out of the count
 * and of the region test, but the shape test still matches them.
 */
#include "ks/regions/graphics/ruling_lines.h"

#include <cstdlib>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/columns/separators/separator_evidence.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/region_candidate.h"

namespace {

constexpr int32_t kThickestLine = 75;    ///< an eighth of an inch
constexpr int64_t kProlongedRatio = 30;  ///< of length to thickness, from which on anything may be a line

bool IsPlainAndInForce(const zqBeam& beam) { return !beam.disabled && beam.type == zqBeamRuling; }

/// A shape that sits on the ruling line, is fat in its middle and as thin as the line at its ends.
bool IsArrowOn(const zqBeam& carrier, zqGraphicElem& element, bool horizontal) {
  constexpr int32_t kFatEnough = 128;  // units
  // A single rectangle has the same thickness throughout, so it cannot be fat in its middle and
  // thin at its ends.
  if (element.location.IsEmpty() || element.GetLocationPtr()->GetNumberOfEntries() < 2) return false;
  const zqRect bounds = element.location.BoundRect();
  const zqSegm own = ExtentAcross(bounds, horizontal), line = ExtentAcross(carrier.rect, horizontal);
  const int64_t thickness = segm::Length(line);
  const bool sitsOnLine = line.IsValInside(segm::Middle(own)) ||
                          std::abs(int64_t{segm::Middle(own)} - segm::Middle(line)) < thickness / 2;
  if (!sitsOnLine || segm::Length(own) <= std::min(4 * thickness, thickness + kFatEnough)) return false;

  const zqSegm length = ExtentAlong(bounds, horizontal);
  const int32_t quarter = segm::Length(length) / 4;
  zqComplex ends = element.location;
  // The middle half is cut away and only the outer quarters are measured. Of a shape from 0 to
  // 400, the stretch from 100 to 300 goes. If nothing is left, the shape counts as an arrow.
  ends -= RectOfLine({length.start + quarter, length.end - quarter}, own, horizontal);
  return ends.IsEmpty() || LengthAcross(ends.BoundRect(), horizontal) <= thickness + 2;
}

bool IsDiscardedBorder(const zqGraphicElem& element) {
  return element.IsArtifact() && IsBareRectangle(element);
}

}  // namespace

bool IsPhoto(const zqGraphicElem& element) {
  // The kinds are compared whole, so a picture that also carries another bit does not pass.
  return (element.grType == zqGrImage || element.grType == zqGrFigure) && element.csoType == zqTypeImage;
}

bool IsBareRectangle(const zqGraphicElem& element) {
  return element.csoType == zqTypeRect && element.componentCount == 1 && IsStroked(element.cso) &&
         !IsFilled(element.cso);
}

int32_t GraphLineAbsSizeTest(const zqRegionPage& page, const zqRect& rect) {
  const int32_t thickness = ShorterSide(rect);
  if (thickness > kThickestLine || page.minLineSize <= 0) return zqGrOther;
  // With a least line size of 20, a shape 30 thick must be 120 long. This also rules out squares,
  // so the comparison of height and width below is clear-cut.
  if (LongerSide(rect) < int64_t{4} * std::max(page.minLineSize, thickness)) return zqGrOther;
  return rect.Height() > rect.Width() ? zqGrVertLine : zqGrHorzLine;
}

int32_t GraphLinePreTest(const zqRegionPage& page, zqGraphicElem& element) {
  const zqRect& rect = element.rect;
  // Great length makes up for failing the size test: a shape 80 thick passes when longer than
  // 2400. Passing only opens the search below; without a matching ruling line the answer is still
  // zqGrOther.
  if (GraphLineAbsSizeTest(page, rect) == zqGrOther &&
      LongerSide(rect) <= kProlongedRatio * ShorterSide(rect))
    return zqGrOther;
  const bool horizontal = rect.Width() > rect.Height();
  for (const zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    if (beam.type != zqBeamRuling || beam.horizontal != horizontal || beam.vertical == horizontal ||
        !RectsOverlap(beam.rect, rect))
      continue;
    // This comes before the arrow test because a shape wholly inside the ruling line is a piece of
    // it.
    if (beam.rect.Contains(rect, 100)) return horizontal ? zqGrHorzLine : zqGrVertLine;
    // The search ends at the first ruling line that the shape overlaps but neither lies in nor
    // forms an arrow with; later ones are not tried.
    if (!IsArrowOn(beam, element, horizontal)) break;
    const int32_t arrow = horizontal ? zqGrHorzArrow : zqGrVertArrow;
    // An arrow is recorded in the element at once, beside the bits it has, whereas a line is only
    // returned. An unknown element becomes 1 + 256 for a horizontal arrow, so IsLine no longer
    // holds for it.
    element.grType |= arrow;
    return arrow;
  }
  return zqGrOther;
}

int16_t OrthogLinesProjSegms(zqRegionPage& page, bool vertical, bool yProj, const zqRect& rect,
                             OneDSet& set) {
  // Cleared first, so that an unset rectangle yields an empty set and not the caller's old
  // segments.
  set.Clear();
  if (rect.IsValid()) {  // an unset one would stand for the whole page
    Succeeded(page, zqPageEnvironment::ProjectRulingLines(page.rulingLines.get(), vertical, yProj, rect,
                                                          nullptr, &set));
  }
  return page.status;
}

bool RegionHeldTogetherByOrthogLines(zqRegionPage& page, zqRegCandidate& candidate) {
  const zqRect bounds = candidate.complex.BoundRect();
  if (page.rulingLines == nullptr || page.rulingLines->GetCount() == 0 || !bounds.IsValid() ||
      candidate.minThickness <= 0 ||
      CheckVertLinesInsideSeparators(page, &candidate, page.internalSeparators) == 0)
    return false;
  // Lines may stop short of the region's edges by this much at either end: 24 for a least
  // thickness of 12.
  const int64_t slack = int64_t{2} * candidate.minThickness;
  bool across = false, down = false;
  for (const zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    // Lines marked as both horizontal and vertical, or as neither, have no direction to measure
    // along.
    if (beam.disabled || beam.horizontal == beam.vertical || !RectsOverlap(beam.rect, bounds) ||
        (beam.type != zqBeamRuling && beam.type != zqBeamDouble))
      continue;
    const zqSegm line = ExtentAlong(beam.rect, beam.horizontal),
                 region = ExtentAlong(bounds, beam.horizontal);
    if (line.start <= region.start + slack && line.end >= region.end - slack)
      (beam.horizontal ? across : down) = true;
  }
  // One line in each direction is enough, and the two need not meet.
  return across && down;
}

int32_t CountGraphicBeams(const zqRegionPage& page) {
  return static_cast<int32_t>(std::ranges::count_if(BeamsOf(page.rulingLines.get()), IsPlainAndInForce));
}

int32_t DisableFrameOrthLines(zqRegionPage& page, const zqGraphicElem& frame, const zqGraphicElem& image,
                              bool rolesKnown) {
  constexpr int32_t kInFrame = 90;  // percent
  if (!rolesKnown) {
    // When the roles are open, the bare rectangle is the frame and the photo the image, in
    // whichever order they came. The second call skips this test, so a caller that passes true
    // vouches for the roles itself.
    if (IsDiscardedBorder(frame) && IsPhoto(image)) return DisableFrameOrthLines(page, frame, image, true);
    return IsDiscardedBorder(image) && IsPhoto(frame) ? DisableFrameOrthLines(page, image, frame, true) : 0;
  }
  if (!frame.rect.Contains(image.rect, kInFrame)) return 0;
  // Each of the four sides passes through one of two opposite corners.
  const zqRect& r = frame.rect;
  // For a frame 1600 wide and 800 high, the corner boxes are 100 wide and 50 high. They reach
  // inward only, so a ruling line wholly outside the frame does not count.
  const int32_t dy = r.Height() / 16, dx = r.Width() / 16;
  const zqRect topLeft(r.top, r.top + dy, r.left, r.left + dx);
  const zqRect bottomRight(r.bottom - dy, r.bottom, r.right - dx, r.right);
  int32_t count = 0;
  for (zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    if (!IsPlainAndInForce(beam) ||
        !(RectsOverlap(beam.rect, topLeft) || RectsOverlap(beam.rect, bottomRight)))
      continue;
    // Changed in the page's own list, so later steps see it. A repeated call passes over these
    // lines and does not count them again.
    beam.disabled = true;
    ++count;
  }
  return count;
}
