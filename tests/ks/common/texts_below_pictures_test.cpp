/*
 * Checks BeginsWhatFollows, which tells whether a line opens the text that comes after it. Each
 * case describes two lines and the wanted answer. The loop puts both on a page of their own with a
 * fixed sentence far below, asks about the first line alone, and hands over the lines of the whole
 * page for comparison.
 */
#include "ks/common/texts_below_pictures.h"

#include <gtest/gtest.h>

#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "tests/model/page_text.h"

namespace {

TEST(TextsBelowPictures, AreNoCaptionWhenTheyBeginWhatFollows) {
  const struct {
    const char *first, *second;
    bool begins;
  } cases[] = {
      {R"("The harbour in May" y1000..1070 x700..1500 font=Times size=9)",
       R"("Boats came in from all the towns around." y1300..1380 x700..3000 font=Times size=11)", false},
      // A title
      {R"("Morning" y1000..1130 x700..1200 font=Times size=15)",
       R"("Boats came in from all the towns around." y1300..1380 x700..3000 font=Times size=11)", true},
      {R"("Figure 2: Morning" y1000..1130 x700..1900 font=Times size=15)",
       R"("Boats came in from all the towns around." y1300..1380 x700..3000 font=Times size=11)", false},
      // The name of an axis, above the caption
      {R"("Hours" y1000..1130 x1500..1900 font=Times size=15)",
       R"("Figure 2: The harbour in May" y1300..1380 x700..3000 font=Times size=11)", false},
      // A sentence
      {R"("Boats came in from all the towns around, and" y1000..1080 x700..3000 font=Times size=11)",
       R"("went away again." y1110..1190 x700..1500 font=Times size=11)", true},
      {R"("Boats came in from all the towns around." y1000..1080 x700..3000 font=Times size=11)",
       R"("They went away again." y1110..1190 x700..1700 font=Times size=11)", false},
      // An item of a list, before others or alone
      {R"("- Boats" y1000..1080 x700..1000 font=Times size=11)",
       R"("- Nets" y1110..1190 x700..1000 font=Times size=11)", true},
      {R"("- The harbour in May" y1000..1080 x700..1500 font=Times size=11)",
       R"("Boats came in from all the towns around." y1300..1380 x700..3000 font=Times size=11)", false},
  };
  for (const auto& [first, second, begins] : cases) {
    SCOPED_TRACE(first);
    // The closing sentence at y2000 is in every page, so the second line is never the last one and
    // there is running text in size 11 to compare with. The mark "@first" is what lets Get find
    // the line again.
    TestPage page(std::string("Page\n  Region\n    TextLine ") + first + " @first\n    TextLine " + second +
                  R"(
    TextLine "All of the market was full of people who had come to see it." y2000..2080 x700..3900 font=Times size=11)");
    // Only the first line is asked about. The second one reaches the function through the lines of
    // the page.
    zqTextLine* const text[] = {&page.Get<zqTextLine>("first")};
    EXPECT_EQ(BeginsWhatFollows(text, zqLinesOf(*page.root)), begins);
  }
}

}  // namespace
