/*
 * Tests adding codes to fonts that are already in a PDF: a second code for an existing glyph with
 * another text, or a code for a blank. A case builds a small document from strings, lets
 * file.font() parse the font and make it current, asks for the new code, and then looks at both
 * the parsed font and the changed dictionary. The strings become objects numbered from 2, so the
 * font is object 2 and its first companion is 3 0 R. Several cases write the /ToUnicode map and
 * parse again, because the new code must mean the same to a reader that sees just the file.
 */
#include "tests/fonts/font_file.h"

namespace {

using namespace std::string_literals;

// A code's width is 300 plus the code, so a width tells which character it was copied from: 345
// can only be that of code 45, the hyphen.
std::string font(const std::string& subtype, int first, int count, const std::string& entries) {
  std::string widths;
  for (int i = 0; i < count; ++i) widths += std::to_string(300 + first + i) + " ";
  return "<</Type/Font /Subtype/" + subtype +
         "/BaseFont/Thing /FontDescriptor<</FontBBox[0 0 900 900]>> /FirstChar " + std::to_string(first) +
         "/LastChar " + std::to_string(first + count - 1) + "/Widths " + "[" + widths + "]" + entries + ">>";
}

// No font is passed, so the library's current one is meant and file.font() has to come first. The
// result is the code, or 0 on refusal.
std::uint16_t softHyphen(FontFile* file, std::int16_t* existed, const char* glyph = "hyphen") {
  const std::uint16_t value = 0xAD;
  return InsertCharCodeEx(nullptr, file->library, &value, 1, glyph, existed, &file->err);
}

TEST(NewCodes, AFreeCodeShowsTheGlyphAndReadsAsAsked) {
  FontFile file({font("Type1", 32, 95, "/Encoding/StandardEncoding")});
  _t_FTFontData* const made = file.font();
  // The 9 is neither answer that the call can give, so the checks show that it was written.
  std::int16_t existed = 9;
  EXPECT_EQ(softHyphen(&file, &existed), 127);
  EXPECT_EQ(existed, 0);
  EXPECT_EQ(file.entry("/Encoding"),
            "<< /BaseEncoding /StandardEncoding /Differences 4 0 R /Type /Encoding >>");
  EXPECT_EQ(file.document->pdf->getObjectByID(4, 0).unparseResolved(), "[ 127 /hyphen ]");
  QPDFObjectHandle widths = file.document->pdf->getObjectByID(2, 0).getKey("/Widths");
  EXPECT_EQ(widths.getArrayNItems(), 96);
  // The list begins at 32, so index 95 is code 127. It holds the width of the hyphen, not the 427
  // that the pattern of font() would give that code.
  EXPECT_EQ(widths.getArrayItem(95).getIntValue(), 345);
  EXPECT_EQ(file.entry("/LastChar"), "127");
  EXPECT_EQ(file.read("\x7F-"), "00AD 002D");
  EXPECT_EQ(file.advance(127).first, 345);
  EXPECT_EQ(softHyphen(&file, &existed), 127);
  EXPECT_EQ(existed, 1);

  // The file written afterwards says the same to everybody else.
  EXPECT_TRUE(WriteToUni(made, file.library));
  // Parsing again drops what was known in memory, so the soft hyphen below can come from the
  // written map alone.
  _t_FTFontData* const reread = file.font();
  ASSERT_TRUE(reread);
  EXPECT_EQ(file.read("\x7F-"), "00AD 002D");
  EXPECT_TRUE(HasToUni(reread, file.library));
}

TEST(NewCodes, ATwinShowsTheSameAndSaysSomethingElse) {
  // Both names read as "e", the first after losing its ending. The twin has to repeat /e.alt, the
  // glyph that code 65 really shows, and not the plain /e that has the same text.
  FontFile file({font("Type1", 65, 2, "/Encoding<</Differences[65/e.alt/e]>>")});
  _t_FTFontData* const made = file.font();
  std::int16_t existed = 9;
  const std::uint16_t code = InsertTwinCode(made, 65, 0xE9, &existed);
  EXPECT_EQ(code, 31);
  EXPECT_EQ(existed, 0);
  EXPECT_EQ(file.entry("/Encoding"), "<< /Differences [ 65 /e.alt /e 31 /e.alt ] >>");
  EXPECT_EQ(file.read("A\x1F"), "0065 00E9");
  EXPECT_EQ(file.advance(code).first, file.advance(65).first);
  EXPECT_EQ(InsertTwinCode(made, 65, 0xE9, &existed), code);
  EXPECT_EQ(existed, 1);
  EXPECT_EQ(InsertTwinCode(made, 10, 0xE9, &existed), 0) << "it shows nothing";
}

// Some programs measure the glyphs of Type 3 fonts in text sizes: rounded, a letter would be nothing or a
// square wide.
TEST(NewCodes, WidthsBelowOneStayAsTheyAre) {
  // With a matrix of 1 a width of 0.25 is 250 thousandths. The two characters add up to 0.25 +
  // 0.75 = 1, hence the right edge of 1000 below.
  FontFile file(
      {"<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[1 0 0 1 0 0] /CharProcs<</hyphen 3 0 R /A 3 0 R>> "
       "/FirstChar 45 /Widths[0.25 0.75] /Encoding<</Differences[45/hyphen/A]>> >>",
       FontFile::stream("0 0 d0")});
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.advance('-').first, 250);
  const std::uint16_t both[] = {'-', '.'};
  std::int32_t box[4];
  CharCodeToBBox(nullptr, file.library, both, 2, box);
  EXPECT_EQ(box[1], 1000);
  std::int16_t existed = 9;
  const std::uint16_t code = softHyphen(&file, &existed);
  EXPECT_EQ(file.advance(code).first, 250);
  // The new code is 47, the next after the list, and its width is copied as the fraction it was.
  EXPECT_EQ(file.entry("/Widths"), "[ 0.25 0.75 0.25 ]");
}

