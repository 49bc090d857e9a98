/*
 * Checks which text the codes of a PDF font stand for, and what its ToUnicode map says once it is
 * written anew. A test builds a small document from a list of object strings, numbered from 2, and
 * loads the font with file.font(). read() gives the UTF-16 units of each code in hex, with a space
 * between codes. HasToUni tells whether the file's own map already holds what was learned. Where
 * it does not, WriteToUni puts that into the file, and another file.font() has to follow before
 * read() can show what the file itself now says.
 */
#include "fonts/to_unicode.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "tests/fonts/font_file.h"

namespace {

// Builds a font with one-byte codes. The number of widths sets its range, not LastChar, which
// stays 0: codes(65, 6) covers 65 to 70, the letters A to F. Its map is object 3, so the stream
// has to come second in the list. The name holds an escaped space and parenthesis, which have to
// be escaped again when a map is written.
std::string codes(int first, int count) {
  std::string widths;
  for (int i = 0; i < count; ++i) widths += "500 ";
  return "<</Subtype/Type1 /BaseFont/The#20#28Thing /FontDescriptor<</FontBBox[0 0 1 1]>> /FirstChar " +
         std::to_string(first) + "/LastChar 0/Widths[" + widths +
         "]/Encoding/WinAnsiEncoding /ToUnicode 3 0 R>>";
}

// Builds a font with two-byte codes. It refers to objects 3 and 4, so kCidFont and then the stream
// have to follow it in the list. The first argument is a whole dictionary entry with its key, so
// an empty string leaves the entry out. The name is pasted in as it is and must already be
// escaped.
std::string identity(const std::string& toUnicode = "/ToUnicode 4 0 R", const std::string& name = "Thing") {
  return "<</Subtype/Type0 /BaseFont/" + name + " /Encoding/Identity-H /DescendantFonts[3 0 R]" + toUnicode +
         ">>";
}
const char kCidFont[] =
    "<</Subtype/CIDFontType2 /FontDescriptor<</FontBBox[0 0 1 1]>> "
    "/CIDSystemInfo<</Registry(R)/Ordering(Identity)>> >>";

// B has no finished entry in the stream, so its glyph name gives 0042. C is mapped to nothing and
// reads as empty, hence the two spaces in a row. E is 0032 in the array, but the later range from
// 45 wins with 00FF, and F follows with 0100. The array has two texts for three codes, and the
// entry that breaks off after <42 adds nothing.
TEST(ToUnicode, TheStreamOverridesGlyphNames) {
  FontFile file({codes(65, 6),
                 FontFile::stream(
                     "2 beginbfchar <41> <0066 0069> <43><> endbfchar\n1 beginbfrange <44><46>[<0031><0032>] "
                     "<45> <47> <00ff> endbfrange beginbfchar <42 endbfchar")});
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read("ABCDEFG"), "00660069 0042  0031 00FF 0100 FFFD")
      << "a range runs on past 00FF; G is outside the font";
}

// A value of 0000 counts as no text, so A gets 0041 from its name, while B keeps the 0062 of the
// stream although its name says 0042. HasToUni is false because the file does not yet say what the
// name told.
TEST(ToUnicode, AGlyphNameTellsWhatTheStreamLeavesOpen) {
  FontFile file({codes(65, 2), FontFile::stream("beginbfchar <41> <0000> <42> <0062> endbfchar")});
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read("AB"), "0041 0062");
  EXPECT_FALSE(HasToUni(file.font(), file.library)) << "the stream has to learn it";
}

// The same numbers are signs in other fonts, such as a ring or a skull.
TEST(ToUnicode, ThaiMarksAreToldByTheirLettersWhateverTheirShape) {
  // The letter 0E1A in the same map is what makes F70B the tone mark 0E49 and F70A the mark 0E48.
  // The second font has no Thai letter, so there the same kind of values must stay as they are.
  FontFile thai(
      {codes(65, 3), FontFile::stream("beginbfchar <41> <0E1A> <42> <F70B> <43> <0E1AF70A> endbfchar")});
  ASSERT_TRUE(thai.font()) << thai.err;
  EXPECT_EQ(thai.read("ABC"), "0E1A 0E49 0E1A0E48");
  EXPECT_FALSE(HasToUni(thai.font(), thai.library)) << "the stream has to learn it";
  FontFile signs({codes(65, 2), FontFile::stream("beginbfchar <41> <F70C> <42> <F70B> endbfchar")});
  ASSERT_TRUE(signs.font()) << signs.err;
  EXPECT_EQ(signs.read("AB"), "F70C F70B");
}

