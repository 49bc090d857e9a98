/*
 * Works with whole numbers and fractions that are scaled to whole numbers. Degrees are first
 * turned into radians in ten-thousandths, and the sine and cosine functions then meet in one power
 * series, whose sum in 16384ths is rescaled where 10000 stands for 1.0. Square roots of doubles
 * come from a table that is built once, on first use or ahead of it. Most 16-bit results keep just
 * their low bits, so a value out of range wraps.
 */
#include "foundation/mathutil.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "foundation/rect.h"

namespace {

int16_t Low16(int64_t v) { return static_cast<int16_t>(static_cast<uint16_t>(v)); }

// Unsigned, because overflow of signed numbers is undefined, while the low 32 bits are the same.
int32_t Times(int32_t a, int32_t b) {
  return static_cast<int32_t>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b));
}

/// Continues a series by the square of the angle until a term vanishes. k is the first factor of the next
/// term. Products wrap at 32 bits, so angles of many turns end as well, if with no useful sum.
int16_t Series(int32_t term, int32_t angle, int32_t scale, int32_t k) {
  int64_t sum = term;
  for (;; k += 2) {
    // It divides after each product to keep the numbers small. For the cosine of 1/2 the terms are
    // 16384, -2048 and 42, the next is 0, and the sum is 14378.
    term = Times(Times(Times(term, -1), angle) / scale, angle) / scale / (k - 1) / k;
    if (term == 0) return Low16(sum);
    sum += term;
  }
}

int16_t From16K(int16_t v) { return Low16(v * 10000 / 16384); }

constexpr uint64_t kUpperFraction = 0xFFFFF;

/// The upper 20 bits of the fraction of the root, for the upper 13 of the argument; then the same for twice
/// the argument, which serves odd exponents.
const std::array<uint32_t, 16384>& RootTable() {
  static const auto table = [] {
    std::array<uint32_t, 16384> roots{};
    for (uint64_t i = 0; i < 8192; ++i) {
      // Builds the double 1.0 with i as the top 13 bits of its fraction.
      const double one = std::bit_cast<double>((uint64_t{0x3FF00000} | i << 7) << 32);
      roots[i] = static_cast<uint32_t>(std::bit_cast<uint64_t>(std::sqrt(one)) >> 32 & kUpperFraction);
      roots[8192 + i] =
          static_cast<uint32_t>(std::bit_cast<uint64_t>(std::sqrt(2 * one)) >> 32 & kUpperFraction);
    }
    return roots;
  }();
  return table;
}

}  // namespace

int16_t zqMathUtil::MulDiv(int16_t a, int16_t b, int16_t c) { return c ? Low16(a * b / c) : int16_t{0}; }

int16_t zqMathUtil::Mul(int16_t a, float f) { return Low16(zqClampCoord(double(a * f + 0.5f))); }

int32_t zqMathUtil::LinearInterpolate(int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1) {
  if (y0 == y1) return y0;
  if (x0 == x1) return x < x0 ? y0 : y1;
  if (x1 < x0) {
    std::swap(x0, x1);
    std::swap(y0, y1);
  }
  if (x <= x0) return y0;
  if (x >= x1) return y1;
  // Both differences can need 33 bits, so their product can outgrow 64.
  const __int128 rise = int64_t{y1} - y0;
  return static_cast<int32_t>(y0 + rise * (int64_t{x} - x0) / (int64_t{x1} - x0));
}

void initSquareRootTable() { RootTable(); }

double fastSquareRoot(double x) {
  if (x == 0.0) return 0.0;
  const auto bits = std::bit_cast<uint64_t>(x);
  const auto exponent = static_cast<int64_t>(bits >> 52 & 0x7FF) - 1023;
  // An odd exponent leaves a factor of 2 when halved, which the second half of the table has taken
  // in. For 8 the exponent is 3: half stands for 1, and the entry for the root of 2 makes it
  // 2.828.
  const uint64_t index = (bits >> 39 & 0x1FFF) + (exponent % 2 != 0 ? 8192 : 0);
  const auto half = static_cast<uint64_t>((exponent >> 1) + 1023);
  return std::bit_cast<double>(half << 52 | uint64_t{RootTable()[index]} << 32 | (bits & 0xFFFFFFFF));
}

int32_t SQRTLong(int32_t a) {
  if (a <= 0) return 0;
  const auto root = static_cast<int64_t>(std::sqrt(double(a)));
  // Takes the nearer square: for 7, 9 is 2 away and 4 is 3 away, so 3. A tie can't occur between
  // whole numbers.
  return static_cast<int32_t>((root + 1) * (root + 1) - a < a - root * root ? root + 1 : root);
}

int16_t Dgr2Rad10000(int16_t angle, int16_t scale) {
  if (angle == 0 || scale <= 0) return 0;
  // Takes off whole turns, so 400 degrees at scale 1 count as 40 and give 6981.
  const int64_t reduced = angle / scale > 360 ? angle % (360 * scale) : angle;
  return Low16(reduced * 31416 / 180 / scale);
}

int32_t Rad2Dgr10000(int16_t angle, int16_t scale) {
  if (angle == 0 || scale <= 0) return 0;
  const int32_t degrees = angle * 18000 / 314 / scale;
  return degrees > 3600000 ? degrees % 3600000 : degrees;
}

int16_t SinRad16K(int16_t angle, int16_t scale) {
  return angle == 0 || scale <= 0 ? int16_t{0} : Series(angle * 16384 / scale, angle, scale, 3);
}

int16_t CosRad16K(int16_t angle, int16_t scale) {
  if (angle == 0) return 16384;
  return scale <= 0 ? int16_t{0} : Series(16384, angle, scale, 2);
}

int16_t SinRad10000(int16_t angle, int16_t scale) { return From16K(SinRad16K(angle, scale)); }
int16_t CosRad10000(int16_t angle, int16_t scale) { return From16K(CosRad16K(angle, scale)); }
int16_t SinDgr16K(int16_t angle, int16_t scale) { return SinRad16K(Dgr2Rad10000(angle, scale), 10000); }
int16_t CosDgr16K(int16_t angle, int16_t scale) { return CosRad16K(Dgr2Rad10000(angle, scale), 10000); }
int16_t SinDgr10000(int16_t angle, int16_t scale) { return SinRad10000(Dgr2Rad10000(angle, scale), 10000); }
int16_t CosDgr10000(int16_t angle, int16_t scale) { return CosRad10000(Dgr2Rad10000(angle, scale), 10000); }

int16_t ArcTanRad10000(int16_t a, int16_t b) {
  if (a != 0 && a == b) return 7854;
  if (a == 0 || b <= 0 || a > b || a <= -b) return 0;
  int32_t power = a * 10000 / b, sum = power;
  for (int32_t k = 3;; k += 2) {
    // The power stays undivided by k, which goes only into the sum. For 1/2 the parts are 5000,
    // -416, 62, -11 and 2, together 4637.
    power = -power * a / b * a / b;
    if (power / k == 0) return Low16(sum);
    sum += power / k;
  }
}

int32_t ArcTanDgr10000(int16_t a, int16_t b) {
  return a == 0 ? 0 : Rad2Dgr10000(ArcTanRad10000(a, b), 10000);
}
