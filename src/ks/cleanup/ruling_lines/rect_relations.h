#pragma once
#include <algorithm>
#include <cstdint>

#include "foundation/rect.h"

// How the thin rectangles of ruling lines lie to each other.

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
