#pragma once
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "foundation/onedset.h"
#include "foundation/rect.h"
#include "ks/common/geometry.h"

// The words in which the rules about white space speak of rectangles and projections. All lengths are engine
// units.
namespace wst {

/// The smallest line height of a set without lines, and the top of nothing.
inline constexpr int32_t kUnmeasured = 0x7FFF;

/// A rectangle that the rules can add up and multiply in 32 bits: one far off the page is drawn nearer, and
/// one with an unset side is an empty one above the page.
inline zqRect Tamed(const zqRect& r) {
  constexpr int32_t kNowhere = -16657, kFarthest = 1 << 20;
  if (r.top == zqUnsetCoord || r.bottom == zqUnsetCoord || r.left == zqUnsetCoord || r.right == zqUnsetCoord)
    return {kNowhere, kNowhere, kNowhere, kNowhere};
  const auto near = [=](int32_t v) { return std::clamp(v, -kFarthest, +kFarthest); };
  return {near(r.top), near(r.bottom), near(r.left), near(r.right)};
}

inline int32_t Apart(int32_t a, int32_t b) { return std::abs(a - b); }
using segm::Length;
using segm::Middle;  // where the separator of a gap stands

/// Whether two cells begin at one place, end there, or share their middle.
inline bool AreSetAlike(const zqSegm& a, const zqSegm& b, int32_t tolerance) {
  return Apart(a.start, b.start) <= tolerance || Apart(a.end, b.end) <= tolerance ||
         Apart(Middle(a), Middle(b)) <= tolerance;
}

/// Touching is no overlap, and an empty rectangle overlaps nothing.
inline bool Overlap(const zqSegm& a, const zqSegm& b) {
  return std::max(a.start, b.start) < std::min(a.end, b.end);
}
inline bool Overlap(const zqRect& a, const zqRect& b) { return RectsOverlap(a, b); }
inline bool Holds(const zqSegm& outer, const zqSegm& inner) { return segm::Covers(outer, inner); }
inline bool Holds(const zqRect& outer, const zqRect& inner) {
  return Holds(outer.YProj(), inner.YProj()) && Holds(outer.XProj(), inner.XProj());
}
inline bool InColumn(const zqRect& r, const zqSegm& column) { return Holds(column, r.XProj()); }
inline bool TouchesEdge(const zqRect& r, const zqRect& sheet) {
  return r.top == 0 || r.left == 0 || r.bottom == sheet.bottom || r.right == sheet.right;
}

inline zqRect RectOver(const zqSegm& y, const zqSegm& x) { return {y.start, y.end, x.start, x.end}; }
/// An empty rectangle adds nothing.
inline void Grow(zqRect& bounds, const zqRect& r) {
  if (!bounds.IsValid())
    bounds = r;
  else if (r.IsValid())
    bounds.Enclose(r);
}

// Separators are one unit thick.
inline zqRect RowSeparator(int32_t y, const zqRect& across) { return {y, y + 1, across.left, across.right}; }
inline zqRect ColumnSeparator(int32_t x, const zqRect& along) { return {along.top, along.bottom, x, x + 1}; }

inline zqSegm Extent(const OneDSet& set) { return {set.Start(), set.End()}; }
/// The gap between the segments n and n + 1.
inline zqSegm GapAfter(const OneDSet& set, int32_t n) {
  return {set.GetSegm(n).end, set.GetSegm(n + 1).start};
}
inline OneDSet Gaps(const OneDSet& set) {
  OneDSet gaps;
  set.GetAllGaps(&gaps);
  return gaps;
}
inline OneDSet United(OneDSet a, const OneDSet& b) {
  a += b;
  return a;
}
/// With all gaps of at most maxGap closed.
inline OneDSet CombineSegments(OneDSet set, int32_t maxGap) {
  set.CloseSmallGaps(maxGap);
  return set;
}

}  // namespace wst