TEST(NewCodes, SharedObjectsStayAsTheyAre) {
  // Encoding, widths and differences are objects of their own that other fonts could refer to. The
  // change has to go into copies that belong to this font.
  FontFile file({"<</Subtype/Type1 /BaseFont/Helvetica /Encoding 3 0 R /Widths 4 0 R /FirstChar 45>>",
                 "<</Differences 5 0 R>>", "[1 2 3]", "[45/hyphen.alt/A/B]"});
  ASSERT_TRUE(file.font());
  std::int16_t existed = 0;
  const std::uint16_t code = softHyphen(&file, &existed);
  EXPECT_EQ(code, 127);
  EXPECT_EQ(file.document->pdf->getObjectByID(3, 0).unparseResolved(), "<< /Differences 5 0 R >>");
  EXPECT_EQ(file.document->pdf->getObjectByID(4, 0).unparseResolved(), "[ 1 2 3 ]");
  EXPECT_EQ(file.document->pdf->getObjectByID(5, 0).unparseResolved(), "[ 45 /hyphen.alt /A /B ]");
  // The program knows the glyph by its full name alone.
  EXPECT_EQ(file.entry("/Encoding"), "<< /Differences [ 45 /hyphen.alt /A /B 127 /hyphen.alt ] >>");
  // The dictionary's own widths begin at 45, and those of other characters must stay in their places.
  QPDFObjectHandle widths = file.document->pdf->getObjectByID(2, 0).getKey("/Widths");
  EXPECT_EQ(widths.getArrayNItems(), 127 - 45 + 1);
  EXPECT_EQ(widths.getArrayItem(1).getIntValue(), 2);
  // Index 82 is code 127. Its 333 is the width of the hyphen in the standard Helvetica, although
  // the dictionary gives code 45 a width of 1.
  EXPECT_EQ(widths.getArrayItem(82).getIntValue(), 333);
  EXPECT_EQ(file.entry("/FirstChar"), "45");
}

