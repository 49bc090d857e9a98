/*
 * Lays out small pages in the text notation of TestPage and asks zqColumnText about them. The
 * first test takes whole pages and compares Prevails() with the verdict in its table. The second
 * needs two pages: one that holds a column and a number near it, and a turned one on which
 * StandUp() settles how the same number stands. In both, place and script of the runs decide, so
 * the coordinates are the real input.
 */
#include "engine/column_text.h"

#include <gtest/gtest.h>

#include <string>

#include "model/text_run.h"
#include "tests/model/page_text.h"

namespace {

TEST(ColumnText, PrevailsWhereLettersFollowDownwards) {
  const struct {
    const char* what;
    const char* page;
    bool prevails;
  } cases[] = {
      {"columns", R"(Page
        TextRun "東" y1000..1100 x3000..3100
        TextRun "京" y1100..1200 x3000..3100
        TextRun "都" y1200..1300 x3000..3100
        TextRun "千" y1000..1100 x2750..2850
        TextRun "代" y1100..1200 x2750..2850)",
       true},
      {"columns below a running head", R"(Page
        TextRun "東京都" y200..300 x600..900
        TextRun "東" y1000..1100 x3000..3100
        TextRun "京" y1100..1200 x3000..3100
        TextRun "都" y1200..1300 x3000..3100
        TextRun "千" y1300..1400 x3000..3100)",
       true},
      {"columns drawn as lines on their side", R"(Page
        TextRun "東京都" y1000..1300 x3000..3100 angle=-90
        TextRun "PDF" y1300..1500 x3000..3100 angle=-90
        TextRun "千代田区" y1000..1400 x2750..2850 angle=-90)",
       true},
      {"a turned page with a word in another script", R"(Page
        TextRun "The harbour office keeps the timetable" y1000..3000 x3000..3100 angle=-90
        TextRun "東京" y3000..3200 x3000..3100 angle=-90)",
       false},
      {"a line drawn letter by letter", R"(Page
        TextRun "東" y1000..1100 x3000..3100
        TextRun "京" y1000..1100 x3100..3200
        TextRun "都" y1000..1100 x3200..3300)",
       false},
      {"lines with one column beside them", R"(Page
        TextRun "千代田区の地図" y1000..1100 x600..1300
        TextRun "東" y1000..1100 x3000..3100
        TextRun "京" y1100..1200 x3000..3100
        TextRun "都" y1200..1300 x3000..3100)",
       false},
      {"letters of the alphabet below each other", R"(Page
        TextRun "E" y1000..1100 x3000..3060
        TextRun "X" y1100..1200 x3000..3060
        TextRun "I" y1200..1300 x3000..3060
        TextRun "T" y1300..1400 x3000..3060)",
       false},
  };
  for (const auto& test : cases) {
    const TestPage page(test.page);
    EXPECT_EQ(zqColumnText(*page.root).Prevails(), test.prevails) << test.what;
  }
}

// Two digits take the place of one letter, wherever the rest of the column is drawn in one piece.
TEST(ColumnText, ANumberStandsUpBelowThePartOfItsColumn) {
  // The column covers x3000..3100. The first place lies inside it, the second sticks out by 30 on
  // the left and still counts, the third starts 200 beyond its right edge and does not.
  for (const auto& [place, stands] :
       {std::pair("3010..3090", true), std::pair("2970..3050", true), std::pair("3300..3380", false)}) {
    TestPage page(std::string(R"(Page
    TextRun "東京都千" y1000..1400 x3000..3100 @column
    TextRun "25" y1410..1490 x)") +
                  place);
    auto& column = page.Get<zqTextRun>("column");
    // The column is made a vertical run that starts at its top, y1000, before zqColumnText gets to
    // see the page.
    column.m_advance = zqAdvanceVertical;
    column.m_baseline.y = 1000;
    // What was y on the first page is x here: the number's y1410..1490 becomes x1410..1490, still
    // 10 behind the column's end at 1400. This page is the same for all three places, so a
    // different result can only come from the first one.
    TestPage turned(R"(Page
    TextRun "東京都千" y1000..1100 x1000..1400
    TextRun "25" y1000..1100 x1410..1490 angle=90 @number)");
    zqColumnText(*page.root).StandUp(*turned.root);
    EXPECT_EQ(turned["number"]->Orientation(true) == zqOrientUpright, stands) << place;
  }
}

}  // namespace
