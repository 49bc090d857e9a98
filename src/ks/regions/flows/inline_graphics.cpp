#include "ks/regions/flows/inline_graphics.h"

#include <algorithm>
#include <cstdlib>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/captions/captions.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"
#include "model/cso_types.h"

namespace {

// --- Graphics in a line

/// How close the candidate's text comes on the nearer side.
int32_t GapScore(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  const zqSegm own = axes.Column(element.rect), room = axes.Column(element.FreeSpace());
  const zqSegm width = axes.Column(candidate.complex.BoundRect());
  int32_t gap = INT32_MAX;
  if (room.start > width.start) gap = own.start - room.start;
  if (room.end < width.end) gap = std::min(gap, room.end - own.end);
  const int32_t line = candidate.avgThickness;
  return zqRamp(std::max(0, gap), {Times(line, 2), 100}, {Times(line, 8), 0});
}

/// How well it keeps to one row.
int32_t RowScore(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  constexpr int32_t kNearlyInRow = 75;  // a score
  const zqSegm own = axes.Flow(element.rect);
  const auto meets = [&own](const zqSegm& row) { return segm::Overlap(row, own); };
  const auto end = candidate.crossProjs.end();
  const auto row = std::partition_point(candidate.crossProjs.begin(), end,
                                        [&own](const zqSegm& r) { return r.end <= own.start; });
  if (row == end || !meets(*row) || (row + 1 != end && meets(row[1]))) return 0;
  const int32_t size = LengthOf(own), outside = size - LengthOf(segm::Common(own, *row));
  if (Times(outside, 4) <= size) return zqRamp(outside, {0, 100}, {size / 4, kNearlyInRow});
  return zqRamp(outside, {LengthOf(*row) / 2, kNearlyInRow}, {Times(LengthOf(*row), 2), 0});
}

int32_t InlineScore(const zqRegionPage& page, const zqGraphicElem& element) {
  for (const zqRegCandidate& candidate : zqCandidates(page.complexList.get())) {
    if (!IsQuarterTurn(candidate.commonOrientation) ||
        !candidate.complex.BoundRect().Contains(element.rect, 100))
      continue;
    const zqAxes axes = AxesOf(candidate.commonOrientation);
    const int32_t line = candidate.avgThickness, size = LongerSide(element.rect);
    const int32_t sizeScore = zqRamp(size, {line, 100}, {Times(line, 4), 0});
    return (GapScore(element, candidate, axes) + RowScore(element, candidate, axes) + sizeScore) / 3;
  }
  return 0;
}

// --- Twins

/// A picture with a caption under it.
struct Captioned {
  zqGraphicElem* picture;
  const zqRegCandidate* caption;
};

/// Null for what is no plain picture, or has no caption.
const zqRegCandidate* CaptionOfPicture(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kMostParts = 8, kMostRows = 6;
  if (element.grType != zqGrFigure || element.csoType != zqTypeImage || element.componentCount > kMostParts)
    return nullptr;
  const zqListElement* flow =
      FindPotentialCaptionFlow(page, element, kMostRows, Times(page.avgLineSize, 2), false);
  return flow != nullptr ? &CandidateOf(flow) : nullptr;
}

/// Whether the second picture is as high as the first and stands close beside it, over the caption, with
/// nothing between them.
bool AreTwins(const zqElemIndex& index, const zqGraphicElem& first, const zqGraphicElem& second,
              const zqRegCandidate& caption) {
  constexpr int32_t kWithinReach = 90;  // percent
  const zqAxes axes = AxesOf(caption.commonOrientation);
  const zqSegm one = axes.Column(first.rect), two = axes.Column(second.rect);
  zqSegm reach = Widened(axes.Column(caption.complex.BoundRect()), Times(caption.avgThickness, 2));
  reach.Enclose(one);
  if (!axes.Rect(reach, axes.Flow(first.rect)).Contains(second.rect, kWithinReach)) return false;

  const auto [lower, higher] =
      std::minmax({LengthOf(axes.Flow(first.rect)), LengthOf(axes.Flow(second.rect))});
  const zqRect both = Enclosing(first.rect, second.rect);
  if (higher - lower > higher / 16 || first.rect.Area() + second.rect.Area() < both.Area() * 7 / 8)
    return false;

  const zqRect between = axes.Rect(segm::Between(one, two), axes.Flow(both));
  return !between.IsValid() || std::ranges::none_of(index.Near(between), [&](const zqGraphicElem* other) {
    return other != &first && other != &second && RectsOverlap(other->rect, between);
  });
}

}  // namespace

int32_t EvaluateInlineGraphics(zqRegionPage& page) {
  if (page.lines.empty() || page.graphicList == nullptr) return 0;
  const int32_t line = page.avgLineSize;
  const zqRect text = Inflated(page.textRect, line / 2);
  int32_t count = 0;
  // Components are scored too.
  for (zqGraphicElem& element : PayloadsOf<zqGraphicElem>(page.graphicList.get())) {
    if (element.rectArea > 2 * int64_t{line} * line || !text.Contains(element.rect, 100)) continue;
    if (element.crossedLineArea > 0 || element.overlappedLineCount > 0) continue;
    const int32_t score = InlineScore(page, element);
    if (score <= 0) continue;
    element.inlineScore = score;
    if (score >= page.inlineThreshold) ++count;
  }
  return count;
}

int16_t CombineTwinFigures(zqRegionPage& page, bool* changed) {
  constexpr int32_t kLeastLines = 16;
  *changed = false;
  if (page.textLineCount < kLeastLines || page.flowList->GetCount() == 0 ||
      !IsQuarterTurn(page.pageOrientation))
    return zqStatusOK;
  std::vector<Captioned> pictures;
  for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (const zqRegCandidate* caption = CaptionOfPicture(page, element))
      pictures.push_back({&element, caption});
  }
  if (pictures.size() < 2) return page.status;

  zqElemIndex index(page);
  for (Captioned& first : pictures) {
    if (!first.picture->IsPrincipal() || first.caption == nullptr) continue;
    const auto twin = std::ranges::find_if(pictures, [&](const Captioned& second) {
      return &second != &first && second.caption == first.caption && second.picture->IsPrincipal() &&
             AreTwins(index, *first.picture, *second.picture, *first.caption);
    });
    if (twin == pictures.end()) continue;
    page.status = MergeGrElems(page, *twin->picture, *first.picture);
    if (page.status != zqStatusOK) break;
    *changed = true;
    GraphicsToTextRelation(page, first.picture);
    index.Grown(*first.picture);
    first.caption = CaptionOfPicture(page, *first.picture);
  }
  return page.status;
}
