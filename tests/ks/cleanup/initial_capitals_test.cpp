/*
 * Checks that zqCleanUpObjects sets m_appendSpace on an initial only where it is a word by itself.
 * "A" before "winter" gets the blank; "I" before "n winter" does not, as the two make "In". "R"
 * before "net" gets none either, though "Rnet" is no word.
 */
#include <gtest/gtest.h>

#include <string>

#include "ks/cleanup/finish/clean_up_objects.h"
#include "model/text_run.h"
#include "tests/ks/text/small_speller.h"
#include "tests/model/page_text.h"

TEST(InitialCapitals, GetABlankWhereTheyAreAWord) {
  TestPage host("Page");
  const SmallSpeller speller;
  const struct {
    const char *capital, *text;
    bool alone;
  } cases[] = {
      {"A", "winter with much snow", true},
      {"I", "n winter it snows", false},
      {"W", "inter was long", false},
      {"R", "net is no word", false},
  };
  for (const auto& c : cases) {
    TestPage page("Page\n Paragraph lang=en\n  Figure placement=start initial\n   TextRun \"" +
                  std::string(c.capital) + "\" y1000..1340 x600..830 size=40 @capital\n  TextLine \"" +
                  c.text + "\" y1000..1100 x850..3000\n");
    EXPECT_TRUE(zqCleanUpObjects(0, 0).Process(page.root.get()));
    EXPECT_EQ(page.Get<zqTextRun>("capital").m_appendSpace, c.alone) << c.capital << c.text;
  }
}
