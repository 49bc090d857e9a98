/*
 * Checks the steps that put right a page whose writing runs from the right and whose places are
 * kept as in a mirror. Each test builds a page, runs one step on its tree and reads the new places
 * or flags from the same objects. TurnWordsRound moves pieces read from the left, with their links
 * and bars, NoteActualTexts deals with a joiner, and FindLettersInOrder with letters drawn in
 * reverse. The steps change the tree in place, although the TestPage itself is const.
 */
#include "engine/mirrored_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/actual_texts.h"
#include "ks/common/tree_tools.h"
#include "model/obj_iter.h"
#include "model/page.h"
#include "model/text_run.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

// Returns the runs in the order of the tree, which need not be that of their places. The pointers
// belong to the page and are good only as long as it lives.
std::vector<zqTextRun*> RunsOf(zqCSO& page) {
  std::vector<zqTextRun*> found;
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun);
  while (zqCSO* run = runs++) found.push_back(static_cast<zqTextRun*>(run));
  return found;
}

// The places are those in the mirror: what is drawn further to the right has the smaller ones.
TEST(MirroredText, WhatIsReadFromTheLeftIsOnePiece) {
  // By their left edges the runs of the first page give "גד 2 < x < 1 אב" before the step. The
  // formula is turned as one piece within its own extent, while the words on both sides stay.
  // Other rows must come out as they went in: "20 10" are two numbers and no formula, and the
  // brackets round 45 belong to the text.
  const struct {
    const char* what;
    const char* page;
    const wchar_t* read;
  } cases[] = {
      {"a formula", R"(Page
        TextRun "אב" y1000..1070 x970..1070
        TextRun "1" y1000..1070 x900..950
        TextRun "<" y1020..1070 x830..880
        TextRun "x" y1020..1070 x760..810
        TextRun "<" y1020..1070 x690..740
        TextRun "2" y1000..1070 x620..670
        TextRun "גד" y1000..1070 x500..600)",
       L"גד 1 < x < 2 אב"},
      {"one in the digits of the other script", R"(Page
        TextRun "٥" y1000..1070 x900..950
        TextRun "=" y1020..1070 x830..880
        TextRun "٣" y1000..1070 x760..810)",
       L"٣ = ٥"},
      {"a number in groups", R"(Page
        TextRun "۱۸" y1000..1070 x900..1000
        TextRun "٬" y1000..1070 x884..900
        TextRun "۵۰۰" y1000..1070 x734..884)",
       L"۱۸ ٬ ۵۰۰"},
      {"a sum with its limit below", R"(Page
        TextRun "lim" y1000..1070 x800..940
        TextRun "x" y1090..1125 x900..935 size=8
        TextRun "→0" y1090..1125 x810..895 size=8
        TextRun "f" y1000..1070 x740..780)",
       L"lim x →0 f"},
      {"a letter with a prime", R"(Page
        TextRun "A" y1000..1070 x900..960
        TextRun "′" y980..1025 x875..895 size=8
        TextRun "." y1060..1070 x820..830)",
       L". A ′"},
      {"brackets, and the end of the sentence round them", R"-(Page
        TextRun "." y1060..1070 x960..970
        TextRun "(" y1000..1090 x910..940
        TextRun "x" y1020..1070 x860..910
        TextRun ")" y1000..1090 x830..860)-",
       L"( x ) ."},
      {"brackets of the text round a number", R"-(Page
        TextRun ")" y1000..1090 x910..940
        TextRun "45" y1000..1070 x810..910
        TextRun "(" y1000..1090 x780..810)-",
       L"( 45 )"},
      {"an interval without its ends", R"(Page
        TextRun "]" y1000..1090 x910..940
        TextRun "0;" y1000..1070 x830..910
        TextRun "+∞" y1000..1070 x730..820
        TextRun "[" y1000..1090 x700..730)",
       L"] 0; +∞ ["},
      {"numbers that follow each other", R"(Page
        TextRun "10" y1000..1070 x900..1000
        TextRun "20" y1000..1070 x775..875)",
       L"20 10"},
      {"numbers on both sides of a dash", R"(Page
        TextRun "9" y1000..1070 x900..950
        TextRun ":" y1020..1070 x880..900
        TextRun "15" y1000..1070 x780..880
        TextRun "–" y1040..1050 x730..780
        TextRun "8:30" y1000..1070 x560..730)",
       L"8:30 – 9 : 15"},
      {"a sentence with a dash", R"(Page
        TextRun "sample" y1000..1070 x800..1100
        TextRun "—" y1040..1050 x670..765
        TextRun "This" y1000..1070 x450..635)",
       L"sample — This"},
  };
  for (const auto& test : cases) {
    const TestPage page(test.page);
    zqMirrored::TurnWordsRound(*page.root);
    std::vector<zqTextRun*> runs = RunsOf(*page.root);
    // Sorting by the left edge shows the result as the eye meets it, whatever the order in the
    // tree. Runs with the same edge keep the order of the tree.
    std::ranges::stable_sort(runs, {}, [](const zqTextRun* run) { return run->m_visRect.left; });
    std::wstring read;
    // A blank goes between runs, not between letters, so the expected text also shows where one
    // run ends: "9 : 15" is three runs and "8:30" is one.
    for (const zqTextRun* run : runs) read += (read.empty() ? L"" : L" ") + std::wstring(run->m_unicode + 0);
    EXPECT_EQ(read, test.read) << test.what;
  }
}

