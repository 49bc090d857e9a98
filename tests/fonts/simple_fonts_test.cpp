/*
 * Tests how fonts with one-byte codes are parsed: what text a code stands for, how wide it is, and
 * which box and kind the font gets. Dictionaries are written as strings, FontFile turns them into
 * objects numbered from 2, and file.font(n) parses one and makes it current for the read and
 * advance calls that follow. Texts come from encodings and glyph names where these say something.
 * For bitmap fonts with numbers as names they are inferred from the numbers, the widths and the
 * box, and the cases that must stay unknown matter as much as those that are solved.
 */
#include "tests/fonts/font_file.h"

namespace {

const std::string kDescriptor = "/FontDescriptor<</FontBBox[0 -200 1000 800]>>";

// By default the widths cover all 256 codes, so no character is unknown merely for want of a
// width. The name carries a subset prefix, which must be dropped before names such as ZapfDingbats
// are recognized.
std::string described(const std::string& entries, int first = 0, int count = 256,
                      const std::string& name = "Thing") {
  std::string widths;
  for (int i = 0; i < count; ++i) widths += "500 ";
  return "<</Type/Font /Subtype/Type1 /BaseFont/ABCDEF+" + name + kDescriptor + "/FirstChar " +
         std::to_string(first) + "/LastChar " + std::to_string(first + count - 1) + "/Widths[" + widths +
         "]" + entries + ">>";
}

TEST(SimpleFonts, CodesReadByEncodingAndGlyphName) {
  struct Case {
    std::string font;
    const char* bytes;
    // One group for each code, four hexadecimal digits for each value. A ligature that stands for
    // three letters is a single group: 006600660069.
    const char* text;
  };
  // Left open on purpose; the cases add their entries and the closing brackets.
  const std::string helvetica = "<</Subtype/Type1 /BaseFont/Helvetica ";
  // In /Differences, things that are neither a whole number nor a name are passed over without
  // using up a code: after 5.5 and (x), /A is still code 5. With a base encoding, a second hyphen
  // reads as the soft one, much like the second blank.
  const Case cases[] = {
      {described(""), "A'\x27", "0041 2019 2019"},
      {described("/Encoding/WinAnsiEncoding"), "A'\xA0\xAD\x80", "0041 0027 00A0 00AD 20AC"},
      {described("/Encoding/MacRomanEncoding"), "\x80\xCA", "00C4 00A0"},
      // Without a base encoding a second blank is a blank; with one it is the no-break space.
      {described("/Encoding<</Differences[32/space 160/space]>>"), " \xA0", "0020 0020"},
      {described("/Encoding<</BaseEncoding/WinAnsiEncoding /Differences[32/space 160/space 1/hyphen]>>"),
       " \xA0\x01", "0020 00A0 00AD"},
      {described("/Encoding<</BaseEncoding/WinAnsiEncoding /Differences[32/.notdef/.notdef]>>"), " !A",
       "0020 FFFD 0041"},
      {described("/Encoding<</Differences[1/f_f_i /uni20AC /one.oldstyle /nosuchname 5.5 (x) /A]>>"),
       "\x01\x02\x03\x04\x05", "006600660069 20AC 0031 FFFD 0041"},
      {helvetica + ">>", "A\xE1", "0041 00C6"},
      {helvetica + "/Encoding<</Differences[128/Euro]>> >>", "\x80", "20AC"},
      {"<</Subtype/Type1 /BaseFont/Symbol>>", "Aa", "0391 03B1"},
      {described("", 0, 256, "SymbolMT"), "Aa^", "0391 03B1 22A5"},
      {described("/Encoding<</Differences[1/arrowright]>>", 0, 256, "Symbol"),
       "\x01"
       "b",
       "2192 03B2"},
      {described("", 0, 256, "ZapfDingbats"), "!", "2701"},
      {"<</Subtype/Type1 /BaseFont/ZapfDingbats>>", "!", "2701"},
  };
  for (const Case& test : cases) {
    FontFile file({test.font});
    ASSERT_TRUE(file.font()) << test.font << " gives " << file.err;
    EXPECT_EQ(file.read(test.bytes), test.text) << test.font;
  }
}

TEST(SimpleFonts, NumberedNamesAreReadOnlyWhenEnoughOfThemAgree) {
  // Makes a font whose glyphs all share the drawing in object 3. The names are cut apart at their
  // slashes, since /CharProcs needs an entry for each of them.
  const auto type3 = [](const std::string& names, int count) {
    std::string procedures;
    for (std::size_t at = 0; (at = names.find('/', at)) != std::string::npos;) {
      // The last name has no slash after it, so the search result is limited to the end of the
      // string.
      const std::size_t end = std::min(names.find('/', at + 1), names.size());
      procedures += names.substr(at, end - at) + " 3 0 R";
      at = end;
    }
    std::string widths;
    for (int i = 0; i < count; ++i) widths += "50 ";
    return "<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[0.01 0 0 0.01 0 0] /FirstChar 1 /Widths[" +
           widths + "] /CharProcs<<" + procedures + ">> /Encoding<</Differences[1" + names + "]>> >>";
  };
  const auto names = [](const char* format, int first, int last) {
    std::string text;
    for (int i = first; i <= last; ++i) {
      char name[16];
      std::snprintf(name, sizeof name, format, static_cast<unsigned>(i));
      text += name;
    }
    return text;
  };
  struct Case {
    std::string names;
    int count;
    const char* bytes;
    const char* text;
  };
  // Codes count from 1 while the names begin at 0x30, so code 0x0B is the eleventh name, q3A, and
  // reads as a colon. In the decimal case code 0x22 is the 34th name, c65, which is "A".
  const Case cases[] = {
      {names("/q%02X", 0x30, 0x57), 40, "\x0B\x12", "003A 0041"},
      {names("/q%02X", 0x30, 0x49), 26, "\x0B", "FFFD"},            // too few to be sure
      {names("/c%02u", 32, 99), 68, "\x22", "0041"},                // decimal
      {names("/q%02X", 0x30, 0x50) + "/zz51", 34, "\x0B", "FFFD"},  // two prefixes
  };
  for (const Case& test : cases) {
    FontFile file({type3(test.names, test.count), FontFile::stream("0 0 d0")});
    _t_FTFontData* const font = file.font();
    ASSERT_TRUE(font) << file.err;
    EXPECT_EQ(file.read(test.bytes), test.text) << test.names;
    // The text was inferred or is unknown, and the font has to say so even where the reading
    // succeeded.
    EXPECT_TRUE(font->unicodeIncomplete);
    // A width of 50 times the matrix entry of 0.01 is half the type size, given as 500
    // thousandths.
    EXPECT_EQ(file.advance(1), std::make_pair(500, 0));
  }
}

TEST(SimpleFonts, SignsOfMathematicsHangByTheirName) {
  const auto font = [](const std::string& box) {
    return "<</Type/Font /Subtype/Type1 /BaseFont/ABCDEF+Signs /FirstChar 65 /LastChar 69 /Widths[900 900 "
           "900 900 900] "
           "/FontDescriptor<</FontName/ABCDEF+Signs /Flags 4 /FontBBox[" +
           box + "]>> /Encoding<</Differences[65/summationtext/parenleftBigg/radical/a/vextenddouble]>> >>";
  };
  // The names are the same and only the boxes differ. The first reaches down to -2960, so its
  // signs hang from the line; the second ends at -250, and there the same sum sign has a depth of
  // 0.
  FontFile file({font("-24 -2960 1454 772"), font("-24 -250 1454 772")});
  const _t_FTFontData* const hanging = file.font();
  ASSERT_TRUE(hanging) << file.err;
  EXPECT_EQ(HangingDepth(*hanging, 'A'), 1000);
  EXPECT_EQ(HangingDepth(*hanging, 'B'), 3000);
  EXPECT_EQ(HangingDepth(*hanging, 'C'), 1000);
  EXPECT_EQ(HangingDepth(*hanging, 'D'), 0);
  EXPECT_EQ(HangingDepth(*hanging, 'E'), 600);
  const _t_FTFontData* const standing = file.font(3);
  ASSERT_TRUE(standing) << file.err;
  EXPECT_EQ(HangingDepth(*standing, 'A'), 0);
}

// A glyph is given as its code and its name. The position in the list of widths is the code
// itself, since /FirstChar is 0, and widths and box count in hundredths of the type size.
std::vector<std::string> BitmapFont(const std::vector<std::pair<int, std::string>>& glyphs,
                                    const std::vector<int>& widths, const std::string& box = "0 0 1 1") {
  std::string procedures, differences, list;
  for (const auto& [code, name] : glyphs) {
    procedures += "/" + name + " 3 0 R";
    differences += " " + std::to_string(code) + "/" + name;
  }
  for (const int width : widths) list += std::to_string(width) + " ";
  return {"<</Subtype/Type3 /FontBBox[" + box + "] /FontMatrix[0.01 0 0 0.01 0 0] /FirstChar 0 /Widths[" +
              list + "] /CharProcs<<" + procedures +
              ">> /Encoding<</BaseEncoding/WinAnsiEncoding /Differences[" + differences + "]>> >>",
          FontFile::stream("0 0 d0")};
}

TEST(SimpleFonts, BitmapFontsNameTheirGlyphsByCode) {
  struct Case {
    const char* what;
    std::vector<std::pair<int, std::string>> glyphs;
    const char* bytes;
    const char* text;
  };
  const auto numbered = [](std::initializer_list<int> codes) {
    std::vector<std::pair<int, std::string>> glyphs;
    for (const int code : codes) glyphs.emplace_back(code, "a" + std::to_string(code));
    return glyphs;
  };
  // The same name can mean different characters: 123 is a dash among the older ligature codes and
  // a brace in the newer arrangement, which codes such as 28 and 225 give away. Names made of a
  // letter and a digit or letter count in 36s: AC is 12, the fi ligature, and CP is 2 * 36 + 25 =
  // 97, "a". H4 would be 7 * 36 + 4 = 256, no byte any more, and makes the whole font unreadable.
  const Case cases[] = {
      {"ligatures of the older code", numbered({12, 46, 83, 92, 97, 98, 101, 123}),
       "\x0C"
       "a\\{",
       "FB01 0061 201C 2013"},
      {"of the newer one", numbered({28, 46, 83, 92, 97, 98, 101, 123, 225}),
       "\x1C"
       "a{\xE1",
       "FB01 0061 007B 00E1"},
      {"letters of a formula and alpha", numbered({11, 59, 97, 98, 99, 110}),
       "\x0B"
       "ab",
       "FFFD 0061 0062"},
      {"signs where letters would be", numbered({15, 102, 103, 104, 106}),
       "\x0F"
       "f",
       "FFFD FFFD"},
      {"glyphs that were numbered", numbered({97, 98, 99, 100, 101, 102}), "a", "FFFD"},
      {"codes as names",
       {{12, "#0C"}, {46, "."}, {97, "a"}, {98, "b"}, {101, "e"}, {115, "s"}},
       "\x0C"
       "a",
       "FB01 0061"},
      {"the same, escaped twice",
       {{14, "#230E"}, {46, "."}, {97, "a"}, {98, "b"}, {101, "e"}, {115, "s"}},
       "\x0E"
       "a",
       "FB03 0061"},
      {"codes that were counted anew",
       {{1, "99"}, {2, "11"}, {3, "111"}, {4, "46"}, {5, "100"}, {6, "101"}},
       "\x01\x02\x03",
       "0063 FB00 006F"},
      {"codes that were counted by digits and letters",
       {{1, "A1"}, {2, "AC"}, {3, "CP"}, {4, "CT"}, {5, "BA"}, {6, "D8"}, {7, "BC"}, {8, "D2"}},
       "\x01\x02\x03\x06\x07",
       "0394 FB01 0061 0074 0030"},
      {"names that only look so",
       {{1, "A1"}, {2, "AC"}, {3, "CP"}, {4, "CT"}, {5, "BA"}, {6, "D8"}, {7, "H4"}, {8, "D2"}},
       "\x02\x03",
       "FFFD FFFD"},
  };
  for (const Case& test : cases) {
    std::vector<int> widths;
    // The widths run from 40 to 46 and are the same in every case, so the differences in text come
    // from the names and codes alone.
    for (int code = 0; code < 256; ++code) widths.push_back(40 + code % 7);
    FontFile file(BitmapFont(test.glyphs, widths));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(test.bytes), test.text) << test.what;
  }
}

