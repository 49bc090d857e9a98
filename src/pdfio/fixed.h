#pragma once
#include "foundation/rect.h"
#include "host/types.h"

// Arithmetic on 16.16 numbers, rounded to the nearest with halves away from zero. What does not fit sticks to
// the end of the range.

/// Dividing by 0 gives the end of the range that has the sign of a.
HostFixed ZQFixedDiv(HostFixed a, HostFixed b);
HostFixed ZQFixedMul(HostFixed a, HostFixed b);

/// Adds one half and cuts toward zero.
inline int32_t ZQFixedWhole(HostFixed value) {
  return zqClampCoord(int64_t{value} + kHostFixedOne / 2) / kHostFixedOne;
}
