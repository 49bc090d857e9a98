#include <gtest/gtest.h>

#include "foundation/polygon.h"
#include "ks/regions/captions/caption_text.h"
#include "ks/regions/captions/captions.h"
#include "ks/regions/captions/parse_labels.h"
#include "ks/regions/captions/select_labels.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_overlap.h"
#include "ks/regions/figures/figure_parent.h"
#include "ks/regions/figures/figure_tables.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/figures/steps.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/results/steps.h"
#include "ks/tables/grid/prototype.h"
#include "tests/ks/regions/cuts/cut_page.h"

namespace {

// The rectangles are added one by one and may overlap, as the two arms of an L do in their corner.
zqComplex AreaOf(std::initializer_list<zqRect> rects) {
  zqComplex area;
  for (const zqRect& rect : rects) area += rect;
  return area;
}

// Puts the candidate into regionList, the list of which the tests count the lines. Without a rect
// the region takes the lines of the whole page, as the counts of ten under Reconciling show.
zqRegCandidate& Final(CutPage& p, const zqRect& rect = {}) {
  return p.Candidate(rect, p.page.regionList.get());
}

// std::ranges::count returns a wider signed type, hence the cast.
int32_t LinesIn(const CutPage& p, const zqGraphicElem& figure) {
  return static_cast<int32_t>(std::ranges::count(p.page.lines, figure.id, &zqTxtLn::figureNumb));
}

/// The lines in a rectangle as a flow.
void Flow(CutPage& p, const zqRect& rect) {
  zqTxtLnSelector selector;
  selector.rectToCheck = rect;
  selector.checkMode = 50;
  zqRegCandidate* flow = nullptr;
  MakeRegAndPutInList(p.page, p.page.flowList.get(), selector, &flow, false);
  // A failed ASSERT leaves just this helper; the test that called it goes on.
  ASSERT_NE(flow, nullptr);
  // The selection leaves the flow's number in mark. The lines become members of the flow by the
  // copy into flowNumb.
  for (zqTxtLn& line : p.page.lines) {
    if (line.mark == flow->number) line.flowNumb = flow->number;
  }
}

TEST(FigureShapes, PercentagesHoldOnLargeSheets) {
  int32_t percent = 0;
  // 13200 * 10200 is 134,640,000 and fits into 32 bits, but a hundred times that is 13,464,000,000
  // and does not. The percentage has to come out right all the same.
  EXPECT_TRUE(ComplexIsCompact(AreaOf({{0, 13200, 0, 10200}}), percent));
  EXPECT_EQ(percent, 100);
  // A whole of zero gives 0 and no division.
  EXPECT_EQ(SafePercentCalc(5, 0), 0);
  EXPECT_EQ(SafePercentCalc(1, 3), 33);
  // Both numbers are beyond 32 bits. The exact share is 50 and the expected one 49, so a bound
  // that is compared with such a percentage has to bear a point less.
  EXPECT_EQ(SafePercentCalc(5'000'000'000, 10'000'000'000), 49);
}

TEST(FigureShapes, AFigureRoundTheTextDoesNotOverlapIt) {
  CutPage p(At("Image", {0, 6000, 0, 5000}, "@art") + Lines(1000, 10, 400, 4400));
  const zqRegCandidate& text = Final(p);
  zqGraphicElem& art = p.Element("art", zqGrFigure);
  // Down the left side and along the foot, over a tenth of the text; then over nearly half.
  art.outline = AreaOf({{0, 6000, 0, 800}, {5500, 6000, 0, 5000}});
  // The text runs from 400 to 4400 and ends at 1980, so the foot at 5500 does not meet it and the
  // side arm alone counts. Up to 800 the arm covers 400 of 4000, or 10 percent; up to 2200 it
  // covers 1800, or 45 percent.
  int32_t covered = 0;
  EXPECT_EQ(L_ShapedFigureAroundTextReg(p.page, art.outline.GetComplex(), text, covered), 82);
  EXPECT_FALSE(FigOverlapsReg(p.page, art, text, true));
  art.outline = AreaOf({{0, 6000, 0, 2200}, {5500, 6000, 0, 5000}});
  EXPECT_TRUE(FigOverlapsReg(p.page, art, text, true));
}

// The two images form an L, whose free corner is 1000 to 2600 by 1000 to 3000. With lines in that
// corner the outline has to leave it out; with the lines at 4000 a plain rectangle will do. The
// bounding rectangle is the same in both cases, so IsRect is what tells them apart.
TEST(FigureShapes, TheOutlineFollowsTheShapesOnlyWhereTextComesBetween) {
  for (const bool textInCorner : {false, true}) {
    CutPage p(At("Image", {1000, 3000, 600, 1000}, "@side") + At("Image", {2600, 3000, 1000, 3000}, "@foot") +
              Lines(textInCorner ? 1200 : 4000, 3, 1200, 2800));
    zqGraphicElem& figure = p.Element("side", zqGrFigure);
    MergeGrElems(p.page, p.Element("foot", zqGrFigure), figure);
    ASSERT_EQ(CalcFigureOutline(p.page, figure), zqStatusOK);
    EXPECT_EQ(figure.outline.GetRect(), zqRect(1000, 3000, 600, 3000));
    EXPECT_EQ(figure.outline.IsRect(), !textInCorner);
  }
}

// The first rectangle reaches 80 past the left side of the separator, 2500 - 2420, and obstructs
// it; the second reaches 79 and does not. The third is far wider but starts at 999, one above the
// separator's top at 1000, so it goes past the end and does not count.
TEST(FigureColumns, ObstructsOnlyBetweenTheEndsOfASeparator) {
  CutPage p(Lines(600, 4));
  p.Separator({2500, 2600}, {1000, 5000}, 100);
  const struct {
    zqRect rect;
    int32_t obstructed;
  } cases[] = {{{2000, 3000, 2420, 2680}, 1}, {{2000, 3000, 2421, 2680}, 0}, {{999, 3000, 600, 4500}, 0}};
  for (const auto& c : cases)
    EXPECT_EQ(RectObstructsSeparators(p.page, c.rect, p.page.pageSeparators), c.obstructed) << c.rect.left;
}

// The wide picture laps 50 over the text of the left column, crosses the gutter and fills the
// right column from 2700 to 4500, so it gets number 1. The narrow one takes 500 of the 1800 of
// that column and keeps -1, which means no column.
TEST(FigureColumns, AFigureThatFillsAColumnGetsItsNumber) {
  CutPage p(Lines(600, 10, 600, 2400) + Lines(600, 10, 2700, 4500) +
            At("Image", {1500, 2500, 2350, 4500}, "@wide") + At("Image", {700, 900, 3000, 3500}, "@narrow"));
  // The two halves of a page 5100 wide become columns 0 and 1, and nextColumnNumber has to follow
  // the last number given.
  for (int32_t column : {0, 1}) Final(p, {0, 6600, 2550 * column, 2550 * (column + 1)}).columnNumb = column;
  p.page.nextColumnNumber = 2;
  // The margins are entered like the gutter, so each column has a separator on both sides.
  for (const zqSegm gutter : {zqSegm(0, 600), zqSegm(2400, 2700), zqSegm(4500, 5100)})
    p.page.completeSeparators.emplace_back(true, gutter, zqSegm(0, 6600)).valid = true;
  zqGraphicElem &wide = p.Element("wide", zqGrFigure), &narrow = p.Element("narrow", zqGrFigure);
  wide.hierLevel = narrow.hierLevel = 0;
  int32_t count = 0;
  AttachFiguresToColumns(p.page, zqGrFigure, count);
  EXPECT_EQ(wide.columnNumber, 1);
  EXPECT_EQ(narrow.columnNumber, -1);
}

// The two pieces are joined in both cases. A line at 1400 between them makes the result
// zqGrDifficult; a line at 3000, below both, leaves it a figure.
TEST(Certification, PiecesOfOnePathAreDifficultOnlyWithTextBetween) {
  for (const bool textBetween : {false, true}) {
    CutPage p(At("Image", {1000, 2000, 600, 4500}, "@path") +
              Lines(textBetween ? 1400 : 3000, 1, 2000, 3000));
    zqGraphicElem* pieces[2];
    for (int32_t i : {0, 1}) {
      pieces[i] = &p.Element("path", zqGrFigure);
      pieces[i]->splitFrom = i;
      // Both elements come from the same object, so rect and location have to be cut down to its
      // two ends, 600 to 1100 and 4000 to 4500. Otherwise there would be no space between them.
      pieces[i]->location = pieces[i]->rect = zqRect(1000, 2000, 600 + 3400 * i, 1100 + 3400 * i);
    }
    bool changed = false;
    ResolveSiblingGraphElems(p.page, changed);
    EXPECT_EQ(pieces[0]->componentCount, 2);
    EXPECT_EQ(pieces[0]->grType, textBetween ? zqGrDifficult : zqGrFigure);
  }
}

// Text on both sides of a separator runs over the picture. Four rows, eight lines in the two
// columns, still leave it a figure; with five rows, ten lines, it becomes zqGrTextBox. The element
// starts as zqGrOther, so either type is set by CertifyFigures.
TEST(Certification, APictureBehindBothColumnsIsNoFigure) {
  for (const int32_t rows : {4, 5}) {
    CutPage p(At("Image", {1000, 2000, 600, 4500}, "@mark") + Lines(1100, rows, 700, 2400) +
              Lines(1100, rows, 2700, 4400));
    p.Separator({2400, 2700}, {600, 6000}, 100);
    zqGraphicElem& mark = p.Element("mark", zqGrOther);
    ASSERT_EQ(CertifyFigures(p.page), zqStatusOK);
    EXPECT_EQ(mark.grType, rows == 5 ? zqGrTextBox : zqGrFigure);
  }
}

// The region holds both blocks of lines and the gap between them, where two of the pictures stand.
// The middle one has the region as its parent. The one at the left has it just when the last
// argument is true. The third starts at 4000, after the region's end at 2980, and has none.
TEST(FigureParent, IsTheRegionAroundUnlessALargePictureStandsAtItsSide) {
  CutPage p(Lines(600, 5) + Lines(2500, 5) + At("Image", {1200, 2400, 2000, 3000}, "@middle") +
            At("Image", {1200, 2400, 600, 1600}, "@side") + At("Image", {4000, 5000, 600, 4500}, "@below"));
  const zqRegCandidate& text = Final(p);
  zqGraphicElem& side = p.Element("side", zqGrFigure);
  EXPECT_EQ(FindFigureParent(p.page, p.Element("middle", zqGrFigure), false), &text);
  EXPECT_EQ(FindFigureParent(p.page, side, false), nullptr);
  EXPECT_EQ(FindFigureParent(p.page, side, true), &text);
  EXPECT_EQ(FindFigureParent(p.page, p.Element("below", zqGrFigure), false), nullptr);
}

TEST(Reconciling, AFigureTakesTheTextOnIt) {
  // The lines run from 1000 to 1980. A figure down to 1290 takes those at 1000, 1100 and 1200, as
  // the last of them ends at 1280. One from 1190 to 1490 covers three lines too, but has text of
  // the same region above and below it and takes none.
  const struct {
    zqRect figure;
    int32_t taken;
    Counts left;
  } cases[] = {{{900, 2100, 500, 4600}, 10, {}},     // all of a region
               {{500, 1290, 500, 4600}, 3, {7}},     // its first lines
               {{1190, 1490, 600, 4500}, 0, {10}},   // none of a region that holds it
               {{3000, 4000, 600, 4500}, 0, {10}}};  // apart
  for (const auto& c : cases) {
    CutPage p(At("GraphicRect", c.figure, "fill=red @box") + Lines(1000, 10));
    Final(p);
    const zqGraphicElem& figure = p.Element("box", zqGrFigure);
    bool changed = false;
    ASSERT_EQ(ReconcileRegsAndFigures(p.page, changed), zqStatusOK);
    EXPECT_EQ(LinesIn(p, figure), c.taken) << c.figure.top;
    EXPECT_EQ(changed, c.taken > 0);
    // A region that loses all its lines has to leave the list and not stay there with a count of
    // 0, hence {} for the first case.
    EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), c.left);
  }
}