// With a list of its own, such a font shows the glyphs of its program in some viewers, whatever encoding it
// names.
TEST(NewCodes, AFontOfSymbolsNamesAllItsGlyphs) {
  for (const char* flags : {"4", "32"}) {
    std::string dict = font("Type1", 44, 4, "/Encoding/MacRomanEncoding");
    // Replacing no characters inserts the flags in front of the box. In a font descriptor 4 marks
    // a symbolic font and 32 a nonsymbolic one.
    dict.replace(dict.find("/FontBBox"), 0, std::string("/Flags ") + flags);
    FontFile file({dict});
    ASSERT_TRUE(file.font());
    std::int16_t existed = 0;
    EXPECT_NE(softHyphen(&file, &existed), 0);
    // For the symbolic font the names of codes 44 to 47 are spelled out from the encoding it had,
    // so they no longer depend on how a viewer treats that encoding. The other font needs just the
    // new code.
    QPDFObjectHandle encoding = file.document->pdf->getObjectByID(2, 0).getKey("/Encoding");
    EXPECT_EQ(encoding.getKey("/Differences").unparseResolved(),
              flags[0] == '4' ? "[ 44 /comma /hyphen /period /slash 31 /hyphen ]" : "[ 31 /hyphen ]");
  }
}

TEST(NewCodes, RefusalsLeaveTheFontAlone) {
  // Every code from 0 to 255 has a glyph here, so the hyphen is found but no code is left for it.
  std::string all = "/Encoding<</Differences[0";
  for (int i = 0; i < 256; ++i) all += i == 45 ? "/hyphen" : "/A";
  all += "]>>";
  // A width of 0 for code 45 makes the hyphen count as missing, though the encoding still names
  // it.
  std::string leftOut = font("Type1", 32, 95, "/Encoding/WinAnsiEncoding");
  leftOut.replace(leftOut.find(" 345 "), 5, " 0 ");
  struct Case {
    std::string font;
    const char* glyph;
    std::int32_t err;
  };
  const Case cases[] = {
      {font("TrueType", 32, 95, "/Encoding/WinAnsiEncoding"), "hyphen", kFontCannotChange},
      {font("Type1", 32, 95, "/Encoding/WinAnsiEncoding"), "nosuchglyph", kFontGlyphMissing},
      {font("Type1", 0, 256, all), "hyphen", kFontFull},
      {leftOut, "hyphen", kFontGlyphMissing},
  };
  for (const Case& test : cases) {
    FontFile file({test.font});
    ASSERT_TRUE(file.font());
    // The dictionary is compared as text before and after, which also catches a change made before
    // the refusal was decided.
    const std::string before = file.document->pdf->getObjectByID(2, 0).unparseResolved();
    std::int16_t existed = 9;
    EXPECT_EQ(softHyphen(&file, &existed, test.glyph), 0);
    EXPECT_EQ(file.err, test.err);
    EXPECT_EQ(file.document->pdf->getObjectByID(2, 0).unparseResolved(), before);
  }
}

