#pragma once
#include "host/types.h"

struct _t_FTTempFontData;

/// Reads codes and glyph names of a TrueType program ("FontFile2"). err: -9 when it has no "post" table or no
/// "cmap" that a simple font can use, -11 when out of memory.
void ParseType2Ex(ObxObj stream, _t_FTTempFontData*, std::int32_t* err);
/// The same for a program in memory.
void ParseType2Bytes(const std::uint8_t* data, std::int32_t length, _t_FTTempFontData*, std::int32_t* err);

/// Whether a program ("FontFile2") has a table of Unicode, by which readers find the glyphs that an encoding
/// names.
bool FindsGlyphsByUnicode(ObxObj stream);
/// Whether a program ("FontFile2") says that its letters are bold.
bool IsBoldProgram(ObxObj stream);