TEST(Reconciling, AFigureInARegionGivesBackLinesBesideItsDrawing) {
  CutPage p(Lines(600, 3) + At("Image", {1000, 2000, 600, 2000}, "@photo") + Lines(1500, 1, 700, 1500) +
            Lines(2100, 1));
  zqGraphicElem& figure = p.Element("photo", zqGrFigure);
  // The parent region stops at 900 and so starts with the three lines above the photo.
  figure.parentRegion = &Final(p, {0, 900, 0, 5100});
  figure.hierLevel = 1;
  int32_t figures = 0, lines = 0;
  for (int32_t line : {3, 4}) AttachOneTextLineToFigure(p.page, figure, line, lines);
  UpdateEnclosedFigures(p.page, figures, lines);
  EXPECT_EQ(p.page.lines[3].figureNumb, figure.id);
  EXPECT_EQ(p.page.lines[4].regionNumb, figure.parentRegion->number);
}

// The loose line starts at 1900 and laps 100 over the region's second line, which ends at 2000. It
// raises the count from three to four and moves the right edge from 2000 to 3000. The line at 3000
// touches nothing and keeps -1.
TEST(Reconciling, FugitiveLinesGoToTheRegionThatTheyTouch) {
  CutPage p(Lines(600, 3, 600, 2000) + Line({700, 780, 1900, 3000}) + Lines(3000, 1));
  const zqRegCandidate& region = Final(p, {0, 1000, 0, 2000});
  CatchFugitiveLines(p.page);
  EXPECT_EQ(std::ranges::count(p.page.lines, region.number, &zqTxtLn::regionNumb), 4);
  EXPECT_EQ(region.complex.BoundRect().right, 3000);
  EXPECT_EQ(p.page.lines.back().regionNumb, -1);
}

