/*
 * Checks the readers of font programs against fonts built byte by byte in memory, so that the
 * expected codes, names and numbers can be worked out by hand. Small builders nest into each
 * other: numbers go into tables, tables into a CFF or TrueType program, and where a test needs a
 * whole PDF, the program goes into a FontFile. After parsing, codesOf turns the font into one line
 * of text, which is compared with the line expected. The last test goes through host function
 * tables instead, which serve the bytes of one global string; it has to be filled before each
 * parser is called.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "fonts/cff.h"
#include "fonts/cff_twin.h"
#include "fonts/ft_records.h"
#include "fonts/glyph_names.h"
#include "fonts/token_text.h"
#include "fonts/truetype.h"
#include "fonts/type1.h"
#include "host/objects.h"
#include "host/support.h"
#include "tests/fonts/font_file.h"

namespace {

using namespace std::string_literals;

// Writes the lowest size bytes of value, the highest of them first. The loop test has already
// lowered size when the shift uses it, so size 2 shifts by 8 and then by 0: big(391, 2) is 01 87.
// A size above 4 would shift beyond the 32 bits of value.
std::string big(std::uint32_t value, int size) {
  std::string out;
  while (size-- > 0) out += static_cast<char>(value >> (8 * size));
  return out;
}
// Keeps only the low 16 bits of each value. A version such as 0x10000 would become 0 here and
// needs big(value, 4).
std::string words(const std::vector<std::uint32_t>& values) {
  std::string out;
  for (const std::uint32_t value : values) out += big(value, 2);
  return out;
}
// Borrows the bytes of text, which must outlive the parsing and whatever still points into it.
const std::uint8_t* bytesOf(const std::string& text) {
  return reinterpret_cast<const std::uint8_t*>(text.data());
}

/// "code=name" for every code that shows a glyph.
std::string codesOf(const _t_FTTempFontData& font) {
  std::string out;
  // Glyph 0 counts as "no glyph", so its codes are left out. A code whose glyph has no name is
  // kept as "?", which tells it from a code that shows nothing.
  for (std::size_t code = 0; code < 256; ++code) {
    if (font.codes[code] == 0) continue;
    const char* name = font.names.name(font.codes[code]);
    out += (out.empty() ? "" : " ") + std::to_string(code) + "=" + (name != nullptr ? name : "?");
  }
  return out;
}

// In the first program the later entry for 97 wins, 300 adds its name but no code, and the entry
// after "def eexec" is not read: with the one name that even an empty program has, that makes 5.
// In the second, "/B" lacks its "put" and adds neither code nor name.
TEST(Type1Program, GivesItsEncoding) {
  const struct {
    const char *program, *codes;
    int names;
  } cases[] = {
      {"%!PS\n/Encoding 256 array 0 1 255 {1 index exch /.notdef put} for\n"
       "dup 97 /a.sc put dup 98 /b put dup 97 /c put dup 300 /d put readonly def eexec dup 99 /e put",
       "97=c 98=b", 5},
      {"dup 65 /A put dup 66 /B", "65=A", 2},
      {"dup 65 /A pop (", "", 1},
      {"", "", 1},
  };
  // Broken or empty text is no error to this parser: it returns 0 and leaves err at 0 for each
  // row.
  for (const auto& [program, codes, names] : cases) {
    _t_FTTempFontData font;
    std::int32_t err = 0;
    EXPECT_EQ(ParseType1Bytes(bytesOf(program), static_cast<std::int32_t>(strlen(program)), &font, &err), 0);
    EXPECT_EQ(codesOf(font), codes);
    EXPECT_EQ(font.names.count(), names);
    EXPECT_EQ(err, 0);
  }
}

// An INDEX as CFF lays it out: the count, the offset size 2, one offset more than there are
// elements, then the data. Offsets count from 1, so {"ab", "c"} gives 1, 3, 4. An empty INDEX is
// its count alone. Two-byte offsets limit the data to 65534 bytes.
std::string packedIndex(const std::vector<std::string>& elements) {
  if (elements.empty()) return big(0, 2);
  std::string out = big(static_cast<std::uint32_t>(elements.size()), 2) + '\2', data;
  out += big(1, 2);
  for (const std::string& element : elements)
    out += big(static_cast<std::uint32_t>((data += element).size() + 1), 2);
  return out + data;
}

/// A CFF program of so many glyphs; an offset of 0 to 2 for the charset, 0 or 1 for the encoding, or their
/// data.
std::string cffProgram(std::size_t glyphs, const std::string& charset, const std::string& encoding,
                       const std::vector<std::string>& strings = {}, const std::string& more = "") {
  // Always five bytes, whatever the value. The top DICT therefore has the same length in both
  // passes, and the offsets found in the first still hold in the second.
  const auto number = [](std::size_t value) { return "\x1d" + big(static_cast<std::uint32_t>(value), 4); };
  std::string program;
  std::size_t charsetAt = 0, encodingAt = 0, charStringsAt = 0;
  for (int pass = 0; pass < 2; ++pass) {  // The offsets are known after the first.
    // The operators are 0F for the charset, 10 for the encoding and 11 for the glyph drawings.
    // What more brings stands before them, as the operator 0C 1E of a font with numbered glyphs
    // must come first.
    const std::string top =
        more + number(charsetAt) + "\x0f" + number(encodingAt) + "\x10" + number(charStringsAt) + "\x11";
    program =
        "\1\0\4\2"s + packedIndex({"Font"}) + packedIndex({top}) + packedIndex(strings) + packedIndex({});
    // Data of a single byte is taken for the offset itself and not written, which selects a
    // predefined charset or encoding. Other data is appended, and its start is returned.
    const auto place = [&](const std::string& data) {
      if (data.size() == 1) return static_cast<std::size_t>(data[0]);
      program += data;
      return program.size() - data.size();
    };
    charsetAt = place(charset);
    encodingAt = place(encoding);
    // Each drawing is the number 0 (8B) and endchar (0E). The 0 is a width, counted from
    // nominalWidthX.
    charStringsAt = place(packedIndex(std::vector<std::string>(glyphs, "\x8b\x0e")));
  }
  return program;
}

TEST(CffProgram, GivesNamesAndCodes) {
  // Numbers below 391 mean the standard strings of CFF, 34 being "A" and 35 "B"; from 391 on they
  // count the font's own strings. No program here has enough strings for 500.
  const std::string a = big(34, 2), b = big(35, 2), own = big(391, 2), missing = big(500, 2),
                    ownHyphen = big(392, 2);
  // Glyph 0 is not listed in a charset or encoding, so the first entry belongs to glyph 1:
  // "\0\2\x08\x07" gives code 8 to glyph 1 and code 7 to glyph 2. In the supplement row, the top
  // bit of 80 announces extra pairs after the codes, here code 42 (66) with the string "B". Names
  // lose what follows the dot, so "x.alt" is found at the standard code of x, 120.
  const struct {
    const char* what;
    std::string program, codes;
    int names;
  } cases[] = {
      {"standard encoding with two glyphs of it", cffProgram(4, "\0"s + a + b + own, "\0"s, {"x.alt"}),
       "65=A 66=B 120=x", 4},
      {"standard charset whatever the glyph count", cffProgram(2, "\0"s, "\0\1\x07"s), "7=space", 229},
      {"codes one by one", cffProgram(3, "\0"s + a + own, "\0\2\x08\x07"s, {"hyphen.alt"}), "7=hyphen 8=A",
       3},
      {"ranges of glyphs and codes", cffProgram(4, "\1"s + a + "\2"s, "\1\1\x10\2"s), "16=A 17=B 18=C", 4},
      {"a supplement", cffProgram(3, "\2"s + a + "\0\1"s, "\x80\1\x41\1\x42"s + b), "65=A 66=B", 3},
      {"strings that are empty or missing", cffProgram(3, "\0"s + own + missing, "\0\2\1\2"s, {""}),
       "1=.notdef 2=.notdef", 3},
      {"numbered glyphs", cffProgram(3, "\0"s + a + b, "\0"s, {}, "\x8b\x8b\x8b\x0c\x1e"), "", 1},
      {"offsets outside",
       "\1\0\4\1\0\1\1\1\2x\0\1\1\1\x10\x1d\x7f\xff\xff\xff\x0f\x1d\x7f\xff\xff\xff\x11\x1d\xff\xff\xff\xff\x10"s,
       "", 1},
      {"nothing", "", "32=space", 229},
  };
  for (const auto& [what, program, codes, names] : cases) {
    _t_FTTempFontData font;
    _t_CFFFont record;
    std::int32_t err = 0;
    EXPECT_EQ(ParseCFF1Ex(&record, bytesOf(program), static_cast<std::int32_t>(program.size()), &font, &err),
              0);
    EXPECT_EQ(codesOf(font).substr(0, codes.size()), codes) << what;
    // Rows with the 229 names of the standard charset are held only to the beginning of their
    // listing. The others must match in full, which matters for an expected "", since every
    // listing begins with that.
    if (names < 229) {
      EXPECT_EQ(codesOf(font), codes) << what;
      EXPECT_EQ(font.names.count(), names) << what;
    }
    EXPECT_EQ(err, 0);
  }
}

TEST(CffProgram, KeepsWhatItsTopDictSays) {
  // 50 operands before "FontBBox": the last two are dropped.
  std::string box;
  // One byte from 139 on stands for a small number, so these are 0 to 49. With 48 and 49 dropped,
  // the box takes the last four left, 44 to 47.
  for (int i = 0; i < 50; ++i) box += static_cast<char>(139 + i);
  // 1E starts a real number written in half bytes, where A is the point, C is "E-" and F ends it:
  // A0 02 5F reads .0025. In 16.16 fixed point that is 163.84, rounded to 164, and .025 is 1638.4,
  // rounded to 1638.
  const std::string matrix =
      "\x1e\xa0\x02\x5f\x8b\x8b\x1e\x25\xc3\xff\x8b\x8b\x0c\x07";  // .0025 0 0 25E-3 0 0
  const std::string program = cffProgram(1, "\0"s, "\0"s, {}, box + "\x05" + matrix);
  _t_CFFFont font;
  EXPECT_EQ(ParseCFF1(&font, bytesOf(program), static_cast<std::int32_t>(program.size())), 1);
  EXPECT_EQ(font.fontBBox[0], 44 * 65536);
  EXPECT_EQ(font.fontBBox[3], 47 * 65536);
  EXPECT_EQ(font.fontMatrix[0], 164);
  EXPECT_EQ(font.fontMatrix[3], 1638);
  // The program says nothing of the underline, so the default of CFF applies.
  EXPECT_EQ(font.underlinePosition, -100 * 65536);
  // Set by hand, as the program has no private part. Glyph 0 states the width 0, which gives 0 +
  // 500; glyph 1 does not exist and gets 0.
  font.nominalWidthX = 500;
  EXPECT_EQ(CFFGlyphWidth(font, 0), 500);
  EXPECT_EQ(CFFGlyphWidth(font, 1), 0);
}

/// A CFF program with the glyphs 0, 7 and 9, the last of them of a second font.
std::string numberedProgram(const std::string& charset, const std::string& select) {
  // Always three bytes, for the same reason as in cffProgram: the top DICT must not change its
  // length between the passes.
  const auto number = [](std::size_t value) { return "\x1c" + big(static_cast<std::uint32_t>(value), 2); };
  // The order fixes the meaning of at: 0 private part, 1 charset, 2 font of each glyph, 3
  // drawings. "private" is no real DICT, only seven bytes that a test can find again.
  const std::vector<std::string> tables = {"private", charset, select,
                                           packedIndex({"\x0e", "seven\x0e", "nine\x0e"})};
  std::string program;
  std::vector<std::size_t> at(5);
  for (int pass = 0; pass < 2; ++pass) {  // The offsets are known after the first.
    program = "\1\0\4\2"s + packedIndex({"Font"}) +
              packedIndex({"\x8b\x8b\x8b\x0c\x1e"s + number(at[1]) + "\x0f" + number(at[2]) + "\x0c\x25" +
                           number(at[3]) + "\x11" + number(at[4]) + "\x0c\x24"}) +
              packedIndex({}) + packedIndex({});
    for (std::size_t i = 0; i < tables.size(); ++i) {
      at[i] = program.size();
      program += tables[i];
    }
    // The array of fonts is kept out of tables because it holds at[0], known only once the loop
    // has run. Both fonts share the one private part, of size 7.
    at[4] = program.size();
    program += packedIndex({number(7) + number(at[0]) + "\x12", number(7) + number(at[0]) + "\x12"});
  }
  return program;
}

// Where a number of its own shows a glyph that another shows, too, readers find all glyphs as before.
TEST(CffProgram, GetsATwinOfAGlyph) {
  // Both charsets say the same, one number by number and one in ranges: glyph 1 is number 7, glyph
  // 2 is number 9. The second argument of numberedProgram likewise gives glyph 2 to font 1, once
  // by a byte for each glyph and once by ranges closed with the glyph count 3.
  const std::string one = "\0"s + big(7, 2) + big(9, 2),
                    range = "\2"s + big(7, 2) + big(0, 2) + big(9, 2) + big(0, 2);
  for (const std::string& program :
       {numberedProgram(one, "\0\0\0\1"s), numberedProgram(range, "\3\0\2\0\0\0\0\2\1\0\3"s)}) {
    // The twin's number goes in as a wish and comes out as the one given: 5 becomes 10, just above
    // the highest number 9, while 300 is kept.
    std::uint16_t first = 5, second = 300, none = 5;
    const auto twinOf = [](const std::string& from, std::uint16_t shown, std::uint16_t* twin) {
      return WithTwinGlyph({bytesOf(from), static_cast<std::uint32_t>(from.size())}, shown, twin);
    };
    // The second call needs the first's program and number, so it makes a twin of a twin.
    const std::string made = twinOf(program, 9, &first), again = twinOf(made, first, &second);
    EXPECT_EQ(first, 10);
    EXPECT_EQ(second, 300);
    EXPECT_NE(again.find("\x0eseven\x0enine\x0enine\x0enine\x0e"), std::string::npos);
    // Format 0, then the fonts 0 0 1 1 1 of five glyphs; expected for the program that came with
    // ranges, too.
    EXPECT_NE(again.find("\0\0\0\1\1\1"s), std::string::npos) << "the twins belong to the second font";
    EXPECT_EQ(again.find("seven"), again.rfind("seven")) << "the old drawings are gone";
    // The program ends with the last font's DICT: 1D, an offset of four bytes, and the operator
    // 12. The offset is read back to see that it was moved along with the private part.
    ASSERT_EQ(again.substr(again.size() - 6, 2), "\x1d\0"s);
    std::size_t place = 0;
    for (const char byte : again.substr(again.size() - 5, 4))
      place = place << 8 | static_cast<std::uint8_t>(byte);
    EXPECT_EQ(again.substr(place, 7), "private");
    EXPECT_EQ(twinOf(program, 8, &none), "") << "there is no such glyph";
    // Cuts the program at every length. The results are not compared; each call only has to
    // return.
    for (std::size_t length = 0; length < program.size(); ++length)
      twinOf(program.substr(0, length), 9, &none);
  }
  // Here the glyphs have names instead of numbers, so no twin is made although glyph 1 exists.
  std::uint16_t twin = 1;
  const std::string named = cffProgram(3, "\0"s + big(34, 2) + big(35, 2), "\0"s);
  EXPECT_EQ(WithTwinGlyph({bytesOf(named), static_cast<std::uint32_t>(named.size())}, 1, &twin), "");
}

// Each directory entry takes 16 bytes, so the data starts at 12 + 16 * tables; with two tables, at
// 44. Tags must have four letters. Checksums stay 0, and tables follow each other without padding.
std::string ttProgram(const std::vector<std::pair<std::string, std::string>>& tables) {
  std::string head = big(0x10000, 4) + words({static_cast<std::uint32_t>(tables.size()), 0, 0, 0}), data;
  const std::size_t start = head.size() + 16 * tables.size();
  for (const auto& [tag, table] : tables) {
    head += tag + big(0, 4) + big(static_cast<std::uint32_t>(start + data.size()), 4) +
            big(static_cast<std::uint32_t>(table.size()), 4);
    data += table;
  }
  return head + data;
}
/// A "cmap" of subtables, each with its platform and encoding.
std::string cmapOf(const std::vector<std::tuple<std::uint32_t, std::uint32_t, std::string>>& subtables) {
  // Offsets count from the start of the "cmap", not of the file: with two subtables, the first of
  // 14 bytes, they are 20 and 34.
  std::string head = words({0, static_cast<std::uint32_t>(subtables.size())}), data;
  for (const auto& [platform, encoding, table] : subtables) {
    head += words({platform, encoding}) +
            big(static_cast<std::uint32_t>(4 + 8 * subtables.size() + data.size()), 4);
    data += table;
  }
  return head + data;
}

TEST(TrueTypeProgram, GivesCodesAndNames) {
  // Glyph 36 is "A" in the standard Macintosh order. In segments, the delta is -29 modulo 65536,
  // so 32 gives glyph 3, space. The range offset 6 leads from its own place to the list 4, 0, 7,
  // whose delta is 1: 64 gives 5, 66 gives 8, and the 0 for 65 stays "no glyph" without the delta.
  const std::string trimmed = words({6, 14, 0, 65, 2, 36, 37}), other = words({6, 12, 0, 65, 1, 99});
  // 32 to 33 by delta, 64 to 66 by table (the second without a glyph), a segment above 255.
  const std::string segments =
      words({4, 0, 0, 8, 0, 0, 0, 33, 66, 0x300, 0xFFFF, 0, 32, 64, 0x200, 0xFFFF, 0xFFFF - 31 + 3,
             1, 0, 1, 0, 6, 0, 0, 4,  0,  7});
  const std::string standard = big(0x10000, 4) + std::string(28, '\0');
  const std::string none = big(0x30000, 4) + std::string(28, '\0');
  // Indices from 258 on count the table's own names, so glyph 1 is "x.alt" and glyph 2 is "y". The
  // last two point past them and give .notdef; glyph 5 is beyond the count and has no name at all.
  const std::string names =
      big(0x20000, 4) + std::string(28, '\0') + words({5, 0, 258, 259, 65535, 65534}) + "\5x.alt\1y"s;
  // Each glyph adds a signed byte to its own number: 1 + 35 is 36, "A", and 2 + 127 is 129,
  // "udieresis".
  const std::string byOffset = big(0x25000, 4) + std::string(28, '\0') + words({3}) + "\0\x23\x7f"s;
  const struct {
    const char* what;
    std::string program;
    const char* codes;
    std::int32_t err;
  } cases[] = {
      {"the Macintosh subtable goes first",
       ttProgram({{"cmap", cmapOf({{3, 1, other}, {1, 0, trimmed}})}, {"post", standard}}), "65=A 66=B", 0},
      {"segments", ttProgram({{"cmap", cmapOf({{3, 1, segments}})}, {"post", standard}}),
       "32=space 33=exclam 64=quotedbl 66=percent", 0},
      {"no table of names", ttProgram({{"cmap", cmapOf({{1, 0, trimmed}})}}), "", -9},
      {"a table without names", ttProgram({{"cmap", cmapOf({{1, 0, trimmed}})}, {"post", none}}), "", -9},
      {"symbol codes only", ttProgram({{"cmap", cmapOf({{3, 0, trimmed}})}, {"post", standard}}), "", -9},
      {"own names",
       ttProgram({{"cmap", cmapOf({{1, 0, words({6, 0, 0, 10, 5, 1, 2, 3, 4, 5})}})}, {"post", names}}),
       "10=x 11=y 12=.notdef 13=.notdef 14=?", 0},
      {"names by offset",
       ttProgram({{"cmap", cmapOf({{1, 0, words({6, 0, 0, 65, 2, 1, 2})}})},
                  {"maxp", words({0, 0, 3})},
                  {"post", byOffset}}),
       "65=A 66=udieresis", 0},
      {"nothing", "", "", -9},
  };
  for (const auto& [what, program, codes, expected] : cases) {
    _t_FTTempFontData font;
    std::int32_t err = 0;
    ParseType2Bytes(bytesOf(program), static_cast<std::int32_t>(program.size()), &font, &err);
    EXPECT_EQ(codesOf(font), codes) << what;
    EXPECT_EQ(err, expected) << what;
  }
}

/// A "cmap" subtable of one segment: the glyph of its first code, and those that follow.
std::string segmentOf(std::uint32_t first, std::uint32_t last, std::uint32_t glyph) {
  // A closing segment for FFFF follows the one asked for. The delta wraps at 16 bits: for "A" (65)
  // and glyph 2 it is 65473, and 65 + 65473 is 2 again modulo 65536.
  return words({4, 0, 0, 4, 0, 0, 0, last, 0xFFFF, 0, first, 0xFFFF, (glyph - first) & 0xFFFF, 1, 0, 0});
}

TEST(TrueTypeProgram, TellsWhatACompositeFontSaysWithoutAMap) {
  // All three lead to the glyphs 2 to 4, so the text tells which subtable was used. Places in F000
  // to F0FF hold a code of the Symbol font in their low byte: F02D is 2D, its minus sign, 2212.
  const std::string letters = segmentOf('A', 'C', 2), greek = segmentOf(0x3B1, 0x3B3, 2),
                    places = segmentOf(0xF02B, 0xF02D, 2);
  const std::string map = "1 beginbfchar <0002> <005A> endbfchar";
  const struct {
    const char* what;
    std::string cmap;
    const char* name;
    const char* entries;  // of the font with the glyphs
    std::string map;
    const char* text;
  } cases[] = {
      {"by Unicode", cmapOf({{1, 0, greek}, {3, 0, places}, {3, 1, letters}}), "Thing", "", "",
       "0041 0042 0043"},
      {"for another platform", cmapOf({{0, 3, greek}}), "Thing", "", "", "03B1 03B2 03B3"},
      {"signs by their places", cmapOf({{3, 0, places}}), "ABCDEF+SymbolMT", "", "", "002B 002C 2212"},
      {"numbered anew", cmapOf({{3, 1, letters}}), "Thing", "/CIDToGIDMap 6 0 R", "", "0043 0042 0041"},
      {"the file's own map goes first", cmapOf({{3, 1, letters}}), "Thing", "", map, "005A 0003 0004"},
  };
  // Objects count from 2, so the references mean: 3 the descendant, 4 the map, 5 the program, 6
  // the glyph numbers. Object 6 sends the codes 2, 3, 4 to the glyphs 4, 3, 2, which turns the
  // text round, but only in the row that refers to it.
  for (const auto& [what, cmap, name, entries, toUnicode, text] : cases) {
    FontFile file({"<</Subtype/Type0 /BaseFont/"s + name +
                       " /Encoding/Identity-H /DescendantFonts[3 0 R] /ToUnicode 4 0 R>>",
                   "<</Subtype/CIDFontType2 /FontDescriptor<</FontBBox[0 0 1 1] /FontFile2 5 0 R>> "
                   "/CIDSystemInfo<</Registry(R)/Ordering(Identity)>> "s +
                       entries + ">>",
                   FontFile::stream(toUnicode),
                   FontFile::stream(ttProgram({{"maxp", words({0, 0, 5})}, {"cmap", cmap}})),
                   FontFile::stream(words({0, 0, 4, 3, 2}))});
    ASSERT_TRUE(file.font()) << what;
    EXPECT_EQ(file.read("\0\2\0\3\0\4"s), text) << what;
    // With a map of its own the file is done: code 2 reads as 005A, and 3 and 4 stay as they are
    // instead of being looked up in the program.
    if (!toUnicode.empty()) continue;
    EXPECT_FALSE(HasToUni(file.font(), file.library)) << what << ": readers do not look into the program";
    // Once written, the map must give the same text that was found without it.
    ASSERT_TRUE(WriteToUni(file.font(), file.library)) << what;
    ASSERT_TRUE(file.font()) << what;
    EXPECT_TRUE(HasToUni(file.font(), file.library)) << what;
    EXPECT_EQ(file.read("\0\2\0\3\0\4"s), text) << what;
  }
}

/// A "name" table: texts in two bytes for each letter, with what each of them is.
std::string namesOf(const std::vector<std::pair<std::uint32_t, std::string>>& names) {
  // The texts start after a header of 6 bytes and 12 for each record; the offsets in the records
  // count from there.
  const auto count = static_cast<std::uint32_t>(names.size());
  std::string head = words({0, count, 6 + 12 * count}), data;
  for (const auto& [kind, name] : names) {
    head += words({3, 1, 0x409, kind, static_cast<std::uint32_t>(2 * name.size()),
                   static_cast<std::uint32_t>(data.size())});
    // A zero byte before each letter makes big-endian UTF-16, for ASCII letters only.
    for (const char c : name) data += "\0"s + c;
  }
  return head + data;
}

// The lowest bit of the style, at byte 44 of "head", says bold. A "Regular" name overrules it
// unless another name contains "Bold". The last row cuts the table at 20 bytes, 2 into a text of
// 14, so the name does not count and the style decides.
TEST(TrueTypeProgram, IsBoldUnlessItCallsItselfPlain) {
  const struct {
    std::uint32_t style;
    std::string names;
    bool isBold;
  } cases[] = {
      {1, "", true},
      {0, "", false},
      {1, namesOf({{2, "Regular"}, {4, "Harbour Sans"}, {6, "HarbourSans-Regu"}}), false},
      {1, namesOf({{2, "Bold"}, {4, "Harbour Sans Bold"}}), true},
      {1, namesOf({{2, "Regular"}, {4, "Harbour+Bold0"}}), true},
      {1, namesOf({{2, "Regular"}}).substr(0, 20), true},
  };
  for (const auto& [style, names, isBold] : cases) {
    FontFile file(
        {"<</Subtype/TrueType /BaseFont/F2 /FontDescriptor<</FontBBox[0 0 1 1] /FontFile2 3 0 R>> >>",
         FontFile::stream(
             ttProgram({{"head", std::string(44, '\0') + words({style, 0, 0, 0, 0})}, {"name", names}}))});
    ASSERT_TRUE(file.font());
    EXPECT_EQ(IsBoldWithoutName(*file.font()), isBold) << style << names;
  }
}

// ---- Programs that come from the host ----

std::string streamData;
// The next byte to read. It belongs to all streams together, so only one can be read at a time.
// The host functions capture nothing, which is why their state is global.
std::size_t streamPlace;
int openStreams;

/// A host that has one stream.
struct OneStreamHost {
  HostTableImpl<ObxTable> objects;
  HostTableImpl<SupportTable> support{hostSlots<SupportTable>};
  OneStreamHost() {
    // Opening goes back to the first byte, so the same data can be read again. The handle only has
    // to be non-null; the functions here do not use it.
    objects.provide(HostStreamOpenDecoded, [](ObxObj, std::int32_t) {
      streamPlace = 0;
      ++openStreams;
      return reinterpret_cast<HostStream>(&streamData);
    });
    objects.provide(HostObjGetType, [](ObxObj) -> std::int32_t { return kHostStreamObj; });
    // At the end of the data copy takes 0 bytes, which tells the reader to stop.
    support.provide(HostStreamRead, [](void* buffer, std::int32_t size, std::int32_t count, HostStream) {
      const std::size_t taken =
          streamData.copy(static_cast<char*>(buffer), static_cast<std::size_t>(size * count), streamPlace);
      streamPlace += taken;
      return static_cast<std::int32_t>(taken);
    });
    support.provide(HostStreamClose, [](HostStream) { --openStreams; });
    // The three memory functions belong together: a block from one is passed to the others, so all
    // must use the same heap.
    support.provide(HostMemAlloc, [](std::uint32_t size) { return std::malloc(size); });
    support.provide(HostMemRealloc,
                    [](void* block, std::uint32_t size) { return std::realloc(block, size); });
    support.provide(HostMemFree, [](void* block) { std::free(block); });
  }
};

TEST(FontPrograms, AreReadFromTheHostAndListed) {
  // Declared first, and so destroyed last: the two swaps use its slots.
  const OneStreamHost host;
  const HostTableSwap<ObxTable> objects(host.objects.slots());
  const HostTableSwap<SupportTable> support(host.support.slots());
  std::int32_t err = 0;

  _t_FTTempFontData type1;
  // A name instead of an array selects the standard encoding, where 65 leads to entry 34, the
  // number "A" has among the standard strings of CFF.
  streamData = "/Encoding StandardEncoding def eexec";
  EXPECT_EQ(ParseType1Ex({}, &type1, &err), 0);
  EXPECT_EQ(type1.names.count(), 394);
  EXPECT_EQ(type1.codes[65], 34);

  _t_FTTempFontData trueType;
  streamData =
      ttProgram({{"cmap", cmapOf({{1, 0, words({6, 14, 0, 65, 1, 36})}})}, {"post", big(0x10000, 4)}});
  ParseType2Ex({}, &trueType, &err);
  EXPECT_EQ(codesOf(trueType), "65=A");
  EXPECT_EQ(err, 0);

  char text[2000] = {};
  std::FILE* file = fmemopen(text, sizeof text, "w");
  streamData = "/lenIV 4 def (a(b))[1 2.5]";
  DumpStream(file, {});
  std::fputc('\n', file);
  DumpStreamHex(file, {});
  // Closing flushes the listing into text, so it has to come before text is read.
  std::fclose(file);
  const std::string listing = text;
  // The blank before the string is dropped and the inner brackets are escaped. The line break
  // before "offset" is the one written between the two dumps.
  EXPECT_TRUE(listing.starts_with("/lenIV 4 def(a\\(b\\))[1 2.5]EOF \noffset |       |")) << listing;
  EXPECT_NE(listing.find("\n000000 2f6c656e4956203420646566"), std::string::npos) << listing;
  // Each letter takes two columns, to stand below its two hexadecimal digits.
  EXPECT_NE(listing.find("\n       / l e n I V   4   d e f "), std::string::npos) << listing;
  // Each reader and dump has closed the stream it opened.
  EXPECT_EQ(openStreams, 0);
}

}  // namespace
