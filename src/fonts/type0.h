#pragma once
#include "fonts/ft_records.h"

// Composite fonts: from codes of several bytes to glyph numbers, their widths and their text.

/// The encoding that the font dictionary names or holds. err -16 when a named one is nowhere to be found.
void ParseType0EncCMap(_t_FTData*, _t_FTFontData*, ObxObj type0Font, std::int32_t* err);
/// "DW", "W", "DW2" and "W2" of the descendant font.
void ParseType0Widths(_t_FTData*, _t_FTFontData*, ObxObj cidFont, std::int32_t unused, std::int32_t* err);
/// The text of a character collection by glyph number, from the file of that name, as "Adobe-Japan1-UCS2".
/// Null and err -16 without one.
std::shared_ptr<const UniTable> CollectionTexts(_t_FTData*, const std::string& name, std::int32_t* err);
/// The text of the character collection that the descendant font belongs to.
void ParseType0UniCMap(_t_FTData*, _t_FTFontData*, ObxObj cidFont, std::int32_t* err);
/// The text of a font whose own map tells nothing, where its program finds the glyphs by their characters, or
/// where they are numbered as in common faces.
void ReadProgramTexts(_t_FTFontData*, ObxObj cidFont);
