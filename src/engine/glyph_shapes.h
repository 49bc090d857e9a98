#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"

/// A part of a page drawn in black and white: rows from top to bottom, the leftmost pixel in the highest bit
/// of a byte, ink 0.
struct zqInkBitmap {
  zqInkBitmap(int32_t width, int32_t height);
  bool IsInk(int32_t y, int32_t x) const;

  int32_t width;
  int32_t height;
  int32_t rowBytes;
  std::vector<uint8_t> bits;  ///< begins without ink
};

/// The sign that a glyph shows: U+25CB, U+25A1 or U+25CA for a hollow circle, square or diamond, a space
/// where there is no ink, and U+FFFD for anything else. rect, in pixels, must lie within the bitmap; for the
/// three shapes it shrinks to the ink, and thickness becomes that of the stroke.
wchar_t RecognizeChar(const zqInkBitmap& bitmap, zqRect& rect, int32_t& thickness);
