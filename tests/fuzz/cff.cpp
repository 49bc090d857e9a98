/*
 * Parses arbitrary bytes as a CFF font, then asks for glyph names and 300 widths even after an
 * error.
 */
#include "fonts/cff.h"

#include "font_names.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  _t_FTTempFontData font;
  _t_CFFFont record;
  std::int32_t err = 0;
  ParseCFF1Ex(&record, data, static_cast<std::int32_t>(size), &font, &err);
  useNames(font);
  for (std::uint16_t glyph = 0; glyph < 300; ++glyph) CFFGlyphWidth(record, glyph);
  return 0;
}