// The first line is wholly on the element. The second, from 2600 to 3400, is half on it, as the
// right edge is at 3000. An image takes just the first, a figure takes both, and either way the
// element ends as zqGrFigure.
TEST(FigureText, APictureAsksMoreOfItsLabelsThanADrawing) {
  for (const int32_t kind : {zqGrImage, zqGrFigure}) {
    CutPage p(At("Image", {1000, 3000, 1000, 3000}, "@art") + Line({1500, 1580, 1500, 2000}) +
              Line({2000, 2080, 2600, 3400}) + Lines(3500, 2));
    zqGraphicElem& figure = p.Element("art", kind);
    EXPECT_EQ(AttachTextLinesToAllFigures(p.page, p.page.graphicList.get(), kind, true, nullptr),
              kind == zqGrImage ? 1 : 2);
    EXPECT_EQ(figure.grType, zqGrFigure);
  }
}

// Both elements have the same place, so the line fits either, and the first to ask gets it.
TEST(FigureText, OnlyForceTakesALineFromAnotherFigure) {
  CutPage p(At("Image", {1000, 3000, 1000, 3000}, "@art") + Line({1500, 1580, 1500, 2000}));
  zqGraphicElem &first = p.Element("art", zqGrFigure), &second = p.Element("art", zqGrFigure);
  EXPECT_EQ(AttachTextLinesToThisFigure(p.page, first, false), 1);
  AttachTextLinesToThisFigure(p.page, second, false);
  EXPECT_EQ(LinesIn(p, first), 1);
  // The call returns 0 although the line changes hands. The return value thus does not tell of a
  // line taken from another figure; figureNumb does.
  EXPECT_EQ(AttachTextLinesToThisFigure(p.page, second, true), 0);
  EXPECT_EQ(LinesIn(p, second), 1);
}

