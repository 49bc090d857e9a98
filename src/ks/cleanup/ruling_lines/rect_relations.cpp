/*
 * Judges from bounding boxes alone whether a rectangle is thin enough for a line, and which arms
 * leave the place where two lines meet.
 */
#include "ks/cleanup/ruling_lines/rect_relations.h"

#include "ks/common/geometry.h"

zqLineShape IsRectALine(const zqRect& r, int32_t ratio) {
  const int64_t height = r.Height(), width = r.Width();
  if (height > ratio * width) return zqShapeVertical;
  return width > ratio * height ? zqShapeHorizontal : zqShapeNoLine;
}

zqIntersType CalcIntersType(const zqRect& horizontal, const zqRect& vertical, int32_t tolerance) {
  const int64_t slack = tolerance;
  if (zqXProjOverlap(horizontal, vertical) + slack < 0 || zqYProjOverlap(horizontal, vertical) + slack < 0)
    return zqIntersNone;

  // The arms found add up to the value of the enum: down 0x0100 and right 0x0001 give 0x0101,
  // which is zqIntersTopLeft.
  int32_t upright = 0, level = 0;
  if (vertical.top < horizontal.top - slack) upright |= zqArmUp;
  if (vertical.bottom > horizontal.bottom + slack) upright |= zqArmDown;
  if (horizontal.left < vertical.left - slack) level |= zqArmLeft;
  if (horizontal.right > vertical.right + slack) level |= zqArmRight;

  if (upright == (zqArmUp | zqArmDown) && level == 0) return zqIntersCross;
  return upright != 0 && level != 0 ? static_cast<zqIntersType>(upright | level) : zqIntersNone;
}