TEST(SimpleFonts, BitmapFontsOfFormulasAreKnownByTheirWidths) {
  struct Case {
    const char* what;
    std::vector<std::pair<int, int>> widths;  // by the code that a name tells; the codes count anew, from 1
    const char* text;
  };
  // A number means little without its neighbours: 48 with a width of 19 is a prime next to the
  // wide 50, but the digit 0 next to 49 and the signs. Where widths fit more than one arrangement,
  // the glyphs must stay unknown.
  const Case cases[] = {
      {"minus, a dot, equivalence, an element, a brace",
       {{0, 39}, {1, 14}, {17, 39}, {50, 33}, {102, 25}},
       "2212 22C5 2261 2208 007B"},
      {"alpha, gamma, full stop, slash, a",
       {{11, 31}, {13, 25}, {58, 14}, {61, 24}, {97, 26}},
       "03B1 03B3 002E 002F 0061"},
      {"a prime and an element", {{48, 19}, {50, 47}}, "2032 2208"},
      {"digits", {{43, 30}, {48, 19}, {49, 19}, {61, 30}}, "002B 0030 0031 003D"},
      {"many digits, and letters without a vowel",
       {{40, 26}, {48, 33}, {49, 33}, {50, 33}, {51, 33}, {54, 33}, {84, 47}, {105, 19}},
       "0028 0030 0031 0032 0033 0036 0054 0069"},
      {"stops of a text may be as wide as arrows", {{44, 14}, {46, 14}}, "FFFD FFFD"},
      {"and its brackets, too", {{40, 20}, {41, 20}, {44, 14}, {46, 14}}, "FFFD FFFD FFFD FFFD"},
      {"glyphs that were numbered", {{10, 39}, {11, 39}, {12, 39}}, "FFFD FFFD FFFD"},
      {"two signs that are letters in the other arrangement", {{16, 39}, {24, 39}}, "FFFD FFFD"},
  };
  for (const Case& test : cases) {
    std::vector<std::pair<int, std::string>> glyphs;
    // Code 0 gets an unused width of 0, which makes the size of the list the next code to give
    // out. The byte and the name must therefore be stored before the width is added.
    std::vector<int> widths(1, 0);
    std::string bytes;
    for (const auto& [own, width] : test.widths) {
      bytes += static_cast<char>(widths.size());
      glyphs.emplace_back(static_cast<int>(widths.size()), std::to_string(own));
      widths.push_back(width);
    }
    FontFile file(BitmapFont(glyphs, widths));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(bytes), test.text) << test.what;
  }
  // The names and widths are the same in both rounds. A box from -50 to 0 lies below the line and
  // confirms the signs; one from -15 to 40 does not.
  for (const auto& [box, text] : {std::pair("3 -50 49 0", "2211 222B"), {"3 -15 49 40", "FFFD FFFD"}}) {
    FontFile file(BitmapFont({{1, "80"}, {2, "90"}}, {0, 53, 47}, box));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("\x01\x02"), text) << "a sum and an integral hang from the line";
  }
  // A digit stands on it. A prime is raised, infinity is wide, and a part of a bracket hangs.
  for (const auto& [box, text] : {std::pair("6 0 24 33", "0031"),
                                  {"3 -1 37 44", "0031"},
                                  {"3 4 20 46", "FFFD"},
                                  {"3 -1 66 33", "FFFD"},
                                  {"3 -80 30 3", "FFFD"}}) {
    FontFile file(BitmapFont({{1, "49"}}, {0, 30}, box));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("\x01"), text) << box;
  }
}

