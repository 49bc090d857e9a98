/*
 * Runs the parser and the insertion of codes on PDF files from the test data, whose fonts have
 * programs of their own. A test looks up the font's object number, makes that font current and
 * compares texts, code ranges and widths.
 */
#include "fonts/to_unicode.h"
#include "tests/fonts/font_file.h"

// Fonts as programs write them; the expected places were measured with another reader.

namespace {

/// The number of the file's first font.
int fontIn(FontFile* file) {
  // Numbers are tried upwards from 1, so the lowest one wins. The 0 returned otherwise is never
  // the number of a usable object.
  for (int i = 1; i < 20; ++i) {
    QPDFObjectHandle dict = file->document->pdf->getObjectByID(i, 0);
    if (dict.isDictionary() && dict.getKey("/Type").isNameAndEquals("/Font")) return i;
  }
  return 0;
}

TEST(RealFonts, AProgramWithItsOwnEncoding) {
  for (const char* const name : {"type1_builtin.pdf", "cff_builtin.pdf"}) {
    FontFile file(FontFile::kInData, name);
    const int object = fontIn(&file);
    _t_FTFontData* const font = file.font(object);
    ASSERT_TRUE(font) << name << file.err;
    EXPECT_EQ(font->kind, kFontType1);
    EXPECT_EQ(font->firstCode, 11);
    EXPECT_EQ(font->lastCode, 116);
    // The literal is split because c and e are hexadecimal digits and would become part of the
    // escape.
    EXPECT_EQ(file.read("o\x0E"
                        "ce-"),
              "006F FB03 0063 0065 002D");
  }
}

TEST(RealFonts, AHyphenThatReadsAsASoftOne) {
  FontFile file(FontFile::kInData, "type1_builtin.pdf");
  const int object = fontIn(&file);
  _t_FTFontData* const font = file.font(object);
  ASSERT_TRUE(font) << file.err;
  const std::uint16_t softHyphen = 0xAD;
  std::int16_t existed = 9;
  // The font ends at 116, so 117 is the next code.
  EXPECT_EQ(InsertCharCodeEx(font, file.library, &softHyphen, 1, "hyphen", &existed, &file.err), 117);
  EXPECT_EQ(existed, 0);
  QPDFObjectHandle dict = file.document->pdf->getObjectByID(object, 0);
  EXPECT_EQ(dict.getKey("/Widths").getArrayItem(117 - 11).getIntValue(), 333);
  // One entry is enough here: the other codes go on following the program's own encoding.
  EXPECT_EQ(dict.getKey("/Encoding").getKey("/Differences").unparseResolved(), "[ 117 /hyphen ]");
  const std::string text = ToUnicodeText(*font);
  EXPECT_NE(text.find("<75> <75> <00ad>"), std::string::npos);
  EXPECT_EQ(text.find("fffd"), std::string::npos) << "readers keep their own reading of what we cannot read";
}

TEST(RealFonts, ATrueTypeProgramWithoutGlyphNames) {
  FontFile file(FontFile::kInData, "truetype_no_post.pdf");
  const int object = fontIn(&file);
  // Without the map, and before the font is parsed, the text has to be worked out from the font
  // itself.
  file.document->pdf->getObjectByID(object, 0).removeKey("/ToUnicode");
  ASSERT_TRUE(file.font(object)) << file.err;
  EXPECT_EQ(file.read("Hello"), "0048 0065 006C 006C 006F");
  EXPECT_EQ(file.advance('H').first, 751);
}

}  // namespace