// The low byte of such a value is the plain character: F731 becomes 0031 and F769 becomes 0069.
// This holds in the first font, which also has the ordinary letter 0054. F70B stays there, since
// no Thai letter speaks for it. In the second font nothing but these values is mapped, and they
// are left alone.
TEST(ToUnicode, OldStyleDigitsAndSmallCapitalsAreToldAsPlainOnes) {
  FontFile text({codes(65, 4),
                 FontFile::stream("beginbfchar <41> <0054> <42> <F731> <43> <F769> <44> <F70B> endbfchar")});
  ASSERT_TRUE(text.font()) << text.err;
  EXPECT_EQ(text.read("ABCD"), "0054 0031 0069 F70B");
  EXPECT_FALSE(HasToUni(text.font(), text.library)) << "the stream has to learn it";
  FontFile signs({codes(65, 2), FontFile::stream("beginbfchar <41> <F731> <42> <F769> endbfchar")});
  ASSERT_TRUE(signs.font()) << signs.err;
  EXPECT_EQ(signs.read("AB"), "F731 F769");
}

// A shaped form turns into its basic letter, also within a longer text: FE8DFEFB becomes 0627FEFB,
// where the first unit changes and the sign for two letters stays. FB4F lies just below the first
// block and must not be touched.
TEST(ToUnicode, ArabicLettersAreToldWhateverTheirShape) {
  // The first and the last letter of each block, a Hebrew one, and a sign for two letters, which stays.
  FontFile file(
      {codes(65, 9),
       FontFile::stream("beginbfrange <41><49> [<FB50> <FBB1> <FBFF> <FE80> <FEDF> <FEF4> <FE8DFEFB> "
                        "<FB4F> <FEFB>] endbfrange")});
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read("ABCDEFGHI"), "0671 06D3 06CC 0621 0644 064A 0627FEFB FB4F FEFB");
  EXPECT_FALSE(HasToUni(file.font(), file.library)) << "the stream has to learn it";
}

// The tab becomes 0020 when no other code of the font is a blank. Where B already is one, the tab
// keeps its 0009, so the two codes stay apart.
TEST(ToUnicode, ATabIsTheBlankOfAFontWithoutAnother) {
  FontFile alone({codes(65, 2), FontFile::stream("beginbfchar <41> <0009> <42> <0062> endbfchar")});
  ASSERT_TRUE(alone.font()) << alone.err;
  EXPECT_EQ(alone.read("AB"), "0020 0062");
  FontFile both({codes(65, 2), FontFile::stream("beginbfchar <41> <0009> <42> <0020> endbfchar")});
  ASSERT_TRUE(both.font()) << both.err;
  EXPECT_EQ(both.read("AB"), "0009 0020");
}

