#pragma once
#include "foundation/rect.h"
#include "host/types.h"

// Arithmetic on 16.16 numbers, rounded to the nearest with halves away from zero. What does not fit sticks to
// the end of the range.

/// Dividing by 0 gives the end of the range that has the sign of a.
constexpr HostFixed ZQFixedDiv(HostFixed a, HostFixed b) {
  if (b == 0) return a < 0 ? INT32_MIN : INT32_MAX;
  const int64_t dividend = a < 0 ? -int64_t{a} : a, divisor = b < 0 ? -int64_t{b} : b;
  const int64_t size = (dividend * 0x20000 + divisor) / (2 * divisor);
  return zqClampCoord((a < 0) == (b < 0) ? size : -size);
}
constexpr HostFixed ZQFixedMul(HostFixed a, HostFixed b) {
  const int64_t product = int64_t{a} * b;
  return zqClampCoord((product + 0x8000 - (product < 0 ? 1 : 0)) >> 16);
}

constexpr HostFixed Sum(HostFixed a, HostFixed b) { return zqClampCoord(int64_t{a} + b); }

/// Adds one half and cuts toward zero.
inline int32_t ZQFixedWhole(HostFixed value) {
  return zqClampCoord(int64_t{value} + kHostFixedOne / 2) / kHostFixedOne;
}