// A blank that a font lacks is a code that no text uses, with a width and a text.
TEST(NewCodes, EveryKindOfFontCanHaveABlank) {
  // The map gives a text to code 0x41 alone, which leaves 0x42 as the next code for the composite
  // font.
  const std::string map = FontFile::stream(
      "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange 1 beginbfchar <0041> <0041> endbfchar "
      "endcmap");
  const std::string composite =
      "<</Subtype/Type0 /BaseFont/Thing /Encoding/Identity-H /ToUnicode 3 0 R /DescendantFonts[4 0 R]>>";
  const std::string glyphs =
      "<</Subtype/CIDFontType2 /CIDSystemInfo<</Registry(Adobe) /Ordering(Identity) /Supplement 0>> /DW 600 "
      "/W[65[700]] /FontDescriptor<</FontBBox[0 0 900 900]>> >>";
  // Same font as in the first case, but with a program. The blank then goes to 91, right after the
  // listed letters, instead of 31.
  std::string embedded = font("Type1", 65, 26, "/Encoding/StandardEncoding");
  embedded.replace(embedded.find("/FontBBox"), 0, "/FontFile 3 0 R");
  struct Case {
    std::vector<std::string> objects;
    std::uint16_t code;
    const char* text;
    std::int32_t width = kNewBlankWidth;
  };
  // The literal is split after \x81 because the A would otherwise be read as another hexadecimal
  // digit of the escape.
  const Case cases[] = {
      {{font("Type1", 65, 26, "/Encoding/StandardEncoding")}, 31, "\37A"},
      {{font("TrueType", 65, 26, "/Encoding/WinAnsiEncoding")},
       0x81,
       "\x81"
       "A"},
      // Not that of the letter that it shows, which some viewers would pass over.
      {{embedded, FontFile::stream("a program")}, 91, "[A", 0},
      {{"<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[.01 0 0 .01 0 0] /CharProcs<</A 3 0 R>> /FirstChar "
        "65 "
        "/Widths[75] /Encoding<</Differences[65/A]>> >>",
        FontFile::stream("0 0 d0")},
       66,
       "BA"},
      // Glyphs of composite fonts have their widths by number.
      {{composite, map, glyphs}, 0x42, "\0B\0A", 700},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.objects[0]);
    FontFile file(test.objects);
    _t_FTFontData* const made = file.font();
    ASSERT_TRUE(made) << file.err;
    // In the composite case object 4 is the descendant font, which other fonts may use as well, so
    // it must come out unchanged.
    const std::string shared = file.document->pdf->getObjectByID(4, 0).unparseResolved();
    ASSERT_EQ(InsertBlankCode(made, file.library, ' ', 'A'), test.code);
    ASSERT_TRUE(WriteToUni(made, file.library));
    EXPECT_EQ(file.document->pdf->getObjectByID(4, 0).unparseResolved(), shared);
    ASSERT_TRUE(file.font()) << file.err;
    // The length is given because the composite codes contain zero bytes, at which a plain string
    // would end. That case is the one with three objects and has two bytes to a code.
    const std::string codes(test.text, test.objects.size() == 3 ? 4 : 2);
    EXPECT_EQ(file.read(codes), "0020 0041");
    EXPECT_EQ(file.advance(test.code).first, test.width);
  }
}

// Some readers ask what a glyph's number says, not the code.
TEST(NewCodes, ABlankSharesNoNumberWithALetter) {
  // The suffix s keeps the zero bytes; without it the string would be empty.
  const std::string program = "\0\1\0\0\0\1\0\0\0\0\0\0maxp\0\0\0\0\0\0\0\x1C\0\0\0\6\0\1\0\0\0\x50"s;
  for (const std::string map : {"", "/CIDToGIDMap/Identity", "/CIDToGIDMap 6 0 R"}) {
    SCOPED_TRACE(map);
    FontFile file(
        {"<</Subtype/Type0 /BaseFont/Thing /Encoding/Identity-H /ToUnicode 3 0 R /DescendantFonts[4 0 R]>>",
         FontFile::stream("1 beginbfchar <0041> <0041> endbfchar"),
         "<</Subtype/CIDFontType2 /CIDSystemInfo<</Registry(Adobe) /Ordering(Identity) /Supplement 0>> "
         "/W[65[700]] /FontDescriptor<</FontBBox[0 0 900 900] /FontFile2 5 0 R>>" +
             map + ">>",
         FontFile::stream(program), FontFile::stream(std::string(2 * 0x41, '\0') + "\0\7"s)});
    ASSERT_TRUE(file.font()) << file.err;
    const std::uint16_t code = InsertBlankCode(file.font(), file.library, ' ', 'A');
    // The map in object 6 ends with the entry for 0x41, so 0x42 is the first number behind it.
    // Without such a map the blank has to go behind the glyphs of the program.
    EXPECT_EQ(code, map.ends_with('R') ? 0x42 : 0x50) << "texts may use all glyphs that there are";
    EXPECT_EQ(file.entry("/Encoding"), "/Identity-H");
    QPDFObjectHandle glyphs =
        file.document->pdf->getObjectByID(2, 0).getKey("/DescendantFonts").getArrayItem(0);
    // Entries are two bytes long, so the new one begins at twice the code. It is the last entry
    // and names the glyph that the letter has: 7 by the given map, 0x41 where numbers stood for
    // themselves.
    EXPECT_EQ(headless::decodedData(glyphs.getKey("/CIDToGIDMap")).substr(2 * code),
              map.ends_with('R') ? "\0\7"s : "\0A"s);
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.advance(code).first, 700);
  }
}