// A soft hyphen without a plain one beside it is taken for the plain one, 002D. If another code
// has 002D, the soft one is meant and stays, and the file's map needs no change. Several hyphens
// or blanks listed for one code are choices, not a sequence, so the first stands for them all:
// 002D 00AD 2010 reads as 002D.
TEST(ToUnicode, BlanksAndHyphensAreHeardOnceAndNeverSoftByMistake) {
  struct Case {
    const char* map;
    const char* text;
    bool isTold;  // by the file's own map
  };
  for (const Case& test :
       {Case{"beginbfchar <41> <00AD> <42> <0062> endbfchar", "002D 0062", false},
        Case{"beginbfchar <41> <00AD> <42> <002D> endbfchar", "00AD 002D", true},
        Case{"beginbfchar <41> <002D 00AD 2010> <42> <0020 00A0 0009> endbfchar", "002D 0020", false}}) {
    FontFile file({codes(65, 2), FontFile::stream(test.map)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("AB"), test.text) << test.map;
    EXPECT_EQ(HasToUni(file.font(), file.library), test.isTold) << test.map;
  }
}

// The names of the font tell the text of A, B and C. A map up to 43 says all of that, while one up
// to 42 lacks C and is incomplete, as is an empty one.
TEST(ToUnicode, AFontIsCompleteWhenItsStreamCoversWhatIsKnown) {
  struct Case {
    const char* map;
    bool complete;
  };
  for (const Case& test : {Case{"beginbfrange <41> <43> <0041> endbfrange", true},
                           Case{"beginbfrange <41> <42> <0041> endbfrange", false}, Case{"", false}}) {
    FontFile file({codes(65, 3), FontFile::stream(test.map)});
    EXPECT_EQ(HasToUni(file.font(), file.library), test.complete) << test.map;
  }
  // Glyph numbers taken for letters are no knowledge: a good stream must not be replaced for their sake.
  FontFile file({identity(), kCidFont, FontFile::stream("beginbfchar <0041> <0042> endbfchar")});
  EXPECT_TRUE(HasToUni(file.font(), file.library));
}

TEST(ToUnicode, WhatIsWrittenIsReadBackTheSame) {
  std::string map = "beginbfchar ";
  // The texts rise by 2 while the codes rise by 1, so no two of these entries can join and each
  // needs a range of its own. That forces the output past the 100 entries that one block holds.
  for (int i = 0; i < 250; ++i) {
    char line[32];
    std::snprintf(line, sizeof line, "<%04x> <%04x>", 0x100 + i, 0x4E00 + 2 * i);
    map += line;
  }
  map +=
      "<0003> <0044 0066 0069 0066 0069 0066 0069 0066 0069> <0004> <0044> <0005> <0045> <00ff> <00ff> "
      "<fffe> <> "
      "endbfchar";
  FontFile file({identity(), kCidFont, FontFile::stream(map)});
  _t_FTFontData* const font = file.font();
  ASSERT_TRUE(font);
  const std::string text = ToUnicodeText(*font);
  EXPECT_NE(text.find("  1 begincodespacerange\r<0000> <ffff>\rendcodespacerange\r100 beginbfrange\r"),
            std::string::npos);
  // The codes 0004 and 0005 join into one range because their texts follow each other. 00ff and
  // 0100 do not, since 4e00 does not come after 00ff.
  EXPECT_NE(
      text.find("\r<0003> <0003> <004400660069006600690066006900660069>\r<0004> <0005> <0044>\r<00ff> <00ff> "
                "<00ff>\r<0100> <0100> <4e00>\r"),
      std::string::npos);
  // Blocks of 100, 100 and 54 make 254 ranges: 250 from the loop, one for 0003, one for 0004 and
  // 0005, one for 00ff, and one left for fffe with its empty text.
  EXPECT_NE(text.find("\r 54 beginbfrange\r"), std::string::npos);
  EXPECT_EQ(text.find("<0006>"), std::string::npos) << "a glyph number is no text";
  // One code that says something else, and the map is written anew.
  const std::uint16_t other = 'x';
  SetCodeText(font, 0x0004, &other, 1);
  const std::string changed = ToUnicodeText(*font);
  ASSERT_TRUE(WriteToUni(font, file.library));
  // The stream holds the text and one zero byte after it, so the comparison has to add that byte.
  EXPECT_EQ(headless::decodedData(file.document->pdf->getObjectByID(2, 0).getKey("/ToUnicode")),
            changed + std::string(1, '\0'));
  const _t_FTFontData* const again = file.font();
  ASSERT_TRUE(again);
  EXPECT_EQ(ToUnicodeText(*again), changed);
}

/// A folder with the map of a character collection.
class CollectionFolder {
 public:
  // The process number keeps test runs side by side from sharing a folder. It is the same for the
  // whole process, so only one such object may exist at a time, and it has to outlive each font
  // that looks up the map. The stream closes at the end of its statement, which puts the map on
  // disk before a font is loaded.
  CollectionFolder() : path_(std::filesystem::temp_directory_path() / ("maps" + std::to_string(::getpid()))) {
    std::filesystem::create_directories(path_ / "CMap");
    // Code 0001 is 0020, so a code is 1F below its character: 0022 gives 0041, the letter A.
    std::ofstream(path_ / "CMap" / "Test-Letters-UCS2") << "1 beginbfrange <0001> <005f> <0020> endbfrange";
  }
  ~CollectionFolder() { std::filesystem::remove_all(path_); }
  const char* c_str() const { return path_.c_str(); }

 private:
  std::filesystem::path path_;
};

// Readers know forms of a map that others do not, so what a file tells stays word for word.
TEST(ToUnicode, AnAddedCodeLeavesTheRestOfTheMap) {
  const CollectionFolder folder;
  struct Case {
    std::string map, entries;
    const char* text;  // of the codes 0022 to 0024
  };
  // The sources of text are a map's own entries, arrays, glyph names in place of values, and
  // another map named by usecmap, by /UseCMap or as object 5. The map's own entries win over the
  // one it builds on: with 0394 for 0023, the neighbours still come from the collection as 0041
  // and 0043, or from object 5 as 0061 and 0063. The last case has a narrow code space and the
  // word endcmap again in a comment, which must not mislead the search for the place to add to.
  const Case cases[] = {
      {"begincmap 1 beginbfchar <0022> <0041> endbfchar 1 beginbfrange <0023> <0024> <0042> endbfrange "
       "endcmap",
       "", "0041 0042 0043"},
      {"1 beginbfrange <0022> <0024> [<0041> <00660066> <D835DC00>] endbfrange", "",
       "0041 00660066 D835DC00"},
      {"2 beginbfchar <0022> /A <0023> /quotesingle endbfchar 1 beginbfrange <0024> <0024> [/f_i] endbfrange",
       "", "0041 0027 00660069"},
      {"begincmap /Test-Letters-UCS2 usecmap 1 beginbfchar <0023> <0394> endbfchar endcmap", "",
       "0041 0394 0043"},
      {"/Test-Letters-UCS2 usecmap", "", "0041 0042 0043"},
      {"1 beginbfchar <0023> <0394> endbfchar", "/UseCMap/Test-Letters-UCS2", "0041 0394 0043"},
      {"1 beginbfchar <0023> <0394> endbfchar", "/UseCMap 5 0 R", "0061 0394 0063"},
      {"begincmap 1 begincodespacerange <0020> <0024> endcodespacerange 3 beginbfchar <0022> <0041> <0023> "
       "<0020> <0024> <002d> endbfchar endcmap % endcmap",
       "", "0041 0020 002D"},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.map);
    FontFile file({identity(), kCidFont, FontFile::stream(test.map, test.entries),
                   FontFile::stream("beginbfrange <0022> <0024> <0061> endbfrange")},
                  folder.c_str());
    _t_FTFontData* const font = file.font();
    ASSERT_TRUE(font) << file.err;
    // The length is given because the codes start with a zero byte, where a plain string literal
    // would end.
    EXPECT_EQ(file.read(std::string("\0\x22\0\x23\0\x24", 6)), test.text);
    const std::uint16_t code = InsertBlankCode(font, file.library, ' ', 0x22);
    // The new code has to lie behind those in use, even in the last case, where 0023 is a blank
    // already.
    ASSERT_GT(code, 0x24);
    ASSERT_TRUE(WriteToUni(font, file.library));

    QPDFObjectHandle written = file.document->pdf->getObjectByID(2, 0).getKey("/ToUnicode");
    std::string map = headless::decodedData(written);
    // None of the maps above contains a carriage return, so all between the first and the last one
    // was added. Cutting that out must give back the old map byte for byte.
    const std::size_t added = map.find('\r'), end = map.rfind('\r');
    ASSERT_NE(added, std::string::npos);
    EXPECT_EQ(map.erase(added, end + 1 - added), test.map);
    EXPECT_EQ(written.getDict().hasKey("/UseCMap"), !test.entries.empty());
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(std::string("\0\x22\0\x23\0\x24", 6)), test.text);
    EXPECT_EQ(file.read({static_cast<char>(code >> 8), static_cast<char>(code)}), "0020");
  }
}

