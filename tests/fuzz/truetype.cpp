/*
 * Parses any bytes as a font and uses its names even after an error.
 */
#include "fonts/truetype.h"

#include "font_names.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  _t_FTTempFontData font;
  std::int32_t err = 0;
  ParseType2Bytes(data, static_cast<std::int32_t>(size), &font, &err);
  useNames(font);
  return 0;
}
