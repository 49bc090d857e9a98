#pragma once
#include <string>
#include <string_view>

#include "fonts/ft_records.h"
#include "fonts/ps_tokens.h"

// The text map that a PDF font carries with it ("ToUnicode"): reading it, and writing a new one.

struct CMapBudget;

/// Takes the text of the font's codes from its "ToUnicode" stream, over what its glyph names gave.
void ReadToUnicode(_t_FTData*, ObxObj fontDict, _t_FTFontData*);

/// Reads one stream, and before it the one that its "UseCMap" names.
void ParseToUnicodeStream(_t_FTData*, ObxObj stream, _t_FTFontData*, CMapBudget*);
/// The same for text from any source. A map may build on that of a character collection, which is only looked
/// for when there is a document.
void ParseToUnicodeText(_t_FTData*, StmReadProc, void* context, _t_FTFontData*, CMapBudget*);

/// Whether the text of most glyphs is known. Where it is not, readers guess it from all glyphs' names
/// together, and one more glyph, or a map that tells of few, would mislead them.
bool HasReadableGlyphs(const _t_FTFontData&);
/// Whether another code than this one stands for the text.
bool IsToldByAnother(const _t_FTFontData&, std::uint16_t code, std::u16string_view text);
/// The CMap that maps the font's codes to their text; empty when no code has text that is known.
std::string ToUnicodeText(const _t_FTFontData&);
/// The file's own map with the codes that it leaves out; empty when it tells all that is known.
std::string ExtendedMap(const _t_FTFontData&, std::string map);
