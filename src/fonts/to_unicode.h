#pragma once
#include <string>

#include "fonts/ft_records.h"
#include "fonts/ps_tokens.h"

// The text map that a PDF font carries with it ("ToUnicode"): reading it, and writing a new one.

struct CMapBudget;

/// Takes the text of the font's codes from its "ToUnicode" stream, over what its glyph names gave. err -7
/// when that is a name.
void ReadToUnicode(ObxObj fontDict, _t_FTTempFontData*, _t_FTFontData*, std::int32_t* err);

/// Answers the number of mappings read, those of the "UseCMap" stream included.
std::int32_t ParseToUnicodeStream(ObxObj stream, _t_FTFontData*, CMapBudget*, std::int32_t* err);
/// The same for text from any source, without what it refers to.
std::int32_t ParseToUnicodeText(StmReadProc, void* context, _t_FTFontData*, CMapBudget*);

/// Whether the text of most glyphs is known. Where it is not, readers guess it from all glyphs' names
/// together, and one more glyph, or a map that tells of few, would mislead them.
bool HasReadableGlyphs(const _t_FTFontData&);
/// The CMap that maps the font's codes to their text; empty when no code has text that is known.
std::string ToUnicodeText(const _t_FTFontData&);
