/*
 * Runs region finding step by step on small described pages, so that single steps can be checked
 * with candidates and figures placed by hand. Start builds the page and takes the finder up to its
 * tables; Region and Figure then add to the finder's own lists, and Finish makes the final list
 * and the hierarchy from them. The tests read the results from the candidates, figures and tables
 * themselves. Rectangles are given as top, bottom, left, right.
 */
#include "ks/regions/find_regions.h"

#include <gtest/gtest.h>

#include "foundation/list.h"
#include "ks/regions/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "tests/model/page_text.h"

/// Reaches the steps of region finding that need more than a page: candidates and figures in a given state.
class FindRegionsTest : public testing::Test {
 protected:
  // Has to come first in a test, since the other helpers use the page and the lists of the finder.
  // The steps run in this order, and one that fails keeps the later ones from running.
  void Start(const std::string& text) {
    page.emplace(text);
    finder.emplace(0u, 0u);
    for (auto step : {&zqFindRegions::InitPage, &zqFindRegions::MakeTextLineArray,
                      &zqFindRegions::GetPageInfo, &zqFindRegions::ExtractTables})
      ASSERT_EQ(((*finder).*step)(page->root.get()), zqStatusOK);
  }

  /// A final region of the lines in a rectangle.
  zqRegCandidate& Region(const zqRect& rect) {
    zqTxtLnSelector selector;
    selector.rectToCheck = rect;
    selector.checkMode = 50;
    zqRegCandidate* made = nullptr;
    finder->MakeRegAndPutInList(page->root.get(), finder->m_complexList.get(), selector, &made, true);
    EXPECT_NE(made, nullptr);
    // The state is set by hand because Finish goes straight on to the final list.
    made->state = zqRegFinal;
    return *made;
  }

  // Makes a figure for the object with this mark on the page. Its rectangle is a copy, so the
  // figure can grow while the outline of the object stays as it was.
  zqGraphicElem& Figure(const char* name) {
    auto* figure = new zqGraphicElem;
    figure->cso = (*page)[name];
    figure->rect = *figure->cso->GetRect(zqPathVisible);
    figure->grType = zqGrFigure;
    figure->componentCount = 1;
    // Taking the number from the finder's own counter keeps it apart from the numbers that the
    // finder gives out.
    figure->id = finder->m_nextGraphicId++;
    finder->m_graphicList->Append(0, nullptr, figure, zqOwned);
    return *figure;
  }

  void Finish() {
    for (auto step : {&zqFindRegions::CreateFinalList, &zqFindRegions::CreateHierarchy})
      ASSERT_EQ(((*finder).*step)(page->root.get()), zqStatusOK);
  }

  zqRegCandidate& Table(int32_t n) {
    return *static_cast<zqRegCandidate*>(finder->m_tableList->GetNth(n)->Private());
  }
  int16_t Combine(zqRegCandidate& a, zqRegCandidate& b, bool asRect) {
    return finder->CombineRegns(page->root.get(), a, b, asRect);
  }
  std::pair<int32_t, int32_t> Alignment(const zqRegCandidate& c) { return {c.startAlign, c.endAlign}; }
  // Works only on pages that mark two objects "left" and "right", the two parents to choose from.
  std::pair<zqCSO*, int32_t> Best(const char* line) {
    int32_t score = 0;
    zqCSO* best = finder->FindBestParent({(*page)["left"], (*page)["right"]}, (*page)[line], &score);
    return {best, score};
  }

  // The finder is declared after the page and so destroyed before it, while the objects it refers
  // to still exist.
  std::optional<TestPage> page;
  std::optional<zqFindRegions> finder;
};

TEST_F(FindRegionsTest, TablesAndFiguresKnowWhatTheyLieIn) {
  Start(R"(
Page
  TextLine "Text" y100..180 x600..4500
  Image y1000..2000 x600..4500 @photo
  Table y1500..2500 x1000..2000
  Table y3000..4000 x600..4500
  Image y3100..3200 x700..900 @icon
  TextLine "Text" y5000..5080 x600..4500
  Table y5100..5200 x700..900
  TextLine "Text" y5300..5380 x600..4500)");
  Region({0, 200, 0, 5100});
  // Takes in the last two lines, with the third table between them at y5100..5200.
  const zqRegCandidate& last = Region({4900, 5400, 0, 5100});
  const zqGraphicElem &photo = Figure("photo"), &icon = Figure("icon");
  Finish();
  // The table begins inside the photo, at 1500 of 1000..2000, and ends 500 below it. That is
  // enough for the photo to become its parent.
  EXPECT_EQ(Table(0).hierParentFig, &photo);
  EXPECT_EQ(Table(0).hierLevel, 1);
  // The figure has grown over its table, the picture has not.
  EXPECT_EQ(photo.rect, zqRect(1000, 2500, 600, 4500));
  EXPECT_EQ((*page)["photo"]->GetOutline(zqPathVisible)->GetRect(), zqRect(1000, 2000, 600, 4500));
  // The icon lies wholly inside the second table, so it gets that table as its region and -1 in
  // place of a level.
  EXPECT_EQ(icon.parentRegion, &Table(1));
  EXPECT_EQ(icon.hierLevel, -1);
  EXPECT_EQ(Table(1).hierLevel, 0);
  EXPECT_EQ(Table(2).hierParentReg, &last);
}

