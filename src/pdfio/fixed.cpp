#include "pdfio/fixed.h"

#include <cstdlib>

HostFixed ZQFixedDiv(HostFixed a, HostFixed b) {
  if (b == 0) return a < 0 ? INT32_MIN : INT32_MAX;
  const int64_t divisor = std::abs(int64_t{b});
  const int64_t size = (std::abs(int64_t{a}) * 0x20000 + divisor) / (2 * divisor);
  return zqClampCoord((a < 0) == (b < 0) ? size : -size);
}

HostFixed ZQFixedMul(HostFixed a, HostFixed b) {
  const int64_t product = int64_t{a} * b;
  const int64_t size = (std::abs(product) + 0x8000) >> 16;
  return zqClampCoord(product < 0 ? -size : size);
}
