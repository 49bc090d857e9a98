/*
 * Checks how glyph names become UTF-16 values and whether the tables that lead to those names
 * agree with each other. The name tests go through valuesOf, which copies the result out of the
 * record that GlyphNameToUnicode fills. The tests of encodings and standard fonts walk from a
 * character code to a name and on to a value, so a slip in one table shows up as a wrong
 * character. The rest cover accents, the trimming of names and the name lists; no font file is
 * loaded.
 */
#include "fonts/glyph_names.h"

#include <gtest/gtest.h>

#include <vector>

#include "fonts/ft_records.h"
#include "fonts/standard_fonts.h"

namespace {

using Values = std::vector<std::uint16_t>;

// The flag has its own way out because the values cannot tell a refusal: .notdef is a known name
// and gives 0xFFFD, the same value that an unknown name gives.
Values valuesOf(std::string_view name, std::string_view font = "Times-Roman", bool* found = nullptr) {
  _t_UVs uvs{};
  const bool known = GlyphNameToUnicode(font, name, &uvs);
  if (found != nullptr) *found = known;
  return {uvs.value, uvs.value + uvs.count};
}

// Digits after "uni" are read in fours: uni00410042 gives two values, uni1234567 gives 0x1234 and
// drops the rest, uni12 is refused. u1D400 comes back as the surrogate pair 0xD835 0xDC00, while
// uD800, half a pair, is refused. Seven parts joined by underscores fit, eight do not, and one
// unknown or empty part refuses the whole name.
TEST(GlyphNames, GiveTheirText) {
  const struct {
    const char* name;
    Values values;
    bool found = true;
    const char* font = "Times-Roman";
  } cases[] = {
      {"A", {0x41}},
      {"quotedblright", {0x201D}},
      {"Asmall", {0x61}},
      {"Ringsmall", {0x2DA}},
      {"commaaccent", {0x20, 0x326}},
      {"lamedholamdagesh", {0x5DC, 0x5B9, 0x5BC}},
      {"<", {0x3C}},
      {"nbspace", {0xA0}},
      {"blank", {0x20}},
      {".notdef", {0xFFFD}},
      {"uni00410042", {0x41, 0x42}},
      {"uni1234567", {0x1234}},
      {"uniontext", {0x222A}},
      {"parenleftBigg", {0x28}},
      {"summationdisplay", {0x2211}},
      {"angbracketleftBig", {0x27E8}},
      {"negationslash", {0xAC}},
      {"diameter", {0x2300}},
      {"vextenddouble", {0x2016}},
      {"vextendsingle", {'|'}},
      {"H11002", {0x2212}},
      {"tehwithhehinitial", {0xFCA5}},
      {"FL0052h", {0x52}},
      {"FL00XXh", {0xFFFD}, false},
      {"context", {0xFFFD}, false},
      {"uni12", {0xFFFD}, false},
      {"u1D400", {0xD835, 0xDC00}},
      {"u20AC", {0x20AC}},
      {"u20AC_A", {0x20AC, 0x41}},
      {"uD800", {0xFFFD}, false},
      {"u110000", {0xFFFD}, false},
      {"f_f_i", {0x66, 0x66, 0x69}},
      {"uni0915_uni094D", {0x915, 0x94D}},
      {"a_b_c_d_e_f_g", {0x61, 0x62, 0x63, 0x64, 0x65, 0x66, 0x67}},
      {"a_b_c_d_e_f_g_h", {0xFFFD}, false},
      {"f_nonsense", {0xFFFD}, false},
      {"f_", {0xFFFD}, false},
      {"a71", {0xFFFD}, false},
      {"a71", {0x25CF}, true, "ZapfDingbats"},
      {"c", {0xF632, 0xF633}, true, "VantorCorpID-VantorBold"},
      {"e", {0x65}, true, "VantorCorpID-VantorBold"},
      {"e", {0x20AC}, true, "feymr10"},
      {"e", {0x20AC}, true, "TeX-feybo10"},
      {"", {0xFFFD}, false},
  };
  for (const auto& [name, values, found, font] : cases) {
    // Starts as the opposite of the expected answer, so the check below cannot pass on a flag that
    // was never set.
    bool known = !found;
    EXPECT_EQ(valuesOf(name, font, &known), values) << name;
    EXPECT_EQ(known, found) << name;
  }
  EXPECT_EQ(valuesOf(std::string(5000, 'a') + "_b"), Values{0xFFFD});
}

// Codes, names and values come from three different lists; the Windows code page is a fourth.
TEST(GlyphNames, WindowsEncodingReadsAsItsCodePage) {
  // Holds codes 128 to 159, so code 128 is high[0], the euro sign. Codes 129, 141, 143, 144 and
  // 157 have no character in the code page and are expected to read as a bullet, as is 127.
  const std::uint16_t high[32] = {0x20AC, 0x2022, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                  0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x2022, 0x017D, 0x2022,
                                  0x2022, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                  0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x2022, 0x017E, 0x0178};
  const _t_SortList* encoding = NamedEncoding("WinAnsiEncoding");
  ASSERT_EQ(encoding->count, 256);
  for (std::uint16_t code = 32; code < 256; ++code) {
    const std::uint16_t expected = code == 127 ? 0x2022 : code >= 128 && code < 160 ? high[code - 128] : code;
    EXPECT_EQ(valuesOf(encoding->names[code]), Values{expected}) << code;
  }
  EXPECT_EQ(NamedEncoding("WinAnsi"), nullptr);
}

TEST(GlyphNames, StandardFontsKnowWhatTheyShow) {
  const struct {
    int font, code;
    std::uint16_t value;
    int width;
  } cases[] = {{4, 'A', 0x41, 667},   {5, 'A', 0x41, 722},    {8, 39, 0x2019, 333},  {8, 225, 0xC6, 889},
               {12, 34, 0x2200, 713}, {12, 160, 0x20AC, 750}, {13, 33, 0x2701, 974}, {13, 126, 0x275E, 668}};
  for (const auto& [font, code, value, width] : cases) {
    const StandardFont& data = StandardFontData(font);
    // A code leads to a glyph index, and that one index serves both the names and the widths. The
    // two lists must therefore keep the same order.
    const std::uint16_t glyph = data.codes[code];
    EXPECT_EQ(valuesOf(data.glyphs->names[glyph], font == 13 ? "ZapfDingbats" : "Times"), Values{value});
    EXPECT_EQ(data.widths[glyph], width) << font << " " << code;
  }
}

// Accents come as spacing characters or as circles, and 0 means that the pair has no single
// character.
TEST(GlyphNames, TellWhatLetterAndAccentAreTogether) {
  const struct {
    std::uint16_t letter, accent, both;
  } cases[] = {{'e', 0xB4, 0xE9},   {'C', 0xB8, 0xC7},   {'r', 0x2C7, 0x159}, {'A', 0x2DA, 0xC5},
               {0x131, 0xA8, 0xEF}, {'w', '^', 0x175},   {'u', 0x2DD, 0x171}, {'a', 0x2DB, 0x105},
               {'b', 0xB4, 0},      {'1', 0xB4, 0},      {'e', 'x', 0},       {0x3B1, 0xB4, 0},
               {'c', 0x25EF, 0xA9}, {'R', 0x20DD, 0xAE}, {'a', 0x25EF, 0}};
  for (const auto& [letter, accent, both] : cases)
    EXPECT_EQ(AccentedLetter(letter, accent), both) << letter << " " << accent;
}

TEST(GlyphNames, LoseVariantEndingAndSubsetPrefix) {
  EXPECT_EQ(StripVariant("one.oldstyle"), "one");
  EXPECT_EQ(StripVariant(".notdef"), ".notdef");
  EXPECT_EQ(StripVariant("one."), "one.");
  EXPECT_EQ(StripSubsetPrefix("ABCDEF+Times-Roman"), "Times-Roman");
  EXPECT_EQ(StripSubsetPrefix("AB+Times"), "AB+Times");
  EXPECT_EQ(StripSubsetPrefix("ABCDEF+"), "");
}

TEST(GlyphNames, OfABufferAreFoundSortedOrNot) {
  // An empty name in the middle takes an index, which puts .notdef at 4 in the second buffer. The
  // empty one made by the literal's closing zero is not counted.
  constexpr char sorted[] = ".notdef\0A\0b\0", unsorted[] = "b\0A\0b\0\0.notdef\0";
  const auto first = BuildSortList(sorted, sizeof sorted), second = BuildSortList(unsorted, sizeof unsorted);
  EXPECT_EQ(first->count, 3);
  EXPECT_TRUE(first->sorted);
  EXPECT_EQ(InUnSortList(first.get(), "b"), 2);
  EXPECT_EQ(InUnSortList(first.get(), ""), -1);
  EXPECT_EQ(second->count, 5);
  EXPECT_FALSE(second->sorted);
  // Of two equal names the first is found.
  EXPECT_EQ(InUnSortList(second.get(), "b"), 0);
  EXPECT_EQ(InUnSortList(second.get(), ".notdef"), 4);
  // A name without its closing zero does not count as a name.
  EXPECT_EQ(InUnSortList(BuildSortList("no end", 6).get(), "no end"), -1);
}

}  // namespace