TEST(MirroredText, LinksAndBarsAreTurnedWithTheirText) {
  const TestPage page(R"(Page
    TextRun "see page" y1000..1070 x700..1000
    TextRun "5" y1000..1070 x630..680 @number
    Annot y990..1080 x625..685 kind=Link @link
    TextRun "y" y1300..1370 x900..950
    TextRun "=" y1320..1350 x830..880
    TextRun "1" y1250..1320 x760..810 @part
    HorzLine y1333..1337 x760..810 @bar)");
  zqMirrored::TurnWordsRound(*page.root);
  // The number and its link share the centre x655 from the start, the part and its bar x785. They
  // still share one afterwards only if each pair is moved by the same amount.
  EXPECT_EQ(page["number"]->m_visRect.Center().x, page["link"]->m_visRect.Center().x);
  EXPECT_EQ(page["part"]->m_visRect.Center().x, page["bar"]->m_visRect.Center().x);
}

// Its blank is as wide as any, and the letters behind it are drawn over that.
TEST(MirroredText, AJoinerStandsBetweenItsLetters) {
  // The blank takes x833..860, and the letters behind it reach from 700 to 860, so the two overlap
  // over the whole width of the blank.
  const TestPage page(R"(Page
    TextRun "اه" y1000..1070 x860..950
    Container tag=Span actual=‌ @joiner
      TextRun " " y1000..1070 x833..860 @blank
    TextRun "هنیزه" y1000..1070 x700..860 @before)");
  // The kind of node and the direction of the blank are set by hand, and both must be there before
  // NoteActualTexts looks at the tree.
  page["joiner"]->m_nodeKind = VylNodeInline;
  static_cast<zqTextRun*>(page["blank"])->m_advance = zqAdvanceLeft;
  NoteActualTexts(static_cast<zqPage&>(*page.root), page.session->m_doc);
  // An overlap of one unit is still let through.
  EXPECT_GE(page["blank"]->m_visRect.left + 1, page["before"]->m_visRect.right);
  EXPECT_TRUE(IsDrawnBefore(page.Get<zqTextRun>("blank"), page.Get<zqTextRun>("before")));
  // By its place later steps know whose text that is.
  EXPECT_EQ(page["joiner"]->m_visRect, page["blank"]->m_visRect);
}

TEST(MirroredText, LettersDrawnFromTheRightAreInOrder) {
  // In the first row the letters follow each other with falling places, 900, 850, 800, and the
  // flag is to be cleared. In the second they rise, and it stays. In the third they fall as well,
  // but one run of four letters is enough for all to keep the flag.
  const struct {
    const char* what;
    const char* page;
    bool reversed;
  } cases[] = {
      {"one by one from the right, with a mark", R"(Page
        TextRun "א" y1000..1070 x900..950 reversed
        TextRun "ְ" y1000..1070 x890..891
        TextRun "ב" y1000..1070 x850..900 reversed
        TextRun "ג" y1000..1070 x800..850 reversed)",
       false},
      {"one by one from the left", R"(Page
        TextRun "א" y1000..1070 x800..850 reversed
        TextRun "ב" y1000..1070 x850..900 reversed
        TextRun "ג" y1000..1070 x900..950 reversed)",
       true},
      {"words of several letters", R"(Page
        TextRun "אבגד" y1000..1070 x900..1100 reversed
        TextRun "ב" y1000..1070 x850..900 reversed
        TextRun "ג" y1000..1070 x800..850 reversed)",
       true},
  };
  for (const auto& test : cases) {
    const TestPage page(test.page);
    zqMirrored::FindLettersInOrder(*page.root);
    for (const zqTextRun* run : RunsOf(*page.root)) {
      // Leaves out the mark at x890..891, which is not drawn reversed and says nothing about the
      // letters.
      if (run->m_visRect.Width() <= 1) continue;
      EXPECT_EQ(run->m_reversedChars, test.reversed) << test.what;
    }
  }
}

}  // namespace
