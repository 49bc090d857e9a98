/*
 * Checks the small functions that the links are built on: page numbers and their values, the
 * cutting of a line into words, web and mail addresses, the identifiers and titles of contents
 * entries, and labels under pictures. Most tests walk a table of inputs and expected results, and
 * print the input when one fails. Several functions return whether they succeeded and hand the
 * result out through a parameter, so both are compared. Where an identifier or address is not
 * expected, the table has an empty string.
 */
#include "ks/links/words.h"

#include <gtest/gtest.h>

#include "ks/links/contents/entry_ids.h"
#include "ks/links/cross_references.h"
#include "ks/links/find_addresses.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "tests/model/page_text.h"

namespace {

using namespace links;

// Makes a string of its own from a text, so that it can be compared and printed.
std::string Str(const Text& text) { return std::string(View(text)); }

TEST(LinkWords, PageNumbersHaveSixForms) {
  // A closing bracket alone is let through, a pair of brackets is not. A number that is 0 or
  // starts with 0 is none, nor is a single capital letter without a page behind it.
  const std::pair<const char*, int16_t> cases[] = {{"7", zqPatternArabic},
                                                   {"12)", zqPatternArabic},
                                                   {"3-12", zqPatternChapterPage},
                                                   {"XIV", zqPatternUpperRoman},
                                                   {"i", zqPatternLowerRoman},
                                                   {"A-3", zqPatternAppendixPage},
                                                   {"INDEX--2", zqPatternIndexPage},
                                                   {"", zqPatternNone},
                                                   {"0", zqPatternNone},
                                                   {"07", zqPatternNone},
                                                   {"2,", zqPatternNone},
                                                   {"(12)", zqPatternNone},
                                                   {"12a", zqPatternNone},
                                                   {"XL", zqPatternNone},
                                                   {"A", zqPatternNone}};
  for (const auto& [word, expected] : cases) {
    // Starts with a value that no case expects, which proves that the pattern is written even when
    // the word is turned down.
    int16_t pattern = -1;
    EXPECT_EQ(zqPageNumberUtil::IsPageNumber(word, pattern), expected != zqPatternNone) << word;
    EXPECT_EQ(pattern, expected) << word;
  }
}

TEST(LinkWords, LabelsHaveValuesAndValuesLabels) {
  // With a chapter or appendix in front, the number behind the hyphen counts: "3-12" has 12. A "d"
  // is read as Roman 500 and not as a letter, and "ba" is 26, as in a count by 26 with a as 0: 1 *
  // 26 + 0.
  const std::tuple<const char*, zqPageFormat, uint32_t> cases[] = {
      {"12", zqPageFormatArabic, 12},  {"40970", zqPageFormatArabic, 40970}, {"3-12", zqPageFormatArabic, 12},
      {"XIV", zqPageFormatRoman, 14},  {"d", zqPageFormatRoman, 500},        {"A-3", zqPageFormatLetters, 3},
      {"ba", zqPageFormatLetters, 26}, {"12a", zqPageFormatNone, 0},         {"12,", zqPageFormatNone, 0}};
  for (const auto& [label, format, number] : cases) {
    zqLink link;
    link.label = label;
    link.GetPageData();
    EXPECT_EQ(link.pageFormat, format) << label;
    EXPECT_EQ(link.PageNumber(), number) << label;
  }
  zqLink link;
  // Writes each value from 1 to 3998 and reads it back. One link serves for all, so the writing
  // has to replace the label and not add to it.
  for (uint32_t value = 1; value < 3999; ++value) {
    ASSERT_TRUE(zqLink::WriteRomanValue(link.label, value));
    link.GetPageData();
    ASSERT_EQ(link.pageValue, value) << Str(link.label);
  }
  // The label left by the last round, 3998: mmm, cm, xc, viii.
  EXPECT_EQ(Str(link.label), "mmmcmxcviii");
}

TEST(LinkWords, ANumberIsCutFromItsLeader) {
  std::string found;
  // The number begins a word of its own after the dots, at position 12, while "e.g." stays whole.
  // The position is that in the line, so the 3 is found at 24, right behind the dot at 23.
  for (const auto& [word, position] : ExtractWords("Harbour.....12  e.g. . .3"))
    found += Str(word) + "@" + std::to_string(position) + " ";
  EXPECT_EQ(found, "Harbour.....@0 12@12 e.g.@16 .@23 3@24 ");

  WideText last;
  // The leader is made of middle dots here, and the wide digits come back as plain ones.
  ASSERT_TRUE(zqPageNumberUtil::GetTheLastWordCJK(ToUTF8(L"\u6982\u8981\u30FB\u30FB\uFF11\uFF12"), last));
  EXPECT_EQ(Str(ToNarrow(last)), "12");
  int16_t start = 0;
  // Dots at the end of a line lead to nothing and are no leader. With a 3 behind them they are,
  // and the start is the index of the first dot, 2, after "ab".
  EXPECT_FALSE(zqPageNumberUtil::ContainsDotLeaderCJK(L"ab.....", start));
  EXPECT_TRUE(zqPageNumberUtil::ContainsDotLeaderCJK(L"ab.....3", start));
  EXPECT_EQ(start, 2);
}

TEST(LinkWords, AddressesGetASchemeAndScriptsNoLink) {
  // An address without a scheme gets one by its form: http, ftp or mailto. A script is refused
  // even if it ends like a mail address, as are dates, a missing space after a stop, and words
  // with unreadable characters. One literal is split in two because the letters "ce" would
  // otherwise be read as part of the hex escape before them.
  const std::pair<const char*, const char*> cases[] = {
      {"https://harbour.example/plan", "https://harbour.example/plan"},
      {"WWW.harbour.example", "http://WWW.harbour.example"},
      {"ftp.harbour.example", "ftp://ftp.harbour.example"},
      {"office@harbour.example", "mailto:office@harbour.example"},
      {"harbour.org/plan", "http://harbour.org/plan"},
      {"harbour.co.uk", "http://harbour.co.uk"},
      {"JavaScript:alert(1)//a@b.com", ""},
      {"ann.lee@harbour.com", "mailto:ann.lee@harbour.com"},
      {"info@old-harbour.org", "mailto:info@old-harbour.org"},
      {"ann.lee@harbour", ""},
      {"ann,lee}@harbour.com", ""},
      {"harbour.network", ""},
      {"12.05.2004", ""},
      {"finished.It", ""},
      {"www.a.b", ""},
      {"https://www", ""},
      {"https://harbour.example/\x1A\x1A\x1A", ""},
      {"of\xA6"
       "ce@harbour.example",
       ""},
      {"\x1A\x1A\x1A@harbour.example", ""}};
  for (const auto& [word, expected] : cases) {
    zqLinkType type = zqLinkSpare;
    Text uri;
    // The address is looked at only if the word was accepted; a refusal counts as the empty
    // string.
    EXPECT_EQ(zqFindUrlEmailKS::CheckForURL(word, false, type, uri) ? Str(uri) : "", expected) << word;
  }
}

TEST(LinkWords, AddressesGoOnInTheNextLine) {
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"https://harbour.example/plan-of-", "the-old-town/", true},
      {"https://harbour.example/", "plan.htm", true},
      {"https://harbour.example/plan?", "year=1987", true},
      {"https://harbour.example/plan", "?year=1987", true},
      {"https://www.", "harbour.org/plan", true},
      {"(http://harbour.", "org)", true},
      {"www.old-", "harbour.org", true},
      {"https://harbour.example/", "and", false},
      {"https://harbour.example/", "(seen", false},
      {"https://harbour.example/", "12/05/2004", false},
      {"https://harbour.example/", "https://bridge.example/plan", false},
      {"www.harbour.org.", "Bridge.org", false},
      {"www.harbour.org-", "the", false},
      {"www.harbour.org/plan", "office@harbour.org", false},
      {"www.harbour.org/plan", "e.g.", false},
      {"harbour-", "master", false}};
  for (const auto& [address, next, expected] : cases)
    EXPECT_EQ(zqFindUrlEmailKS::GoesOnWith(address, next), expected) << address << " " << next;
}

