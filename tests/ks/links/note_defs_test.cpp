/*
 * Checks which paragraphs are taken for footnotes and which small raised numbers for the marks
 * that refer to them. A NoteDefs test lays out a page, runs the source on it and reads
 * m_footnoteIndex, which is 0 for a paragraph that is no note and otherwise its position among the
 * notes, counted from 1. The source leaves its findings in the document keeper, so these tests
 * empty that before they end. The NoteRefs tests run no source: they hand one run and its line to
 * RaisedMarks and count the marks it returns.
 */
#include "ks/links/notes/note_defs.h"

#include <gtest/gtest.h>

#include "ks/links/notes/note_refs.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// The only other line so low on the page is its number, in large type. Only what the text refers to is a
// note, and no item of a list whose next one it does not. Words far from a number are those of a running
// foot.
TEST(NoteDefs, AnItemAtTheFootOfAPageIsNoNote) {
  // The raised numbers in the text are 9 and 5. The paragraphs below differ in size, height on the
  // page and form of number, so that a single trait does not settle which of them are notes.
  TestPage page(R"(Page y0..7000 x0..5000
  Paragraph
    TextLine
      TextRun "Some questions on what you have read" y1000..1080 x600..2400 size=12
      TextRun "9" y980..1020 x2400..2440 size=6
    TextLine
      TextRun "and their authors" y1100..1180 x600..2400 size=12
      TextRun "5" y1080..1120 x2400..2440 size=6
  Paragraph "Page 40" y4800..4920 x200..500 size=17
  Paragraph "3. How long would it take" y5100..5180 x600..1900 size=12 @item
  Paragraph "9. As in the first edition" y6000..6050 x600..1700 size=8 @note
  Paragraph "10 In the second one" y6060..6110 x600..1700 size=8 @tenth
  Paragraph "11. Boats for rent" y6180..6230 x600..1700 size=8 @boats
  Paragraph "12 Harbour Road" y6120..6170 x600..1700 size=8 @address
  Paragraph "5. The boats of the north" y6240..6290 x600..1700 size=8 @reference
  Paragraph "6. The boats of the south" y6300..6350 x600..1700 size=8
  Paragraph @foot
    TextLine
      TextRun "4" y6500..6550 x1800..1830 size=8
      TextRun "Turn over" y6500..6550 x4000..4400 size=8
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  // No raised 3 occurs in the text, and the item is as large as the text, size 12.
  EXPECT_EQ(static_cast<zqParagraph*>(page["item"])->m_footnoteIndex, 0);
  EXPECT_EQ(static_cast<zqParagraph*>(page["note"])->m_footnoteIndex, 1);
  // The 10 is not raised anywhere in the text, but it follows the 9 directly and in the same small
  // type, so it counts on as the second note.
  EXPECT_EQ(static_cast<zqParagraph*>(page["tenth"])->m_footnoteIndex, 2);
  EXPECT_EQ(static_cast<zqParagraph*>(page["boats"])->m_footnoteIndex, 0);
  EXPECT_EQ(static_cast<zqParagraph*>(page["address"])->m_footnoteIndex, 0);
  // The text does have a raised 5, yet the next line is a 6 that it does not refer to, so the two
  // are items of a list.
  EXPECT_EQ(static_cast<zqParagraph*>(page["reference"])->m_footnoteIndex, 0);
  // Between the 4 and its words lie 2170 units, from x1830 to x4000.
  EXPECT_EQ(static_cast<zqParagraph*>(page["foot"])->m_footnoteIndex, 0);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// A short rule parts notes from the text, also above a table and where their numbers look like other words.
TEST(NoteDefs, TheTextTellsWhichNumbersAreThoseOfNotes) {
  // The text refers to 18 in the left column and to 19 and 20 in the right one. In both columns
  // the notes begin right below a rule 400 wide: at y1330 under the one that ends at 1304, and at
  // y5560 under the one that ends at 5504.
  TestPage page(R"(Page y0..7000 x0..5000
  HorzLine y1300..1304 x600..1000
  HorzLine y5500..5504 x2600..3000
  Region
    Paragraph
      TextLine
        TextRun "as counted in 2010" y1000..1080 x600..1500
        TextRun "18" y980..1020 x1500..1540 size=6
        TextRun " in the town" y1000..1080 x1540..2300
    Paragraph @above_a_table
      TextLine
        TextRun "18" y1330..1360 x600..630 size=5
        TextRun " The groups of 2010, page" y1340..1400 x630..2300 size=9
      TextLine "20 and others" y1420..1480 x600..1500 size=9
    Paragraph "30 boats and more" y1600..1680 x600..2300 @amount
  Region
    Paragraph
      TextLine
        TextRun "at our page" y5000..5080 x2600..3300
        TextRun "19" y4980..5020 x3300..3340 size=6
        TextRun ", in the rooms" y5000..5080 x3340..3900
        TextRun "20" y4980..5020 x3900..3940 size=6
        TextRun " and later" y5000..5080 x3940..4500
    Paragraph "19http://harbour.example" y5560..5640 x2600..3500 @clinging
    Paragraph @in_brackets
      TextLine
        TextRun "( " y5700..5760 x2600..2630 size=9
        TextRun "20" y5690..5720 x2630..2660 size=6
        TextRun " ) Above the hall" y5700..5760 x2660..3500 size=9
    Paragraph "(19) the third item" y5800..5860 x2600..3500 size=9 @item
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  // The notes count on across the columns, 1 on the left and then 2 and 3 on the right. The 30 is
  // an amount, as the text has no such mark, and the "(19)" comes after another paragraph has
  // already answered to that number. "20 and others" is a second line and starts no note.
  const std::pair<const char*, int> numbers[] = {
      {"above_a_table", 1}, {"amount", 0}, {"clinging", 2}, {"in_brackets", 3}, {"item", 0}};
  for (const auto& [name, number] : numbers)
    EXPECT_EQ(static_cast<zqParagraph*>(page[name])->m_footnoteIndex, number) << name;
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// Verses in the next column have raised numbers, too, but are as large as the text. What an author's number
// leads to is where that one works.
TEST(NoteDefs, ANoteMayStandInTheMarginBesideItsNumber) {
  // Number and note share a height, not a column: the mark 1 is in a line at y1000..1080, and the
  // note's own number stands at y1030 in the margin.
  TestPage page(R"(Page y0..7000 x0..5000
  Paragraph
    TextLine
      TextRun "A. Skipper" y800..900 x600..1400 size=15
      TextRun "3" y780..820 x1400..1440 size=7
  Paragraph @office
    TextLine
      TextRun "3" y830..850 x3500..3520 size=5
      TextRun " Harbour office" y840..900 x3520..4500 size=8
  Paragraph
    TextLine
      TextRun "The boats of the north" y1000..1080 x600..2400 size=12
      TextRun "1" y980..1020 x2400..2440 size=6
      TextRun " are old, and so are those of the south" y1000..1080 x2440..3200 size=12
    TextLine
      TextRun "that were built later" y1100..1180 x600..2400 size=12
      TextRun "2" y1080..1120 x2400..2440 size=6
  Paragraph @note
    TextLine
      TextRun "1" y1030..1050 x3500..3520 size=5
      TextRun " Most are gone" y1040..1100 x3520..4500 size=8
  Paragraph @verse
    TextLine
      TextRun "2" y1130..1160 x3500..3530 size=6
      TextRun " And they went to the sea" y1140..1220 x3530..4500 size=12
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  // Still the first note, although the office stands above it: a paragraph that is turned down
  // uses up no index.
  EXPECT_EQ(static_cast<zqParagraph*>(page["note"])->m_footnoteIndex, 1);
  // The 2 is referred to and stands beside its line, but the verse has size 12 like the text,
  // where the note has 8.
  EXPECT_EQ(static_cast<zqParagraph*>(page["verse"])->m_footnoteIndex, 0);
  // Small type and a raised 3 in the line beside it look like a note, but that 3 belongs to an
  // author's name in size 15.
  EXPECT_EQ(static_cast<zqParagraph*>(page["office"])->m_footnoteIndex, 0);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// The upper number of a fraction is raised, too.
TEST(NoteDefs, ALineThatBeginsWithAFractionIsNoNote) {
  // Both paragraphs begin with a raised 1 of size 6 and go on in size 12, so size and height do
  // not part them. What does is the slash and the lowered 4 that follow in the first one.
  TestPage page(R"(Page y0..7000 x0..5000
  Paragraph
    TextLine
      TextRun "The boats of the north" y1000..1080 x600..2400 size=12
      TextRun "1" y980..1020 x2400..2440 size=6
      TextRun " are old" y1000..1080 x2440..3200 size=12
  Paragraph @fraction
    TextLine
      TextRun "1" y5980..6020 x600..630 size=6
      TextRun "/" y6000..6080 x630..650 size=12
      TextRun "4" y6040..6080 x650..680 size=6
      TextRun " of them are gone" y6000..6080 x700..2400 size=12
  Paragraph @note
    TextLine
      TextRun "1" y6180..6220 x600..630 size=6
      TextRun " As counted in the harbour" y6200..6280 x630..2400 size=12
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  // The fraction comes first on the page and must not use up the only mark, or the real note below
  // would be left without one.
  EXPECT_EQ(static_cast<zqParagraph*>(page["fraction"])->m_footnoteIndex, 0);
  EXPECT_EQ(static_cast<zqParagraph*>(page["note"])->m_footnoteIndex, 1);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// In each article the paragraphs of a law are counted from the first, with numbers that look like those of
// notes.
TEST(NoteDefs, TheParagraphsOfALawAreNoNotes) {
  // The text has a single mark, 1, and two paragraphs could answer to it. The one in the law is as
  // large as the text, size 10; the charter is set in size 8 at the foot of the page.
  TestPage page(R"(Page y0..7000 x0..5000
  Paragraph
    TextLine
      TextRun "The council of the town, under its charter" y1000..1080 x600..2400 size=10
      TextRun "1" y980..1020 x2400..2430 size=6
      TextRun ", decides:" y1000..1080 x2430..2800 size=10
  Paragraph @low
    TextLine
      TextRun "1" y4980..5020 x600..630 size=6 addspace
      TextRun "The boats stand in the hall." y5000..5080 x660..2400 size=10
  Paragraph @unreferred
    TextLine
      TextRun "2" y5180..5220 x600..630 size=6 addspace
      TextRun "In winter they are covered." y5200..5280 x660..2400 size=10
  Paragraph @note
    TextLine
      TextRun "1" y5990..6020 x600..620 size=5 addspace
      TextRun "Charter of 1988" y6000..6060 x640..1700 size=8
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  // The first pair is written out because the type of the list is deduced from it; the bare braces
  // behind it have no type of their own.
  for (const auto& [name, number] : {std::pair("low", 0), {"unreferred", 0}, {"note", 1}})
    EXPECT_EQ(static_cast<zqParagraph*>(page[name])->m_footnoteIndex, number) << name;
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// The rule below a title stands above the first text of a box, and not above the formula that begins where it
// does.
TEST(NoteDefs, StepsBelowAFormulaAreNoNotes) {
  // The rule ends 31 units above the first text, at y2304, and 237 above the formula, at y2510.
  // Its left end at x1767 is nevertheless close to the formula's at x1700, which makes it look
  // like a rule that parts notes from text.
  TestPage page(R"(Page y0..7000 x0..5000
  HorzLine y2269..2273 x1767..3077
  Region
    Paragraph
      TextLine
        TextRun "Input: the numbers" y2304..2374 x886..1858 size=11
        TextRun "1" y2294..2334 x1858..1888 size=8
        TextRun " of" y2304..2374 x1888..1958 size=11
    Paragraph "x = a + b + c + d" y2510..2592 x1700..3957 size=11
    Paragraph "1 ). Take the first" y2750..2820 x946..2628 size=11 @step
)");
  zqfindNoteDefKS source(0, 0);
  // The raised 1 behind "numbers" would otherwise lead to this step, which begins with the same
  // number.
  source.Process(page.root.get());
  EXPECT_EQ(static_cast<zqParagraph*>(page["step"])->m_footnoteIndex, 0);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

TEST(NoteDefs, AnItemBelowATableIsNoNote) {
  // The short rule at y4500 is part of the table and its lower edge, so it parts no notes from the
  // text. The page has no raised number that could refer to the items either.
  TestPage page(R"(Page y0..7000 x0..5000
  Region
    Table y4000..4504 x600..4000
      HorzLine y4500..4504 x600..1500
    Paragraph "What to do" y4600..4700 x600..1500 size=14 font=Serif
    Paragraph "1. Fill some bottles" y4800..4880 x600..1900 size=11 @item
    Paragraph "2. Close the tap" y4900..4980 x600..1900 size=11
)");
  zqfindNoteDefKS source(0, 0);
  source.Process(page.root.get());
  EXPECT_EQ(static_cast<zqParagraph*>(page["item"])->m_footnoteIndex, 0);
  page.session->m_process.m_keeper.FreeAll(zqKeeperDoc);
}

// The upper number of a fraction is as small and as high as the mark of a note.
TEST(NoteRefs, AreNoFractions) {
  // Both ones have the same size and height, and a slash follows each. After the first the slash
  // leads into a word; after the second comes a lowered 4, which makes it a fraction.
  TestPage page(R"(Page y0..7000 x0..5000
  TextLine @line
    TextRun "Fold" y1000..1080 x600..900 size=12
    TextRun "1" y980..1020 x900..930 size=6 @mark
    TextRun "/roll and add " y1000..1080 x930..1300 size=12
    TextRun "1" y980..1020 x1300..1330 size=6 @numerator
    TextRun "⁄" y1000..1080 x1330..1350 size=12
    TextRun "4" y1040..1080 x1350..1380 size=6
    TextRun " cup of flour" y1000..1080 x1380..1900 size=12
)");
  // RaisedMarks wants this argument, but the test looks at the number of marks alone.
  bool isNumber = false;
  auto& line = page.Get<zqTextLine>("line");
  EXPECT_EQ(RaisedMarks(page.Get<zqTextRun>("mark"), line, isNumber).size(), 1);
  EXPECT_EQ(RaisedMarks(page.Get<zqTextRun>("numerator"), line, isNumber).size(), 0);
}

// The mark of a note clings to the word before it, and the number of a sentence to the one behind.
TEST(NoteRefs, AreNoNumbersOfTextAndNoPowers) {
  // All these numbers are set alike, size 6 at y980..1020, so just their neighbours differ. The
  // mark begins at x1300 where "yard." ends and has a gap behind it. The number of a sentence is
  // the reverse: a gap from x1700 to x1720 before it and none behind. The other two follow a unit
  // and a ten.
  TestPage page(R"(Page y0..7000 x0..5000
  TextLine @line
    TextRun "1" y980..1020 x570..600 size=6 @paragraph
    TextRun "The hall has 40 m" y1000..1080 x600..900 size=12
    TextRun "2" y980..1020 x900..930 size=6 @power addspace
    TextRun "and a yard." y1000..1080 x950..1300 size=12
    TextRun "2" y980..1020 x1300..1330 size=6 @mark addspace
    TextRun "It is open all year." y1000..1080 x1350..1700 size=12 addspace
    TextRun "2" y980..1020 x1720..1750 size=6 @sentence
    TextRun "Some boats take 10" y1000..1080 x1750..2300 size=12
    TextRun "−3" y980..1020 x2300..2350 size=6 @exponent
    TextRun " of it." y1000..1080 x2350..2500 size=12
)");
  bool isNumber = false;
  // The first entry names the type of the pairs for the bare braces after it.
  for (const auto& [name, marks] :
       {std::pair("paragraph", 0), {"power", 0}, {"mark", 1}, {"sentence", 0}, {"exponent", 0}})
    EXPECT_EQ(RaisedMarks(page.Get<zqTextRun>(name), page.Get<zqTextLine>("line"), isNumber).size(), marks)
        << name;
}

// A sentence with an equation may refer to notes, too.
TEST(NoteRefs, AreNoExponents) {
  // The line contains two equations. The number behind the x is its power, but that behind the
  // closing stop is a mark, although an equation ends right before it, and so is the one behind a
  // plain word.
  TestPage page(R"(Page y0..7000 x0..5000
  TextLine @line
    TextRun "It follows for reasons of symmetry" y1000..1080 x600..1500 size=12
    TextRun "8" y980..1020 x1500..1530 size=6 @behind_a_word
    TextRun " that y = x" y1000..1080 x1530..1900 size=12
    TextRun "2" y980..1020 x1900..1930 size=6 @exponent
    TextRun " holds (n = 46)." y1000..1080 x1930..2300 size=12
    TextRun "9" y980..1020 x2300..2330 size=6 @behind_a_stop
)");
  bool isNumber = false;
  for (const auto& [name, marks] : {std::pair("behind_a_word", 1), {"exponent", 0}, {"behind_a_stop", 1}})
    EXPECT_EQ(RaisedMarks(page.Get<zqTextRun>(name), page.Get<zqTextLine>("line"), isNumber).size(), marks)
        << name;
}

}  // namespace