// GetCaptionWords splits the text and succeeds for each of these cases; the verdict is left to
// IsLabel. A word with a number is not enough, as "June 1-2" shows. A letter may stand for the
// number, as in "Table B", but not after any word: "Plan A" fails.
TEST(Captions, BeginWithAWordAndANumber) {
  const std::pair<const char*, bool> cases[] = {{"Figure 1 A lock", true}, {"Fig. 1.2: A lock", true},
                                                {"Table B: Costs", true},  {"Plan A fails", false},
                                                {"Since 1999 we", false},  {"June 1-2 at noon", false},
                                                {"12 13 14", false},       {"> 12 rows", false}};
  zqTmpStr<char> word, number;
  for (const auto& [text, expected] : cases) {
    ASSERT_TRUE(zqParseLabelKS::GetCaptionWords(text, word, number));
    EXPECT_EQ(zqSelectLabelKS::IsLabel(word, number), expected) << text;
  }
  // The full-width stop ends the number, and text has to follow it: without its last character the
  // same string is no caption.
  ASSERT_TRUE(zqParseLabelKS::GetCaptionWordsCJK(L"\u56F31-2\uFF0E\u6C34", word, number));
  EXPECT_STREQ(number, "1-2");
  EXPECT_FALSE(zqParseLabelKS::GetCaptionWordsCJK(L"\u56F31-2\uFF0E", word, number));
}

