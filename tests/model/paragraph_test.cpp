/*
 * Tests what a paragraph works out from its lines and text: alignment, margins, leading, type,
 * titles and line breaks that were meant. Pages are built from text, the paragraph is fetched by
 * its @name, and the results are compared with numbers that follow from the places of the lines.
 * In some tests later calls rest on state left by earlier ones, such as the cursor between lines
 * or the marks of formatted text, so their order matters.
 */
#include "model/paragraph.h"

#include <gtest/gtest.h>

#include <string>

#include "model/page.h"
#include "model/struct_data_records.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// A paragraph of lines 50 high, a line for each pair of ends, in a column from 60 to 905.
std::string Lines(std::initializer_list<std::pair<int, int>> ends, const char* more = "") {
  // The region is the column against which margins are measured; the lines have x places of their
  // own.
  std::string text = "Page\n  Region y0..2000 x60..905\n    Paragraph @p\n";
  int y = 100;
  for (const auto& [start, end] : ends) {
    // Type of 6 points is 50 units high, so the runs fit these places; three lines have their tops
    // at 100, 150 and 200.
    text += "      TextLine\n        TextRun \"some words\" size=6 y" + std::to_string(y) + ".." +
            std::to_string(y + 50) + " x" + std::to_string(start) + ".." + std::to_string(end) + more + "\n";
    y += 50;
  }
  return text;
}

TEST(Paragraph, JustifiedLinesGiveMarginsAndLeading) {
  TestPage page(Lines({{100, 900}, {100, 905}, {100, 600}}));
  auto& p = page.Get<zqParagraph>("p");
  ASSERT_TRUE(p.CalculateAspects(true));
  // The ends 900 and 905 count as even, and the short last line does not speak against justified
  // text.
  EXPECT_EQ(p.m_horzAlign, zqAlignJustify);
  // Lines start at 100 in a column from 60, which leaves 40; the longest ends with the column at
  // 905, which leaves 0. The first baseline lies 80 percent down its line: 100 + 40 = 140.
  EXPECT_EQ(p.m_leftMargin, 40);
  EXPECT_EQ(p.m_rightMargin, 0);
  EXPECT_EQ(p.m_leading, 50);
  EXPECT_EQ(p.m_baseline, 140);
  EXPECT_TRUE(p.m_aspectsFixed);
  zqTmpStr<char> text;
  zqTmpStr<wchar_t> wide;
  p.GetDebugString(text, wide, 0, false);
  EXPECT_NE(std::string(text).find("M:[* 40 0 *]"), std::string::npos) << text;
}

// With several lines the start is the mean over those after the first, and the indent of
// start-aligned text is what the first differs by. In the centred case 200, 300 and 400 give 300,
// and the end leaves out the last line: 900, 800 and 700 give 800. In the last case the short line
// does count: 900, 900 and 600 give 800.
TEST(Paragraph, AlignmentFromTheEndsOfLines) {
  const struct {
    std::initializer_list<std::pair<int, int>> ends;
    bool allowJustify, allowEnd;
    zqAlign align;
    float start, end, indent;
  } cases[] = {
      {{{100, 400}}, true, true, zqAlignNone, 100, 400, 0},
      {{{150, 900}, {100, 600}}, true, true, zqAlignJustify, 100, 900, 50},
      {{{150, 600}, {100, 900}}, true, true, zqAlignStart, 100, 750, 50},
      {{{150, 900}, {100, 900}, {100, 300}}, false, true, zqAlignStart, 100, 900, 50},
      {{{150, 900}, {100, 500}, {100, 300}}, true, true, zqAlignStart, 100, 700, 50},
      {{{100, 900}, {200, 800}, {300, 700}, {400, 600}}, true, true, zqAlignCenter, 300, 800, 0},
      {{{100, 900}, {200, 900}, {300, 900}}, true, true, zqAlignEnd, 250, 900, 0},
      {{{100, 900}, {200, 900}, {300, 900}}, true, false, zqAlignNone, 250, 900, 0},
      {{{100, 900}, {200, 900}, {300, 600}}, true, true, zqAlignNone, 250, 800, 0},
  };
  int number = 0;
  for (const auto& c : cases) {
    TestPage page(Lines(c.ends));
    zqAlign align;
    bool centred = true;
    float start, end, indent, advance;
    ASSERT_TRUE(page.Get<zqContainer>("p").GetAlignment(align, centred, c.allowJustify, c.allowEnd, start,
                                                        end, indent, advance));
    EXPECT_EQ(align, c.align) << ++number;
    EXPECT_EQ(start, c.start) << number;
    EXPECT_EQ(end, c.end) << number;
    EXPECT_EQ(indent, c.indent) << number;
    // The tops of the lines are 50 apart; a single line has no next one to measure to.
    EXPECT_EQ(advance, c.ends.size() == 1 ? 0 : 50) << number;
  }
}

