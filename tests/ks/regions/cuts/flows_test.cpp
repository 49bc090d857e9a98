/*
 * Checks how lines are strung into text flows and how some flows are then made into regions or
 * columns of their own. Each test puts the lines into candidates, makes the flows and, for the
 * conversions, runs one of them and looks at how the candidates are divided. The order is fixed:
 * candidates and graphic elements come first, then flows, then the conversion that reads them. A
 * line carries a region number and a flow number side by side, so the same lines can be counted in
 * both lists.
 */
#include "ks/regions/flows/flow_builder.h"
#include "ks/regions/flows/flow_regions.h"
#include "ks/regions/flows/flow_relations.h"
#include "tests/ks/regions/cuts/cut_page.h"

namespace {

// A failure is recorded but does not stop the test, so the checks after it still run.
void MakeFlows(CutPage& p) { EXPECT_EQ(MakePageTextFlows(p.page), zqStatusOK); }

TEST(Flows, FollowTheOrderOfWriting) {
  std::string rowByRow, upwards;
  for (int32_t y = 1000; y < 2000; y += 100) rowByRow += Lines(y, 1, 600, 2400) + Lines(y, 1, 2700, 4500);
  for (int32_t y = 5000; y > 1000; y -= 100) upwards += Lines(y, 1);
  // Flows are listed as they were written, not as they stand: the paragraph at 1600 comes after
  // the one at 2000. A flow may hold a single line between others, but a page with one line has no
  // flow.
  const struct {
    const char* what;
    std::string lines;
    Counts flows;
  } cases[] = {
      {"one line", Lines(1000, 1), {}},
      {"three columns",
       Lines(1000, 10, 600, 1800) + Lines(1000, 9, 1950, 3150) + Lines(1000, 8, 3300, 4500),
       {10, 9, 8}},
      {"two columns, row by row", rowByRow, {20}},
      {"a paragraph that was written last", Lines(1000, 5) + Lines(2000, 4) + Lines(1600, 3), {5, 4, 3}},
      {"a wide line below the first column",
       Lines(1000, 10, 600, 2400) + Lines(2100, 1) + Lines(1000, 10, 2700, 4500),
       {10, 1, 10}},
      {"a box in the text, written last",
       Lines(1000, 4) + Lines(1400, 4, 600, 2400) + Lines(1720, 2, 2700, 4500),
       {10}},
      {"lines from the foot up", upwards, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(c.lines);
    p.Candidate();
    MakeFlows(p);
    EXPECT_EQ(p.LinesOfEach(p.page.flowList.get()), c.flows);
    if (c.flows.empty()) {
      // An empty list is not enough; no line may keep the number of a flow that was given up.
      EXPECT_EQ(std::ranges::count(p.page.lines, -1, &zqTxtLn::flowNumb), p.page.LineCount());
    }
  }
}

TEST(Flows, GoOnBehindAWordThatReadsTheOtherWay) {
  const auto hebrew = [](int32_t top, int32_t count, int32_t left, int32_t right) {
    std::string text;
    for (int32_t y = top; y < top + 100 * count; y += 100)
      text += At("TextLine \"שורה\" font=Times", {y, y + 80, left, right});
    return text;
  };
  // The row at 3000 is written in three pieces from right to left, the Latin word in the middle.
  // The flow must run through them: 20 + 3 + 20 = 43 lines.
  CutPage p(hebrew(1000, 20, 600, 4500) + hebrew(3000, 1, 2600, 4500) +
            At("TextLine \"Windows\" font=Times", {3000, 3080, 2000, 2580}) + hebrew(3000, 1, 600, 1980) +
            hebrew(3100, 20, 600, 4500));
  p.Candidate();
  MakeFlows(p);
  EXPECT_EQ(p.LinesOfEach(p.page.flowList.get()), Counts{43});
}

TEST(Flows, PassOverALineOfAnotherCandidate) {
  CutPage p(Lines(1000, 5, 600, 2400) + Lines(1500, 1, 100, 400) + Lines(1500, 5, 600, 2400) +
            Lines(1000, 10, 2700, 4500));
  // The rectangle starts at 500 and so leaves out the line at 100 to 400, which the next candidate
  // takes. In the content that line stands between the two halves of the first column, and the
  // flow passes over it.
  p.Candidate({0, 6600, 500, 5100});
  p.Candidate();
  MakeFlows(p);
  EXPECT_EQ(p.LinesOfEach(p.page.flowList.get()), (Counts{10, 10}));

  const auto& region = *zqCandidates(p.page.complexList.get()).begin();
  const auto& flow = *zqCandidates(p.page.flowList.get()).begin();
  EXPECT_EQ(GetFlowParent(p.page, flow), &region);
  // The region has 20 lines and the flow 10 of them: 10 are the region's alone, none the flow's
  // alone, 10 shared. Both ways of comparing must agree.
  for (const zqShared<int32_t>& n :
       {RegnsRelation(p.page, region, flow), CompareRegionToFlow(p.page, region, flow)})
    EXPECT_EQ((Counts{n.onlyFirst, n.onlySecond, n.both}), (Counts{10, 0, 10}));
  zqShared<std::unique_ptr<zqRegCandidate>> parts;
  ASSERT_EQ(OverlapRegs(p.page, region, flow, parts), zqStatusOK);
  // A side without lines is left null, so it must be tested before use.
  ASSERT_TRUE(parts.onlyFirst && !parts.onlySecond && parts.both);
  EXPECT_EQ(parts.onlyFirst->complex.BoundRect(), zqRect(1000, 1980, 2700, 4500));
  EXPECT_EQ(DeleteTextFlows(p.page), 2);
}

TEST(Flows, EndWhereAForeignLineBeginsInThem) {
  // The last line begins at 1690, between the end of the seventh row at 1680 and the start of the
  // eighth at 1700. It gets a candidate of its own, and the flow beside it ends after 7 rows.
  CutPage p(Lines(1000, 4) + Lines(1400, 4, 600, 2400) + Lines(1690, 1, 2700, 4500));
  p.Candidate({1650, 1790, 2600, 4600});
  p.Candidate();
  MakeFlows(p);
  EXPECT_EQ(p.LinesOfEach(p.page.flowList.get()), (Counts{7, 1}));
}

TEST(FlowRegions, ALongFlowInABoxStandsAlone) {
  // These two counts lie on either side of the length a flow needs to become a region.
  for (const int32_t rows : {15, 16}) {
    CutPage p(At("GraphicRect", {950, 2700, 3200, 4600}, "@box fill=gray200") + Lines(1000, 30, 600, 3000) +
              Lines(1000, rows, 3300, 4500));
    p.Element("box", zqGrTextBox);
    p.Candidate();
    MakeFlows(p);
    int32_t converted = 0;
    ASSERT_EQ(ConvertGrBlockSupportedFlowsIntoRegions(p.page, &converted), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), rows == 16 ? (Counts{16, 30}) : Counts{45});
    // A converted flow leaves the flow list; one that is too short stays there.
    EXPECT_EQ(p.page.flowList->GetCount(), rows == 16 ? 1u : 2u);
  }
}

TEST(FlowRegions, AQuotationBetweenTwoRulesIsLiftedOutOfTheColumns) {
  const std::string columns = Lines(1000, 30, 600, 1800) + Lines(1000, 10, 1950, 3150) +
                              Lines(3000, 10, 1950, 3150) + Lines(1000, 10, 3300, 4500) +
                              Lines(3000, 10, 3300, 4500);
  // The two rules make a pair only if they match: a lower rule that ends at 3000 instead of 4500
  // leaves all 74 lines together.
  for (const int32_t lowerEnd : {4500, 3000}) {
    CutPage p(columns + Lines(2300, 4, 1950, 4500) + At("HorzLine", {2200, 2206, 1950, 4500}, "@upper") +
              At("HorzLine", {2780, 2786, 1950, lowerEnd}, "@lower"));
    const zqGraphicElem &upper = p.Element("upper", zqGrHorzLine), &lower = p.Element("lower", zqGrHorzLine);
    p.Separator({3150, 3300}, {1000, 3980}, 40);
    p.Candidate();
    MakeFlows(p);
    int32_t converted = 0;
    ASSERT_EQ(ConvertEmbeddedSeparableFlowsIntoRegions(p.page, &converted), zqStatusOK);
    const bool alike = lowerEnd == 4500;
    EXPECT_EQ(p.LinesOfEach(), alike ? (Counts{4, 70}) : Counts{74});
    // For a pair that does not match, it is enough that one of the rules is no artifact.
    EXPECT_EQ(upper.IsArtifact() && lower.IsArtifact(), alike);
  }
}

TEST(FlowRegions, AColumnIsCutOffByItsTypeOrItsDistance) {
  // The first column ends at 3000. A gap of 200 is too narrow for the same type but enough for
  // smaller type; 850 is enough for either. In the last case a sign at 3020 stands in the gap and
  // nothing is cut.
  const struct {
    const char* what;
    std::string second;
    Counts lines;
  } cases[] = {
      {"the same text, near", Lines(1000, 20, 3200, 4500), {40}},
      {"the same text, far", Lines(1000, 20, 3850, 4500), {20, 20}},
      {"small type, near", Lines(1000, 20, 3200, 4500, "size=7"), {20, 20}},
      {"no gutter but behind a sign",
       Line({1900, 1980, 3020, 3060}) + Lines(1050, 6, 3850, 4500, "size=7"),
       {27}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(Lines(1000, 20, 600, 3000) + c.second);
    p.Candidate();
    MakeFlows(p);
    ASSERT_EQ(ConvertSeparableFlowColumnsIntoRegions(p.page), zqStatusOK);
    // Columns are numbered from 0, and -1 marks a candidate that was not split into columns.
    EXPECT_EQ(p.Each(&zqRegCandidate::columnNumb), c.lines.size() > 1 ? (Counts{0, 1}) : Counts{-1});
    EXPECT_EQ(p.LinesOfEach(), c.lines);
  }
}

TEST(FlowRegions, ADrawingBesideThemLeavesThemColumns) {
  for (const bool isBeside : {true, false}) {
    // In both places the drawing begins at 3200, below the columns, which end at 2980. To the
    // right of them it changes nothing; across their full width it keeps them from being split.
    CutPage p(Lines(1000, 20, 600, 3000) + Lines(1000, 20, 3200, 4500, "size=7") +
              At("Image @drawing", {3200, 3900, isBeside ? 4700 : 600, isBeside ? 5000 : 4500}));
    p.Candidate();
    p.Element("drawing", zqGrFigure);
    MakeFlows(p);
    ASSERT_EQ(ConvertSeparableFlowColumnsIntoRegions(p.page), zqStatusOK);
    EXPECT_EQ(p.Each(&zqRegCandidate::columnNumb), isBeside ? (Counts{0, 1}) : Counts{-1});
  }
}

TEST(FlowRegions, ADrawingBelongsToTheColumnThatItStandsIn) {
  CutPage p(Lines(2000, 10, 600, 3000) + Lines(1000, 20, 3200, 4500, "size=7") +
            At("Image @drawing", {1000, 1900, 600, 3100}));
  p.Candidate();
  const zqGraphicElem& drawing = p.Element("drawing", zqGrFigure);
  MakeFlows(p);
  ASSERT_EQ(ConvertSeparableFlowColumnsIntoRegions(p.page), zqStatusOK);
  // The drawing reaches 100 past the right edge of the column below it and still belongs to that
  // column.
  EXPECT_EQ(drawing.columnNumber, 0);
}

TEST(FlowRegions, ColumnsAreNumberedAsTheyStand) {
  CutPage p(Lines(1000, 20, 3600, 4500, "size=7") + Lines(1000, 20, 2200, 3400) +
            Lines(1000, 20, 600, 2000, "size=7"));
  p.Candidate();
  MakeFlows(p);
  ASSERT_EQ(ConvertSeparableFlowColumnsIntoRegions(p.page), zqStatusOK);
  // Keyed by left edge, because the columns were written from right to left and their order in the
  // list is not what is tested.
  std::map<int32_t, int32_t> numbers;
  for (const zqRegCandidate& column : zqEnabledCandidates(p.page.complexList.get()))
    numbers[column.complex.BoundRect().left] = column.columnNumb;
  EXPECT_EQ(numbers, (std::map<int32_t, int32_t>{{600, 0}, {2200, 1}, {3600, 2}}));
}

}  // namespace
