#pragma once
#include "fonts/ft_records.h"

/// Gives the codes of a font their text where its glyphs are only called after their codes, "a65" or "A"
/// at 65. Programs that typeset papers name the letters and signs of their bitmap fonts so. False when this
/// is no such font, or when it is not certain what it holds.
bool ReadGlyphsNamedByCode(const _t_FTTempFontData&, _t_FTFontData*);
