/*
 * Builds small PDF composite fonts as text objects, loads them through FontFile and checks the
 * text, advances, writing mode and error that come out. A string is cut into codes by the encoding
 * CMap, a code becomes a CID, and the CID leads to a width and, through the font's own map or that
 * of its collection, to Unicode. CMapFolder supplies CMaps made for these tests, so most cases
 * need nothing from the host; those that read installed files skip themselves when there are none.
 * FFFD stands where no text was found.
 */
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "tests/fonts/font_file.h"

namespace {

/// A composite font as objects 2 and up.
std::vector<std::string> composite(const std::string& encoding, const std::string& ordering,
                                   const std::string& cidEntries = "", const std::string& toUnicode = "") {
  // The first element is object 2, the next object 3. A ToUnicode stream becomes object 4; without
  // one, the first object that a caller appends gets that number, and references such as 4 0 R in
  // the tests count on it.
  std::vector<std::string> objects{
      "<</Subtype/Type0 /BaseFont/Thing /Encoding " + encoding + " /DescendantFonts[3 0 R]" +
          (toUnicode.empty() ? "" : "/ToUnicode 4 0 R") + ">>",
      "<</Subtype/CIDFontType0 /BaseFont/Thing /FontDescriptor<</FontBBox[0 0 1000 1000]>> "
      "/CIDSystemInfo<</Registry(Test)/Ordering(" +
          ordering + ")>>" + cidEntries + ">>"};
  if (!toUnicode.empty()) objects.push_back(FontFile::stream(toUnicode));
  return objects;
}

/// A folder of small CMap files.
class CMapFolder {
 public:
  // The name depends on the process alone, so two of these alive at once would share a folder, and
  // the first to go would delete it for both.
  CMapFolder() : path_(std::filesystem::temp_directory_path() / ("cmaps" + std::to_string(::getpid()))) {
    std::filesystem::create_directories(path_ / "CMap");
    // Codes of one, two and three bytes, and an empty pair among the ranges. The count before
    // begincidrange says 1 although three ranges follow, so the reader has to go by the end word.
    write("Mixed-H",
          "begincodespacerange <00> <80> <8140> <9FFC> <A0A1A2> <A0A1FF> <> <> endcodespacerange "
          "1 begincidrange <20> <7e> 1 <8140> <8142> 500 <9000> <ffff> 70 endcidrange "
          "2 begincidchar <7f> 0 <8143> 900 endcidchar beginnotdefrange <00> <7f> 7 endnotdefrange");
    write("Mixed-V", "/WMode 1 def /Mixed-H usecmap 1 begincidchar <8140> 777 endcidchar");
    // Names itself as its base, so loading it must not go round for ever.
    write("Loop",
          "/Loop usecmap begincodespacerange <00> <ff> endcodespacerange begincidrange <00> <ff> 0 "
          "endcidrange");
    // 0x01F4 is CID 500. The array has three items for a range of two, and the third still serves
    // CID 502.
    write("Test-Letters-UCS2",
          "begincodespacerange <0000> <ffff> endcodespacerange 3 beginbfrange <0001> <005f> <0020> "
          "<01f4> <01f5> [<65e5> <d842dfb7> <672c>] <0309> <0309> <> endbfrange");
  }
  // remove_all deletes symbolic links themselves and does not follow them, so files linked into
  // the folder stay where they are.
  ~CMapFolder() { std::filesystem::remove_all(path_); }
  const char* c_str() const { return path_.c_str(); }

