#pragma once
#include <algorithm>
#include <cstdint>

#include "foundation/mathutil.h"
#include "foundation/rect.h"

// The words in which the rules of all subjects speak of lengths, stretches and rectangles.

inline constexpr int32_t zqUnitsPerInch = 600;
inline constexpr int32_t zqPointsPerInch = 72;

// --- Numbers

/// a × b / c without overflow; 0 when c is.
inline int32_t zqScaled(int64_t a, int64_t b, int64_t c) { return c != 0 ? zqClampCoord(a * b / c) : 0; }

/// A measure, and the score that it earns.
struct zqRampEnd {
  int32_t at;
  int32_t score;
};
/// The score of a measure between two ends; beyond them it stays.
inline int32_t zqRamp(int32_t measure, zqRampEnd from, zqRampEnd to) {
  return zqMathUtil::LinearInterpolate(measure, from.at, to.at, from.score, to.score);
}

// --- Stretches of one axis. Unset ends count as the numbers they are.

namespace segm {

/// Negative for one that ends before it starts.
inline int32_t Length(const zqSegm& s) { return zqClampCoord(int64_t{s.end} - s.start); }
/// The same, for rules that multiply it.
inline int64_t WideLength(const zqSegm& s) { return int64_t{s.end} - s.start; }
// The two differ in how they round, and the rules are set to the one that they use.
inline int32_t Middle(const zqSegm& s) { return static_cast<int32_t>((int64_t{s.start} + s.end + 1) / 2); }
inline int32_t LowMiddle(const zqSegm& s) { return static_cast<int32_t>((int64_t{s.start} + s.end) / 2); }
inline bool Overlap(const zqSegm& a, const zqSegm& b) { return a.start < b.end && b.start < a.end; }
/// Overlap or touch.
inline bool Meet(const zqSegm& a, const zqSegm& b) { return a.start <= b.end && b.start <= a.end; }
inline bool Covers(const zqSegm& outer, const zqSegm& s) {
  return outer.start <= s.start && s.end <= outer.end;
}
/// What the two share. Of two that are apart, the gap with its ends exchanged.
inline zqSegm Common(const zqSegm& a, const zqSegm& b) {
  return {std::max(a.start, b.start), std::min(a.end, b.end)};
}
/// The space between two that are apart.
inline zqSegm Between(const zqSegm& a, const zqSegm& b) {
  return {std::min(a.end, b.end), std::max(a.start, b.start)};
}

}  // namespace segm

/// Negative when they overlap.
inline int64_t GapBetween(const zqSegm& a, const zqSegm& b) { return segm::WideLength(segm::Between(a, b)); }

// --- Rectangles

/// Both are valid, and they share more than a side.
inline bool RectsOverlap(const zqRect& a, const zqRect& b) {
  return a.top < b.bottom && b.top < a.bottom && a.left < b.right && b.left < a.right && a.IsValid() &&
         b.IsValid();
}
// The length that two rectangles share along an axis; negative, the gap between them. Unset sides count as
// the numbers they are.
inline int32_t zqXProjOverlap(const zqRect& a, const zqRect& b) {
  return segm::Length(segm::Common(a.XProj(), b.XProj()));
}
inline int32_t zqYProjOverlap(const zqRect& a, const zqRect& b) {
  return segm::Length(segm::Common(a.YProj(), b.YProj()));
}

inline int32_t ShorterSide(const zqRect& rect) { return std::min(rect.Width(), rect.Height()); }
inline int32_t LongerSide(const zqRect& rect) { return std::max(rect.Width(), rect.Height()); }

/// How far two rectangles are apart, along the axis on which that is more.
inline int64_t GapBetween(const zqRect& a, const zqRect& b) {
  return std::max(GapBetween(a.XProj(), b.XProj()), GapBetween(a.YProj(), b.YProj()));
}

/// With every side moved outwards; negative values shrink.
inline zqRect Inflated(zqRect rect, int32_t dx, int32_t dy) {
  rect.Inflate(dx, dy);
  return rect;
}
inline zqRect Inflated(const zqRect& rect, int32_t by) { return Inflated(rect, by, by); }
inline zqRect Enclosing(zqRect a, const zqRect& b) {
  a.Enclose(b);
  return a;
}