TEST(SimpleFonts, WidthsInEveryShapeThatFilesHave) {
  const std::string start =
      "<</Subtype/TrueType /BaseFont/X /FontDescriptor<</FontBBox[0 0 0 0] /MissingWidth 77>>";
  struct Case {
    const char* entries;
    std::uint16_t code;
    std::int32_t width;
    int first, last;
  };
  // Widths are rounded, and an entry that is no number counts as 0. An empty list or a negative
  // /FirstChar makes the whole list void: the range becomes 0 to 255 and /MissingWidth applies. A
  // range that runs past 255 is cut there, yet keeps its first widths in place, so code 255 gets
  // the second one.
  const Case cases[] = {
      {"/FirstChar 65 /LastChar 66 /Widths[600.0977 333.6]", 66, 334, 65, 66},
      {"/FirstChar 65 /LastChar 66 /Widths[600 (x)]", 66, 0, 65, 66},
      {"/FirstChar 65 /LastChar 66 /Widths[600 700]", 67, 77, 65, 66},
      {"/FirstChar 0 /LastChar 0 /Widths[]", 5, 77, 0, 255},
      {"/FirstChar -3 /LastChar 0 /Widths[1 2 3 4]", 0, 77, 0, 255},
      {"/FirstChar 254 /LastChar 900 /Widths[1 2 3 4]", 255, 2, 254, 255},
      {"/FirstChar 65 /LastChar 66 /Widths[600 700]", 0x141, 0, 65, 66},  // no such code
  };
  for (const Case& test : cases) {
    FontFile file({start + test.entries + ">>"});
    const _t_FTFontData* const font = file.font();
    ASSERT_TRUE(font) << test.entries;
    EXPECT_EQ(file.advance(test.code).first, test.width) << test.entries;
    EXPECT_EQ(font->firstCode, test.first) << test.entries;
    EXPECT_EQ(font->lastCode, test.last) << test.entries;
  }
}

