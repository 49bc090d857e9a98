#pragma once

#include <cstdint>

/// Integer arithmetic for tolerances. All divisions truncate toward zero.
struct zqMathUtil {
  /// Maps x from [x0, x1] to [y0, y1]; outside it answers the nearer end. Turns a measured size into a
  /// tolerance.
  static int32_t LinearInterpolate(int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1);
};