// The first case is the measure and the others change one thing: a gap of 161 in place of 50,
// seven rows in place of two, a rule at 2020 in between, or a second flow under the same photo,
// where neither is chosen.
TEST(Captions, AreTheOnlyShortFlowJustUnderAFigure) {
  const struct {
    const char* what;
    int32_t top, rows;
    bool rule, second;
    int32_t taken;
  } cases[] = {{"caption", 2050, 2, false, false, 2},
               {"too far", 2161, 2, false, false, 0},
               {"too long", 2050, 7, false, false, 0},
               {"behind a rule", 2050, 2, true, false, 0},
               {"one of two", 2050, 2, false, true, 0}};
  for (const auto& c : cases) {
    // The rule is on the page in all cases, but it becomes an element, and so keeps the caption
    // away, just where c.rule is set. c.second serves as a number of rows, 0 or 1.
    CutPage p(At("Image", {1000, 2000, 600, 2400}, "@photo") +
              At("HorzLine", {2020, 2024, 600, 2400}, "@rule") + Lines(c.top, c.rows, 600, 1400) +
              Lines(c.top, c.second, 1600, 2400) + Lines(1000, 16, 2700, 4500));
    p.Candidate();
    Flow(p, {2000, 3000, 0, 1500});
    if (c.second) Flow(p, {2000, 3000, 1500, 2500});
    const zqGraphicElem& photo = p.Element("photo", zqGrImage);
    if (c.rule) p.Element("rule", zqGrHorzLine);
    EXPECT_EQ(AttachCaptions(p.page, p.page.complexList.get()), c.taken) << c.what;
    // The two rows start at 2050 and 2150, so the photo's rectangle has to grow to 2150 + 80 =
    // 2230 to take them in.
    EXPECT_EQ(photo.rect.bottom, c.taken > 0 ? 2230 : 2000) << c.what;
  }
}

