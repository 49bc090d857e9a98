/*
 * Runs steps of region finding on small pages written as text, and checks the candidates, tables
 * and figures that come out. The fixture parses the text, builds the state over it and takes it
 * through the first four steps. A test then adds what it needs by hand, calls the step in question
 * and reads the same state again, so Start has to come first. Rectangles are given as top, bottom,
 * left, right.
 */
#include "ks/regions/find_regions.h"

#include <gtest/gtest.h>

#include "foundation/list.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/complex_list.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "ks/regions/results/steps.h"
#include "ks/regions/tables_and_frames.h"
#include "model/cso.h"
#include "tests/model/page_text.h"

/// Reaches the steps of region finding that need more than a page: candidates and figures in a given state.
class FindRegionsTest : public testing::Test {
 protected:
  // The state is built over the page's root, so the page has to be made first. A failing ASSERT in
  // here ends this helper and not the test that called it.
  void Start(const std::string& text) {
    page.emplace(text);
    state.emplace(source, page->root.get());
    for (auto step : {&InitPage, &MakeTextLineArray, &GetPageInfo, &ExtractTables})
      ASSERT_EQ(step(*state), zqStatusOK);
  }

  /// A final region of the lines in a rectangle.
  zqRegCandidate& Region(const zqRect& rect) {
    zqTxtLnSelector selector;
    // Lines are picked by place alone, so a line that one candidate has already can go into
    // another as well.
    selector.rectToCheck = rect;
    selector.checkMode = 50;
    zqRegCandidate* made = nullptr;
    MakeRegAndPutInList(*state, state->complexList.get(), selector, &made, true);
    EXPECT_NE(made, nullptr);
    made->state = zqRegFinal;
    return *made;
  }

  zqGraphicElem& Figure(const char* name) {
    auto* figure = new zqGraphicElem;
    figure->cso = (*page)[name];
    figure->rect = *figure->cso->GetRect(zqPathVisible);
    figure->grType = zqGrFigure;
    figure->SetOutlineRect(figure->rect);
    figure->componentCount = 1;
    figure->id = state->nextGraphicId++;
    state->graphicList->Append(0, nullptr, figure, zqOwned);
    return *figure;
  }

  void Finish() {
    for (auto step : {&CreateFinalList, &CreateHierarchy}) ASSERT_EQ(step(*state), zqStatusOK);
  }

  zqRegCandidate& Table(int32_t n) {
    return *static_cast<zqRegCandidate*>(state->tableList->GetNth(n)->Private());
  }
  int16_t Combine(zqRegCandidate& a, zqRegCandidate& b, bool asRect) {
    return CombineRegns(*state, a, b, asRect);
  }
  std::pair<int32_t, int32_t> Alignment(const zqRegCandidate& c) { return {c.startAlign, c.endAlign}; }
  std::pair<zqCSO*, int32_t> Best(const char* line) {
    int32_t score = 0;
    zqCSO* best = FindBestParent(*state, {(*page)["left"], (*page)["right"]}, (*page)[line], &score);
    return {best, score};
  }

  // Destroyed in reverse order, so the state goes before the source and the page that it was built
  // from.
  std::optional<TestPage> page;
  zqFindRegions source{0, 0};
  std::optional<zqRegionPage> state;
};

TEST_F(FindRegionsTest, AWordThatRunsDownAmidTheTextIsReadWithIt) {
  std::string text = "Page\n";
  const auto line = [&](int32_t top, int32_t left, int32_t right, const std::string& more) {
    text += "  TextLine " + more + " y" + std::to_string(top) + ".." + std::to_string(top + 80) + " x" +
            std::to_string(left) + ".." + std::to_string(right) + "\n";
  };
  for (int32_t top = 1000; top < 4600; top += 100) {
    if (top == 2000) {
      line(top, 600, 2400, "\"Text\" font=Times");
      line(top, 2450, 2530, "\"\u6587\" font=Song mode=TbRl");
      line(top, 2600, 4500, "\"Text\" font=Times");
    } else {
      line(top, 600, 4500, "\"Text\" font=Times");
    }
  }
  line(5600, 4800, 4880, "\"\u6587\" font=Song mode=TbRl");  // far from all
  Start(text);
  EXPECT_EQ(state->lines[11].writingMode, zqWriteLrTb);
  EXPECT_EQ(state->lines.back().writingMode, zqWriteTbRl);
}

