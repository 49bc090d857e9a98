#pragma once
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>

// Numbers as content streams have them: the shortest decimal that reads back as the same value, so that what
// was read from a page is written as it stood there.

namespace headless {

/// The nearest value of few decimals that is no further off than the tolerance.
inline double rounded(double value, double tolerance) {
  double scale = 1;
  for (int digits = 0; digits < 10; ++digits, scale *= 10) {
    const double near = std::nearbyint(value * scale) / scale;
    if (std::abs(near - value) <= tolerance) return near;
  }
  return std::nearbyint(value * scale) / scale;
}

inline void appendDigits(std::string& out, std::uint64_t whole, std::uint64_t fraction, int digits) {
  char text[48];
  char* at = text + sizeof text;
  bool tail = false;
  if (fraction == 0) digits = 0;
  for (; digits > 0; --digits, fraction /= 10) {
    if (!tail && fraction % 10 == 0) continue;
    tail = true;
    *--at = static_cast<char>('0' + fraction % 10);
  }
  if (tail) *--at = '.';
  do *--at = static_cast<char>('0' + whole % 10);
  while ((whole /= 10) != 0);
  out.append(at, static_cast<std::size_t>(text + sizeof text - at));
}

inline void appendFixed(std::string& out, std::int32_t value) {
  const std::uint64_t size = value < 0 ? -static_cast<std::int64_t>(value) : value;
  if (value < 0) out += '-';
  const std::uint64_t whole = size >> 16, rest = size & 0xFFFF;
  std::uint64_t scale = 1;
  for (int digits = 0;; ++digits, scale *= 10) {
    const std::uint64_t near = (rest * scale + 0x8000) >> 16;
    if ((near * 0x10000 + scale / 2) / scale != rest && digits < 5) continue;
    appendDigits(out, whole + near / scale, near % scale, digits);
    return;
  }
}

/// For a tolerance of 0, up to ten decimals.
inline void appendNumber(std::string& out, double value, double tolerance) {
  value = tolerance > 0 ? rounded(value, tolerance) : value;
  constexpr double kScale = 1e10;
  if (!(std::abs(value) < 1e15)) value = value > 0 ? 1e15 : value < 0 ? -1e15 : 0;
  double whole = std::floor(std::abs(value));
  double rest = std::nearbyint((std::abs(value) - whole) * kScale);
  // Beyond a million a double has fewer decimals than we write.
  if (whole > 99999) rest = std::nearbyint((std::abs(value) - whole) * 1e5) * 1e5;
  if (rest >= kScale) whole += 1, rest = 0;
  if (value < 0 && (whole > 0 || rest > 0)) out += '-';
  appendDigits(out, static_cast<std::uint64_t>(whole), static_cast<std::uint64_t>(rest), 10);
}

inline void appendHex(std::string& out, std::string_view bytes) {
  static constexpr char kDigits[] = "0123456789abcdef";
  for (const char c : bytes) {
    out += kDigits[static_cast<unsigned char>(c) >> 4];
    out += kDigits[static_cast<unsigned char>(c) & 15];
  }
}

}  // namespace headless
