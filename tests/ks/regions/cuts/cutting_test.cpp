/*
 * Checks how a candidate of text lines is cut into smaller ones, from recording single cut points
 * to the pieces that remain. The first tests call the steps one by one, the decomposition tests
 * run ProcessComplexList as a whole, and the band tests stop once the gaps to cut are chosen. Cut
 * points and gap properties are kept on the page and pass from step to step there, so the steps
 * must run in order and each case needs a fresh page. Pieces are compared by the lines they hold.
 */
#include "ks/regions/cuts/cutting.h"

#include "ks/regions/cuts/cut_candidates.h"
#include "ks/regions/cuts/cut_choice.h"
#include "ks/regions/cuts/decomposition.h"
#include "tests/ks/regions/cuts/cut_page.h"

namespace {

// Reads the chosen member in stored order without sorting, so the tests also fix the order in
// which cuts are kept.
Counts PositionsOf(const std::vector<zqCutPoint>& cuts, int32_t zqCutPoint::*field = &zqCutPoint::position) {
  Counts positions;
  for (const zqCutPoint& cut : cuts) positions.push_back(cut.*field);
  return positions;
}

TEST(Cutting, SlicesTakeTheLinesBetweenTheCuts) {
  std::string rows;
  for (const int32_t top : {100, 160, 400, 460, 900}) rows += Line({top, top + 40, 600, 4500});
  CutPage p(rows);
  zqRegCandidate& whole = p.Candidate();
  // Gap i lies below row i. Gap 3 runs from 500 to 900, and a cut at its start lands on 501; gap 1
  // runs from 200 to 400, with its middle at 300.
  AddCutPoint(p.page, true, whole, 3, 80, zqCutAtStart);
  AddCutPoint(p.page, true, whole, 1, 60, zqCutInMiddle);
  // A second cut in gap 1 adds no point: the position stays 300 and the weights add up, 60 + 30 =
  // 90.
  AddCutPoint(p.page, true, whole, 1, 30, zqCutAtEnd);
  AddCutPoint(p.page, true, whole, 4, 99, zqCutAtEnd);  // there is no such gap
  EXPECT_EQ(PositionsOf(p.page.yCutPoints), (Counts{501, 300}));
  EXPECT_EQ(PositionsOf(p.page.yCutPoints, &zqCutPoint::weight), (Counts{80, 90}));

  bool made = false;
  ASSERT_EQ(MakeAllCuts(p.page, true, whole, zqRegClassifyAgain, &made), zqStatusOK);
  // The parent is disabled but still readable through its reference, and its lines must all have
  // passed to the pieces.
  EXPECT_TRUE(made && whole.IsDisabled() && AllLinesReassignedToKids(p.page, whole, zqTxtLnSelector()));
  EXPECT_EQ(p.LinesOfEach(), (Counts{2, 2, 1}));
  EXPECT_EQ(p.Each(&zqRegCandidate::origin), Counts(3, zqRegCutAcross));
  std::vector<std::tuple<int32_t, int32_t, bool, bool>> slices;
  for (const zqRegCandidate& c : zqEnabledCandidates(p.page.complexList.get()))
    slices.emplace_back(c.complex.BoundRect().top, c.complex.BoundRect().bottom, c.textAbove, c.textBelow);
  // Pieces are bounded by their rows, not by the cuts: the cut at 300 leaves one ending at 200 and
  // the next starting at 400. The outer pieces have text on one side only.
  EXPECT_EQ(slices,
            (decltype(slices){{100, 200, false, true}, {400, 500, true, true}, {900, 940, true, false}}));
}

TEST(Cutting, CutsThatRepeatOrUndoEachOtherGo) {
  CutPage p("");
  // The cuts come in pairs with equal flags. With only the last flag set the larger position
  // stays, 150; with only the other the smaller, 300; the two at 500 with both flags set go
  // altogether.
  for (const int32_t at : {150, 100}) SetNextCutPoint(p.page, false, at, 1, -1, false, true);
  for (const int32_t at : {320, 300}) SetNextCutPoint(p.page, false, at, 1, -1, true, false);
  for (const int32_t at : {500, 500}) SetNextCutPoint(p.page, false, at, 1, -1, true, true);
  EXPECT_TRUE(CleanCutPoint(p.page, false));
  EXPECT_EQ(PositionsOf(p.page.xCutPoints), (Counts{150, 300}));
  // A second pass has nothing left to remove, and the result says so.
  EXPECT_FALSE(CleanCutPoint(p.page, false));
}

TEST(Cutting, ALineThatNoPieceTakesIsFreeAgain) {
  CutPage p(Lines(1000, 2) + Lines(2000, 1) + Lines(3000, 3));
  zqRegCandidate& whole = p.Candidate();
  // The strip takes out the line at 2000, which has index 2, and leaves two areas that do not
  // touch.
  whole.complex -= zqRect(1500, 2500, 0, 5100);
  ASSERT_EQ(SplitDisconnectedReg(p.page, p.page.complexList.get(), whole), zqStatusOK);
  EXPECT_EQ(p.LinesOfEach(), (Counts{3, 2}));
  const zqLineCensus census = CheckAllLinesAssignments(p.page);
  EXPECT_EQ(std::tuple(census.inCandidates, census.free, census.firstFree), std::tuple(5, 1, 2));
}

// --- Which gaps are cut

TEST(Decomposition, CutsWhereGapsRulesAndFiguresAskForIt) {
  const std::string body = Lines(800, 20), farApart = Lines(800, 10) + Lines(3000, 10);
  // The tenth row of the body ends at 1780 and the next begins at 1800, so this rule touches
  // neither.
  const zqRect inGap(1786, 1792, 600, 4500);
  // Size alone does not decide: the gaps 1780 to 3000 and 2480 to 3700 are both 1220 high, but the
  // second, lower on the page, is not cut. A rule through all rows, or a picture that overlaps the
  // rows on both sides, also holds the text together.
  const struct {
    const char* what;
    std::string objects;
    Counts lines;
    zqRect rule = {};
    int32_t ruleType = zqBeamRuling;
  } cases[] = {
      {"even text", body, {20}},
      {"a gap between paragraphs", Lines(800, 10) + Lines(1900, 10), {20}},
      {"a wide gap", farApart, {10, 10}},
      {"a wide gap in the middle of the page", Lines(1500, 10) + Lines(3700, 10), {20}},
      {"a rule in a gap", body, {10, 10}, inGap},
      {"a short rule", body, {20}, {1786, 1792, 600, 2400}},
      {"an underline", body, {20}, inGap, zqBeamUnderText},
      {"an overline over most of a line", body, {20}, {1786, 1792, 600, 3700}, zqBeamOverText},
      {"a rule through all rows", farApart, {20}, {700, 4100, 2500, 2506}},
      {"a picture in a gap",
       Lines(800, 10) + At("Image", {1820, 2180, 600, 4500}, "@picture") + Lines(2200, 10),
       {10, 10}},
      {"a picture over a wide gap", farApart + At("Image", {1700, 3080, 4300, 4500}, "@picture"), {20}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(c.objects);
    p.Candidate();
    if (c.rule.IsValid()) p.RulingLine(c.rule, c.ruleType);
    if (c.objects.find("@picture") != std::string::npos) p.Element("picture", zqGrFigure);
    ASSERT_EQ(ProcessComplexList(p.page), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), c.lines);
    // Uncut candidates must reach the final state as well.
    EXPECT_EQ(p.Each(&zqRegCandidate::state), Counts(c.lines.size(), zqRegFinal));
  }
}

TEST(Decomposition, TurnedTextIsCutBetweenItsRowsToo) {
  for (const char* angle : {"angle=90", "angle=270"}) {
    std::string lines;
    // Rows of turned text follow each other in x. The step from 1700 to 3600 leaves 12 rows before
    // the wide gap and 9 from 3600 to 4400.
    for (int32_t left = 600; left < 4500; left += left == 1700 ? 1900 : 100)
      lines += Line({600, 6000, left, left + 80}, angle);
    CutPage p(lines);
    p.Candidate();
    ASSERT_EQ(ProcessComplexList(p.page), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), (Counts{12, 9})) << angle;
  }
}