TEST(SimpleFonts, StandardFontsBringTheirOwnWidthsAndBox) {
  FontFile file({"<</Subtype/Type1 /BaseFont/Helvetica>>",
                 "<</Subtype/Type1 /BaseFont/Helvetica /Encoding<</Differences[128/Euro]>> >>",
                 "<</Subtype/Type1 /BaseFont/Helvetica /Encoding/WinAnsiEncoding>>",
                 "<</Subtype/Type1 /BaseFont/ABCDEF+Arial,BoldItalic>>",
                 "<</Subtype/Type1 /BaseFont/TimesNewRoman>>", "<</Subtype/TrueType /BaseFont/Courier>>"});
  file.font();
  const std::uint16_t hello[] = {'H', 'e', 'l', 'l', 'o'};
  std::int32_t box[4];
  EXPECT_EQ(CharCodeToBBox(nullptr, file.library, hello, 5, box), 5);
  // The right edge is the sum of the widths, 722 + 556 + 222 + 222 + 556 = 2278. The order is
  // left, right, top, bottom.
  EXPECT_EQ(std::vector(box, box + 4), (std::vector<std::int32_t>{0, 2278, 931, -225}));
  file.font(3);
  // The name /Euro gives this code a text, as tested above, but no width. Under /WinAnsiEncoding
  // in the next font the same code is 556 wide.
  EXPECT_EQ(file.advance(0x80).first, 0);
  file.font(4);
  EXPECT_EQ(file.advance(0x80).first, 556);
  EXPECT_EQ(file.advance(0xA0).first, 278);
  EXPECT_EQ(file.advance(0xAD).first, 333);
  // Family names from other systems lead to a standard font too, with the style after the comma
  // and without the subset prefix.
  EXPECT_EQ(file.font(5)->standardIndex, 7);
  EXPECT_EQ(file.font(6)->standardIndex, 8);
  EXPECT_EQ(file.font(7)->kind, kFontStandardTrueType);
  EXPECT_EQ(file.advance('i').first, 600);
}