 private:
  void write(const char* name, const char* text) { std::ofstream(path_ / "CMap" / name) << text; }
  std::filesystem::path path_;
};

TEST(Type0Fonts, CodesOfMixedLengthReadThroughTheirCollection) {
  const CMapFolder folder;
  FontFile file(composite("/Mixed-H", "Letters", "/DW 1000 /W[1 [250.4 333] 3 95 500 777 [600]]"),
                folder.c_str());
  ASSERT_TRUE(file.font()) << file.err;
  // A is 0x41, which the range from 0x20 turns into CID 0x41 - 0x20 + 1 = 34, and the collection's
  // map turns that into 0x20 + 33 = 0x41. The three-byte code has no CID entry and gives a single
  // FFFD.
  EXPECT_EQ(file.read("A\x81\x40\x81\x41\x81\x42 \xA0\xA1\xA2!"), "0041 65E5 D842DFB7 672C 0020 FFFD 0021");
  EXPECT_EQ(file.read("A\x81"), "0041 FFFD") << "a code may be cut short by the end";
  EXPECT_EQ(file.read("\xA0"), "FFFD");
  // The space is CID 1, whose 250.4 is rounded. A falls into the run of CIDs 3 to 95 with width
  // 500, and CID 500 is in no entry and gets the 1000 of /DW.
  EXPECT_EQ(file.advance(' ').first, 250);
  EXPECT_EQ(file.advance('A').first, 500);
  EXPECT_EQ(file.advance(0x8140).first, 1000);
}

TEST(Type0Fonts, WhatTheirOwnStreamSaysIsEnough) {
  const CMapFolder folder;
  // One of many characters that the collection knows, and a collection that nobody else knows.
  for (const char* ordering : {"Letters", "Unheard"}) {
    FontFile file(composite("/Identity-H", ordering, "", "beginbfchar <0022> <0041> endbfchar"),
                  folder.c_str());
    ASSERT_TRUE(file.font()) << ordering << file.err;
    EXPECT_EQ(file.read(std::string("\0\x22", 2)), "0041") << ordering;
    EXPECT_TRUE(HasToUni(file.font(), file.library)) << ordering;
  }
}

TEST(Type0Fonts, AVerticalEncodingBuildsOnTheHorizontalOne) {
  const CMapFolder folder;
  // Mixed-V moves 0x8140 to CID 777, which has its own /W2 entry. 0x8141 still comes from Mixed-H
  // as CID 501, in the run with -400, and A falls back to the -900 of /DW2.
  FontFile file(
      composite("/Mixed-V", "Letters", "/DW 600 /DW2[800 -900] /W2[777[-500 1 2] 500 501 -400 3 4]"),
      folder.c_str());
  const _t_FTFontData* const font = file.font();
  ASSERT_TRUE(font) << file.err;
  EXPECT_EQ(font->writingMode, 1);
  EXPECT_EQ(file.advance(0x8140), std::make_pair(600, -500));
  EXPECT_EQ(file.advance(0x8141), std::make_pair(600, -400));
  EXPECT_EQ(file.advance('A'), std::make_pair(600, -900));
  // CID 9 has no /W2 entry, so its origin lies at half its width of 600.
  EXPECT_EQ(font->metrics.vertical(9).vx, 300);
}

TEST(Type0Fonts, IdentityNeedsNoFiles) {
  FontFile file(composite("/Identity-V", "Identity"), "/nowhere");
  ASSERT_TRUE(file.font()) << file.err;
  // The literal is split because \x02AB would be read as one long hex escape.
  EXPECT_EQ(file.read("\x01\x02"
                      "AB"),
            "0102 4142");
  EXPECT_EQ(file.read(std::string("\0 \0-\0A", 6)), "FFFD FFFD 0041") << "glyph 32 is no space that may go";
  EXPECT_EQ(file.read("\x05\xD0\x03\x01"), "01D0 0101")
      << "nor another one text from the right, or an accent";
  EXPECT_EQ(file.advance(5), std::make_pair(0, -1000));
}

TEST(Type0Fonts, AnEmbeddedEncodingMayStandOnAnother) {
  const CMapFolder folder;
  // The encoding is object 4 and builds on object 5, which names itself as its base and must not
  // be followed again. The code lengths come from object 5 alone: B is one byte with CID 0x42, and
  // 0x8140 is mapped to 65 by object 4.
  auto objects = composite("4 0 R", "Identity");
  objects.push_back(
      FontFile::stream("begincidrange <8140> <8140> 65 endcidrange", "/UseCMap 5 0 R /WMode 1"));
  objects.push_back(
      FontFile::stream("begincodespacerange <00> <80> <8140> <9ffc> endcodespacerange "
                       "begincidrange <00> <80> 0 endcidrange",
                       "/UseCMap 5 0 R"));
  FontFile file(objects, folder.c_str());
  const _t_FTFontData* const font = file.font();
  ASSERT_TRUE(font) << file.err;
  EXPECT_EQ(file.read("B\x81\x40"), "0042 0041");
  EXPECT_EQ(font->writingMode, 1);
}

TEST(Type0Fonts, WhatCannotBeReadIsRefused) {
  const CMapFolder folder;
  struct Case {
    std::vector<std::string> objects;
    std::int32_t err;
  };
  // #2F in a name is a slash. The third name would lead back to a file that does exist, and is
  // refused all the same. The others lack a collection's map, or have broken width arrays, an
  // overlong ordering or no descendant font.
  const Case cases[] = {
      {composite("/Nowhere-H", "Identity"), kFontNoCMap},
      {composite("/..#2F..#2Fx", "Identity"), kFontNoCMap},
      {composite("/..#2FCMap#2FMixed-H", "Identity"), kFontNoCMap},
      {composite("/Identity-H", "Unheard"), kFontNoCMap},
      {composite("null", "Identity"), kFontBadType0},
      {composite("/Identity-H", "Identity", "/W[1 (x) 3]"), kFontBadType0},
      {composite("/Identity-H", "Identity", "/W[1 2]"), kFontBadType0},
      {composite("/Identity-H", "Identity", "/DW2[1]"), kFontBadType0},
      {composite("/Identity-H", std::string(33, 'x')), kFontBadType0},
      {{"<</Subtype/Type0 /BaseFont/X /Encoding/Identity-H /DescendantFonts[]>>"}, kFontBadType0},
  };
  for (const Case& test : cases) {
    FontFile file(test.objects, folder.c_str());
    EXPECT_FALSE(file.font()) << test.objects[0];
    EXPECT_EQ(file.err, test.err) << test.objects[0];
  }
  FontFile loop(composite("/Loop", "Identity"), folder.c_str());
  EXPECT_TRUE(loop.font());
  EXPECT_EQ(loop.read("A"), "0041");
}

// A real encoding and a real collection, as Debian packs them: one folder for each collection.
TEST(Type0Fonts, JapaneseCodes) {
  const CMapFolder folder;
  std::string registry;
  const std::filesystem::path source = "/usr/share/poppler/cMap";
  if (!std::filesystem::exists(source)) GTEST_SKIP() << "no CMap files";
  for (const auto& entry : std::filesystem::recursive_directory_iterator(source)) {
    const std::string name = entry.path().filename();
    if (entry.is_regular_file()) {
      // Puts the files of all collections side by side. create_symlink throws if the name is
      // taken, so file names must not repeat among the source folders.
      std::filesystem::create_symlink(entry.path(), std::filesystem::path(folder.c_str()) / "CMap" / name);
    }
    if (name.ends_with("-Japan1-UCS2")) registry = name.substr(0, name.find('-'));
  }
  FontFile file(
      {"<</Subtype/Type0 /BaseFont/Ryumin /Encoding/90ms-RKSJ-H /DescendantFonts[3 0 R]>>",
       "<</Subtype/CIDFontType0 /BaseFont/Ryumin /FontDescriptor<</FontBBox[0 -200 1000 800]>> /DW 1000 "
       "/CIDSystemInfo<</Registry(" +
           registry + ")/Ordering(Japan1)>> >>"},
      folder.c_str());
  const _t_FTFontData* const font = file.font();
  ASSERT_TRUE(font) << file.err;
  EXPECT_EQ(file.read("\x93\xFA\x96\x7B\x41\x8C\xEA"), "65E5 672C 0041 8A9E");
  // Checks the step from code to CID by itself, so that a wrong text above can be told from a
  // wrong encoding.
  EXPECT_EQ(font->encoding->cid(0x93FA), 3284);
  EXPECT_EQ(font->encoding->cid('A'), 264);
  EXPECT_EQ(file.advance(0x93FA).first, 1000);
}

TEST(Type0Fonts, CharactersNumberedByUnicode) {
  const std::filesystem::path source = "/usr/share/poppler/cMap";
  if (!std::filesystem::exists(source)) GTEST_SKIP() << "no CMap files";
  std::string registry;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(source)) {
    const std::string name = entry.path().filename();
    if (name.ends_with("-Japan1-UCS2")) registry = name.substr(0, name.find('-'));
  }
  auto objects = composite("/Identity-H", "UCS");
  // The registry in the file names replaces the made-up one, as a map is looked up by registry and
  // ordering together.
  objects[1].replace(objects[1].find("(Test)"), 6, "(" + registry + ")");
  FontFile file(objects);  // the host's own folder
  ASSERT_TRUE(file.font()) << file.err;
  EXPECT_EQ(file.read(std::string("\0 \x20\xAC\0\xFF\x4E\x01", 8)), "0020 20AC 00FF 4E01");
}