TEST(Paragraph, LinesSideBySideAreOne) {
  TestPage page(R"(Page
  Paragraph @p
    TextLine "left" y100..200 x100..300
    TextLine "right" y105..205 x310..500
    TextLine "below" y200..300 x100..300
)");
  zqCSO* cursor = nullptr;
  zqRect rect;
  auto& p = page.Get<zqContainer>("p");
  // A null cursor asks for the first line, and it is null again after the last. The boxes "left"
  // and "right" share y105..200 and come back as one that reaches to 500.
  ASSERT_TRUE(p.GetNextTextLineRect(cursor, rect));
  EXPECT_EQ(rect.right, 500);
  ASSERT_TRUE(cursor);
  ASSERT_TRUE(p.GetNextTextLineRect(cursor, rect));
  EXPECT_EQ(rect.top, 200);
  EXPECT_FALSE(cursor);
  EXPECT_FALSE(zqParagraph("P", false).GetNextTextLineRect(cursor, rect));
}

TEST(Paragraph, TheTypeIsTheSurestAndNamesTheTag) {
  const struct {
    const char* tag;
    zqTextType type;
    const char* name;
  } cases[] = {{"H2", zqTextHeading2, "H2"},    {"P", zqTextBody, "P"},
               {"Body", zqTextPlain, "P"},      {"h2", zqTextPlain, "P"},
               {"TOCI", zqTextTocItem, "TOCI"}, {"Caption", zqTextCaption, "Caption"}};
  // The case of a tag matters: "h2" is not H2 but plain text, and plain text answers with the tag
  // P.
  for (const auto& c : cases) {
    zqParagraph p(c.tag, false);
    EXPECT_EQ(p.Type(), c.type) << c.tag;
    EXPECT_STREQ(p.GetTag(), c.name);
    EXPECT_FALSE(p.WasModified());
  }
  zqParagraph p("P", false);
  p.SetTypeConfidence(zqTextHeading3, 60, true);
  p.SetTypeConfidence(zqTextRunningHead, 60, false);
  // This entry has the highest confidence, yet must not be the answer. The other two tie at 60 and
  // the one set later wins, so being first does not mean being set first.
  p.SetTypeConfidence(static_cast<zqTextType>(15), 99, false);
  EXPECT_EQ(p.Type(), zqTextRunningHead) << "the first of equals";
}

TEST(Paragraph, ATitleIsCentredShortAndLarge) {
  const struct {
    const char* run;
    bool title;
  } cases[] = {{"\"A title\" size=24", true},       {"\"A title\" size=20", false},
               {"\"A TITLE\" size=20", true},       {"\"A TITLE\" size=17", false},
               {"\"A title\" size=24 x100", false},  // centred in itself only
               {"\"1\\n2\\n3\\n4\" size=24", false}};
  for (const auto& c : cases) {
    std::string run = c.run;
    // A run without a place of its own fills the column, 2000..3100; the one at x100 keeps its
    // place.
    if (run.find(" x") == run.npos) run += " x2000..3100";
    TestPage page("Page\n  Paragraph @p " + run + " font=Times");
    auto& p = page.Get<zqParagraph>("p");
    const zqRect column(0, 1000, 2000, 3100);
    page.root->SetOutline(column, zqPathBoth);
    // Top and bottom stay as the text made them; just the sides are set by hand.
    zqRect line = p.m_visRect;
    line.left = run.find("x100") == run.npos ? 2000 : 2000;
    line.right = run.find("x100") == run.npos ? 3100 : 2500;
    p.SetRect(line, zqPathBoth);
    // Size and place are set by now, but the answer must be no until the lines are known to be
    // centred.
    EXPECT_FALSE(p.IsTitleText(24));
    p.m_linesCentred = true;
    EXPECT_EQ(p.IsTitleText(24), c.title) << c.run;
    // Nothing here marks the title format, yet it must agree with IsTitleText, so it is asked
    // after that call.
    EXPECT_EQ(p.IsFormattedText(zqFormatTitle), c.title);
  }
}