// Texts use more of a font that is not embedded than its list of widths tells.
TEST(NewCodes, ABlankTakesNoLetterOfAFontThatIsNotEmbedded) {
  FontFile file(
      {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 900 900] /MissingWidth 750>> "
       "/FirstChar 34 /LastChar 34 /Widths[278] /Encoding/WinAnsiEncoding>>"});
  ASSERT_TRUE(file.font()) << file.err;
  // Only 34 has a width, but the encoding names characters from 32 upwards, and texts may use
  // those too. Code 31 lies just below them.
  EXPECT_EQ(InsertBlankCode(file.font(), file.library, ' ', 65), 31);
  EXPECT_EQ(file.entry("/FirstChar"), "31");
  // The list now begins at 31, so the old width moves from index 0 to 3. Codes 32 and 33 in
  // between get the /MissingWidth of 750, which they had before without being listed.
  EXPECT_EQ(file.entry("/Widths"), "[ 278 750 750 278 ]");
}

// Only a program can tell what a name means there, so accessible documents have none.
TEST(NewCodes, ATrueTypeFontThatIsNotEmbeddedNamesNoGlyphs) {
  FontFile file({font("TrueType", 65, 26, "/Encoding/WinAnsiEncoding")});
  _t_FTFontData* const made = file.font();
  ASSERT_TRUE(made) << file.err;
  // Two blanks go into the same font, so the second must not take the code of the first or change
  // its text.
  for (const std::uint16_t value : {'\n', '\t'}) {
    const std::uint16_t code = InsertBlankCode(made, file.library, value, 'A');
    EXPECT_EQ(file.read(std::string(1, static_cast<char>(code))), value == '\n' ? "000A" : "0009");
  }
  EXPECT_EQ(file.entry("/Encoding"), "/WinAnsiEncoding");
  EXPECT_EQ(file.read("A"), "0041");
}

// Readers guess the text of such glyphs from numbers, as long as all names have one and stand in one row.
TEST(NewCodes, ABlankLeavesTheTextOfUnknownGlyphsToBeGuessed) {
  // The new name "99." still carries a number. It may follow the row or replace the first /.notdef
  // in it, but where a second row starts at 254 the blank is refused with 0 and nothing changes.
  for (const auto& [names, code, after] : {std::tuple{"65/99/111", 67, "65 /99 /111 /99."},
                                           {"65/99/111/.notdef/.notdef", 67, "65 /99 /111 /99. /.notdef"},
                                           {"65/111 254/99/99", 0, "65 /111 254 /99 /99"}}) {
    FontFile file(
        {"<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[.01 0 0 .01 0 0] /CharProcs<</99 3 0 R /111 "
         "3 0 R>> /FirstChar 65 /Widths[75 75] /Encoding<</Differences[" +
             std::string(names) + "]>> >>",
         FontFile::stream("0 0 d0")});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(InsertBlankCode(file.font(), file.library, ' ', 65), code);
    EXPECT_EQ(file.entry("/Encoding"), "<< /Differences [ " + std::string(after) + " ] >>");
  }
}

// Glyphs without names that only readers can guess, and codes that may be in use.
TEST(NewCodes, SomeFontsTakeNoBlank) {
  // The first font has no /ToUnicode map. In the second the map covers just 0x21 to 0x7E, but
  // widths are listed for all 256 codes, so none can be taken as free.
  const std::vector<std::string> cases[] = {
      {"<</Subtype/Type0 /BaseFont/Thing /Encoding/Identity-H /DescendantFonts[3 0 R]>>",
       "<</Subtype/CIDFontType2 /CIDSystemInfo<</Registry(Adobe) /Ordering(Identity) /Supplement 0>> "
       "/W[65[700]] /FontDescriptor<</FontBBox[0 0 900 900]>> >>"},
      {font("TrueType", 0, 256, "/ToUnicode 3 0 R"),
       FontFile::stream("begincmap 1 beginbfrange <21> <7E> <0021> endbfrange endcmap")},
  };
  for (const auto& objects : cases) {
    SCOPED_TRACE(objects[0]);
    FontFile file(objects);
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(InsertBlankCode(file.font(), file.library, ' ', 65), 0);
  }
}

}  // namespace
