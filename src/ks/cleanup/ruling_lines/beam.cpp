/*
 * Copies beams, gives them a direction, measures them, and works out how close parallel ones must
 * be to pass for one rule. The measurements go by the horizontal and vertical flags and not by the
 * shape of the rectangle, so a beam without direction has no length and no distance. The tolerance
 * for a list gathers the extents of its beams and leaves the bounds to the other overload.
 */
#include "ks/cleanup/ruling_lines/beam.h"

#include "engine/ks.h"
#include "foundation/onedset.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"

void zqBeam::Set(const zqBeam& other) {
  const bool keptActive = active;
  const uint32_t keptIndex = ocIndex;
  // Asked through the virtual getter, so that a subclass with its own answer hands that on and not
  // the bare field.
  const uint16_t sure = other.GetConfidence();
  *this = other;
  confidence = sure;
  active = keptActive;
  ocIndex = keptIndex;
  firstTable = lastTable = group = -1;
  source = nullptr;
  modified = false;
}

void zqBeam::Classify(int32_t ratio) {
  const zqLineShape shape = IsRectALine(rect, ratio);
  if (shape == zqShapeNoLine) return;
  horizontal = shape == zqShapeHorizontal;
  vertical = shape == zqShapeVertical;
}

bool zqBeam::LineLengthAndWidth(int32_t* length, int32_t* width) const {
  *length = *width = 0;
  if (disabled || !(horizontal || vertical)) return false;
  *length = LongerSide(rect);
  *width = ShorterSide(rect);
  return true;
}

bool zqBeam::DistBetweenLines(const zqBeam* a, const zqBeam* b, int32_t* gap, int32_t* overlap) {
  *gap = *overlap = 0;
  const bool level = a->horizontal && b->horizontal;
  if (a->disabled || b->disabled || !(level || (a->vertical && b->vertical))) return false;
  *overlap = OverlapAlong(a->rect, b->rect, level);
  *gap = ExtentAcross(a->rect, level).DistFrom(ExtentAcross(b->rect, level));
  return true;
}

int32_t zqBeam::ParallelBeamsTolerance(const int32_t* lower, const int32_t* upper, const OneDSet* extents) {
  if (lower != nullptr && upper != nullptr && *lower == *upper) return *lower;
  if (extents == nullptr || extents->Count() == 0) return 0;
  // With a thickest extent of 6 and bounds of 8 and 10, this gives 12 and then 10. The upper bound
  // is applied last and so wins over a higher lower one.
  int32_t tolerance = zqClampCoord(2 * int64_t{extents->MaxSegmSize()});
  if (lower != nullptr) tolerance = std::max(tolerance, *lower);
  return upper != nullptr ? std::min(tolerance, *upper) : tolerance;
}

int32_t zqBeam::ParallelBeamsTolerance(bool horizontal, const int32_t* lower, const int32_t* upper,
                                       const zqList* beams) {
  OneDSet extents;
  for (const zqBeam& beam : BeamsOf(beams)) {
    if (!beam.disabled && beam.horizontal == horizontal) extents += ExtentAcross(beam.rect, horizontal);
  }
  return ParallelBeamsTolerance(lower, upper, &extents);
}

zqList* PageBeams() { return FindGlobalKeeperList(zqKeeperPage, kOrthogonalLinesKeeper); }