TEST(Decomposition, TooManyRowsOrCutsLoseNoLine) {
  const auto rows = [](int32_t count) {
    std::string text;
    for (int32_t i = 0; i < count; ++i) text += Line({100 + 27 * i, 117 + 27 * i, 600, 4500}, "size=2");
    return text;
  };
  // With 1100 rows nothing is cut. With 1023 rows there are 103 rules in the gaps, one at every
  // tenth row, but the pieces stop at 64.
  for (const auto& [count, pieces] : {std::pair(1100, 1u), std::pair(1023, 64u)}) {
    CutPage p(rows(count), "y0..30000 x0..5100");
    p.Candidate();
    for (int32_t i = 0; i < count; i += 10) p.RulingLine({120 + 27 * i, 123 + 27 * i, 600, 4500});
    ASSERT_EQ(ProcessComplexList(p.page), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach().size(), pieces);
    // However few the pieces, each line must still belong to a candidate.
    EXPECT_EQ(CheckAllLinesAssignments(p.page).inCandidates, count);
  }
}

// --- Running heads and feet

/// The gaps that are cut when the head and foot of the page are looked for.
Counts BandCuts(CutPage& p, const zqSegm* separatorEnds = nullptr) {
  const zqRegCandidate& all = p.Candidate();
  EXPECT_EQ(FindYSlicePtCandidates(p.page, all, zqHistogram(), false, separatorEnds, true),
            all.lineBands - 1);
  // Only the page and the candidate link the two calls, so the gaps must be searched before any
  // are selected.
  SelectYSlicePtFromCandidates(p.page, all, 64, true);
  return PositionsOf(p.page.yCutPoints, &zqCutPoint::gapIndex);
}