// A small file can have thousands of them, each with all codes.
TEST(ToUnicode, FontsHoldOneMapTogetherUntilOneLearnsMore) {
  // The second font is object 5 and points to the same stream, object 4. Equal addresses of the
  // entries show that one table serves both. A code added to one must give it a table of its own,
  // or the other would find a blank there too.
  FontFile file({identity(), kCidFont, FontFile::stream("beginbfrange <0022> <0024> <0061> endbfrange"),
                 identity("/ToUnicode 4 0 R", "Other")});
  _t_FTFontData *const one = file.font(), *const other = file.font(5);
  ASSERT_TRUE(one && other && one != other) << file.err;
  EXPECT_EQ(&one->unicode.entries[0x22], &other->unicode.entries[0x22]);

  const std::uint16_t code = InsertBlankCode(one, file.library, ' ', 0x22);
  EXPECT_EQ(*unicodeOf(*one, code).values, ' ');
  EXPECT_NE(*unicodeOf(*other, code).values, ' ');
  EXPECT_EQ(*unicodeOf(*other, 0x22).values, 'a');
}

TEST(ToUnicode, WordsWithLigaturesAreFound) {
  FontFile file(
      {identity(), kCidFont, FontFile::stream("2 beginbfchar <0022> <FB01> <0023> <D835DC00> endbfchar")});
  // FB01 is taken apart into 0066 0069, so the map has to be rewritten. D835DC00 is one character
  // made of two units and must not be split or changed.
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_FALSE(HasToUni(file.font(), file.library));
  ASSERT_TRUE(WriteToUni(file.font(), file.library));
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read(std::string("\0\x22\0\x23", 4)), "00660069 D835DC00");
}

