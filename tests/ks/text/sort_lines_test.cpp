#include "ks/text/paragraphs/sort_lines.h"

#include <gtest/gtest.h>

#include "model/text_line.h"
#include "tests/model/page_text.h"

namespace {

// The first upright run decides.
TEST(SortLines, KnowsFontsOfTitles) {
  TestPage page(R"(Page
  TextLine "Title" font=Times-BoldItalic @bold
  TextLine "見出し" font=MSGothic @gothic
  TextLine "Text" font=CenturyGothic @latin
  TextLine "Title" font=Times-Italic @italic
  TextLine @turned
    TextRun "A" font=Times-Bold angle=90
    TextRun "Title" font=Times
)");
  for (const auto& [name, expected] :
       {std::pair{"bold", true}, {"gothic", true}, {"latin", false}, {"italic", false}, {"turned", false}})
    EXPECT_EQ(zqSortLines::IsTitleFont(&page.Get<zqTextLine>(name)), expected) << name;
}

}  // namespace