TEST(Captions, AFigureThatIsAPolygonKeepsItsShape) {
  // The flag is static and would reach into later tests. The destructor clears it even when an
  // ASSERT leaves the test early; declared first, the guard also outlives the page.
  struct PolygonsAllowed {
    PolygonsAllowed() { zqOutline::allowPolygon = true; }
    ~PolygonsAllowed() { zqOutline::allowPolygon = false; }
  } allowed;
  // A triangle with a label on it, text in the corner that it leaves free, a credit under its left half, and
  // then the caption.
  CutPage p(At("Image", {1000, 3000, 600, 2600}, "@art") + Line({2700, 2780, 700, 1200}) +
            Line({1100, 1180, 1800, 2500}) + Line({3020, 3100, 600, 1600}) + Line({3200, 3280, 600, 2600}));
  // 0 starts at 1000, 600, 1 draws to 3000, 2600 and on to 3000, 600, and 6 closes the shape. At
  // height y the triangle reaches from 600 to y - 400: to 2300 at 2700, past the label, but to 780
  // at 1180, short of the text in the corner at 1800.
  const int32_t triangle[] = {0, 1000, 600, 1, 3000, 2600, 1, 3000, 600, 6};
  zqOutline& drawn = *p.tree["art"]->GetOutline(zqPathVisible);
  ASSERT_EQ(drawn.CalculateFromData(std::size(triangle), triangle, true, -1, false, false), zqStatusOK);
  zqGraphicElem& art = p.Element("art", zqGrFigure);
  art.outline = drawn;
  art.outlineSet = true;
  // The flags are cleared first, so that -1 below means that the line does not touch the shape.
  ClearTextFigureOverlapFlags(p.page);
  GraphicsToTextRelation(p.page, &art);
  EXPECT_EQ(p.page.lines[0].intersFigure, art.id);
  // This line is within the figure's rectangle but outside the triangle, so the shape has to
  // decide.
  EXPECT_EQ(p.page.lines[1].intersFigure, -1);

  p.Candidate();
  p.Separator({1500, 1600}, {500, 5000}, 100);
  EXPECT_EQ(FindFiguresAcrossColumns(p.page, p.page.complexList.get(), nullptr), 1);

  // The flow starts at 3150 and so leaves out the credit, which ends at 3100. The caption moves
  // alone, with the credit between it and the triangle.
  Flow(p, {3150, 3300, 0, 3000});
  EXPECT_EQ(MoveFlowTextToFigure(p.page, *zqCandidates(p.page.flowList.get()).begin(), art), 1);
  EXPECT_EQ(art.rect, zqRect(1000, 3280, 600, 2600));
  // The outline has to get from the triangle's foot at 3000 to the caption at 3200 without
  // touching the credit, which runs from 600 to 1600. The link therefore has to pass to the right
  // of 1600.
  EXPECT_TRUE(art.outline & p.page.lines[3].CombinedFrame());
  EXPECT_FALSE(art.outline & p.page.lines[1].CombinedFrame());
  EXPECT_FALSE(art.outline & p.page.lines[2].CombinedFrame()) << "the bridge passes the credit";
}

// One flow holds the captions of both pictures and must not go to either as a whole. The line at
// 1850 belongs to the first, those at 2850 and 2950 to the second.
TEST(Captions, AFlowThroughStackedFiguresIsCutAtEach) {
  CutPage p(At("Image", {1000, 1800, 600, 2400}, "@a") + Lines(1850, 1, 600, 2000) +
            At("Image", {2000, 2800, 600, 2400}, "@b") + Lines(2850, 2, 600, 2000) +
            Lines(1000, 16, 2700, 4500));
  p.Candidate();
  // The right bound of 2500 keeps the text column at 2700 out of the flow.
  Flow(p, {0, 6600, 0, 2500});
  const zqGraphicElem &a = p.Element("a", zqGrImage), &b = p.Element("b", zqGrImage);
  AttachCaptions(p.page, p.page.complexList.get());
  EXPECT_EQ(LinesIn(p, a), 1);
  EXPECT_EQ(LinesIn(p, b), 2);
}