// As some programs write it: the last letter of each ligature.
TEST(ToUnicode, TheNameOfALigatureTellsTheLettersThatItsMapLacks) {
  FontFile file(
      {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 1 1]>> /FirstChar 65 /LastChar 69 "
       "/Widths[5 5 5 5 5] /Encoding<</Differences[65/T_h/ffi/fi/f_f/e]>> /ToUnicode 3 0 R>>",
       FontFile::stream("2 beginbfrange <41> <41> <0068> <42> <42> <0069> endbfrange 3 beginbfchar "
                        "<43> <0066> <44> <00660074> <45> <0069> endbfchar")});
  // A name fills in letters when the map has just its last one: T_h with 0068 becomes 00540068,
  // and ffi with 0069 becomes 006600660069. For fi the map has the first letter, for f_f it has
  // 0066 0074, and e is a single letter, so these keep what the map says.
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_FALSE(HasToUni(file.font(), file.library));
  ASSERT_TRUE(WriteToUni(file.font(), file.library));
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read("ABCDE"), "00540068 006600660069 0066 00660074 0069") << "what else a map says holds";
}

// Where codes are counted by digits and letters, "AE" is the 14th.
TEST(ToUnicode, ANameThatCountsACodeIsNoLetter) {
  // The map says 00C6 for code 1 in both rounds, just as the name AE would. Among names that are
  // all two-character counts this is overruled, and the text is FB03. Among real glyph names such
  // as a, e and period it holds.
  for (const auto& [names, text] :
       {std::pair("/AE/CP/CT/D2/D8/BA", "FB03"), {"/AE/a/e/n/t/period", "00C6"}}) {
    FontFile file(
        {std::string("<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[0.01 0 0 0.01 0 0] /FirstChar 1 "
                     "/Widths[51 40 41 42 43 20] /CharProcs<<>> /ToUnicode 3 0 R /Encoding<<"
                     "/Differences[1") +
             names + "]>> >>",
         FontFile::stream("1 beginbfchar <01> <00C6> endbfchar")});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("\x01"), text) << names;
  }
}

