#pragma once
#include <cstdlib>

#include "fonts/ft_records.h"
#include "fonts/glyph_names.h"

/// What a font does with a program once it is read: the text of each code's glyph name.
inline void useNames(const _t_FTTempFontData& font) {
  for (const std::uint16_t glyph : font.codes) {
    const char* name = font.names.name(glyph);
    _t_UVs values{};
    if (name != nullptr && !GlyphNameToUnicode("Font", name, &values) && values.count != 1) std::abort();
    if (values.count > 7) std::abort();
  }
}
