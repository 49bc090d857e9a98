#pragma once
#include <cstdint>
#include <memory>
#include <string_view>

// What glyph names mean. Fonts without a ToUnicode stream are read through them.

struct _t_SortList;
struct _t_UVs;

constexpr std::string_view kNotdef = ".notdef";  ///< The glyph of codes that have none.

// The built-in name lists. Their sorted flags are set; nothing needs to be prepared.
// A list of values runs in step with its list of names and holds four hexadecimal digits for each UTF-16
// unit.
const _t_SortList* VGLGlyphNames();  ///< The standard list of PostScript glyph names.
const _t_SortList* VGLStdUVs();
const _t_SortList* WGL4GlyphNames();  ///< The 258 Macintosh names, in the order of the "post" table.
const _t_SortList* WGL4UVs();
const _t_SortList* CFFStdEncs();  ///< The three predefined CFF charsets.
const _t_SortList* CFFStdEncExps();
const _t_SortList* CFFStdEncExpSubs();
const _t_SortList*
CFFStdStrings();  ///< The CFF standard strings, with "Euro", "nbspace", "shy" at 379 to 381.
const _t_SortList* LatinGlyphNames();  ///< The glyphs of Courier, Helvetica and Times.
const _t_SortList* SymbolGlyphNames();
const _t_SortList* DingbatsGlyphNames();
const _t_SortList* DingbatsNames();  ///< The published list of the Zapf Dingbats names.
const _t_SortList* DingbatsUVs();
const _t_SortList* LogoNames();
const _t_SortList* LogoUVs();
const _t_SortList* ControlNames();  ///< Control characters and the names that other lists lack.
const _t_SortList* ControlUVs();
const _t_SortList* PrivateUseKeys();  ///< Private-use values of variant glyphs, and what they stand for.
const _t_SortList* PrivateUseUVs();

/// The 256 glyph names of one of the five standard encodings of PDF; null for any other name.
const _t_SortList* NamedEncoding(std::string_view name);

/// Sets the sorted flag of a list.
void CheckSorted(_t_SortList*);
/// The index of a name, -1 when it is absent or the list is null; the first one when a name stands in an
/// unsorted list more than once.
std::int32_t InSortList(const _t_SortList*, std::string_view name);
/// The same search, for callers who don't know whether their list is sorted.
inline std::int32_t InUnSortList(const _t_SortList* list, std::string_view name) {
  return InSortList(list, name);
}
/// A list of the names in a buffer: each ends with a zero byte, and one more ends them all. The buffer must
/// outlive the list. The names of a font, which grow and have variant endings, stand in GlyphNames instead.
std::shared_ptr<const _t_SortList> BuildSortList(const char* buffer, std::int32_t length);

/// The name without its variant ending: "one.oldstyle" is "one", ".notdef" stays. A part of the text given.
std::string_view StripVariant(std::string_view name);
/// The font name without the six letters and the "+" of a subset.
std::string_view StripSubsetPrefix(std::string_view fontName);

/// Whether a font without its subset prefix holds nothing but the Euro sign, which it calls "e".
bool IsEuroFont(std::string_view fontName);

/// The Unicode values of a glyph name in a font of that name (without subset prefix). False and U+FFFD when
/// the name is unknown. A name can be known and have no values.
bool GlyphNameToUnicode(std::string_view fontName, std::string_view glyphName, _t_UVs* out);

/// The letter with that accent, which may be a sign of its own: "a" and "^" are U+00E2. 0 where there is
/// none.
std::uint16_t AccentedLetter(std::uint16_t letter, std::uint16_t accent);

std::uint16_t FromHex4(std::string_view text);
void HexToUVs(_t_UVs* out, std::string_view text);
void BytesToUVs(_t_UVs* out, const std::uint8_t* bytes, std::int32_t length);
