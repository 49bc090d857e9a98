/*
 * Checks zqTurnToRead, which looks at the text runs of a page and returns the angle by which the
 * page has to be turned for reading, or 0 if it should stay as it is. Each row of the table is one
 * page, and the pages differ in how much text lies in each direction.
 */
#include "engine/lying_text.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/model/page_text.h"

namespace {

TEST(LyingText, IsTurnedWhereHardlyAnyOtherStands) {
  const struct {
    const char* what;
    const char* page;
    // Given as a positive angle: runs at angle=-90 ask for 270, runs at angle=90 for 90.
    int16_t turn;
  } cases[] = {
      {"a wide table below a running head", R"(Page
        TextRun "Harbour" y200..300 x600..900
        TextRun "Pier and what it is for" y3000..4000 x1000..1100 angle=90
        TextRun "North, for the large ships" y3000..4000 x1200..1300 angle=90
        TextRun "South, for the ferries" y3000..4000 x1400..1500 angle=90)",
       90},
      {"one that runs down the page", R"(Page
        TextRun "Pier and what it is for" y3000..4000 x1400..1500 angle=-90
        TextRun "North, for the large ships" y3000..4000 x1200..1300 angle=-90
        TextRun "South, for the ferries" y3000..4000 x1000..1100 angle=-90)",
       270},
      {"a stamp beside a picture of a page", R"(Page
        TextRun "Received by the harbour office" y3000..4000 x100..200 angle=90)",
       0},
      {"the turned heads of an upright table", R"(Page
        TextRun "Large ships" y600..1000 x1000..1100 angle=90
        TextRun "Ferries" y600..1000 x1200..1300 angle=90
        TextRun "Fishing boats" y600..1000 x1400..1500 angle=90
        TextRun "North 12 7 31" y1100..1200 x600..1500
        TextRun "South 24 8 19" y1300..1400 x600..1500)",
       0},
      {"two pages of a leaflet that face each other", R"(Page
        TextRun "The harbour is open" y3000..4000 x1000..1100 angle=90
        TextRun "from six in the morning" y3000..4000 x1200..1300 angle=90
        TextRun "until ten at night" y3000..4000 x1400..1500 angle=90
        TextRun "The piers are closed" y3000..4000 x3400..3500 angle=-90
        TextRun "while there is a storm" y3000..4000 x3200..3300 angle=-90
        TextRun "or ice upon them" y3000..4000 x3000..3100 angle=-90)",
       0},
  };
  // Three lying lines outweigh one running head, but not two upright rows of a table. A single
  // lying line is too little even with no upright text beside it, and three lines each way leave
  // no direction that prevails.
  for (const auto& test : cases) {
    const TestPage page(test.page);
    EXPECT_EQ(zqTurnToRead(*page.root), test.turn) << test.what;
  }
}

}  // namespace
