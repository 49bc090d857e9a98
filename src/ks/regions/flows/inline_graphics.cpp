/*
 * Scores graphics by how much they sit in a line of text like a character. Each graphic is first
 * tried as a formula, which gets full marks. Otherwise a small one that is clear of the lines is
 * scored by gap, row and size against the first level or quarter-turned candidate of the complex
 * list whose box holds it. The score is stored in the graphic, and those that reach the page's
 * threshold are counted.
 */
#include "ks/regions/flows/inline_graphics.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"

namespace {

// --- Graphics in a line

/// How close the candidate's text comes on the nearer side.
int32_t GapScore(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  const zqSegm own = axes.Column(element.rect), room = axes.Column(element.FreeSpace());
  const zqSegm width = axes.Column(candidate.complex.BoundRect());
  // Keeps this value when the free space reaches both edges of the candidate, so that no text
  // limits it, and then scores 0. With lines of 10, a gap of 20 scores 100 and one of 50 scores
  // 50.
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
  // The row found is the first that ends past the graphic's start. It must be met and the one
  // after it must not, so a graphic across two rows scores 0.
  if (row == end || !meets(*row) || (row + 1 != end && meets(row[1]))) return 0;
  const int32_t size = LengthOf(own), outside = size - LengthOf(segm::Common(own, *row));
  if (Times(outside, 4) <= size) return zqRamp(outside, {0, 100}, {size / 4, kNearlyInRow});
  // A graphic 40 high over the whole of a row of 20 has 20 outside, more than a quarter of itself.
  // Between 10 for 75 and 40 for 0, that gives 50.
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

/// Whether a line of text ends or goes on beside the middle of a picture, as with a formula that was set as
/// one. Its box has room above and below.
bool IsFormula(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kHighest = 3;  // times the font
  constexpr int32_t kOn = 20;      // percent of a label
  const zqRect& place = element.rect;
  return element.componentCount == 1 && element.cso->IsOfType(zqAnyPicture) &&
         AnyLineNear(page, Inflated(place, page.avgLineSize / 2), [&](const zqTxtLn& line) {
           const zqAxes axes = AxesOf(line.orientation);
           const zqRect& text = line.cso->m_visRect;
           return line.IsTxtLine() && axes.FlowSize(place) <= kHighest * line.fontHeight &&
                  axes.Flow(text).IsValInside(segm::Middle(axes.Flow(place))) &&
                  !axes.Column(place).Contains(axes.Column(text), kOn);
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
    const bool formula = IsFormula(page, element);
    // A formula is spared these limits. With lines of 20, other graphics may cover 800 at most;
    // the product is taken in 64 bits so that it can't overflow.
    if (!formula && (element.rectArea > 2 * int64_t{line} * line || !text.Contains(element.rect, 100) ||
                     element.crossedLineArea > 0 || element.overlappedLineCount > 0))
      continue;
    const int32_t score = formula ? 100 : InlineScore(page, element);
    // A graphic that scores nothing keeps the inlineScore that it had.
    if (score <= 0) continue;
    element.inlineScore = score;
    if (score >= page.inlineThreshold) ++count;
  }
  return count;
}