// The caption crosses the gutter between 2400 and 2700 and lies 50 below both pictures. As it
// belongs to the whole row, the second picture is merged into the first, which then has two
// components and the line.
TEST(Captions, OneAcrossTheGutterJoinsThePicturesOfItsRow) {
  CutPage p(Lines(600, 8, 600, 2400) + Lines(600, 8, 2700, 4500) +
            At("Image", {1500, 2500, 1900, 3300}, "@a") + At("Image", {1500, 2500, 3400, 4500}, "@b") +
            Lines(2550, 1, 2300, 4500));
  p.Candidate();
  Flow(p, {2500, 3000, 0, 5100});
  p.Separator({2400, 2700}, {600, 6000}, 100).valley = 1;
  const zqGraphicElem& a = p.Element("a", zqGrFigure);
  p.Element("b", zqGrImage);
  EXPECT_EQ(AttachCaptions(p.page, p.page.complexList.get()), 1);
  EXPECT_EQ(a.componentCount, 2);
  EXPECT_EQ(LinesIn(p, a), 1);
}

// The first line is 20 below the photo in both cases. What differs is the space under it, from
// 2100 to the body: 20 or 280. The wide space makes it a caption; with the narrow one it stays the
// beginning of the region.
TEST(Captions, TheFirstLineOfARegionIsOneWhenItIsSetOff) {
  for (const int32_t body : {2120, 2380}) {
    CutPage p(At("Image", {600, 2000, 600, 4500}, "@photo") + Lines(2020, 1, 600, 2500) + Lines(body, 10));
    Final(p);
    const zqGraphicElem& photo = p.Element("photo", zqGrFigure);
    int32_t count = 0;
    bool changed = false;
    ASSERT_EQ(PostProcessFigures(p.page, count, changed), zqStatusOK);
    EXPECT_EQ(LinesIn(p, photo), body > 2200 ? 1 : 0);
  }
}

TEST(BirdsEye, ABandTakesItsRowOfLabelsAndFiguresCloseBy) {
  const struct {
    // The second figure joins at 200 from the first, 2400 to 2600, but not at 800. The line of
    // labels is taken at 10 below the figures and not at 200. In the third case it is close
    // enough, but it runs to 4400, far past the first figure's edge at 2400, and stays out when
    // the second has not joined.
    int32_t labelTop, secondLeft, lines, components;
  } cases[] = {{2010, 2600, 1, 2}, {2200, 2600, 0, 2}, {2010, 3200, 0, 1}};
  for (const auto& c : cases) {
    CutPage p(At("GraphicRect", {1000, 2000, 600, 2400}, "fill=red @a") +
              At("GraphicRect", {1000, 2000, c.secondLeft, 4500}, "fill=red @b") +
              Lines(c.labelTop, 1, 700, 4400) + Lines(3000, 6));
    Final(p);
    const zqGraphicElem& a = p.Element("a", zqGrFigure);
    p.Element("b", zqGrFigure);
    bool changed = false;
    int32_t lines = 0;
    BirdViewFiguresCorrection(p.page, changed, lines, nullptr);
    EXPECT_EQ(lines, c.lines) << c.labelTop << " " << c.secondLeft;
    EXPECT_EQ(a.componentCount, c.components) << c.labelTop << " " << c.secondLeft;
  }
}

