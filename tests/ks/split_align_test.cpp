/*
 * Checks that splitting left-aligned paragraphs makes allowance for ruby between the lines and
 * leaves contents pages alone. A small page is read from text, and records that the splitter looks
 * up by name are put into the page's keeper beforehand.
 */
#include <gtest/gtest.h>

#include "foundation/list.h"
#include "ks/tables/page_layout_info.h"
#include "ks/text/ruby_records.h"
#include "ks/text/split_align_paragraphs.h"
#include "model/text_line.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// The lines stand 20 apart, except for 70 between the second and the third, where the ruby sits
// outside the paragraph.
constexpr const char* kFourLines = R"(Page
  Region
    Paragraph @paragraph
      TextLine "one" y1000..1100 x600..4000
      TextLine "two" y1120..1220 x600..4000
      TextLine "three" y1290..1390 x600..4000 @three
      TextLine "four" y1410..1510 x600..4000
  TextLine "ruby" y1190..1290 x800..1000 @ruby
)";

struct Source {
  // Runs before the members are destroyed, so the keeper is emptied while the page still exists,
  // and the next Source starts without old records.
  ~Source() { page.session->m_process.m_keeper.FreeAll(zqKeeperPage); }

  void Keep(const char* name, zqPayload record) {
    zqList* list = nullptr;
    ASSERT_TRUE(source.NewKeeperList(zqKeeperPage, name, list));
    // The list takes over the record, so the tests create it with new and do not delete it.
    ASSERT_TRUE(list->Append(0, nullptr, record, zqOwnedToo));
  }

  TestPage page{kFourLines};
  zqSplitAlignLeftParagraphs source{0, 0};
};

// A ruby stands between the second line and the third and keeps them apart; the text goes on all the same.
TEST(SplitAlign, AllowsForTheRoomThatRubyTakes) {
  for (const bool known : {false, true}) {
    Source test;
    zqCSO* third = test.page["three"];
    if (known) {
      auto* ruby = new zqRubyWarichuStruct;
      // The base is a single run here, so first and last are the same serial number.
      ruby->firstBaseRun = ruby->lastBaseRun = third->FirstKid()->m_serial;
      ruby->rubyLine = &test.page.Get<zqTextLine>("ruby");
      test.Keep("RubyStructData", ruby);
    }
    ASSERT_TRUE(test.source.Initialize(test.page.root.get()));
    ASSERT_TRUE(test.source.Process(test.page["paragraph"]));
    // With the ruby recorded the wide gap is accounted for and all four lines stay together;
    // otherwise the third line's parent holds fewer.
    EXPECT_EQ(third->Parent()->NumKids(), known ? 4u : 3u) << test.page.Text();
  }
}

TEST(SplitAlign, LeavesContentsPagesAlone) {
  Source test;
  EXPECT_TRUE(test.source.ShouldProcess(test.page["paragraph"]));
  auto* info = new zqPageLayoutInfo;
  info->tocPage = true;
  test.Keep("WSTPageLayoutData", info);
  // The same paragraph is now refused without a new Initialize, so the page's layout record is
  // consulted at each call.
  EXPECT_FALSE(test.source.ShouldProcess(test.page["paragraph"]));
}

}  // namespace
