#include "ks/common/sentences.h"

#include <gtest/gtest.h>

#include "model/text_line.h"
#include "model/text_run.h"
#include "tests/model/page_text.h"

namespace {

TEST(Sentences, GoOnByTheirWords) {
  // A stop alone does not decide; the next line does too. "Decree No." goes on with "13/99 of the
  // office", but the answer "No." ends before "2. Is it closed?". Likewise "art." goes on before
  // "47 della legge" and not before "Nobody". Without a stop the next line can still begin
  // something new, as "b) a screw" or "(iv) a screw" does.
  const struct {
    std::wstring_view line, next;
    bool goesOn;
  } cases[] = {
      {L"Aunt Polly asked me ", L" because I paint", true},
      {L"Aunt Polly asked me.", L"because I paint", false},
      {L"she said: \u201CNo!\u201D", L"and went", false},
      {L"Elle dit \u00AB la maison \u00BB", L"et sort", true},
      {L"Elle dit : \u00AB Non ! \u00BB", L"et sort", false},
      {L"the Court for the", L"Southern District", false},
      {L"he called it a", L"\u201Csmall\u201D matter", true},
      {L"with these parts", L"b) a screw", false},
      {L"with these parts", L"(iv) a screw", false},
      {L"Harbour News, no. 12, May 1994,", L"pp. 25-35.", true},
      {L"Look at our page at", L"https://www.harbour.example", true},
      {L"THE MARKET (Old Town)", L"https://www.harbour.example", false},
      {L"in the year", L"2024 of our time", false},
      {L"as the letter to Mr.", L"de Vries shows", true},
      {L"the harbour (see Fig.", L"below) and", true},
      {L"and that is the whole picture.", L"eBay has others", false},
      {L"it weighs 12 kg.", L"and more", false},
      {L"by the Decree No.", L"13/99 of the office", true},
      {L"secondo l'art.", L"47 della legge", true},
      {L"as the letter says on p.", L"12 and", true},
      {L"Is it open? No.", L"2. Is it closed?", false},
      {L"a work of art.", L"Nobody sold it", false},
      {L"Presented by A. B. Rowland Jr.", L"1990 Alan Reed", false},
      {L"a pinch of salt.", L"2 cups of flour", false},
      {L"\u5F7C\u306F\u6A4B\u3092", L"\u6E21\u3063\u305F\u3002", true},
      {L"\u6E21\u3063\u305F\u3002", L"\u5F7C\u306F", false},
      {L"\u0643\u062A\u0628", L"\u0627\u0644\u0648\u0644\u062F", true},
      {L"", L"and went", false},
  };
  for (const auto& [line, next, goesOn] : cases)
    EXPECT_EQ(SentenceGoesOn(line, next), goesOn) << testing::PrintToString(line);
}

TEST(Sentences, GoOnWithinAQuotation) {
  const struct {
    std::wstring_view text, next;
    bool goesOn;
  } cases[] = {
      {L"\u201CWe found help, and then", L"all was well.\u201D", true},
      {L"She had \u201Cno idea\u201D of it.", L"All was well.\u201D", false},
      {L"\u201CWe found help.", L"The \u201Cgood\u201D years", false},
      {L"The \"good years, and", L"the bad\" ones", true},
      {L"The \"good years, and", L"a 5\" screw", false},
      {L"\u201EEs war gut,", L"und wird es bleiben\u201C, sagt sie.", true},
      {L"\u00BBEs war gut,", L"und wird es bleiben\u00AB, sagt sie.", true},
      {L"Sie nannte es \u00BBgut\u00AB.", L"Es bleibt \u00BBgut\u00AB.", false},
  };
  for (const auto& [text, next, goesOn] : cases)
    EXPECT_EQ(QuotationGoesOn(text, next), goesOn) << testing::PrintToString(text);
}

// Where a line stops short of a word that would have fitted, somebody wanted it to end.
TEST(Sentences, GoOnByTheirPlaces) {
  // In the second case the line ends at x1500 though the one above reaches 3000: "cheese" is 400
  // wide and would have fitted. The third fails with size 7 below size 11, the fourth with a gap
  // of 420 where the first has 40. In the last, both lines are full, but each is a formula with
  // its own number.
  const struct {
    const char* lines;
    bool goesOn;
  } cases[] = {
      {R"page(TextLine "The harbour has been closed to all the boats of" y1000..1080 x700..3000 font=Times size=11 @line
    TextLine "other towns, and so has the market." y1120..1200 x700..2300 font=Times size=11 @next)page",
       true},
      {R"page(TextLine "The harbour has been closed to all the boats of" y1000..1080 x700..3000 font=Times size=11
    TextLine "bread and butter" y1120..1200 x700..1500 font=Times size=11 @line
    TextLine "cheese" y1240..1320 x700..1100 font=Times size=11 @next)page",
       false},
      {R"page(TextLine "The harbour has been closed to all the boats of" y1000..1080 x700..3000 font=Times size=11 @line
    TextLine "other towns" y1120..1170 x700..1100 font=Times size=7 @next)page",
       false},
      {R"page(TextLine "The harbour has been closed to all the boats of" y1000..1080 x700..3000 font=Times size=11 @line
    TextLine "other towns" y1500..1580 x700..1300 font=Times size=11 @next)page",
       false},
      // The last word of a paragraph ends before its first line begins.
      {R"page(TextLine "The harbour has been closed to all the boats be-" y1000..1080 x900..3000 font=Times size=11 @line
    TextLine "low." y1120..1200 x700..850 font=Times size=11 @next)page",
       true},
      {R"page(TextLine "4 + 3 + a + b + 2 = 24 (A.1)" y1000..1080 x900..3000 font=Times size=11 @line
    TextLine "b + 2 + 4 + 6 + c = 26 (A.2)" y1120..1200 x900..3000 font=Times size=11 @next)page",
       false},
  };
  for (const auto& [lines, goesOn] : cases) {
    // The four spaces here match those before the later lines in the cases, so that all lines
    // become kids of the one region.
    TestPage page(std::string("Page y0..6600 x0..5100\n  Region\n    ") + lines + "\n");
    EXPECT_EQ(SentenceGoesOn(page.Get<zqTextLine>("line"), page.Get<zqTextLine>("next")), goesOn) << lines;
  }
}

