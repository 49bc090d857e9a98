/*
 * Checks the steps that make figures out of several graphics: frames, table-like rules,
 * neighbouring pictures, scattered strokes and figures that the page already has. Tests of one
 * step prepare what it reads, such as kinds, caption counts or table prototypes, and then call it
 * directly; the frame tests go through the whole stage. The outcome is read from the kinds and
 * component counts of the principal elements, or from the page's tree.
 */
#include "ks/regions/graphics/figure_merging.h"
#include "ks/regions/graphics/frame_figures.h"
#include "ks/regions/graphics/predefined_figures.h"
#include "ks/regions/graphics/sparse_figures.h"
#include "ks/tables/grid/prototype.h"
#include "tests/ks/regions/graphics/graphics_page.h"

namespace {
std::string Picture(const zqRect& r, const std::string& more = "") { return At("Image", r, more); }
}  // namespace

// How much text a picture may have beside it depends on its size. At a width of 1000 three lines
// still pass for a legend and four make it framed text, while a picture 2800 wide bears seven. A
// frame that becomes a figure leaves the list of framed text.
TEST(Frames, HoldAFigureOrText) {
  const zqRect ring(2000, 4000, 1000, 4000);
  const struct {
    const char* what;
    std::string inside;
    int32_t kind;
  } cases[] = {
      {"text", Lines(2100, 10, 1100, 3900), zqGrArtifact},
      {"a picture with a legend", Picture({2100, 3000, 1100, 2100}) + Lines(3100, 3, 1100, 3900), zqGrFigure},
      {"text with a picture", Picture({2100, 3000, 1100, 2100}) + Lines(3100, 4, 1100, 3900), zqGrArtifact},
      {"a large picture with a legend", Picture({2100, 3000, 1100, 3900}) + Lines(3100, 7, 1100, 3900),
       zqGrFigure},
  };
  for (const auto& c : cases) {
    GraphicsPage p(Lines(600, 10) + Box(ring, "linewidth=4 @frame") + c.inside + Lines(4500, 10));
    p.Frame({1996, 4004, 996, 4004}, 12);
    EXPECT_EQ(p.Process()["frame"].grType, c.kind) << c.what;
    EXPECT_EQ(p.page.framedList->GetCount(), c.kind == zqGrFigure ? 0u : 1u) << c.what;
  }
}

// The border runs 170 inside the edges of the page. The large picture in it stays an image of its
// own and does not turn the border into a figure.
TEST(Frames, APageBorderIsNoFigureWhateverItHolds) {
  const zqRect ring(170, 6430, 170, 4930);
  GraphicsPage p(Box(ring, "linewidth=8 @frame") + Lines(600, 3) + Picture({1000, 6000, 600, 4500}));
  p.Frame({164, 6436, 164, 4936}, 20);
  EXPECT_EQ(p.Process().Kinds(), (Counts{zqGrArtifact, zqGrImage}));
}

TEST(Frames, AnOutlineRoundTextBecomesOne) {
  GraphicsPage p(At("Graphic", {900, 1600, 500, 4600},
                    "fill=gray230 stroke=black linewidth=4 "
                    "path=0,900,500,1,900,4600,1,1600,4600,1,1600,900,1,1550,900,1,1550,500,6") +
                 Lines(1000, 5));
  EXPECT_EQ(p.Collect().Kinds(), Counts{zqGrFrame});
  ASSERT_NE(p.page.frameList, nullptr);
  // Four pieces are what a rectangle less a smaller one inside it comes to, so the step in the
  // outline's lower left corner adds none.
  EXPECT_EQ(static_cast<zqComplex*>(p.page.frameList->Head()->Private())->GetNumberOfEntries(), 4);
}

// The form confidence is 60. A table confidence of 40 lies below it, so both rules become one
// figure that carries the 60, and the prototype is dropped. At 70 the table wins and nothing
// changes.
TEST(Frames, RuledStructuresThatLookLikeFormsBecomeFigures) {
  for (const uint16_t tableConfidence : {uint16_t{40}, uint16_t{70}}) {
    GraphicsPage p(Lines(600, 5) + Rule({2000, 2004, 1000, 4000}, "@rule") + Rule({2000, 3000, 2000, 2004}));
    auto* table = new zqTblPrototype({2000, 3000, 1000, 4000});
    table->innerRect = table->outerRect;
    table->confidence = tableConfidence;
    table->formConfidence = 60;
    p.page.tablePrototypes = std::make_unique<zqList>();
    p.page.tablePrototypes->Append(0, nullptr, table, zqOwned);
    int32_t count;
    ConvertDenseIrregularStructsToFigures(p.Collect().page, count);
    const bool form = tableConfidence < 60;
    EXPECT_EQ(p.Sizes(), (form ? Counts{2} : Counts{1, 1}));
    EXPECT_EQ(p["rule"].formConfidence, form ? 60 : 0);
    EXPECT_EQ(p.page.tablePrototypes->GetCount(), form ? 0u : 1u);
  }
}