TEST_F(FindRegionsTest, CandidatesAreMeasured) {
  Start(R"(
Page
  TextLine "a" y100..180 x600..4500
  TextLine "b" y200..280 x600..4000
  TextLine "c" y400..480 x600..3000
  TextLine "up" y1000..2000 x4600..4680 angle=90)");
  const zqRegCandidate& flush = Region({0, 500, 0, 4550});
  EXPECT_EQ(flush.complex.BoundRect(), zqRect(100, 480, 600, 4500));
  EXPECT_EQ(flush.lineBands, 3);
  // The gaps between the lines are 180..200 and 280..400; counted from zero, the second is number
  // 1.
  EXPECT_EQ(flush.crossGaps.GetSegm(1), zqSegm(280, 400));
  EXPECT_EQ(flush.avgThickness, 80);
  // All three lines start at 600, which gives the full 100. They end at 4500, 4000 and 3000, so
  // the ends score low.
  EXPECT_EQ(Alignment(flush).first, 100);
  EXPECT_LT(Alignment(flush).second, 50);
  // Of mixed directions the most frequent one makes the rows.
  const zqRegCandidate& mixed = Region({0, 6600, 0, 5100});
  EXPECT_EQ(mixed.commonOrientation, zqOrientMixed);
  EXPECT_EQ(mixed.domOrientation, 0);
  // The upright line counts among the lines but makes no row, hence four lines in three bands.
  EXPECT_EQ(mixed.lineCount, 4);
  EXPECT_EQ(mixed.lineBands, 3);
}

TEST_F(FindRegionsTest, JoinedCandidatesTouch) {
  Start(R"(
Page
  TextLine "a" y100..180 x600..2000
  TextLine "b" y300..380 x1000..3000
  TextLine "c" y600..680 x600..2000
  TextLine "d" y1000..1100 x600..3000
  TextLine "e" y1050..1200 x1000..2000)");
  zqRegCandidate &a = Region({0, 200, 0, 5100}), &b = Region({200, 400, 0, 5100}),
                 &c = Region({500, 700, 0, 5100});
  EXPECT_EQ(Combine(a, b, false), zqStatusOK);
  // The second candidate is used up: its lines go over to the first, which then has two.
  EXPECT_TRUE(b.IsDisabled());
  EXPECT_EQ(a.lineCount, 2);
  // The first piece is 1400 wide and 80 high. The second is 2000 wide and runs from 180, where the
  // first ends, to 380, which makes 200 instead of its own 80.
  EXPECT_EQ(a.complex.Area(), 1400u * 80 + 2000u * 200);  // the second piece reaches up to the first
  EXPECT_EQ(Combine(a, c, true), zqStatusOK);
  // Joined as a rectangle, the outline is the whole box around the lines: 100..680 by 600..3000.
  EXPECT_EQ(a.complex.Area(), 580u * 2400);
  // Of two that overlap, the outline holds both.
  zqRegCandidate &d = Region({1000, 1100, 0, 5100}), &e = Region({1050, 1200, 0, 5100});
  EXPECT_EQ(Combine(d, e, false), zqStatusOK);
  // The shared strip 1050..1100 counts once: 100 by 2400 for the first line, then only 1100..1200
  // by 1000 for what the second adds.
  EXPECT_EQ(d.complex.Area(), 100u * 2400 + 100u * 1000);
}

TEST_F(FindRegionsTest, StraysGoWhereTheyFitBest) {
  Start(R"(
Page
  Region y100..1000 x600..2400 @left
    TextLine "l" y100..1000 x600..2400
  Region y100..1000 x2600..4500 @right
    TextLine "r" y100..1000 x2600..4500
  TextLine "in the right one" y500..600 x2700..4000 @inside
  TextLine "below the left one" y1100..1200 x600..2000 @below)");
  // A line wholly inside a region scores 100. For the one below, 100 units away from the left
  // region, only the choice is checked and not the score.
  EXPECT_EQ(Best("inside"), std::pair((*page)["right"], 100));
  EXPECT_EQ(Best("below").first, (*page)["left"]);
}
