/*
 * Checks that the search for contents entries stops at the last entry even if the region it is
 * given runs on into the text. The test fills the page keeper with the places that a search for
 * tables would have left, runs the search, and reads the type that each named paragraph got.
 */
#include "ks/links/contents/find_toc.h"

#include <gtest/gtest.h>

#include "ks/tables/white_space/page_layout_info.h"
#include "model/paragraph.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// The search for tables may have taken a whole region for contents before it cut these out of it.
TEST(Contents, EndWhereTheTextBegins) {
  TestPage page(R"(Page y0..7000 x0..5000
  Region y600..3700 x600..4000
    Paragraph "6 Sources .............................. 18" y600..680 x600..4000
    Paragraph "7 Changes .............................. 19" y700..780 x600..4000
    Paragraph "In the first year ...................... 19" y800..880 x700..4000
    Paragraph "In the second year ..................... 20" y900..980 x700..4000
    Paragraph "In the third year ...................... 21" y1000..1080 x700..4000
    Paragraph "8 Index ................................ 22" y1100..1180 x600..4000 @last
    Paragraph "1 Boats" y1500..1600 x600..1000 @title
    Paragraph "1.1 Sails" y1700..1800 x600..1000 @section
    Paragraph "Boats are told by their sails, which are white." y1900..1980 x600..4000
    Paragraph "1.2 Lights" y2100..2200 x600..1000
)");
  zqFindTOCKS source(0, 0);
  zqList* list = nullptr;
  ASSERT_TRUE(source.NewKeeperList(zqKeeperPage, kTocRegionKeeper, list));
  // The sides are top, bottom, left, right. The first place covers the entries and the text below
  // them, the second just the three indented entries. The entry "8 Index" at y1100 lies in the
  // first one alone, as do the headings, so the place cannot tell them apart.
  for (const zqRect& place : {zqRect{600, 2200, 600, 4000}, zqRect{800, 1080, 700, 4000}}) {
    auto* const info = new zqTocRegionInfo;
    info->place = place;
    // The list owns the record from here on and frees it along with the page keeper.
    list->Append(0, nullptr, info, zqOwnedToo);
  }
  EXPECT_TRUE(source.Process(page.root.get()));
  const auto typeOf = [&](const char* name) { return static_cast<zqParagraph*>(page[name])->Type(); };
  EXPECT_EQ(typeOf("last"), zqTextTocItem);
  EXPECT_NE(typeOf("title"), zqTextTocItem);
  EXPECT_NE(typeOf("section"), zqTextTocItem);
  // The places are in the page keeper, so both keepers are emptied before the page goes.
  page.session->m_process.m_keeper.FreeAll(zqKeeperPage);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

}  // namespace