// Lines are 80 high, so pictures may stand up to 320 apart: 2590 to 2910 joins, 2911 does not. Two
// that are both 600 high stay apart even at a distance of 10, which is why the left one has a
// height of 590. A tight merge allows 4 and not 5. In the case of three, the last picture closes
// the gap to the second, so that one has to be tried again after the first merge.
TEST(FigureMerging, JoinsWhatNothingParts) {
  const std::string left = Picture({2000, 2590, 600, 1600}), right = Picture({2000, 2600, 3000, 4000});
  const struct {
    const char* what;
    std::string objects;
    bool tight;
    Counts sizes;
  } cases[] = {
      {"side by side", left + right, false, {2}},
      {"text between", left + right + Line({2200, 2280, 1800, 2800}), false, {1, 1}},
      {"a rule between", left + right + Rule({1900, 2700, 2300, 2304}), false, {1, 1, 1}},
      {"four lines apart", left + Picture({2910, 3500, 600, 1600}), false, {2}},
      {"more", left + Picture({2911, 3500, 600, 1600}), false, {1, 1}},
      {"each large enough to be whole", right + Picture({2610, 3210, 3000, 4000}), false, {1, 1}},
      {"one that only the grown figure reaches",
       left + Picture({3500, 3800, 600, 1600}) + Picture({2700, 3400, 600, 1600}),
       false,
       {3}},
      {"tight", left + Picture({2000, 2600, 1604, 2000}), true, {2}},
      {"not tight", left + Picture({2000, 2600, 1605, 2000}), true, {1, 1}},
  };
  for (const auto& c : cases) {
    GraphicsPage p(Lines(600, 5) + c.objects);
    bool merged;
    int32_t lines;
    EXPECT_EQ(MergeFigures(p.Collect().page, zqGrImage | zqGrFigure, c.tight, merged, lines), zqStatusOK);
    EXPECT_EQ(p.Sizes(), c.sizes) << c.what;
  }
}

// The upper figure's caption would end up in the middle of a joined figure, so nothing is merged.
// The lower one's stays at the outer edge and does no harm.
TEST(FigureMerging, LeavesACaptionAtTheEdge) {
  for (const char* captioned : {"upper", "lower"}) {
    GraphicsPage p(Lines(600, 5) + Picture({2000, 2600, 600, 1600}, "@upper") +
                   Picture({2700, 3290, 600, 1600}, "@lower"));
    zqGraphicElem& figure = p.Collect()[captioned];
    figure.grType = zqGrFigure;
    figure.captionLineCount = 1;
    bool merged;
    int32_t lines;
    MergeFigures(p.page, zqGrImage | zqGrFigure, false, merged, lines);
    EXPECT_EQ(merged, &figure == &p["lower"]);
  }
}

TEST(SparseFigures, AreWhereGraphicsGatherAndTextThinsOut) {
  std::string strokes = At("Graphic", {2700, 2740, 700, 740}, "fill=black @first");
  // Together with the first stroke this makes 16, running down to the right through the white gap.
  // One short label among them leaves them a figure, whereas ten full lines of text in the same
  // place keep all 16 separate.
  for (int32_t i = 1; i < 16; ++i)
    strokes += At("Graphic", {2700 + 60 * i, 2760 + 60 * i, 1000 + 200 * i, 1060 + 200 * i}, "fill=black");
  const std::string around = Lines(1000, 16) + strokes + Lines(3900, 16);
  int32_t count;

  GraphicsPage chart(around + Line({3300, 3380, 1400, 1700}));
  // A bullet can stand for nothing else.
  chart.Collect()["first"].grType = zqGrBullet;
  EXPECT_EQ(DetectSparseFigures(chart.page, count, false), zqStatusOK);
  EXPECT_EQ(chart.Kinds(), (Counts{zqGrBullet, zqGrFigure}));
  EXPECT_EQ(chart.Sizes(), (Counts{1, 15}));

  GraphicsPage prose(around + Lines(2700, 10));
  DetectSparseFigures(prose.Collect().page, count, false);
  EXPECT_EQ(prose.Sizes().size(), 16u);
}

// The figure shrinks to the first picture, 600 to 1500. The second becomes the ground of running
// text and goes into another figure, the last on the page, while all 48 lines, two columns of 24,
// stay directly under the page.
TEST(PredefinedFigures, AreSplitBetweenPicturesAndRunningText) {
  // Two pictures, and two columns of text over the second.
  GraphicsPage p("  Figure y1000..4000 x600..4500 @figure\n  " + Picture({1000, 4000, 600, 1500}) + "  " +
                 Picture({1000, 4000, 2000, 4500}, "@ground") + Lines(1000, 24, 2000, 3200) +
                 Lines(1000, 24, 3300, 4400));
  p.tree["figure"]->SetOutline(zqRect(1000, 4000, 600, 4500), zqPathBoth);
  int32_t count;
  EXPECT_EQ(ProcessPredefinedFigures(p.page, count), zqStatusOK);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(*p.tree["figure"]->GetRect(zqPathVisible), zqRect(1000, 4000, 600, 1500));
  EXPECT_EQ(p.tree["ground"]->Parent(), p.page.cso->LastKidOfType(zqTypeFigure));
  EXPECT_EQ(p.page.cso->NumKidsOfType(zqTypeTextLine), 48u);
}