TEST(Paragraph, FormattedTextKeepsItsLineBreaks) {
  TestPage page(R"(Page
  Paragraph @p
    TextLine
      TextRun "a " @first
      TextRun "b" @last
)");
  auto& p = page.Get<zqParagraph>("p");
  p.MarkAsFormattedText(zqFormatPitch);
  EXPECT_FALSE(page.Get<zqTextRun>("first").m_appendLineFeed);
  // The line feed goes to the last run of the line; on an earlier run it would tear the line
  // apart.
  EXPECT_TRUE(page.Get<zqTextRun>("last").m_appendLineFeed);
  p.MarkAsFormattedText(0);
  EXPECT_FALSE(page.Get<zqTextRun>("last").m_appendLineFeed);
  // Marking with 0 takes the line feeds away but not the formats marked before.
  EXPECT_TRUE(p.IsFormattedText(zqFormatPitch));
}

TEST(Paragraph, BreaksBeforeWordsThatFitAreTheAuthors) {
  // The second line has 26 characters in 800 units, about 31 each, so "word" needs about 123.
  // Behind 400 there are 500 units left and the word would have fitted, so the break was meant;
  // behind 890 there are 10, and the break is mere wrapping.
  const struct {
    int firstEnd;  // of a column that ends at 900
    bool fixed;
  } cases[] = {{400, true}, {890, false}};
  for (const auto& c : cases) {
    TestPage page(R"(Page
  Region y0..2000 x100..900
    Paragraph @p align=start
      TextLine
        TextRun "First." size=6 y100..150 x100..)" +
                  std::to_string(c.firstEnd) + R"(
      TextLine
        TextRun "word and a long rest of it" size=6 y150..200 x100..900
)");
    auto& p = page.Get<zqParagraph>("p");
    // No expected result is -1, so a value that is never written shows up.
    int32_t left = -1, right = -1, agree = -1, disagree = -1;
    EXPECT_EQ(p.IsFixedFormat(&left, &right, false, &agree, &disagree), c.fixed);
    EXPECT_EQ(left, 0);
    EXPECT_EQ(right, 0);
    EXPECT_EQ(agree, c.fixed ? 0 : 1);
    EXPECT_EQ(disagree, c.fixed ? 1 : 0);
  }
  EXPECT_FALSE(zqParagraph("P", false).IsFixedFormat(nullptr, nullptr, false, nullptr, nullptr))
      << "no lines at all";
}

TEST(Paragraph, DocumentTextIsWrapped) {
  TestPage page("Page\n  Paragraph @p");
  auto* records = new zqPgPtrArray;
  // Entry 0 is null, which gives the two texts the indexes 1 and 2 used below.
  records->Add(nullptr);
  for (const std::string& text : {std::string(150, 'x'), std::string(60, 'x') + " " + std::string(20, 'y')}) {
    auto* record = new zqPGData;
    record->m_text = text.c_str();
    record->m_unicode = std::wstring(text.begin(), text.end()).c_str();
    records->Add(record);
  }
  // zqOwned hands the array over to the keeper; the test must not delete it.
  ASSERT_TRUE(page.session->m_process.m_keeper.Set(zqProcessSession::GlobalKeeperIndex(zqKeeperDoc),
                                                   "ParagraphData", records, zqOwned));
  auto& p = page.Get<zqParagraph>("p");
  const auto describe = [&p](int32_t width, bool textOnly) {
    zqTmpStr<char> text;
    zqTmpStr<wchar_t> wide;
    p.GetDocString(text, wide, width, textOnly);
    return std::string(text);
  };
  p.m_pgDataIndex = 1;
  // Width 0 wraps the text at 72: 150 characters make lines of 72, 72 and 6, and an empty line
  // follows.
  EXPECT_EQ(describe(0, true), std::string(72, 'x') + "\r\n" + std::string(72, 'x') + "\r\nxxxxxx\r\n\r\n");
  p.m_pgDataIndex = 2;
  // These 81 characters break behind the blank, which stays at the end of the first line.
  EXPECT_EQ(describe(0, true), std::string(60, 'x') + " \r\n" + std::string(20, 'y') + "\r\n\r\n");
  const std::string name = "<" + p.GetSerialNumberString() + "> P";
  // The width includes name, arrow and dots: a name of 5 characters leaves 30 - 5 - 5 - 4 = 16 for
  // the text.
  EXPECT_EQ(describe(30, false), name + " ==> " + std::string(30 - name.size() - 5 - 4, 'x') + " ...");
  EXPECT_EQ(describe(3, false), name + " ==> [ ...") << "little room is not no limit";
  p.m_convertArtifact = std::make_unique<zqConvertArtifact>();
  p.m_convertArtifact->edges = zqDirBottom | zqDirRight;
  // The artifact is described in place of the text, so it is set after the widths have been
  // tested. Bottom and right give BR.
  EXPECT_EQ(describe(0, false), name + "  <artifact> [dir = BR]");
  // A copied paragraph does not take the artifact along.
  EXPECT_FALSE(zqParagraph(p).m_convertArtifact);
}

}  // namespace
