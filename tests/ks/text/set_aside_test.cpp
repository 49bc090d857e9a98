// Text that waits outside the tree comes back even when what it belonged to is gone.

#include <gtest/gtest.h>

#include "ks/text/ruby/find_ruby.h"
#include "ks/text/ruby/store_ruby.h"
#include "ks/text/words/double_words.h"
#include "model/cso.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

TEST(SetAside, RubyWithoutItsBaseGoesToItsRegion) {
  TestPage page(R"(Page
  Region @region
    TextLine "とうきょう" y950..998 x600..800 size=6 @ruby
    TextLine "東京" y1000..1100 x600..800 @base
)");
  ASSERT_TRUE(zqFindRubyWarichu(0, 0).Process(page["region"]));
  ASSERT_EQ(page["ruby"]->Parent(), nullptr);
  zqCSO::Delete(page["base"], true);
  EXPECT_TRUE(zqSaveRubyWarichu(0, 0).Process(page.root.get()));
  EXPECT_EQ(page["ruby"]->Parent(), page["region"]);
  page.session->m_process.m_keeper.FreeAll(zqKeeperPage);
}

TEST(SetAside, CopyWithoutItsWordGoesToThePage) {
  TestPage page(R"(Page
  TextRun "Total" y1000..1100 x600..850 @copy
  TextRun "Total" y1000..1100 x602..852 @word
)");
  ASSERT_TRUE(zqCompressDoubleWords(0, 0).Process(page.root.get()));
  ASSERT_EQ(page["copy"]->Parent(), nullptr);
  zqCSO::Delete(page["word"], true);
  EXPECT_TRUE(zqExpandDoubleWords(0, 0).Process(page.root.get()));
  EXPECT_EQ(page["copy"]->Parent(), page.root.get());
}

// As the signs above and beside a letter in fonts for Hindi that tell the text of one for both.
TEST(SetAside, OtherSignsAtTheSamePlaceAreNoCopies) {
  TestPage page(R"(Page
  TextRun "i" y1000..1100 x600..630 font=Mangal @beside
  TextRun "i" y1000..1100 x602..632 font=Mangal @above
)");
  page.Get<zqTextRun>("above").m_bytes[0] = 'j';
  ASSERT_TRUE(zqCompressDoubleWords(0, 0).Process(page.root.get()));
  EXPECT_TRUE(page["beside"]->Parent() != nullptr && page["above"]->Parent() != nullptr);
}

}  // namespace