TEST(SimpleFonts, BoxFromTheWidestCharacterAndTurnedMatrices) {
  FontFile file(
      {"<</Subtype/TrueType /BaseFont/X /FontDescriptor<</FontBBox[0 0 0 0]>> /FirstChar 1 /LastChar 2 "
       "/Widths[1000 30]>>",
       "<</Subtype/Type3 /FontBBox[1 2 3 4] /FontMatrix[0 0.001 -0.001 0 0 0] /CharProcs<<>> /FirstChar 1 "
       "/Widths[500]>>",
       "<</Subtype/Type3 /FontBBox[1 2 3 4] /FontMatrix[0.001 0 0 0.001 0 0] /CharProcs<<>> /FirstChar 1 "
       "/Widths[500]>>"});
  // The box in the file is empty, so one is made up: for a widest character of 1000 it runs from
  // -250 to 1500 across and from -250 to 1000 upwards. The values are fixed-point numbers with 16
  // bits of fraction, hence the shifts.
  EXPECT_EQ(file.font()->box, (std::array<HostFixed, 4>{-250 << 16, 1500 << 16, 1000 << 16, -250 << 16}));
  ASSERT_TRUE(file.font(3));
  // The matrix makes a quarter turn, so the width lies along the other axis. It must still come
  // out near 500, with a little room for rounding, whereas the upright font below has to give
  // exactly 500.
  EXPECT_NEAR(file.advance(1).first, 500, 4);
  ASSERT_TRUE(file.font(4));
  EXPECT_EQ(file.advance(1).first, 500);
}

