#include "fonts/bitmap_text.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <set>
#include <string_view>

namespace {

// These programs have two codes of their own, of which only letters, digits and most signs are those of
// ASCII.

/// The older one, from 11 on: ligatures, letters of single languages, accents. Blanks are codes that ASCII
/// tells.
constexpr std::u16string_view kOldSigns =
    u"\uFB00\uFB01\uFB02\uFB03\uFB04\u0131\u0237`"
    u"\u00B4\u02C7\u02D8\u00AF\u02DA\u00B8\u00DF\u00E6\u0153\u00F8\u00C6"
    u"\u0152\u00D8";
constexpr int kFirstOldSign = 11, kLastOldLigature = 15;

/// The newer one, below the blank and from 128 on.
constexpr std::u16string_view kNewSigns =
    u"`\u00B4\u02C6\u02DC\u00A8\u02DD\u02DA\u02C7\u02D8\u00AF\u02D9\u00B8\u02DB\u201A\u2039\u203A"
    u"\u201C\u201D\u201E\u00AB\u00BB\u2013\u2014\u200B\u2080\u0131\u0237\uFB00\uFB01\uFB02\uFB03\uFB04";
constexpr std::u16string_view kNewLetters =
    u"\u0102\u0104\u0106\u010C\u010E\u011A\u0118\u011E\u0139\u013D\u0141\u0143\u0147\u014A\u0150\u0154"
    u"\u0158\u015A\u0160\u015E\u0164\u0162\u0170\u016E\u0178\u0179\u017D\u017B\u0132\u0130\u0111\u00A7"
    u"\u0103\u0105\u0107\u010D\u010F\u011B\u0119\u011F\u013A\u013E\u0142\u0144\u0148\u014B\u0151\u0155"
    u"\u0159\u015B\u0161\u015F\u0165\u0163\u0171\u016F\u00FF\u017A\u017E\u017C\u0133\u00A1\u00BF\u00A3"
    u"\u00C0\u00C1\u00C2\u00C3\u00C4\u00C5\u00C6\u00C7\u00C8\u00C9\u00CA\u00CB\u00CC\u00CD\u00CE\u00CF"
    u"\u00D0\u00D1\u00D2\u00D3\u00D4\u00D5\u00D6\u0152\u00D8\u00D9\u00DA\u00DB\u00DC\u00DD\u00DE\u1E9E"
    u"\u00E0\u00E1\u00E2\u00E3\u00E4\u00E5\u00E6\u00E7\u00E8\u00E9\u00EA\u00EB\u00EC\u00ED\u00EE\u00EF"
    u"\u00F0\u00F1\u00F2\u00F3\u00F4\u00F5\u00F6\u0153\u00F8\u00F9\u00FA\u00FB\u00FC\u00FD\u00FE\u00DF";
static_assert(kOldSigns.size() == 21 && kNewSigns.size() == 32 && kNewLetters.size() == 128);

/// The code that a glyph had when its letters were set, which its name tells: "a65", "A" or "#41" at 65, or
/// "65" anywhere, for some programs count the codes anew. -1 for other names.
int CodeInName(std::string_view name, int code) {
  if (name.size() == 1 && static_cast<std::uint8_t>(name.front()) == code) return code;
  const bool isEscaped = name.size() == 3 && name.starts_with('#');
  const std::size_t digits = isEscaped ? 1 : std::min(name.find_first_of("0123456789"), name.size());
  int number = -1;
  const auto [end, error] =
      std::from_chars(name.data() + digits, name.data() + name.size(), number, isEscaped ? 16 : 10);
  if (error != std::errc() || end != name.data() + name.size() || number > 255) return -1;
  return digits == 0 || number == code ? number : -1;
}

/// The codes that have a glyph.
struct Shown {
  bool has(int first, int last) const {
    return std::any_of(codes.begin() + first, codes.begin() + last + 1, [](bool shown) { return shown; });
  }
  int count(std::string_view letters) const {
    return static_cast<int>(std::count_if(letters.begin(), letters.end(),
                                          [this](char c) { return codes[static_cast<std::uint8_t>(c)]; }));
  }
  std::array<bool, 256> codes{};
};

constexpr std::string_view kLetters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";

/// A font of words, and not of signs that lie where letters would.
bool HoldsWords(const Shown& shown) {
  constexpr int kFew = 4;
  return shown.count("aeouAEOU") > 0 && shown.count(kLetters) >= kFew;
}

/// Formulas have letters of their own font. Its stops lie from ':' to '>', and Greek letters in place of
/// ligatures.
bool HoldsSentences(const Shown& shown) {
  constexpr int kMany = 12;
  return shown.count(",-.") > 0 || (shown.count(kLetters) >= kMany && shown.count(":;<=>") == 0);
}

char16_t TextOfCode(int code, const Shown& shown, bool sentences) {
  const bool old = sentences && shown.has(kFirstOldSign, kLastOldLigature);
  if (old) {
    if (code >= kFirstOldSign && code < ' ') return kOldSigns[static_cast<std::size_t>(code - kFirstOldSign)];
    constexpr std::string_view kCodes = "\"<>\\{|\x7F";
    constexpr std::u16string_view kTexts = u"\u201D\u00A1\u00BF\u201C\u2013\u2014\u00A8";
    if (const std::size_t at = kCodes.find(static_cast<char>(code)); at != kCodes.npos && code < 128)
      return kTexts[at];
  } else if (sentences) {
    if (code < ' ') return kNewSigns[static_cast<std::size_t>(code)];
    if (code >= 128) return kNewLetters[static_cast<std::size_t>(code - 128)];
    if (code == 127) return '-';
  }
  if (code == '\'' && sentences) return u'\u2019';
  if (code == '`' && sentences) return u'\u2018';
  return code > ' ' && code < 127 ? static_cast<char16_t>(code) : char16_t{kUnknownUnicode};
}

}  // namespace

bool ReadGlyphsNamedByCode(const _t_FTTempFontData& temp, _t_FTFontData* font) {
  Shown shown;
  std::map<std::uint16_t, int> named;  // what the codes are called
  std::set<double> widths;
  for (int code = font->firstCode; code <= font->lastCode; ++code) {
    const auto at = static_cast<std::size_t>(code);
    const char* const name = temp.names.name(temp.codes[at]);
    const bool isShown = font->kind != kFontType3 || temp.ownNames[at] != nullptr;
    if (!isShown || name == nullptr || std::strcmp(name, ".notdef") == 0) continue;
    const int own = CodeInName(name, code);
    if (own < 0) return false;
    shown.codes[static_cast<std::size_t>(own)] = true;
    named[static_cast<std::uint16_t>(code)] = own;
    widths.insert(font->widths[at]);
  }
  // Glyphs that were numbered one after the other have lost their codes.
  const auto& codes = shown.codes;
  const auto first = std::find(codes.begin(), codes.end(), true);
  const auto end = std::find(codes.rbegin(), codes.rend(), true).base();
  if (std::find(first, end, false) == end || !HoldsWords(shown)) return false;

  const bool sentences = widths.size() > 1 && HoldsSentences(shown);  // typewriter fonts keep to ASCII
  for (const auto& [code, own] : named) {
    const std::uint16_t text = TextOfCode(own, shown, sentences);
    AddUniUns16(font, code, &text, 1);
  }
  return true;
}
