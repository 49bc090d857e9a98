#pragma once

#include <cstdint>

/// Integer arithmetic for tolerances and angles. All divisions truncate toward zero.
struct zqMathUtil {
  static int16_t MulDiv(int16_t a, int16_t b, int16_t c);
  static int16_t Mul(int16_t a, float f);
  /// Maps x from [x0, x1] to [y0, y1]; outside it answers the nearer end. Turns a measured size into a
  /// tolerance.
  static int32_t LinearInterpolate(int32_t x, int32_t x0, int32_t x1, int32_t y0, int32_t y1);
};

// For other callers: roots and angles in whole numbers.

/// The square root, right in the upper 20 bits of its fraction.
double fastSquareRoot(double x);
/// Makes its table ahead of the first call.
void initSquareRootTable();
/// The square root rounded to the nearest integer; 0 for a negative number.
int32_t SQRTLong(int32_t a);

// Angles come as a fraction, angle / scale, in radians or degrees. Results with 16K stand for 1.0 as 16384,
// those with 10000 as 10000.
int16_t Dgr2Rad10000(int16_t angle, int16_t scale);
int32_t Rad2Dgr10000(int16_t angle, int16_t scale);
int16_t SinRad16K(int16_t angle, int16_t scale);
int16_t CosRad16K(int16_t angle, int16_t scale);
int16_t SinRad10000(int16_t angle, int16_t scale);
int16_t CosRad10000(int16_t angle, int16_t scale);
int16_t SinDgr16K(int16_t angle, int16_t scale);
int16_t CosDgr16K(int16_t angle, int16_t scale);
int16_t SinDgr10000(int16_t angle, int16_t scale);
int16_t CosDgr10000(int16_t angle, int16_t scale);
/// The angle whose tangent is a / b, for 0 < a <= b.
int16_t ArcTanRad10000(int16_t a, int16_t b);
/// The same in whole degrees.
int32_t ArcTanDgr10000(int16_t a, int16_t b);
