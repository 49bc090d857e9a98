/*
 * Turns glyph names into UTF-16 units by searching name lists and, where these fail, by reading
 * codes spelled out in the name itself. Names and values stand in separate lists, so an index
 * found in one is used in its partner. GlyphNameToUnicode takes ligatures apart and asks oneGlyph,
 * which tries the lists, then the numeric forms, then the name without its size ending.
 * AccentedLetter builds a glyph name and takes the same path.
 */
#include "fonts/glyph_names.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "fonts/ft_records.h"

// The order is that of strcmp, by unsigned bytes, which is also how string_view compares in the
// binary search of InSortList. Equal neighbours still count as sorted.
void CheckSorted(_t_SortList* list) {
  const char* const* end = list->names + list->count;
  list->sorted =
      std::is_sorted(list->names, end, [](const char* a, const char* b) { return std::strcmp(a, b) < 0; });
}

std::int32_t InSortList(const _t_SortList* list, std::string_view name) {
  if (list == nullptr) return -1;
  const char* const* end = list->names + list->count;
  const char* const* found =
      list->sorted ? std::lower_bound(list->names, end, name) : std::find(list->names, end, name);
  // The binary search may stop at a different, later name, so a hit is compared again, after the
  // test for the end, which can't be read.
  return found != end && *found == name ? static_cast<std::int32_t>(found - list->names) : -1;
}

// For the five bytes a, 0, b, 0, 0 the starts are 0, 2 and 4; the last is dropped and count is 2.
// Bytes after the last zero are ignored. The shared pointer is made for Built, so it frees the
// vector too, even through the base type.
std::shared_ptr<const _t_SortList> BuildSortList(const char* buffer, std::int32_t length) {
  struct Built : _t_SortList {
    std::vector<const char*> starts;
  };
  const auto list = std::make_shared<Built>();
  for (std::int32_t start = 0, at = 0; at < length; ++at) {
    if (buffer[at] != 0) continue;
    list->starts.push_back(buffer + start);
    start = at + 1;
  }
  if (!list->starts.empty()) list->starts.pop_back();  // the last zero ends no name
  list->count = static_cast<std::int32_t>(list->starts.size());
  // Taken once the vector has its final size, since a later push_back could move its storage and
  // leave names dangling.
  list->names = list->starts.data();
  CheckSorted(list.get());
  return list;
}

std::string_view StripVariant(std::string_view name) {
  const std::size_t dot = name.find('.');
  return dot == std::string_view::npos || dot == 0 || dot + 1 == name.size() ? name : name.substr(0, dot);
}

std::string_view StripSubsetPrefix(std::string_view fontName) {
  return fontName.size() > 6 && fontName[6] == '+' ? fontName.substr(7) : fontName;
}

// Reads at most four characters. One that is no hexadecimal digit is skipped without a shift, so
// "4x1" gives 0x41; an empty text gives 0.
std::uint16_t FromHex4(std::string_view text) {
  std::uint32_t value = 0;
  for (const char c : text.substr(0, 4)) {
    if (c >= '0' && c <= '9') value = value << 4 | static_cast<std::uint32_t>(c - '0');
    if (c >= 'A' && c <= 'F') value = value << 4 | static_cast<std::uint32_t>(c - 'A' + 10);
    if (c >= 'a' && c <= 'f') value = value << 4 | static_cast<std::uint32_t>(c - 'a' + 10);
  }
  return static_cast<std::uint16_t>(value);
}

void HexToUVs(_t_UVs* out, std::string_view text) {
  out->count = static_cast<std::uint16_t>(std::min<std::size_t>(text.size() / 4, 7));
  for (std::size_t i = 0; i < out->count; ++i) out->value[i] = FromHex4(text.substr(4 * i));
}

void BytesToUVs(_t_UVs* out, const std::uint8_t* bytes, std::int32_t length) {
  const std::int32_t count = std::min(length / 2, 7);
  // With fewer than two bytes, out keeps its former count and values, whereas HexToUVs sets the
  // count to 0 for a short text.
  if (count <= 0) return;
  out->count = static_cast<std::uint16_t>(count);
  for (std::int32_t i = 0; i < count; ++i) {
    out->value[i] = static_cast<std::uint16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1]);
  }
}

