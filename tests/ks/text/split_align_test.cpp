#include <gtest/gtest.h>

#include "foundation/list.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "ks/text/paragraphs/split_align_paragraphs.h"
#include "ks/text/ruby/ruby_records.h"
#include "model/text_line.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

constexpr const char* kSevenLines = R"(Page
  Region
    Paragraph @paragraph
      TextLine "one" y1000..1100 x600..4000
      TextLine "two" y1120..1220 x600..4000
      TextLine "three" y1240..1340 x600..4000
      TextLine "four." y1360..1460 x600..4000
      TextLine "five" y1530..1630 x600..4000 @five
      TextLine "six" y1650..1750 x600..4000
      TextLine "seven" y1770..1870 x600..4000
  TextLine "ruby" y1430..1530 x800..1000 @ruby
)";

struct Source {
  ~Source() { page.session->m_process.m_keeper.FreeAll(zqKeeperPage); }

  void Keep(const char* name, zqPayload record) {
    zqList* list = nullptr;
    ASSERT_TRUE(source.NewKeeperList(zqKeeperPage, name, list));
    ASSERT_TRUE(list->Append(0, nullptr, record, zqOwnedToo));
  }

  TestPage page{kSevenLines};
  zqSplitAlignLeftParagraphs source{0, 0};
};

// A ruby stands between the fourth line and the fifth and keeps them apart; the text goes on all the same.
TEST(SplitAlign, AllowsForTheRoomThatRubyTakes) {
  for (const bool known : {false, true}) {
    Source test;
    zqCSO* fifth = test.page["five"];
    if (known) {
      auto* ruby = new zqRubyWarichuStruct;
      ruby->firstBaseRun = ruby->lastBaseRun = fifth->FirstKid()->m_serial;
      ruby->rubyLine.reset(&test.page.Get<zqTextLine>("ruby"));
      ruby->rubyLine->Remove();
      test.Keep("RubyStructData", ruby);
    }
    ASSERT_TRUE(test.source.Initialize(test.page.root.get()));
    ASSERT_TRUE(test.source.Process(test.page["paragraph"]));
    EXPECT_EQ(fifth->Parent()->NumKids(), known ? 7u : 3u) << test.page.Text();
  }
}

TEST(SplitAlign, LeavesContentsPagesAlone) {
  Source test;
  EXPECT_TRUE(test.source.ShouldProcess(test.page["paragraph"]));
  auto* info = new zqPageLayoutInfo;
  info->tocPage = true;
  test.Keep("WSTPageLayoutData", info);
  EXPECT_FALSE(test.source.ShouldProcess(test.page["paragraph"]));
}

}  // namespace