TEST(SimpleFonts, AFontThatCannotBeReadIsNamed) {
  struct Case {
    const char* font;
    std::int32_t err;
  };
  // Callers can tell the reasons apart: a descendant font standing alone, a Type 3 font without
  // its matrix, and one without its glyph procedures.
  const Case cases[] = {
      {"<</Subtype/CIDFontType2 /BaseFont/Palatino>>", kFontBad},
      {"<</Subtype/Type3 /BaseFont/Palatino /FontBBox[0 0 1 1] /CharProcs<<>> >>", kFontBadType3},
      {"<</Subtype/Type3 /BaseFont/Palatino /FontBBox[0 0 1 1] /FontMatrix[1 0 0 1 0 0]>>", kFontNoMemory},
  };
  for (const Case& test : cases) {
    FontFile file({test.font});
    EXPECT_FALSE(file.font()) << test.font;
    EXPECT_EQ(file.err, test.err) << test.font;
    EXPECT_NE(std::string(FontedTextRefusedFont(file.library)).find("Palatino"), std::string::npos);
    // After a refusal there is no current font, so converting text must fail with -2 and set the
    // count to 0 in place of the 9.
    std::uint16_t code = 0;
    std::int32_t count = 9;
    EXPECT_EQ(StringToCharCode(nullptr, file.library, reinterpret_cast<const std::uint8_t*>("A"), 1, &code, 1,
                               &count),
              -2);
    EXPECT_EQ(count, 0);
  }
  FontFile file({"[1]"});
  EXPECT_FALSE(file.font());
  EXPECT_EQ(file.err, kFontBadParameter);
}

// Whatever else is missing or wrong, the letters are told by the encoding.
TEST(SimpleFonts, HalfDescribedFontsAreRead) {
  for (const char* const entries :
       {"", "/FirstChar 1 /LastChar 1 /Widths[1] /FontDescriptor<<>>", "/Encoding/PalatinoEncoding",
        "/ToUnicode/Identity-H", "/FirstChar 65 /Widths[500 500] /FontDescriptr<</FontBBox[0 0 1 1]>>"}) {
    FontFile file({std::string("<</Subtype/Type1 /BaseFont/Palatino ") + entries + ">>"});
    EXPECT_TRUE(file.font()) << entries << file.err;
    // A list of widths for code 1 alone means that the font shows neither A nor B, so both are
    // unknown. The other entries are unusable or incomplete, but leave the letters to the
    // encoding.
    const bool listsLetters = !std::string_view(entries).starts_with("/FirstChar 1 ");
    EXPECT_EQ(file.read("AB"), listsLetters ? "0041 0042" : "FFFD FFFD") << entries;
  }
}

TEST(SimpleFonts, EqualDictionariesAreParsedOnce) {
  const std::string one = "<</Subtype/Type1 /BaseFont/Helvetica /Encoding/WinAnsiEncoding /Name/F1>>";
  // The second dictionary differs from the first in the order of its keys and in /Name, which must
  // not matter. The third has further keys and so has to be parsed by itself.
  FontFile file(
      {one, "<</Name/F2 /Encoding/WinAnsiEncoding /BaseFont/Helvetica /Subtype/Type1>>",
       "<</Encoding/WinAnsiEncoding /BaseFont/Helvetica /Subtype/Type1 /ToUnicode 9 0 R /Extra 1>>"});
  std::int16_t isNew = 0;
  const auto set = [&](int number) {
    return FontedTextSetFontEx(file.document, file.library, file.object(number), kHostNoAtom, &file.err,
                               &isNew);
  };
  const _t_FTFontData* const first = set(2);
  EXPECT_EQ(isNew, 1);
  EXPECT_EQ(set(3), first);
  EXPECT_EQ(isNew, 0);
  EXPECT_NE(set(4), first);
  EXPECT_EQ(isNew, 1);
  EXPECT_NE(file.font(), first) << "without the flag every call parses";
}

// Fonts of typesetters do not say that they are those of a typewriter. Digits are equally wide in most fonts.
TEST(SimpleFonts, ATypewriterIsKnownByItsWidths) {
  // A single 529 among widths of 525 is tolerated, and the common width is returned. A result of 0
  // means no typewriter, as in the last case, where two equal widths are too few to tell although
  // /LastChar promises nine.
  const struct {
    int first;
    const char* widths;
    std::int32_t width;
  } cases[] = {{97, "525 525 529 525 525 525 525 525 525", 525},
               {97, "500 556 444 500 444 333 500 556 278", 0},
               {48, "500 500 500 500 500 500 500 500 500", 0},
               {97, "500 500", 0}};
  for (const auto& [first, widths, width] : cases) {
    FontFile file(
        {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 900 900]>> "
         "/Encoding/WinAnsiEncoding /FirstChar " +
         std::to_string(first) + " /LastChar " + std::to_string(first + 8) + " /Widths[" + widths + "]>>"});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(WidthOfLetters(*file.font()), width) << first << ": " << widths;
  }
}

}  // namespace
