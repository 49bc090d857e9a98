#pragma once
#include <algorithm>
#include <cstdint>

#include "foundation/rect.h"

// How the thin rectangles of ruling lines lie to each other.

// The length that two rectangles share along an axis; negative, the gap between them. Unset sides count as
// the numbers they are.
inline int32_t zqXProjOverlap(const zqRect& a, const zqRect& b) {
  return zqClampCoord(int64_t{std::min(a.right, b.right)} - std::max(a.left, b.left));
}
inline int32_t zqYProjOverlap(const zqRect& a, const zqRect& b) {
  return zqClampCoord(int64_t{std::min(a.bottom, b.bottom)} - std::max(a.top, b.top));
}

// For rules that hold for horizontal and vertical lines alike: the extent of a rectangle along a line of that
// direction, and across it.
inline zqSegm ExtentAlong(const zqRect& r, bool horizontal) { return horizontal ? r.XProj() : r.YProj(); }
inline zqSegm ExtentAcross(const zqRect& r, bool horizontal) { return horizontal ? r.YProj() : r.XProj(); }
inline zqRect RectOfLine(const zqSegm& along, const zqSegm& across, bool horizontal) {
  const zqSegm &x = horizontal ? along : across, &y = horizontal ? across : along;
  return {y.start, y.end, x.start, x.end};
}
inline int32_t LengthAlong(const zqRect& r, bool horizontal) { return horizontal ? r.Width() : r.Height(); }
inline int32_t LengthAcross(const zqRect& r, bool horizontal) { return horizontal ? r.Height() : r.Width(); }
inline int32_t OverlapAlong(const zqRect& a, const zqRect& b, bool horizontal) {
  return horizontal ? zqXProjOverlap(a, b) : zqYProjOverlap(a, b);
}
inline int32_t OverlapAcross(const zqRect& a, const zqRect& b, bool horizontal) {
  return OverlapAlong(a, b, !horizontal);
}

enum zqLineShape : int32_t { zqShapeNoLine = 0, zqShapeHorizontal = 1, zqShapeVertical = 2 };

/// A line is more than ratio times as long as it is thick.
zqLineShape IsRectALine(const zqRect& r, int32_t ratio);

/// How a horizontal and a vertical line meet: the arms that leave the place, one hexadecimal digit each.
enum zqIntersType : int32_t {
  zqIntersNone = 0,
  zqArmUp = 0x1000,
  zqArmDown = 0x0100,
  zqArmLeft = 0x0010,
  zqArmRight = 0x0001,
  // Corners and T shapes are called after their place in a table.
  zqIntersTopLeft = zqArmDown | zqArmRight,
  zqIntersTopRight = zqArmDown | zqArmLeft,
  zqIntersBottomLeft = zqArmUp | zqArmRight,
  zqIntersBottomRight = zqArmUp | zqArmLeft,
  zqIntersTopEdge = zqArmDown | zqArmLeft | zqArmRight,
  zqIntersBottomEdge = zqArmUp | zqArmLeft | zqArmRight,
  zqIntersLeftEdge = zqArmUp | zqArmDown | zqArmRight,
  zqIntersRightEdge = zqArmUp | zqArmDown | zqArmLeft,
  zqIntersCross = zqArmUp | zqArmDown | zqArmLeft | zqArmRight,
};

/// Lines meet across a gap of the tolerance, and an arm must be longer than it. None unless both lines have
/// an arm; only a horizontal stub that a vertical line runs through counts, as a cross.
zqIntersType CalcIntersType(const zqRect& horizontal, const zqRect& vertical, int32_t tolerance);