// "50.-" ends with no hyphen.
TEST(Sentences, EndBehindAPriceWithoutCents) {
  const std::pair<const char*, bool> cases[] = {{"One lesson a week: CHF 450.-", false},
                                                {"One lesson a week: 45,--", false},
                                                {"One lesson a week, or 2-", true},
                                                {"One lesson a week -", true}};
  for (const auto& [line, mayGoOn] : cases) {
    TestPage page(std::string("Page y0..6600 x0..5100\n  Region\n    TextLine \"") + line +
                  "\" y1000..1080 x700..3000 font=Times size=11 @line\n"
                  "    TextLine \"Lessons for sailors\" y1120..1200 x700..1900 font=Times size=11 @next\n");
    EXPECT_EQ(MayGoOn(page.Get<zqTextLine>("line"), page.Get<zqTextLine>("next")), mayGoOn) << line;
    // Asked from the lower line, the answer must be the same as from the upper one.
    EXPECT_EQ(MayGoOnFromAbove(page.Get<zqTextLine>("next")), mayGoOn) << line;
  }
}

TEST(Sentences, EndWithAStop) {
  // A colon ends a sentence here, while the semicolon below does not. The stop still counts with a
  // number right behind it, or with a closing quotation mark.
  for (const std::wstring_view text :
       {L"It is over.", L"\u201CIs it over?\u201D ", L"as follows:", L"in spring.12",
        L"see www.harbour.example", L"\u6E21\u3063\u305F\u3002", L"\u300C\u6E21\u3063\u305F\uFF01\u300D"})
    EXPECT_TRUE(EndsWithStop(text)) << testing::PrintToString(text);
  for (const std::wstring_view text :
       {L"A", L"(see below) and", L"in that year;", L"\u5F7C\u306F\u6A4B\u3092", L""})
    EXPECT_FALSE(EndsWithStop(text)) << testing::PrintToString(text);
}

TEST(Sentences, TellWhoOwnsTheRights) {
  for (const std::wstring_view text :
       {L"\u00A9 Harbour Trust", L" Copyright \u00A9 2026 Anna Lee", L"COPYRIGHT 2026", L"(c) 2026 Anna Lee",
        L"Copyright (C) 2026 Anna Lee"})
    EXPECT_TRUE(IsCopyrightNotice(text)) << testing::PrintToString(text);
  for (const std::wstring_view text :
       {L"Copyright and Licence", L"(c) Boats and nets", L"2026 \u00A9", L"Copyright", L""})
    EXPECT_FALSE(IsCopyrightNotice(text)) << testing::PrintToString(text);
}

TEST(Sentences, GoOnBehindFullLines) {
  // "ragged" ends 400 short of "longest" and is still full, while "last" ends 1700 short. "alone"
  // stands 320 above the next line, far more than the 40 between the others.
  TestPage page(R"page(Page y0..6600 x0..5100
  Region
    TextLine "A B" y600..680 x700..1100 font=Times size=11 @alone
    TextLine "The harbour has been closed to all the boats of" y1000..1080 x700..3000 font=Times size=11 @longest
    TextLine "other towns, and so have been the market and" y1120..1200 x700..2600 font=Times size=11 @ragged
    TextLine "the bridge" y1240..1320 x700..1300 font=Times size=11 @last
)page");
  for (const char* line : {"longest", "ragged"}) EXPECT_TRUE(IsFull(page.Get<zqTextLine>(line))) << line;
  for (const char* line : {"alone", "last"}) EXPECT_FALSE(IsFull(page.Get<zqTextLine>(line))) << line;
}

TEST(Sentences, GoOnInAScanAlsoWhereLettersReachLessFar) {
  // The sizes 12.3 and 9.6 differ as they may when a scan is read: the second line has no letter
  // that reaches below, so its box is 62 high and not 80.
  TestPage page(R"page(Page y0..6600 x0..5100
  Region
    TextLine "The pages are eliminated from" y1000..1080 x700..3000 font=Times size=12.3 @line
    TextLine "the results." y1120..1182 x700..1300 font=Times size=9.6 @next
)page");
  auto &line = page.Get<zqTextLine>("line"), &next = page.Get<zqTextLine>("next");
  // Must be asked before the runs are marked as recognised: the lines stay the same, and only that
  // mark turns the answer round.
  EXPECT_FALSE(SentenceGoesOn(line, next));
  for (zqTextLine* read : {&line, &next})
    static_cast<zqTextRun*>(read->FirstDescendentOfType(zqTypeTextRun))->m_recognised = true;
  EXPECT_TRUE(SentenceGoesOn(line, next));
}

}  // namespace