// Some programs leave characters out of it.
TEST(ToUnicode, ChineseCharactersInTheirOrderNeedNoMap) {
  // Codes and characters rise together here. The code 0F57 lies between 045D and 1196, and its
  // expected character 5927 lies between their 4E2D and 5B66.
  const std::string row =
      "6 beginbfchar <0443> <4E13> <045D> <4E2D> <1196> <5B66> <1870> <6240> <3635> <8005> <4D82> <9752> "
      "endbfchar ";
  // The wide comma lies as far below this sign in codes as in characters: 02D6 less 02C8 and FF1A
  // less FF0C are both 0E.
  const std::string sign = "1 beginbfchar <02D6> <FF1A> endbfchar ";
  const struct {
    const char* what;
    std::string map;
    const char* text;  // of a character, a wide comma and what is neither
  } cases[] = {
      {"both rows", row + sign, "5927 FF0C 01C4"},
      {"one row", row, "5927 02C8 01C4"},
      {"a sign alone", sign, "0F57 02C8 01C4"},
      {"one that lies elsewhere", row + "1 beginbfchar <0900> <4E00> endbfchar", "0F57 02C8 01C4"},
      {"a letter among them", row + sign + "1 beginbfchar <0900> <0041> endbfchar", "0F57 02C8 01C4"},
  };
  for (const auto& [what, map, text] : cases) {
    FontFile file({identity(), kCidFont, FontFile::stream(map)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_TRUE(HasToUni(file.font(), file.library)) << "the page may have no other character";
    EXPECT_EQ(file.read("\x0F\x57\x02\xC8\x01\xC4"), text) << what;
  }
  FontFile file({identity(), kCidFont, FontFile::stream(row + sign)});
  ASSERT_TRUE(file.font()) << file.err;
  // Reading is what makes the font learn these two texts. HasToUni was true for such a font before
  // a read, and is false after it, so the checks go to library->current, the font that has just
  // been read.
  file.read("\x0F\x57\x02\xC8");
  EXPECT_FALSE(HasToUni(file.library->current, file.library)) << "readers have to learn what a page shows";
  ASSERT_TRUE(WriteToUni(file.library->current, file.library));
  ASSERT_TRUE(file.font()) << file.err;
  // After the rewrite and a fresh load, 0F57 counts as told by the file and is no longer worked
  // out from its neighbours.
  EXPECT_TRUE(file.library->current->unicode.entries[0x0F57].inFile);
  EXPECT_EQ(file.read("\x0F\x57\x02\xC8\x11\x96"), "5927 FF0C 5B66");
}

// Some programs find no text for the blank, and name it after the code that it happens to have.
TEST(ToUnicode, TheOneTextThatIsMissingIsTheBlank) {
  const std::string found = "3 beginbfchar <41> <0063> <42> <0061> <43> <0074> endbfchar";
  // In the first map, D is the one code that is listed without a text, and no other is a blank, so
  // it becomes 0020. In the second, 45 is the blank already, and D falls back on its name, 0044.
  // In the third, the text of A agrees with its name, so the names are believed for B, C and D
  // too. Each result has to survive writing and loading.
  for (const auto& [map, text] :
       {std::pair{found + " 1 beginbfchar <44> <0000> endbfchar", "0063 0061 0074 0020"},
        {found + " 2 beginbfchar <44> <0000> <45> <0020> endbfchar", "0063 0061 0074 0044"},
        {std::string("2 beginbfchar <41> <0041> <44> <0000> endbfchar"), "0041 0042 0043 0044"}}) {
    FontFile file(
        {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 1 1]>> /FirstChar 65 /LastChar 69 "
         "/Widths[5 5 5 5 5] /Encoding/WinAnsiEncoding /ToUnicode 3 0 R>>",
         FontFile::stream(map)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("ABCD"), text) << map;
    ASSERT_TRUE(WriteToUni(file.font(), file.library));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read("ABCD"), text) << map;
  }
}

// Word processors tell their places in the font alone, and others the letter that a Euro sign is typed with.
TEST(ToUnicode, SignsOfSymbolFontsAreHeard) {
  struct Case {
    const char *name, *text;
  };
  const std::string map =
      "6 beginbfchar <0022> <F02D> <0023> <F06D> <0024> <F0B7> <0025> <F0E6> <0026> <F0FC> <0027> <0078> "
      "<0028> <0065> endbfchar";
  // The font name decides what a private value means: F06D is 00B5 in Symbol, 274D in Wingdings,
  // and unknown elsewhere. F0B7 is a bullet in all but Wingdings. The letter 0065 turns into the
  // Euro sign 20AC only under feymr10. The part before the plus sign, as PDF puts it before the
  // name of a partial font, must not hinder the match.
  for (const Case& test : {Case{"ABCDEF+SymbolMT", "2212 00B5 2022 F0E6 F0FC 0078 0065"},
                           Case{"ABCDEF+Wingdings-Regular", "F02D 274D F0B7 2198 2713 0078 0065"},
                           Case{"ABCDEF+CIDFont+F3", "F02D F06D 2022 2198 2713 0078 0065"},
                           Case{"ABCDEF+feymr10", "F02D F06D 2022 F0E6 F0FC 0078 20AC"},
                           Case{"Thing", "F02D F06D 2022 F0E6 F0FC 0078 0065"}}) {
    FontFile file({identity("/ToUnicode 4 0 R", test.name), kCidFont, FontFile::stream(map)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_FALSE(HasToUni(file.font(), file.library));
    ASSERT_TRUE(WriteToUni(file.font(), file.library));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(std::string("\0\x22\0\x23\0\x24\0\x25\0\x26\0\x27\0\x28", 14)), test.text)
        << test.name;
  }
}

// A font of pictures may call them after letters.
TEST(ToUnicode, AGlyphNameTellsMoreThanAValueForPrivateUse) {
  FontFile file(
      {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 1 1]>> /FirstChar 65 /LastChar 68 "
       "/Widths[5 5 5 5] /Encoding<</Differences[65/tehwithhehinitial/udieresis/x/parenleftbigg]>> "
       "/ToUnicode 3 0 R>>",
       FontFile::stream("2 beginbfrange <41> <43> <E814> <44> <44> <F8F9> endbfrange")});
  // The range gives E814 to E816 to the first three codes. The name tehwithhehinitial replaces its
  // value with FCA5, and parenleftbigg turns F8F9 into 0028. Names such as udieresis and x may
  // belong to pictures, so E815 and E816 stay.
  ASSERT_TRUE(file.font()) << file.err;
  ASSERT_TRUE(WriteToUni(file.font(), file.library));
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read("ABCD"), "FCA5 E815 E816 0028");
}