TEST(LinkWords, EntriesFallIntoIdentifierAndTitle) {
  // Only the page number at the end is cut off, so "Scope of 14 pages" keeps its own 14. The colon
  // does not belong to the identifier, but the stop of "Chapter IV." does. "In" and "St." begin
  // titles and are no numbers.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"2.1 Scope ........ 14", "2.1", "Scope"},
      {"12: Scope of 14 pages 14", "12", "Scope of 14 pages"},
      {"Chapter IV. Locks 14", "Chapter IV.", "Locks"},
      {"Chapter 7      Locks 14", "Chapter 7", "Locks"},
      {"II Weirs and locks ........ 14", "II", "Weirs and locks"},
      {"In the old harbour ........ 14", "", "In the old harbour"},
      {"St. Mary and the sea 14", "", "St. Mary and the sea"},
      {"Preface      again 14", "", "Preface      again"}};
  for (const auto& [row, id, title] : cases) {
    TestPage page(std::string("Page\n  TextLine \"") + row + "\" @line\n");
    auto& line = page.Get<zqTextLine>("line");
    const auto found = GetID(ExtractWords(row), line, "14");
    EXPECT_EQ(found ? Str(found->text) : "", id) << row;
    // Gets the expected identifier and not the one just found, so a failure above does not cause
    // another one here.
    EXPECT_EQ(Str(GetTocLabel(line, row, id, "14")), title) << row;
  }
  const auto chapter = GetIDWordCJK(L"\u7B2C3\u7AE0\u3000\u6982\u8981");
  ASSERT_TRUE(chapter);
  // The three characters are the two marks and the 3 between them; the wide space ends the
  // identifier. With 2004 in place of the 3, below, it is none.
  EXPECT_EQ(chapter->text.length(), 3);
  EXPECT_EQ(chapter->kind, zqIdChapterMark);
  EXPECT_FALSE(GetIDWordCJK(L"\u7B2C2004\u7AE0\u3000\u6982\u8981"));
}

TEST(LinkWords, AShortLineUnderAPictureBelongsToIt) {
  TestPage page(R"(Page
  Image y1000..2000 x600..2000
  Paragraph
    TextLine
      TextRun "Figure" y2120..2200 x600..900 @label
  Paragraph "one\ntwo\nthree\nfour" y3000 x600
  Paragraph
    TextLine
      TextRun "Figure" y5000..5080 x600..4400 @text
)");
  // The area of the text reaches from the top of the picture to the last line, 3800 wide.
  const zqRect text(1000, 5080, 600, 4400);
  int16_t confidence = 0;
  // The label begins 120 below the picture and is 300 wide, so it belongs to the picture and not
  // to the text. The same word across the whole width, further down, is text.
  EXPECT_FALSE(CheckArea(page.Get<zqTextRun>("label"), text, confidence));
  EXPECT_EQ(confidence, 80);
  EXPECT_TRUE(CheckArea(page.Get<zqTextRun>("text"), text, confidence));
}

}  // namespace
