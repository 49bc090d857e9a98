#include "ks/links/notes/note_defs.h"

#include <gtest/gtest.h>

#include "model/paragraph.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// The only other line so low on the page is its number, in large type.
TEST(NoteDefs, AnItemAtTheFootOfAPageIsNoNote) {
  TestPage page(R"(Page y0..7000 x0..5000
  Paragraph "Some questions on what you have read" y1000..1080 x600..2400 size=12
  Paragraph "Page 40" y4800..4920 x200..500 size=17
  Paragraph "3. How long would it take" y5100..5180 x600..1900 size=12 @item
  Paragraph "9. As in the first edition" y6000..6050 x600..1700 size=8 @note
  Paragraph "10 In the second one" y6060..6110 x600..1700 size=8 @tenth
  Paragraph "12 Harbour Road" y6120..6170 x600..1700 size=8 @address
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  EXPECT_EQ(static_cast<zqParagraph*>(page["item"])->m_footnoteIndex, 0);
  EXPECT_EQ(static_cast<zqParagraph*>(page["note"])->m_footnoteIndex, 1);
  EXPECT_EQ(static_cast<zqParagraph*>(page["tenth"])->m_footnoteIndex, 2);
  EXPECT_EQ(static_cast<zqParagraph*>(page["address"])->m_footnoteIndex, 0);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

}  // namespace