// As some programs write the italic letters of formulas.
TEST(ToUnicode, ALetterThatIsWrittenTwiceForOneGlyphIsHeardOnce) {
  FontFile file({identity(), kCidFont,
                 FontFile::stream("4 beginbfchar <0022> <D835DC4ED835DC4E> <0023> <D835DC4ED835DC4F> <0024> "
                                  "<D835DC4E> <0025> <00660066> endbfchar")});
  // Just the same formula letter twice is cut to one. Two different ones stay, and so does 0066
  // 0066, since a double f of ordinary letters is a real text.
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_FALSE(HasToUni(file.font(), file.library));
  ASSERT_TRUE(WriteToUni(file.font(), file.library));
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read(std::string("\0\x22\0\x23\0\x24\0\x25", 8)),
            "D835DC4E D835DC4ED835DC4F D835DC4E 00660066");
}

// The same programs take the first letter of a word for all that are in it.
TEST(ToUnicode, ASecondGlyphForALetterOfAFormulaIsThatOfItsPlace) {
  // Writes each letter twice, as the pair D835 and DC4E plus its place in the alphabet: d is 3
  // places on, so DC51. The codes are the ASCII numbers of the letters, so a code also tells which
  // letter belongs at its place. Only a to z may be passed.
  const auto letters = [](const std::vector<std::pair<int, char>>& glyphs) {
    std::string map = std::to_string(glyphs.size()) + " beginbfchar ";
    for (const auto& [code, letter] : glyphs) {
      char entry[40];
      const int unit = 0xDC4E + letter - 'a';
      std::snprintf(entry, sizeof entry, "<%04X> <D835%04XD835%04X> ", static_cast<unsigned>(code),
                    static_cast<unsigned>(unit), static_cast<unsigned>(unit));
      map += entry;
    }
    return FontFile::stream(map + "endbfchar");
  };
  const std::vector<std::pair<int, char>> inOrder{{'a', 'a'}, {'d', 'd'}, {'g', 'g'}, {'r', 'r'}, {'t', 't'}};
  const struct {
    const char* what;
    std::vector<std::pair<int, char>> more;
    const char* text;  // of the last
  } cases[] = {
      {"dv", {{'v', 'd'}}, "D835DC63"},
      {"a small d, from another part of the font", {{0x7F, 'd'}}, "D835DC51"},
      {"a letter that has no other glyph", {{'v', 'x'}}, "D835DC65"},
      {"the place of h, whose character is an older one", {{'h', 'd'}}, "D835DC51"},
  };
  for (const auto& [what, more, text] : cases) {
    std::vector<std::pair<int, char>> glyphs = inOrder;
    glyphs.insert(glyphs.end(), more.begin(), more.end());
    FontFile file({identity(), kCidFont, letters(glyphs)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read({'\0', static_cast<char>(more.back().first)}), text) << what;
  }
  // Codes without gaps from a on may be mere counting, so the place of the last one proves
  // nothing, and it stays an a.
  FontFile few({identity(), kCidFont, letters({{'a', 'a'}, {'b', 'b'}, {'c', 'c'}, {'d', 'a'}})});
  ASSERT_TRUE(few.font()) << few.err;
  EXPECT_EQ(few.read({'\0', 'd'}), "D835DC4E") << "glyphs that are numbered as they came";
}

// Nobody can tell what would become of a code behind these.
TEST(ToUnicode, AMapThatBreaksOffTakesNoCode) {
  for (const char* const map :
       {"1 beginbfchar <0022> <0041>", "beginbfrange <0022> <0024> [<0041> endbfrange (",
        "beginbfrange <0022> <0024> <0041> endcmap"}) {
    SCOPED_TRACE(map);
    FontFile file({identity(), kCidFont, FontFile::stream(map)});
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(std::string("\0\x22", 2)), "0041");
    // Zero means that no code was taken. The text before the break is still read, and WriteToUni
    // succeeds without changing a byte of the stream.
    EXPECT_EQ(InsertBlankCode(file.font(), file.library, ' ', 0x22), 0);
    EXPECT_TRUE(WriteToUni(file.font(), file.library));
    EXPECT_EQ(headless::decodedData(file.document->pdf->getObjectByID(2, 0).getKey("/ToUnicode")), map);
  }
}

TEST(ToUnicode, ANameSaysThatCodesAreLetters) {
  FontFile file({identity("/ToUnicode/Identity-H"), kCidFont});
  ASSERT_TRUE(file.font()) << file.err;
  // With a name in place of a stream, each two-byte code is its own character: 01 1B reads as
  // 011B. There is no map to add an entry to, so no code is handed out, and the name has to
  // remain.
  EXPECT_EQ(file.read(std::string("\0A\0 \x01\x1B", 6)), "0041 0020 011B");
  EXPECT_EQ(InsertBlankCode(file.font(), file.library, ' ', 'A'), 0);
  EXPECT_TRUE(WriteToUni(file.font(), file.library));
  EXPECT_EQ(file.entry("/ToUnicode"), "/Identity-H");
}