// The first table begins halfway down the photo and ends at 2500, so the figure that becomes its
// parent grows from 2000 to 2500. The third table, from 5100 to 5200, stands between the two lines
// of the last region and belongs to that.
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
  const zqRegCandidate& last = Region({4900, 5400, 0, 5100});
  const zqGraphicElem &photo = Figure("photo"), &icon = Figure("icon");
  Finish();
  EXPECT_EQ(Table(0).hierParentFig, &photo);
  EXPECT_EQ(Table(0).hierLevel, 1);
  // The figure has grown over its table, the picture has not.
  EXPECT_EQ(photo.rect, zqRect(1000, 2500, 600, 4500));
  EXPECT_EQ((*page)["photo"]->GetOutline(zqPathVisible)->GetRect(), zqRect(1000, 2000, 600, 4500));
  EXPECT_EQ(icon.parentRegion, &Table(1));
  EXPECT_EQ(icon.hierLevel, -1);
  EXPECT_EQ(Table(1).hierLevel, 0);
  EXPECT_EQ(Table(2).hierParentReg, &last);
}

// The region takes all four lines and spans 100 to 1080 by 1000 to 4600. The middle table lies
// wholly inside that rectangle and the outer two stick out at the sides, yet none of them gets it
// as a parent.
TEST_F(FindRegionsTest, TitlesThatReachOverSeveralTablesHoldNone) {
  Start(R"(
Page
  TextLine "Help" y100..180 x1000..1400
  TextLine "Commands" y100..180 x2600..3200
  TextLine "Packages" y100..180 x4100..4600
  Table y200..900 x600..1900
  Table y200..900 x2100..3300
  Table y200..900 x3500..4900
  TextLine "Settings" y1000..1080 x1000..1500)");
  Region({0, 1200, 0, 5100});
  Finish();
  for (int32_t i = 0; i < 3; ++i) EXPECT_EQ(Table(i).hierParentReg, nullptr) << i;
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
  // Gap 0 runs from 180 to 200, so index 1 is the wider gap above the third line.
  EXPECT_EQ(flush.crossGaps.GetSegm(1), zqSegm(280, 400));
  EXPECT_EQ(flush.avgThickness, 80);
  EXPECT_EQ(Alignment(flush).first, 100);
  EXPECT_LT(Alignment(flush).second, 50);
  // Of mixed directions the most frequent one makes the rows.
  const zqRegCandidate& mixed = Region({0, 6600, 0, 5100});
  EXPECT_EQ(mixed.commonOrientation, zqOrientMixed);
  EXPECT_EQ(mixed.domOrientation, 0);
  // The turned line is counted here but makes no band of its own.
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
  EXPECT_TRUE(b.IsDisabled());
  EXPECT_EQ(a.lineCount, 2);
  EXPECT_EQ(a.complex.Area(), 1400u * 80 + 2000u * 200);  // the second piece reaches up to the first
  EXPECT_EQ(Combine(a, c, true), zqStatusOK);
  EXPECT_EQ(a.complex.Area(), 580u * 2400);
  // Of two that overlap, the outline holds both.
  zqRegCandidate &d = Region({1000, 1100, 0, 5100}), &e = Region({1050, 1200, 0, 5100});
  EXPECT_EQ(Combine(d, e, false), zqStatusOK);
  // The second adds just the strip that sticks out below the first, 1100 to 1200 at a width of
  // 1000; what they share is counted once.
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
  EXPECT_EQ(Best("inside"), std::pair((*page)["right"], 100));
  EXPECT_EQ(Best("below").first, (*page)["left"]);
}