// The table is given up in both cases and has to vanish from the page's list and from the tree
// alike. If a rectangle is drawn, the box becomes a figure and the line belongs to it; if not, the
// line has no figure.
TEST(FigureTables, ABoxRoundOneLineIsNoTable) {
  for (const bool drawn : {true, false}) {
    CutPage p(At("Table", {1000, 1400, 600, 2000}) + "  " + Line({1100, 1180, 700, 1500}) +
              (drawn ? "  " + At("GraphicRect", {1000, 1400, 600, 2000}, "stroke=black") : ""));
    int32_t converted = 0, lines = 0;
    ASSERT_EQ(ReevaluateTables(p.page, converted, lines), zqStatusOK);
    EXPECT_EQ(std::pair(converted, lines), std::pair(1, 1));
    EXPECT_EQ(p.page.tableList->GetCount(), 0u);
    EXPECT_FALSE(p.tree.root->HasKidsOfType(zqTypeTable));
    // IsFree holds even where the line belongs to the box, so it does not mean that figureNumb is
    // -1.
    EXPECT_TRUE(p.page.lines[0].IsFree());
    EXPECT_EQ(p.page.lines[0].figureNumb, drawn ? 0 : -1);
  }
}

// The two tables differ in formConfidence alone, and one becomes a table prototype, the other a
// frame. The bound thus lies between 50 and 51.
TEST(FigureTables, DoubtfulTablesAreFormsOrFramesOnce) {
  CutPage p(Lines(600, 2));
  zqList doubtful;
  for (const uint16_t form : {uint16_t{50}, uint16_t{51}}) {
    auto table = std::make_unique<zqTblPrototype>(zqRect(1000, 2000, 600, 4500));
    table->innerRect = zqRect(1010, 1990, 610, 4490);
    table->formConfidence = form;
    StoreTablePrototypeInList(std::move(table), doubtful);
  }
  p.page.lowConfTables = &doubtful;
  int32_t frames = 0, kept = 0;
  // The step runs twice over the same list. The second pass must not add the tables again, so both
  // counts stay at 1.
  for (int layer = 0; layer < 2; ++layer) ASSERT_EQ(ConvertLowConfTables(p.page, frames, kept), zqStatusOK);
  EXPECT_EQ(p.page.tablePrototypes->GetCount(), 1u);
  ASSERT_EQ(p.page.frameList->GetCount(), 1u);
  // The frame is the ring between rect and innerRect, 10 wide on each side, and is kept as four
  // pieces. The ASSERT above guards the access to Head().
  EXPECT_EQ(static_cast<zqComplex*>(p.page.frameList->Head()->Private())->GetNumberOfEntries(), 4);
}

// Rules above and below two columns of ten lines may look like a table. Without a picture the
// twenty lines become one region, and the figure, left with nothing but its rules, becomes
// zqGrArtifact. With a photo among its parts it stays a figure and no region is made.
TEST(FigureTables, RulesRoundColumnsOfTextAreARegion) {
  for (const bool picture : {false, true}) {
    const zqRect rules[] = {{950, 954, 600, 4500}, {2050, 2054, 600, 4500}};
    CutPage p(At("HorzLine", rules[0], "@top") + At("HorzLine", rules[1], "@foot") +
              At("Image", {1000, 2000, 4000, 4500}, "@photo") + Lines(1000, 10, 600, 1500) +
              Lines(1000, 10, 2500, 3500));
    // The rules are needed twice: as ruling lines of the page here, and as elements of the figure
    // below.
    for (const zqRect& rule : rules) p.RulingLine(rule);
    zqGraphicElem& figure = p.Element("top", zqGrFigure);
    AddGrElem(p.page, figure, p.Element("foot", zqGrHorzLine));
    // The photo is on the page in both cases, but it is a part of the figure just in this one.
    if (picture) AddGrElem(p.page, figure, p.Element("photo", zqGrImage));
    figure.hierLevel = 0;
    int32_t count = 0;
    for (int32_t line = 0; line < 20; ++line) AttachOneTextLineToFigure(p.page, figure, line, count);
    ASSERT_EQ(ConvertTableTypeFiguresIntoRegions(p.page, count), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(p.page.regionList.get()), picture ? Counts() : Counts{20});
    EXPECT_EQ(figure.grType, picture ? zqGrFigure : zqGrArtifact);
  }
}

}  // namespace
