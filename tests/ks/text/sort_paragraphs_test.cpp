#include "ks/text/paragraphs/sort_paragraphs.h"

#include <gtest/gtest.h>

#include "model/paragraph.h"
#include "tests/model/page_text.h"

namespace {

zqTextType TypeOfLastLine(const std::string& text, int top) {
  TestPage page("Page\n Region @region\n  Paragraph \"one\\ntwo\\nthree\" y1000 x600\n  Paragraph \"" + text +
                "\" y" + std::to_string(top) + " x600 @last\n");
  zqSortParagraphs source(0, 0);
  source.Initialize(page.root.get());
  EXPECT_TRUE(source.Process(page["region"]));
  return page.Get<zqParagraph>("last").Type();
}

TEST(SortParagraphs, TellsRunningTextByItsPlace) {
  EXPECT_EQ(TypeOfLastLine("Annual report", 6000), zqTextRunningFoot);
  EXPECT_EQ(TypeOfLastLine("Annual report", 1380), zqTextBody) << "too close to the text";
  EXPECT_EQ(TypeOfLastLine("1. The last item", 6000), zqTextBody);
  EXPECT_EQ(TypeOfLastLine("17", 300), zqTextRunningHead);
  EXPECT_EQ(TypeOfLastLine("A heading", 300), zqTextBody);
}

}  // namespace