// The stream is empty, so the glyph names supply all 26 letters, which join into one range from 41
// to 5a. Codes are written with two digits because the font has one-byte codes, and the counts are
// padded to three places.
TEST(ToUnicode, ASimpleFontWritesEveryCodeUnderAnEscapedName) {
  FontFile file({codes(65, 26), FontFile::stream("")});
  EXPECT_EQ(ToUnicodeText(*file.font()),
            "/CIDInit /ProcSet findresource begin\r12 dict begin\rbegincmap\r/CIDSystemInfo <<\r"
            "/Registry (The#20#28Thing+0) def\r/Ordering (T1UV) def\r/Supplement 0 def\r>> def\r"
            "/CMapName /The#20#28Thing+0 def\r"
            "  1 begincodespacerange\r<41> <5a>\rendcodespacerange\r"
            "  1 beginbfrange\r<41> <5a> <0041>\rendbfrange\r"
            "endcmap\rCMapName currentdict /CMap defineresource pop\rend end\r\r");
}

TEST(ToUnicode, SaysWhatPeopleSearchAndHear) {
  // Ligatures are letters, and the glyph that somebody called CR is no end of a line.
  FontFile file(
      {"<</Subtype/Type1 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 1 1]>> /FirstChar 1 /LastChar 9 "
       "/Widths["
       "5 5 5 5 5 5 5 5 5] /Encoding<</Differences[1/fl/ffi/CQ/CR/CS/quotesingle/f_fi/tab/nonmarkingreturn]>>"
       ">>"});
  const std::string text = ToUnicodeText(*file.font());
  // The 13 skips the word and its carriage return, so the comparison starts at the first range.
  // Codes 3 to 5, 8 and 9 must be absent: their names give no text to write.
  const std::size_t from = text.find("beginbfrange\r") + 13;
  EXPECT_EQ(text.substr(from, text.find("endbfrange") - from),
            "<01> <01> <0066006c>\r<02> <02> <006600660069>\r<06> <06> <0027>\r<07> <07> <006600660069>\r");
}

TEST(ToUnicode, AFontWithoutKnownTextStaysAsItIs) {
  // Readers make their own guess at such text; a stream of markers would take it from them.
  const std::string drawings =
      "<</Subtype/Type3 /FontBBox[0 0 1 1] /FontMatrix[1 0 0 1 0 0] /FirstChar 97/LastChar 98/Widths[1 1] "
      "/Encoding<</Differences[97/shape/other]>> /CharProcs<<>> >>";
  // Neither font has a map or a name that gives a text: one has bare glyph numbers, the other the
  // names shape and other. WriteToUni still reports success, and the entry stays missing.
  for (const std::vector<std::string>& objects :
       {std::vector{identity(""), std::string(kCidFont)}, std::vector{drawings}}) {
    FontFile file(objects);
    _t_FTFontData* const font = file.font();
    ASSERT_TRUE(font) << file.err;
    EXPECT_TRUE(WriteToUni(font, file.library));
    EXPECT_EQ(file.entry("/ToUnicode"), "null");
  }
}

TEST(ToUnicode, HostileStreamsEndSoon) {
  std::string ranges;
  // Each range covers 65536 codes with two units apiece, so 20000 of them would ask for more than
  // two billion units if all were stored. The limit on the pool below shows that reading has to
  // stop long before.
  for (int i = 0; i < 20000; ++i) ranges += "<0000> <FFFF> <00410042> ";
  const std::string streams[] = {
      "beginbfrange <0000> <FFFF> <> endbfrange",
      "beginbfrange " + ranges,
      "beginbfchar <0041>",
      "beginbfrange <0041> <0000> <0041> [ ] <0041> <0042> [ (",
  };
  for (const std::string& stream : streams) {
    // Object 4 is this stream itself, so the map claims to build on itself, and following that
    // reference must come to an end.
    FontFile file({identity(), kCidFont, FontFile::stream(stream, "/UseCMap 4 0 R")});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(file.font()) << stream.substr(0, 60);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20)) << stream.substr(0, 60);
    EXPECT_LE(file.library->fonts->unicode.pool.size(), 1'000'000u);
  }
}

}  // namespace