TEST(BandCuts, PartLoneLinesAtTheEdgesFromTheBody) {
  {
    CutPage p(Lines(600, 54));
    EXPECT_EQ(BandCuts(p), Counts{});
  }
  // Row 0 is the head, rows 1 to 48 the body and row 49 the foot, so the cuts fall in gaps 0 and
  // 48.
  CutPage p(Lines(100, 1, 600, 1500) + Lines(800, 48) + Lines(6250, 1, 2500, 2600));
  EXPECT_EQ(BandCuts(p), (Counts{0, 48}));
}

TEST(BandCuts, EndACentredTitleAtTheFirstFlushRow) {
  // The third row is short but starts at 600 like the body, so it belongs to the body and the
  // title ends at gap 1.
  CutPage p(Lines(600, 1, 1500, 3600) + Lines(700, 1, 1800, 3300) + Lines(800, 1, 600, 2000) +
            Lines(900, 50));
  EXPECT_EQ(BandCuts(p), Counts{1});
}

TEST(BandCuts, SeeWhatWasWrittenOutOfTurn) {
  // The foot comes before the second column in the content, and the first row of the body last.
  CutPage p(Lines(400, 1) + Lines(700, 52, 600, 2400) + Lines(6000, 1) + Lines(700, 51, 2700, 4500) +
            Lines(600, 1));
  BandCuts(p);
  // Band 0 is the row at 400, band 1 the row at 600, bands 2 to 53 the columns and band 54 the
  // foot. Gap 1 therefore lies below the row that was written last.
  EXPECT_EQ(p.page.yGapProps[1].flowBreak, 50);
  EXPECT_EQ(p.page.yGapProps[2].flowBreak, 0);
  EXPECT_EQ(p.page.yGapProps[53].flowBreak, 0);
}

TEST(BandCuts, FollowTheEndsOfTheColumnsAndSpareWhatLiesBetween) {
  const std::string columns = Lines(600, 2) + Lines(800, 20, 600, 2400) + Lines(800, 20, 2700, 4500) +
                              Lines(4500, 10, 600, 2400) + Lines(4500, 10, 2700, 4500);
  // The span starts within the last row above the columns and ends with their last row. The gap
  // from 2780 to 4500 lies inside it and is not cut, wide as it is.
  const zqSegm ends(770, 5480);
  CutPage p(columns);
  p.Separator({2400, 2700}, ends, 90);
  EXPECT_EQ(BandCuts(p, &ends), Counts{1});
  EXPECT_EQ(p.page.yGapProps[2].headerFooter, 100);
}

TEST(BandCuts, SpareTheFirstLinesOfColumns) {
  // A gutter that begins below the first row speaks for a running head there.
  const zqSegm ends(690, 5480);
  // Both cases put the same lines in the same places. Only the order differs: a first row written
  // before either column is cut off, while one written as part of each column is kept.
  const std::string columns = Lines(700, 48, 600, 2400) + Lines(700, 48, 2700, 4500);
  const std::pair<std::string, Counts> cases[] = {
      {Lines(600, 1, 600, 2400) + Lines(600, 1, 2700, 4500) + columns, {0}},
      {Lines(600, 49, 600, 2400) + Lines(600, 49, 2700, 4500), {}},
  };
  for (const auto& [lines, cuts] : cases) {
    CutPage p(lines);
    p.Separator({2400, 2700}, ends, 90);
    EXPECT_EQ(BandCuts(p, &ends), cuts);
  }
}

TEST(BandCuts, EndTheAuthorsOverTheColumns) {
  const auto columns = [](int32_t top, int32_t count) {
    return Lines(top, count, 600, 2400) + Lines(top, count, 2700, 4500);
  };
  const std::string title = Lines(600, 1, 1500, 3600);
  // Again only the order of writing differs. Gap 3, from 1180 to 1320, is cut when the upper rows
  // are written across both columns before the text below, not when each column is written to its
  // end.
  const std::pair<std::string, bool> cases[] = {
      {title + columns(900, 3) + columns(1320, 40), true},
      {title + Lines(900, 3, 600, 2400) + Lines(1320, 40, 600, 2400) + Lines(900, 3, 2700, 4500) +
           Lines(1320, 40, 2700, 4500),
       false},
  };
  for (const auto& [lines, isCut] : cases) {
    CutPage p(lines);
    p.Separator({2400, 2700}, {900, 5300}, 90);
    // Other cuts, such as one below the title, do not matter here.
    EXPECT_EQ(std::ranges::count(BandCuts(p), 3), isCut);
  }
}

}  // namespace
