/*
 * Paints shapes into a bitmap, pixel by pixel, and checks what RecognizeChar makes of them: the
 * sign it returns, the thickness of the stroke and the rectangle, which shrinks to the ink only if
 * a shape is recognised.
 */
#include "engine/glyph_shapes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

/// A shape of 21 pixels with a stroke of 3, seen in a larger area.
TEST(GlyphShapes, AreToldFromTheirInk) {
  const auto round = [](double y, double x) { return std::hypot(y, x); };
  const auto straight = [](double y, double x) { return std::max(std::abs(y), std::abs(x)); };
  // Points at equal distance from the centre form a circle by the root of the squares, a square by
  // the larger offset and a diamond by the sum of both.
  const auto slanted = [](double y, double x) { return std::abs(y) + std::abs(x); };
  using Distance = std::function<double(double, double)>;
  const struct {
    const char* name;
    Distance outer, inner;
    double hole;
    wchar_t sign;
    int32_t thickness;
  } cases[] = {
      {"circle", round, round, 7.5, 0x25CB, 2},
      {"square", straight, straight, 7.5, 0x25A1, 2},
      {"diamond", slanted, slanted, 7.5, 0x25CA, 3},
      {"disc", round, round, -1, 0xFFFD, 0},
      {"small hole", round, round, 4, 0xFFFD, 0},
      {"hole to one side", round, [&](double y, double x) { return round(y - 3, x); }, 6, 0xFFFD, 0},
      {"nothing", [](double, double) { return 100.0; }, round, 0, L' ', 0},
  };
  constexpr int32_t size = 40, centre = 19;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    zqInkBitmap bitmap(size, size);
    for (int32_t y = 0; y < size; ++y) {
      for (int32_t x = 0; x < size; ++x) {
        // Ink lies beyond the hole and within 10.5 of the centre. Along an axis these are offsets
        // 8 to 10 for a hole of 7.5, a stroke of three pixels. A hole of -1 leaves nothing out, as
        // no distance is negative.
        if (c.outer(y - centre, x - centre) > 10.5 || c.inner(y - centre, x - centre) <= c.hole) continue;
        // Ink is a cleared bit, and the leftmost pixel is the highest bit of its byte: x 10 clears
        // 0x20 in byte 1.
        bitmap.bits[static_cast<size_t>(y * bitmap.rowBytes + x / 8)] &=
            static_cast<uint8_t>(~(0x80 >> x % 8));
      }
    }
    zqRect rect(0, size, 0, size);
    // No case expects -1, so the call has to write the thickness even where it is 0.
    int32_t thickness = -1;
    EXPECT_EQ(RecognizeChar(bitmap, rect, thickness), c.sign);
    EXPECT_EQ(thickness, c.thickness);
    const bool shrunk = c.sign != 0xFFFD && c.sign != L' ';
    EXPECT_EQ(rect, shrunk ? zqRect(9, 30, 9, 30) : zqRect(0, size, 0, size));
  }
}

}  // namespace
