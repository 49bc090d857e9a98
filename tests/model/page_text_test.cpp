/*
 * Checks the text form of pages both ways: a page is read, printed and read again, and single
 * fields are looked at for what the printer does not show. TestPage supplies the session in which
 * objects are made, so the test that calls ReadPage for its mistakes holds one too. Rectangles are
 * given as top, bottom, left, right, and points with the vertical value first.
 */
#include "tests/model/page_text.h"

#include <gtest/gtest.h>

#include "model/text_run.h"
#include "run/session.h"

namespace {

TEST(PageText, WhatIsLeftOutIsFilledIn) {
  TestPage page(R"(
# A comment, and a page in short
Page
  Paragraph "First line\nand a red one" type=H1 size=24 fill=red   # two lines
  TextLine y1000 x500
    TextRun "left " @left
    textrun "right" layer=2 font="Times Bold"
  GraphicRect 200x100
  HorzLine y2000..2004 x100..900
  Table
    TableRow
      TableCell "a"
      TableCell "b" colspan=2
  Region
)");
  const std::string text = page.Text(true);
  // The places follow from the type size: 12 points are 100 units high and 50 wide for each
  // character, so the 10 characters of "First line" at 24 points take 10 * 100 units, x600..1600.
  EXPECT_EQ(text, R"(Page
  Paragraph type=H1
    TextLine "First line" y600..800 x600..1600 fill=red size=24
    TextLine "and a red one" y800..1000 x600..1900 fill=red size=24
  TextLine
    TextRun "left " y1000..1100 x500..750
    TextRun "right" y1000..1100 x750..1000 layer=2 font="Times Bold"
  GraphicRect y1100..1200 x600..800 stroke=black
  HorzLine y2000..2004 x100..900 stroke=black linewidth=4
  Table
    TableRow
      TableCell
        TextLine "a" y2004..2104 x600..650
      TableCell colspan=2
        TextLine "b" y2004..2104 x650..700
  Region
)");
  EXPECT_EQ(PrintPage(*ReadPage(text)), text);

  const auto& left = page.Get<zqTextRun>("left");
  EXPECT_EQ(left.m_trailBlanks, 1);
  // Character 1 spans 500 + 50 to 500 + 100; character 4 is the blank, which has no valid box.
  EXPECT_EQ(left.m_charRects[1], zqRect(1000, 1100, 550, 600));
  EXPECT_FALSE(left.m_charRects[4].IsValid());
  EXPECT_EQ(left.m_baseline, zqPoint(1080, 500));
  EXPECT_EQ(page.window->OptionalContentCount(), 2u);
  EXPECT_EQ(page.session->m_process.GetModifyData(zqModifyCreated), 0u);
  page.ShowLayers(1);
  // Mask 1 is bit 0 alone, so the run on layer 2 is passed over.
  EXPECT_EQ(left.Next(), nullptr);
}

TEST(PageText, CharactersFollowTheDirection) {
  TestPage page(R"(Page
  TextRun "אב" @hebrew y0..100 x0..100
  TextRun "up" @up angle=90 y0..100 x0..100
  TextRun "縦書" @down mode=TbRl y0..100 x0..100
)");
  // Two characters halve the 100 units: the first is on the right in Hebrew, at the bottom when
  // turned by 90 degrees, at the top in vertical writing.
  EXPECT_EQ(page.Get<zqTextRun>("hebrew").m_charRects[0], zqRect(0, 100, 50, 100));
  EXPECT_EQ(page.Get<zqTextRun>("up").m_charRects[0], zqRect(50, 100, 0, 100));
  EXPECT_EQ(page.Get<zqTextRun>("down").m_charRects[0], zqRect(0, 50, 0, 100));
}

TEST(PageText, MistakesAreNamedWithTheirLine) {
  const struct {
    const char* text;
    const char* message;
  } cases[] = {
      {"", "line 0: no page"},
      {"Page\n  Pargraph", "line 2: unknown object \"Pargraph\""},
      {"Page\n\n  TextRun \"a", "line 3: a text without end"},
      {"Page\n  TextRun\n    Image", "line 3: a TextRun holds no Image"},
      {"Page\n  Image size=12", "line 2: a Image has no \"size\""},
      {"Page\n  TextRun size=big", "line 2: size cannot be \"big\""},
      {"Page\n  Image @a\n  Image @a", "line 3: two objects @a"},
      {"Page\nImage", "line 2: one page, or document, holds all other objects"},
  };
  TestPage page;
  for (const auto& test : cases) {
    try {
      ReadPage(test.text);
      // Reached when nothing was thrown; without it a mistake that is read quietly would pass.
      ADD_FAILURE() << test.text;
    } catch (const PageTextError& error) {
      EXPECT_STREQ(error.what(), test.message);
    }
  }
}

}  // namespace