// Some programs write no map for them, and readers would say glyph numbers.
TEST(Type0Fonts, CommonFacesAreKnownByTheWidthsOfTheirLetters) {
  // In the layout that is recognised, CID + 29 is the ASCII code of a letter: 43 is H (72) and 72
  // is e (101). CID 188 becomes 20AC though no width is given for it. With one width off, or too
  // few of them, the text falls back to the CIDs.
  const struct {
    const char *what, *widths, *text;
  } cases[] = {
      {"H e l o i t", "/W[3[278] 43[722] 68[556] 72[556] 76[222] 79[222] 82[556] 87[278] 182[222]]",
       "0020 0048 0065 0069 2019 20AC"},
      {"the same as a serif face",
       "/W[3[250] 43[722] 68[444] 72[444] 76[278] 79[278] 82[500] 87[278] 182[333]]",
       "0020 0048 0065 0069 2019 20AC"},
      {"one is wider", "/W[3[278] 43[722] 68[556] 72[556] 76[222] 79[222] 82[556] 87[500] 182[222]]",
       "0003 002B 0048 004C 00B6 00BC"},
      {"too few", "/W[3[278] 43[722] 72[556] 76[222] 182[222]]", "0003 002B 0048 004C 00B6 00BC"},
  };
  for (const auto& [what, widths, text] : cases) {
    auto objects = composite("/Identity-H", "Identity", widths + std::string("/CIDToGIDMap 4 0 R"));
    // 500 bytes make 250 entries of two bytes, each 0x0101, which would be useless as text.
    objects.push_back(FontFile::stream(std::string(500, '\1')));  // the program's own numbers
    FontFile file(objects);
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(file.read(std::string("\0\x03\0\x2B\0\x48\0\x4C\0\xB6\0\xBC", 12)), text) << what;
  }
}

// Browsers write all fonts as composite ones, and do not say which is that of a typewriter.
TEST(Type0Fonts, ATypewriterIsKnownByItsWidths) {
  // Equal widths are not enough: the run of 549.8 from a to i counts and is rounded to 550, while
  // ideographs or Cyrillic letters of one width give 0.
  const struct {
    const char *widths, *firstLetter;
    std::int32_t width;
  } cases[] = {{"/W[1 9 549.8]", "0061", 550},
               {"/W[1 [556 556 500 556 556 278 556 556 222]]", "0061", 0},
               {"/DW 1000", "4E00", 0},
               {"/DW 1000", "0430", 0}};
  for (const auto& [widths, firstLetter, width] : cases) {
    FontFile file(composite("/Identity-H", "Identity", widths,
                            std::string("begincodespacerange <0000> <ffff> endcodespacerange "
                                        "1 beginbfrange <0001> <0009> <") +
                                firstLetter + "> endbfrange"));
    ASSERT_TRUE(file.font()) << file.err;
    EXPECT_EQ(WidthOfLetters(*file.font()), width) << widths;
  }
}

}  // namespace
