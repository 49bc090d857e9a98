/*
 * Tells whether something stands in the gap between two objects, and in which direction it parts
 * them. Both public questions come down to one test, run for upright obstacles or for level ones.
 * It builds the gap from the two rectangles, then looks in it for the kinds of obstacle that the
 * caller allows. Nothing is changed or kept between calls.
 */
#include "ks/forms/order/obstruction.h"

#include <algorithm>

#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"

namespace {

/// Whether an obstacle of this direction runs through the gap between the two.
bool HaveObstruction(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b,
                     const zqFormObstacles& obstacles, bool horizontal) {
  const zqSegm acrossA = ExtentAcross(a.m_rect, horizontal), acrossB = ExtentAcross(b.m_rect, horizontal);
  // Objects that overlap across this direction leave no gap, so nothing can part them here.
  const zqSegm gap = segm::Between(acrossA, acrossB);
  if (gap.start >= gap.end) return false;

  // The gap where the two face each other; when they do not, the gap beside the one and beside the other.
  zqSegm one = ExtentAlong(a.m_rect, horizontal), other = ExtentAlong(b.m_rect, horizontal);
  // With rows 0 to 50 and 30 to 80, both become 30 to 50, and the two areas below are the same.
  if (segm::Overlap(one, other)) one = other = segm::Common(one, other);
  const zqRect first = RectOfLine(one, gap, horizontal), second = RectOfLine(other, gap, horizontal);
  const auto hits = [&](const zqRect& r) { return RectsOverlap(r, first) && RectsOverlap(r, second); };
  const auto isThird = [&](const zqFormObject* object) { return object != &a && object != &b; };
  const auto anyOf = [&](const zqFormBands& bands, int32_t least = 0) {
    // Searching near the first area is enough, for a hit must overlap both.
    return std::ranges::any_of(bands.Near(first), [&](const zqFormBand& band) {
      // A compared object may itself be a ruling line, and must not part itself from the other.
      return hits(band.rect) && LengthAlong(band.rect, horizontal) >= least &&
             (band.line == nullptr || (isThird(band.line) && obstacles.orths(*band.line)));
    });
  };
  return (obstacles.orths && anyOf(horizontal ? layout.horzOrths : layout.vertOrths)) ||
         anyOf(horizontal ? layout.horzSpaces : layout.vertSpaces, obstacles.spaces) ||
         (obstacles.lines && anyOf(horizontal ? layout.horzLines : layout.vertLines)) ||
         (obstacles.objects != nullptr &&
          std::ranges::any_of(obstacles.objects->Near(first), [&](const zqFormObject* object) {
            return isThird(object) && hits(object->m_rect);
          }));
}

}  // namespace

bool ArePartedInColumns(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b,
                        const zqFormObstacles& obstacles) {
  return HaveObstruction(layout, a, b, obstacles, false);
}

zqObstruction Obstruction(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b,
                          const zqFormObstacles& obstacles) {
  if (ArePartedInColumns(layout, a, b, obstacles)) return zqPartedInColumns;
  // Objects that overlap in both directions end up unobstructed.
  return HaveObstruction(layout, a, b, obstacles, true) ? zqPartedInRows : zqUnobstructed;
}
