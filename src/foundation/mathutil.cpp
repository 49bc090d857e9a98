#include "foundation/mathutil.h"

#include <utility>

int32_t zqMathUtil::LinearInterpolate(int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1) {
  if (y0 == y1) return y0;
  if (x0 == x1) return x < x0 ? y0 : y1;
  if (x1 < x0) {
    std::swap(x0, x1);
    std::swap(y0, y1);
  }
  if (x <= x0) return y0;
  if (x >= x1) return y1;
  const __int128 rise = int64_t{y1} - y0;
  return static_cast<int32_t>(y0 + rise * (int64_t{x} - x0) / (int64_t{x1} - x0));
}
