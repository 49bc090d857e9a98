#pragma once
#include "fonts/ft_records.h"

// Fonts of one byte a code. For each of the 256 codes the set-ups find the glyph name, the width and the
// text: first from the font program, then from the dictionary's "Encoding", last from its "ToUnicode" stream.
// A set-up ends at the first error; the font is then dropped.

void ParseType1Font(_t_FTData*, _t_FTFontData*, _t_FTTempFontData*, ObxObj fontDict, std::int32_t* err);
void ParseTrueTypeFont(_t_FTData*, _t_FTFontData*, _t_FTTempFontData*, ObxObj fontDict, std::int32_t* err);
/// One of the standard 14 fonts, which the dictionary does not describe.
void ParseStandardFont(_t_FTData*, _t_FTFontData*, _t_FTTempFontData*, ObxObj fontDict, std::int32_t* err);
void ParseStandardTrueTypeFont(_t_FTData*, _t_FTFontData*, _t_FTTempFontData*, ObxObj fontDict,
                               std::int32_t* err);
void ParseType3Font(_t_FTData*, _t_FTFontData*, _t_FTTempFontData*, ObxObj fontDict, std::int32_t* err);

/// Fonts of the logo family are read by glyph name alone.
bool isLogoFont(const _t_FTFontData&);
