#include "fonts/bitmap_text.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <string_view>

namespace {

// These programs have two codes of their own, of which only letters, digits and most signs are those of
// ASCII.

/// The older one: Greek capitals, from 11 on ligatures, then letters of single languages, accents. Blanks are
/// codes that ASCII tells.
constexpr std::u16string_view kOldSigns =
    u"\u0393\u0394\u0398\u039B\u039E\u03A0\u03A3\u03A5\u03A6\u03A8\u03A9"
    u"\uFB00\uFB01\uFB02\uFB03\uFB04\u0131\u0237`"
    u"\u00B4\u02C7\u02D8\u00AF\u02DA\u00B8\u00DF\u00E6\u0153\u00F8\u00C6"
    u"\u0152\u00D8";
constexpr int kFirstOldLigature = 11, kLastOldLigature = 15;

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
static_assert(kOldSigns.size() == 32 && kNewSigns.size() == 32 && kNewLetters.size() == 128);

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

/// The same of names that count the codes by digits and letters from "A0" on, so that "BT" is 65.
int CodeCountedInLetters(std::string_view name) {
  constexpr int kRadix = 36, kFirst = 10 * kRadix;
  const auto isSign = [](char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z'); };
  int number = -1;
  if (name.size() != 2 || !std::ranges::all_of(name, isSign)) return -1;
  std::from_chars(name.data(), name.data() + name.size(), number, kRadix);
  return number >= kFirst && number <= kFirst + 255 ? number - kFirst : -1;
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

/// What formulas are set in has an arrangement of its own, and widths that tell it: thousandths of the text
/// size, from the first code on. 0 stands for signs that are no text, and for parts of signs.
struct Arrangement {
  std::u16string_view texts;
  std::array<std::uint16_t, 128> widths;
};

constexpr Arrangement kFormulaSigns = {
    u"\u2212\u22C5\u00D7\u2217\u00F7\u22C4\u00B1\u2213\u2295\u2296\u2297\u2298\u2299\u25EF\u2218\u2219"
    u"\u224D\u2261\u2286\u2287\u2264\u2265\u2AAF\u2AB0\u223C\u2248\u2282\u2283\u226A\u226B\u227A\u227B"
    u"\u2190\u2192\u2191\u2193\u2194\u2197\u2198\u2243\u21D0\u21D2\u21D1\u21D3\u21D4\u2196\u2199\u221D"
    u"\u2032\u221E\u2208\u220B\u25B3\u25BD\uFFFD\uFFFD\u2200\u2203\u00AC\u2205\u211C\u2111\u22A4\u22A5"
    u"\u2135ABCDEFGHIJKLMNOPQRSTUVWXYZ\u222A\u2229\u228E\u2227\u2228"
    u"\u22A2\u22A3\u230A\u230B\u2308\u2309{}\u27E8\u27E9|\u2016\u2195\u21D5\\\u2240"
    u"\u221A\u2A3F\u2207\u222B\u2294\u2293\u2291\u2292\u00A7\u2020\u2021\u00B6\u2663\u2662\u2661\u2660",
    {778,  278,  778, 500, 778,  500,  778,  778, 778,  778,  778, 778, 778,  1000, 500,  500,
     778,  778,  778, 778, 778,  778,  778,  778, 778,  778,  778, 778, 1000, 1000, 778,  778,
     1000, 1000, 500, 500, 1000, 1000, 1000, 778, 1000, 1000, 611, 611, 1000, 1000, 1000, 778,
     275,  1000, 667, 667, 889,  889,  0,    0,   556,  556,  667, 500, 722,  722,  778,  778,
     611,  798,  657, 527, 771,  528,  719,  595, 845,  545,  678, 762, 690,  1201, 820,  796,
     696,  817,  848, 606, 545,  626,  613,  988, 713,  668,  725, 667, 667,  667,  667,  667,
     611,  611,  444, 444, 444,  444,  500,  500, 389,  389,  278, 500, 500,  611,  500,  278,
     833,  750,  833, 417, 667,  667,  778,  778, 444,  444,  444, 611, 778,  778,  778,  778}};
constexpr Arrangement kFormulaLetters = {
    u"\u0393\u0394\u0398\u039B\u039E\u03A0\u03A3\u03A5\u03A6\u03A8\u03A9\u03B1\u03B2\u03B3\u03B4\u03B5"
    u"\u03B6\u03B7\u03B8\u03B9\u03BA\u03BB\u03BC\u03BD\u03BE\u03C0\u03C1\u03C3\u03C4\u03C5\u03C6\u03C7"
    u"\u03C8\u03C9\u03B5\u03D1\u03D6\u03F1\u03C2\u03C6\u21BC\u21BD\u21C0\u21C1\uFFFD\uFFFD\u25B7\u25C1"
    u"0123456789.,</>\u22C6\u2202ABCDEFGHIJKLMNOPQRSTUVWXYZ\u266D\u266E\u266F\uFFFD\uFFFD"
    u"\u2113abcdefghijklmnopqrstuvwxyz\u0131\u0237\u2118\uFFFD\uFFFD",
    {615,  833, 763,  694,  742,  831,  780, 583, 667, 612, 772, 640, 566, 518, 444, 406, 438, 497, 469,
     354,  576, 583,  603,  494,  438,  570, 517, 571, 437, 540, 596, 626, 651, 622, 466, 591, 828, 517,
     363,  654, 1000, 1000, 1000, 1000, 278, 278, 500, 500, 500, 500, 500, 500, 500, 500, 500, 500, 500,
     500,  278, 278,  778,  500,  778,  500, 531, 750, 759, 715, 828, 738, 643, 786, 831, 440, 555, 849,
     681,  970, 803,  763,  642,  791,  759, 613, 584, 683, 583, 944, 828, 581, 683, 389, 389, 389, 1000,
     1000, 417, 529,  429,  433,  520,  466, 490, 477, 576, 345, 412, 521, 298, 878, 600, 485, 503, 446,
     451,  469, 361,  572,  485,  716,  572, 490, 465, 322, 384, 636, 500, 278}};
static_assert(kFormulaSigns.texts.size() == 128 && kFormulaLetters.texts.size() == 128);

using Widths = std::map<int, double>;  // by the code that a name tells

/// All glyphs are as wide as there, at one size, up to the rounding to whole dots.
bool HasWidthsOf(const Arrangement& arrangement, const Widths& widths, double rounding) {
  double least = 0, most = 1e9;  // of the size
  for (const auto& [code, width] : widths) {
    if (code >= 128) return false;
    const double there = arrangement.widths[static_cast<std::size_t>(code)];
    if (there == 0) continue;
    least = std::max(least, (width - rounding) / there);
    most = std::min(most, (width + rounding) / there);
  }
  return least <= most;
}

/// The digits of a text are as wide as each other. Other signs at their places differ from the first two.
enum class Digits { kFew, kOneWidth, kOthers };
Digits WhatDigitsAre(const Widths& widths) {
  const auto first = widths.lower_bound('0'), end = widths.upper_bound('9');
  if (first == end || std::next(first) == end || first->first > '1') return Digits::kFew;
  return std::all_of(first, end, [&](const auto& digit) { return digit.second == first->second; })
             ? Digits::kOneWidth
             : Digits::kOthers;
}

/// Null where it is not certain. Few letters or stops of a text may have such widths by chance, but text has
/// nothing but accents at the lowest codes.
const Arrangement* ArrangementOf(const Widths& widths) {
  constexpr std::size_t kFew = 4;
  const bool mayBeText =
      widths.begin()->first >= kFirstOldLigature && WhatDigitsAre(widths) != Digits::kOthers;
  if (widths.size() < (mayBeText ? kFew : 2)) return nullptr;
  for (const double rounding : {0.5, 1.0}) {
    const bool isSigns = HasWidthsOf(kFormulaSigns, widths, rounding);
    const bool isLetters = HasWidthsOf(kFormulaLetters, widths, rounding);
    if (isSigns || isLetters)
      return isSigns && isLetters ? nullptr : isSigns ? &kFormulaSigns : &kFormulaLetters;
  }
  return nullptr;
}

/// Sums, products and integrals, small and large, hang from the line. No letter does.
constexpr std::u16string_view kSums = u"\u2211\u220F\u222B\u22C3\u22C2\u228E\u22C0\u22C1";
constexpr int kFirstSum = 80, kLastSum = 95;

bool HoldsSums(const _t_FTFontData& font, const Widths& widths) {
  const double top = font.box[1], depth = -static_cast<double>(font.box[3]);
  return top < depth / 16 && std::ranges::all_of(widths, [&](const auto& glyph) {
           return glyph.first >= kFirstSum && glyph.first <= kLastSum &&
                  depth > glyph.second * kHostFixedOne / 2;
         });
}

/// Few digits are known by their shape: they stand on the line, higher than wide. Signs at their places are
/// raised, or wide, or hang.
bool StandAsDigits(const _t_FTFontData& font, const Widths& widths) {
  const auto& [left, top, right, bottom] = font.box;
  return widths.begin()->first >= '0' && widths.rbegin()->first <= '7' && bottom <= 0 &&
         -bottom <= top / 16 && top > right - left;
}

/// "(1+12)", as small fonts have it for what stands above and below a line. With many digits there may be
/// letters, too.
bool HoldsNumbers(const _t_FTFontData& font, const Widths& widths) {
  constexpr std::string_view kAmongDigits = "0123456789()[]+=,.";
  constexpr int kMany = 5;
  if (WhatDigitsAre(widths) == Digits::kFew) return StandAsDigits(font, widths);
  return WhatDigitsAre(widths) == Digits::kOneWidth &&
         (std::distance(widths.lower_bound('0'), widths.upper_bound('9')) >= kMany ||
          std::ranges::all_of(widths, [&](const auto& glyph) {
            return kAmongDigits.find(static_cast<char>(glyph.first)) != kAmongDigits.npos;
          }));
}

char16_t TextOfCode(int code, const Shown& shown, bool sentences) {
  const bool old = sentences && shown.has(kFirstOldLigature, kLastOldLigature);
  if (old) {
    if (code < ' ') return kOldSigns[static_cast<std::size_t>(code)];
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
  std::map<std::uint16_t, std::string_view> names;
  for (int code = font->firstCode; code <= font->lastCode; ++code) {
    const auto at = static_cast<std::size_t>(code);
    const char* const name = temp.names.name(temp.codes[at]);
    const bool isShown = font->kind != kFontType3 || temp.ownNames[at] != nullptr;
    if (!isShown || name == nullptr || std::strcmp(name, ".notdef") == 0) continue;
    names[static_cast<std::uint16_t>(code)] = name;
  }
  const bool inLetters =
      std::ranges::all_of(names, [](const auto& entry) { return CodeCountedInLetters(entry.second) >= 0; });
  std::map<std::uint16_t, int> named;  // what the codes are called
  Widths widths;
  for (const auto& [code, name] : names) {
    const int own = inLetters ? CodeCountedInLetters(name) : CodeInName(name, code);
    if (own < 0) return false;
    shown.codes[static_cast<std::size_t>(own)] = true;
    named[code] = own;
    widths[own] = font->widths[code];
  }
  if (widths.empty()) return false;
  if (HoldsSums(*font, widths)) {
    for (const auto& [code, own] : named) {
      const std::uint16_t text = kSums[static_cast<std::size_t>(own - kFirstSum) % kSums.size()];
      AddUniUns16(font, code, &text, 1);
    }
    return true;
  }
  // Glyphs that were numbered one after the other have lost their codes.
  const auto& codes = shown.codes;
  const auto first = std::find(codes.begin(), codes.end(), true);
  const auto end = std::find(codes.rbegin(), codes.rend(), true).base();
  const bool isNumbered = std::find(first, end, false) == end;
  if (const Arrangement* const arrangement = isNumbered ? nullptr : ArrangementOf(widths)) {
    for (const auto& [code, own] : named) {
      const std::uint16_t text = arrangement->texts[static_cast<std::size_t>(own)];
      AddUniUns16(font, code, &text, 1);
    }
    return true;
  }
  if (!HoldsNumbers(*font, widths) && (isNumbered || !HoldsWords(shown))) return false;

  const bool oneWidth =
      std::ranges::all_of(widths, [&](const auto& glyph) { return glyph.second == widths.begin()->second; });
  const bool sentences = !oneWidth && HoldsSentences(shown);  // typewriter fonts keep to ASCII
  for (const auto& [code, own] : named) {
    const std::uint16_t text = TextOfCode(own, shown, sentences);
    AddUniUns16(font, code, &text, 1);
  }
  return true;
}