bool IsEuroFont(std::string_view fontName) {
  constexpr std::string_view kConverted = "TeX-";
  if (fontName.starts_with(kConverted)) fontName.remove_prefix(kConverted.size());
  return std::ranges::any_of(std::initializer_list<std::string_view>{"feymr", "feymo", "feybr", "feybo"},
                             [&](std::string_view face) { return fontName.starts_with(face); });
}

namespace {

/// The value text of a name in the tables that hold for this font; null when none has it.
const char* valueText(std::string_view fontName, std::string_view glyphName) {
  const _t_SortList* names = VGLGlyphNames();
  const _t_SortList* values = VGLStdUVs();
  if (glyphName == "e" && IsEuroFont(fontName)) return "20AC";
  if (fontName.starts_with("ZapfDingbats")) {
    names = DingbatsNames();
    values = DingbatsUVs();
  } else if (fontName.starts_with("VantorCorpID-Vantor") && InSortList(LogoNames(), glyphName) >= 0) {
    // This pair serves only names found in it; other names of such a font still go to the standard
    // list.
    names = LogoNames();
    values = LogoUVs();
  }
  std::int32_t index = InSortList(names, glyphName);
  if (index < 0) {
    values = ControlUVs();
    index = InSortList(ControlNames(), glyphName);
  }
  if (index < 0) return nullptr;
  const char* text = values->names[index];
  // The value text is itself the key here: a private-use value is exchanged for what it stands
  // for, and other text passes unchanged.
  const std::int32_t replaced = InSortList(PrivateUseKeys(), text);
  return replaced < 0 ? text : PrivateUseUVs()->names[replaced];
}

/// "u1D400": one character, also from beyond the first 65,536.
bool byNumber(std::string_view glyphName, _t_UVs* out) {
  const std::string_view digits = glyphName.substr(std::min<std::size_t>(1, glyphName.size()));
  if (!glyphName.starts_with('u') || digits.size() < 4 || digits.size() > 6 ||
      digits.find_first_not_of("0123456789ABCDEF") != digits.npos)
    return false;
  std::uint32_t value = 0;
  for (const char c : digits)
    value = value << 4 | static_cast<std::uint32_t>(c <= '9' ? c - '0' : c - 'A' + 10);
  if (value > 0x10FFFF || (value >= 0xD800 && value < 0xE000)) return false;
  // For 0x1D400 the high unit is 0xD7C0 + 0x75 = 0xD835 and the low one 0xDC00. 0xD7C0 is 0xD800
  // less 0x40, which takes off the 0x10000 that a surrogate pair leaves out.
  if (value < 0x10000) {
    *out = {1, {static_cast<std::uint16_t>(value)}};
  } else {
    *out = {2,
            {static_cast<std::uint16_t>(0xD7C0 + (value >> 10)),
             static_cast<std::uint16_t>(0xDC00 | (value & 0x3FF))}};
  }
  return true;
}

/// "FL0052h": an editor of fonts names glyphs by the codes of their letters.
bool byCode(std::string_view glyphName, _t_UVs* out) {
  constexpr std::string_view kHex = "0123456789ABCDEF";
  if (glyphName.size() != 7 || !glyphName.starts_with("FL") || !glyphName.ends_with('h') ||
      glyphName.substr(2, 4).find_first_not_of(kHex) != glyphName.npos)
    return false;
  HexToUVs(out, glyphName.substr(2, 4));
  return true;
}

/// A font for mathematics has its brackets and sums in several sizes: "parenleftbig", "summationdisplay".
std::string_view withoutSize(std::string_view glyphName) {
  for (const std::string_view size : {"text", "display", "big", "Big", "bigg", "Bigg"}) {
    if (glyphName.ends_with(size)) return glyphName.substr(0, glyphName.size() - size.size());
  }
  return glyphName;
}

/// The values of a name that is no ligature of others.
bool oneGlyph(std::string_view fontName, std::string_view glyphName, _t_UVs* out) {
  // The exact name comes first, so a listed name that looks like a number or has a size ending
  // keeps its own meaning.
  if (const char* text = valueText(fontName, glyphName)) {
    HexToUVs(out, text);
    return true;
  }
  // "uni0915_uni094D" is a ligature, and "uniontext" a word.
  if ((glyphName.starts_with("uni") || glyphName.starts_with("UNI")) && glyphName.size() >= 7 &&
      glyphName.substr(3, (glyphName.size() - 3) / 4 * 4).find_first_not_of("0123456789ABCDEFabcdef") ==
          glyphName.npos &&
      glyphName.find('_') == glyphName.npos) {
    // Only whole groups of four digits were checked, and HexToUVs drops the same remainder.
    // "uniontext" fails that check at the "o" of "onte".
    HexToUVs(out, glyphName.substr(3));
    return true;
  }
  if (byNumber(glyphName, out) || byCode(glyphName, out)) return true;
  const char* const text = valueText(fontName, withoutSize(glyphName));
  if (text != nullptr) HexToUVs(out, text);
  return text != nullptr;
}

}  // namespace

