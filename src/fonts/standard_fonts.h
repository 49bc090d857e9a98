#pragma once
#include <cstdint>

struct _t_SortList;

/// What is built in of one of the 14 standard fonts.
struct StandardFont {
  const _t_SortList* glyphs;
  const std::uint16_t* codes;   ///< 256: the index of each code's glyph in the list.
  const std::uint16_t* widths;  ///< By glyph index; null for Courier, where every width is 600.
  std::int32_t widthCount;      ///< The Latin lists have one name more, "Euro", which counts as 0 there.
  std::int32_t euroWidth;       ///< The published width of "Euro", for encodings that name it.
  std::int32_t left, top, right, bottom;  ///< The font box in glyph units.
};

/// 0 to 3 Courier, 4 to 7 Helvetica, 8 to 11 Times (each plain, bold, oblique, bold oblique), 12 Symbol,
/// 13 ZapfDingbats.
const StandardFont& StandardFontData(std::int32_t index);

/// For each code 0 to 255 the index of its glyph in CFFStdStrings, 0 for none.
const std::uint16_t* CFFStandardEncoding();
const std::uint16_t* CFFExpertEncoding();
