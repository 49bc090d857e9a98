/*
 * Checks the cuts that tables, rules, figures and frames bring about, and those between columns.
 * Each case lays out a page, makes candidates, runs one pass and compares the lines of the
 * candidates that are still enabled; one count for all lines means that no cut was made. Lists
 * matter here: framed text is first gathered in the framed list, region-wide separators are tried
 * on the region list, and counts are taken from the complex list unless another is named.
 */
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/figure_cuts.h"
#include "ks/regions/cuts/framed_regions.h"
#include "ks/regions/cuts/wide_separators.h"
#include "tests/ks/regions/cuts/cut_page.h"

namespace {

TEST(PagewideSeparators, AreTablesAndRulesWithNothingBesideThem) {
  // The third row ends at 900, so a table that starts at 1000 can reach up to 1270, into the
  // height of that row, and still have no text beside it in its way.
  const std::string text = Lines(1000, 2) + Lines(1200, 1, 600, 900) + Lines(2500, 4);
  const auto rule = [](int32_t left, int32_t right) {
    return At("HorzLine", {1800, 1806, left, right}, "@h");
  };
  // The text is 3900 wide with its middle at 2550. A rule of 1300 over the middle cuts and one of
  // 1100 does not; one of 1800 that ends at 2400 misses the middle and does not cut either.
  const struct {
    const char* what;
    std::string between;
    Counts lines;
  } cases[] = {
      {"a table", At("Table", {1400, 2400, 600, 4500}), {3, 4}},
      {"a table that pokes into a row", At("Table", {1270, 2400, 1000, 4500}), {3, 4}},
      {"a table and a rule beside it",
       At("Table", {1400, 2400, 1000, 4500}) + At("VertLine", {1200, 2600, 800, 806}, "@v"),
       {7}},
      {"a rule over a third of the width", rule(1900, 3200), {3, 4}},
      {"a shorter rule", rule(2000, 3100), {7}},
      {"a rule that misses the middle", rule(600, 2400), {7}},
      {"a rule of a grid", rule(600, 4500) + At("VertLine", {1700, 1900, 800, 806}, "@v"), {7}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(text + c.between);
    if (c.between.find("@h") != std::string::npos) p.Element("h", zqGrHorzLine);
    if (c.between.find("@v") != std::string::npos) p.Element("v", zqGrVertLine);
    bool made = false;
    ASSERT_EQ(SeparateByPagewideElems(p.page, p.Candidate(), &made), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), c.lines);
  }
}

TEST(RegionwideSeparators, AreGraphicsThatHaveAGapForThemselves) {
  const std::string text = Lines(1100, 10) + Lines(3500, 10) + Lines(5000, 2);
  // The free gaps run from 2080 to 3500 and from 4480 to 5000. A picture that starts at 2000
  // overlaps the tenth row and so has no gap for itself.
  const struct {
    const char* what;
    std::vector<zqRect> pictures;
    Counts lines;
    int32_t column = -1;
  } cases[] = {
      {"one picture", {{2150, 3430, 600, 4500}}, {10, 12}},
      {"two side by side", {{2150, 3430, 600, 2500}, {2150, 3430, 2600, 4500}}, {10, 12}},
      {"one in each gap", {{4600, 4900, 600, 4500}, {2150, 3430, 600, 2500}}, {10, 10, 2}},
      {"one that reaches into the text", {{2000, 3430, 600, 4500}}, {22}},
      {"a small one", {{2500, 2650, 600, 750}}, {10, 12}},
      {"a small one in a column", {{2500, 2650, 600, 750}}, {22}, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string objects = text;
    for (size_t i = 0; i < c.pictures.size(); ++i)
      objects += At("Image", c.pictures[i], "@p" + std::to_string(i));
    CutPage p(objects);
    zqList* regions = p.page.regionList.get();
    // The column number must be set before the pass: the same small picture divides a candidate
    // with -1 but not one in column 0.
    p.Candidate({}, regions).columnNumb = c.column;
    for (size_t i = 0; i < c.pictures.size(); ++i) p.Element("p" + std::to_string(i), zqGrFigure);
    bool changed = false;
    ASSERT_EQ(SeparateAllByRegionwideElems(p.page, regions, 0xB000, &changed, true), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(regions), c.lines);
    // The list's own count must match the enabled candidates, so no disabled one may be left in
    // it.
    EXPECT_EQ(regions->GetCount(), c.lines.size());
    EXPECT_EQ(changed, c.lines.size() > 1);
  }
}

TEST(CutsBetweenColumns, NeedAWideGapWhenRowsAreFew) {
  // With 3 rows a gap of 300 is not enough but 700 is; with 4 rows 300 will do.
  for (const auto& [rows, second, found] : {std::tuple(3, 2700, false), {3, 3100, true}, {4, 2700, true}}) {
    CutPage p(Lines(1000, rows, 600, 2400) + Lines(1000, rows, second, 4500));
    zqRegCandidate& whole = p.Candidate();
    ASSERT_EQ(FindXSlicePts(p.page, whole), found);
    EXPECT_EQ(YSliceIsBetter(p.page), !found);
    bool made = false;
    // Called even when no cut was found, to show that the candidate then keeps all its lines, 6
    // for two columns of 3 rows.
    MakeAllCuts(p.page, false, whole, whole.state, &made);
    EXPECT_EQ(p.LinesOfEach(), found ? Counts(2, rows) : Counts{2 * rows});
  }
}

TEST(FramedText, IsCutOutWhereAStraightCutFreesIt) {
  // Each frame leaves a margin round its lines, so a cut has to pass outside the frame and not
  // just outside the text.
  const zqRect middle(1950, 2550, 500, 4600), left(900, 2100, 500, 1900), right(900, 2100, 3100, 4600);
  // Where text stands both beside and below the frame, no single straight cut frees it, and all 19
  // lines stay in one plain candidate. The framed piece is listed last even when it is the left
  // column, hence columns 1 and 0.
  const struct {
    const char* what;
    std::string text;
    std::vector<zqRect> frames;
    Counts lines, origins, columns;
  } cases[] = {
      {"between two paragraphs",
       Lines(1000, 8) + Lines(2000, 5) + Lines(2700, 7),
       {middle},
       {8, 7, 5},
       {zqRegCutAcross, zqRegCutAcross, zqRegFramed},
       {-1, -1, -1}},
      {"left of the text",
       Lines(1000, 6, 600, 1800) + Lines(1000, 10, 2100, 4500),
       {left},
       {10, 6},
       {zqRegCutAlong, zqRegFramed},
       {1, 0}},
      {"right of the text",
       Lines(1000, 10, 600, 3000) + Lines(1000, 6, 3200, 4500),
       {right},
       {10, 6},
       {zqRegCutAlong, zqRegFramed},
       {0, 1}},
      {"with text round it",
       Lines(1000, 6, 600, 1800) + Lines(1000, 10, 2100, 4500) + Lines(2200, 3),
       {left},
       {19},
       {zqRegPlain},
       {-1}},
      {"and nothing else",
       Lines(1000, 6, 600, 1800) + Lines(1000, 4, 3200, 4500),
       {left, right},
       {6, 4},
       {zqRegFramed, zqRegFramed},
       {-1, -1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(c.text);
    for (const zqRect& frame : c.frames) p.Candidate(frame, p.page.framedList.get());
    // Framed candidates leave their lines unclaimed, so this one takes in the whole page, framed
    // lines included, and the pass has to cut them out of it.
    p.Candidate();
    ASSERT_EQ(ProcessFramedRegs(p.page), zqStatusOK);
    EXPECT_EQ(p.LinesOfEach(), c.lines);
    EXPECT_EQ(p.Each(&zqRegCandidate::origin), c.origins);
    EXPECT_EQ(p.Each(&zqRegCandidate::columnNumb), c.columns);
  }
}

TEST(FigureCuts, ALargeFigureAcrossTheColumnsDividesTheTextRoundIt) {
  const std::string sidebar = Lines(1000, 35, 4000, 4500);
  CutPage p(Lines(1000, 10, 600, 3700) + At("Image", {2100, 3400, 300, 3800}, "@picture") +
            Lines(2500, 1, 1000, 2000) + Lines(3500, 9, 600, 3700) + sidebar);
  zqGraphicElem& picture = p.Element("picture", zqGrFigure);
  p.page.lines[10].figureNumb = picture.id;
  p.Candidate({0, 6600, 0, 3900});
  p.Candidate();
  // The gutter at 2000 to 2200 falls within the picture's width of 300 to 3800, which makes it
  // span the columns.
  p.Separator({2000, 2200}, {1000, 4500}, 80);
  ASSERT_EQ(ExtractObstructingBigFigures(p.page), zqStatusOK);
  EXPECT_TRUE(picture.spansColumns);
  EXPECT_EQ(p.LinesOfEach(), (Counts{35, 9, 10}));
}

TEST(FigureCuts, TurnedTextJoinsTheFigureBesideItUnlessOtherTextIsBetween) {
  for (const bool between : {false, true}) {
    CutPage p(Lines(600, 5) + At("Image", {2000, 3500, 1500, 4500}, "@chart") +
              Line({2300, 3200, 1150, 1230}, "angle=90") + (between ? Lines(2500, 1, 1300, 1450) : ""));
    const zqGraphicElem& chart = p.Element("chart", zqGrFigure);
    const zqRegCandidate& label = p.Candidate({2000, 3500, 1100, 1250});
    p.Candidate();
    EXPECT_EQ(AttachNonDominantRegsToFigures(p.page), between ? 0 : 1);
    EXPECT_EQ(p.page.lines[5].figureNumb, between ? -1 : chart.id);
    EXPECT_EQ(label.IsDisabled(), !between);
  }
}

TEST(FigureCuts, ABoxBehindTextIsDecorationAndLeavesTheTextWhereItIs) {
  CutPage p(At("GraphicRect", {950, 1290, 500, 4600}, "@box fill=gray200") + Lines(1000, 6));
  const zqGraphicElem& box = p.Element("box", zqGrTextBox);
  p.Candidate();
  ASSERT_EQ(ExtractBackgroundedFigures(p.page), zqStatusOK);
  EXPECT_TRUE(box.IsArtifact());
  // The box covers the first 3 of the 6 rows. They are listed as lying on a background while the
  // text candidate keeps all 6, so a line may count in both lists.
  EXPECT_EQ(p.Each(&zqRegCandidate::lineCount, p.page.backgroundList.get()), Counts{3});
  EXPECT_EQ(p.LinesOfEach(), Counts{6});
}

}  // namespace