TEST_F(FindRegionsTest, TextInAFrameCountsAsOne) {
  Start(R"(
Page
  TextLine "Main text" y600..680 x600..4500
  TextLine "and more of it" y700..780 x600..4500
  TextLine "In a frame" y1000..1080 x1000..3000
  TextLine "Also there" y1100..1180 x1000..3000
  TextLine "Turned" y1000..1400 x3100..3180 angle=90)");
  // The list holds the address of this local without owning it, so assigning another rectangle
  // further down changes what the state sees.
  zqComplex frame;
  frame = zqRect(950, 1450, 950, 3250);
  zqList frames;
  frames.Append(0, nullptr, &frame, zqNotOwned);
  state->frameList = &frames;
  // The turned line gives the page a second part. It stands in the frame, so once the framed lines
  // are known the rest runs in one direction and makes a single part.
  EXPECT_EQ(state->pagePartCount, 2);
  EXPECT_EQ(InitFrames(*state), zqStatusOK);
  EXPECT_EQ(MakeHomogeneousParts(*state), zqStatusOK);
  EXPECT_EQ(state->pagePartCount, 1);

  // The profile of the main text leaves the frame out, unless two thirds of the lines stand there.
  zqHistogram profile;
  int32_t counted, all;
  EXPECT_EQ(MakeDominantTextXHist(*state, zqTxtLnSelector(), profile, &counted, &all), zqStatusOK);
  // Three of the five lines are framed, 60 percent and thus under two thirds, so the two outside
  // are counted.
  EXPECT_EQ(std::pair(counted, all), std::pair(2, 5));
  EXPECT_EQ(profile.TotalRange(), zqSegm(600, 4500));
  // This frame takes in the line at 700 too. Four of five is 80 percent, so all lines count; the
  // total may be left out by passing null.
  frame = zqRect(690, 1450, 500, 4600);
  MakeDominantTextXHist(*state, zqTxtLnSelector(), profile, &counted, nullptr);
  EXPECT_EQ(counted, 5);

  zqUniformPart part;
  part.orientation = part.writingMode = 0;
  EXPECT_EQ(CopyFramedRegsToComplexList(*state, part), zqStatusOK);
  const auto& copy = *static_cast<zqRegCandidate*>(state->complexList->GetNth(0)->Private());
  // These are the three lines of the first frame, the turned one included although the part has
  // orientation 0. The rectangle set since then holds four.
  EXPECT_EQ(copy.lineCount, 3);
  EXPECT_EQ(copy.state, zqRegFinal);
}

TEST_F(FindRegionsTest, HeadsAndFeetAreMarked) {
  Start(R"(
Page 5000x6000
  TextLine "Head" y100..180 x600..4500
  TextLine "Text" y1000..1080 x600..4500
  TextLine "Foot" y5800..5880 x600..4500)");
  const zqRegCandidate &head = Region({0, 200, 0, 5000}), &text = Region({900, 1100, 0, 5000}),
                       &foot = Region({5700, 5900, 0, 5000});
  EXPECT_EQ(SeparatePageHeaderFooter(*state), zqStatusOK);
  EXPECT_EQ(head.headerFooter, -1);
  EXPECT_EQ(text.headerFooter, 0);
  EXPECT_EQ(foot.headerFooter, 1);
}

// At a height of 1100 the width has to reach 1700, about 1.55 to 1. With true as the second
// argument the shape is not enough: there must also be separators that nothing crosses, here from
// 800 to 900 round the middle at 850.
TEST_F(FindRegionsTest, FacingPagesHaveAGapInTheMiddle) {
  Start("Page\n  TextLine \"Text\" y100..180 x600..4500");
  state->pageRect = zqRect(0, 1100, 0, 1699);
  EXPECT_FALSE(PossibleDoublePage(*state, false));
  state->pageRect.right = 1700;
  EXPECT_TRUE(PossibleDoublePage(*state, false));
  EXPECT_FALSE(PossibleDoublePage(*state, true));
  zqColSepar gap;
  gap.position = {800, 900};
  gap.extent = {100, 1000};
  gap.correctedEnds = {300, 1000};
  state->pageSeparators.assign(2, gap);
  EXPECT_TRUE(PossibleDoublePage(*state, true));

  // The gaps reach as far as the longest of those that were cut short.
  state->pageSeparators[1].correctedEnds = {200, 900};
  zqRect bounds;
  zqHistogram unsure;
  zqSegm ends;
  // Both gaps are cut short at the top, and the one that reaches higher decides: 200, not 300. At
  // the bottom the first still has its full extent of 1000, so 900 comes from the second, which is
  // cut there. The bounds keep the uncut extent.
  EXPECT_TRUE(CalcSeparatorsEnds(*state, bounds, unsure, ends));
  EXPECT_EQ(ends, zqSegm(200, 900));
  EXPECT_EQ(bounds, zqRect(100, 1000, 800, 900));
  for (zqColSepar& crossed : state->pageSeparators) crossed.valley = 1;
  EXPECT_FALSE(PossibleDoublePage(*state, true));
}