bool GlyphNameToUnicode(std::string_view fontName, std::string_view glyphName, _t_UVs* out) {
  constexpr std::size_t kLongestName = 127;
  constexpr std::int32_t kMostParts = 7;
  *out = {1, {kUnknownUnicode}};
  if (glyphName.size() > kLongestName) return false;

  _t_UVs all{};
  // The rest is tried whole before its first part, so a listed name with an underscore wins over
  // its parts. If "f_f_i" and "f_i" are unlisted, "f" is taken off twice and "i" ends the loop
  // with three values. One unknown part fails the whole name, and out keeps U+FFFD.
  for (std::int32_t part = 0; part < kMostParts; ++part) {
    _t_UVs values{};
    const std::size_t line = glyphName.find('_');
    const bool isRest = oneGlyph(fontName, glyphName, &values);
    if (!isRest && (line == glyphName.npos || !oneGlyph(fontName, glyphName.substr(0, line), &values)))
      return false;
    if (all.count + values.count > 7) return false;
    std::copy_n(values.value, values.count, all.value + all.count);
    all.count = static_cast<std::uint16_t>(all.count + values.count);
    if (isRest) {
      *out = all;
      return true;
    }
    // An underscore was found if control gets here; an unknown rest without one has already
    // returned.
    glyphName.remove_prefix(line + 1);
  }
  return false;
}

std::uint16_t AccentedLetter(std::uint16_t letter, std::uint16_t accent) {
  // Typesetters draw a circle round the letter, which some fonts take for the whole sign.
  constexpr std::u16string_view kCircles = u"\u20DD\u25EF\u00A9";
  if (kCircles.find(static_cast<char16_t>(accent)) != kCircles.npos)
    return letter == 'c' ? std::uint16_t{0xA9} : letter == 'R' ? std::uint16_t{0xAE} : std::uint16_t{0};
  constexpr std::pair<std::uint16_t, std::string_view> kAccents[] = {
      {'`', "grave"},    {'^', "circumflex"}, {'~', "tilde"},         {0xA8, "dieresis"},
      {0xAF, "macron"},  {0xB4, "acute"},     {0xB8, "cedilla"},      {0x2C6, "circumflex"},
      {0x2C7, "caron"},  {0x2D8, "breve"},    {0x2D9, "dotaccent"},   {0x2DA, "ring"},
      {0x2DB, "ogonek"}, {0x2DC, "tilde"},    {0x2DD, "hungarumlaut"}};
  constexpr std::uint16_t kDotlessI = 0x131;
  const auto known = std::ranges::find(kAccents, accent, [](const auto& entry) { return entry.first; });
  // Accents are often set over a dotless i, but the glyph name has "i": 0x131 with 0xB4 asks for
  // "iacute", U+00ED.
  const std::uint16_t base = letter == kDotlessI ? std::uint16_t{'i'} : letter;
  // The range is tested before isalpha, which is defined only for unsigned char values and EOF.
  if (known == std::end(kAccents) || base > 'z' || std::isalpha(base) == 0) return 0;
  _t_UVs made{};
  const std::string name = static_cast<char>(base) + std::string(known->second);
  // The empty font name keeps the lists of special fonts out. When the name is unknown, made holds
  // U+FFFD, so the result is tested before the value is used.
  return GlyphNameToUnicode({}, name, &made) && made.count == 1 ? made.value[0] : std::uint16_t{0};
}
