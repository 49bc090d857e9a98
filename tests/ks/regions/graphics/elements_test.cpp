/*
 * Checks graphic elements one operation at a time: merging, their relation to text lines, their
 * kind, distances and borders. The pages are written as text, and Collect turns their objects into
 * elements, so it has to run before an element can be looked up by name. Merging takes the element
 * that is absorbed first and the one that survives second, and what is absorbed no longer counts
 * as principal.
 */
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/stage/steps.h"
#include "tests/ks/regions/graphics/graphics_page.h"

TEST(GraphicElements, MergedOnesCoverTheirUnion) {
  GraphicsPage p(Box({0, 100, 0, 100}, "fill=black @a") + Box({50, 150, 50, 150}, "fill=black @b") +
                 Box({500, 600, 0, 100}, "fill=black @c") + Box({500, 600, 100, 200}, "fill=black @d"));
  p.Collect();
  zqGraphicElem &a = p["a"], &b = p["b"], &c = p["c"], &d = p["d"];
  MergeGrElems(p.page, a, a);
  EXPECT_EQ(a.componentCount, 1);

  // Two squares of 10000 share 50 by 50, so the painted area is 17500, while the box round them is
  // 150 by 150. The union can be cut into three rectangles, in the rows 0 to 50, 50 to 100 and 100
  // to 150.
  MergeGrElems(p.page, b, a);
  EXPECT_EQ(a.rect, zqRect(0, 150, 0, 150));
  EXPECT_EQ(a.area, 17500);
  EXPECT_EQ(a.rectArea, 22500);
  EXPECT_EQ(a.location.GetNumberOfEntries(), 3);
  EXPECT_EQ(a.location.Area(), 17500u);
  EXPECT_EQ(a.cso->GetOutline(zqPathVisible)->Area(), 10000u) << "the object keeps its own shape";

  MergeGrElems(p.page, c, d);
  EXPECT_TRUE(d.IsSolid());
  MergeGrElems(p.page, a, d);
  EXPECT_EQ(p.Sizes(), Counts{4});
  EXPECT_EQ(d.components, (std::vector{&a, &b, &c}));
  // It was merged into the first element before that one was merged on, and now points straight at
  // the last survivor. The component list is flat in the same way, and leaves out the survivor
  // itself, which the count of 4 includes.
  EXPECT_EQ(b.mergedInto, d.id);
}

TEST(GraphicElements, KnowHowTheyLieAmongTheText) {
  // The lines stand at 1000, 1100, 2000 and 2100, each 80 high. Free space ends at the nearest
  // line that the graphic does not touch: between 1300 and 1900 it runs from 1180 to 2000, while a
  // graphic on the first two lines has it from the top of the page down to 2000.
  const struct {
    const char* what;
    std::string graphic;
    Counts overlappedCoveredPartlyEnclosed;
    zqRect free;
  } cases[] = {
      {"away from it", Box({3000, 3100, 4000, 4100}), {0, 0, 0, 0}, {0, 6600, 0, 5100}},
      {"between lines", Box({1300, 1900, 700, 900}), {0, 0, 0, 0}, {1180, 2000, 0, 5100}},
      {"beside lines", Box({1000, 1050, 100, 200}), {0, 0, 0, 0}, {0, 6600, 0, 600}},
      {"under two", Box({900, 1200, 500, 2100}), {2, 2, 0, 0}, {0, 2000, 0, 5100}},
      {"under their ends", Box({900, 1200, 1500, 2100}), {2, 0, 2, 0}, {0, 2000, 0, 5100}},
      {"round them", Box({900, 1300, 500, 2100}, "linewidth=4"), {2, 0, 0, 2}, {0, 2000, 0, 5100}},
  };
  for (const auto& c : cases) {
    GraphicsPage p(c.graphic + Lines(1000, 2, 600, 2000) + Lines(2000, 2, 600, 2000));
    const zqGraphicElem& e = *Principals(p.Collect().page).begin();
    EXPECT_EQ(
        (Counts{e.overlappedLineCount, e.crossedLineCount, e.partlyCoveredLineCount, e.enclosedLineCount}),
        c.overlappedCoveredPartlyEnclosed)
        << c.what;
    EXPECT_EQ(e.FreeSpace(), c.free) << c.what;
  }
}

TEST(GraphicElements, AreClassifiedByShapeAndText) {
  const struct {
    std::string graphic;
    int32_t kind;
  } cases[] = {
      {Rule({3000, 3004, 600, 700}), zqGrHorzLine},
      {Box({3000, 3320, 600, 675}), zqGrVertLine},
      {Box({3000, 3319, 600, 675}), zqGrTextBox},  // shorter than four lines
      {Box({3000, 4000, 600, 676}), zqGrTextBox},  // too thick
      {At("Image", {3000, 4000, 600, 2000}), zqGrImage},
      {At("Image", {900, 2000, 500, 4600}), zqGrOther},  // under whole lines
      {Box({3000, 4000, 600, 2000}, "linewidth=4"), zqGrOther},
      {At("Image", {7000, 8000, 600, 2000}), 0},  // not on the page
  };
  for (const auto& c : cases) {
    GraphicsPage p(c.graphic + Lines(1000, 3));
    EXPECT_EQ(p.Collect().Kinds(), c.kind != 0 ? Counts{c.kind} : Counts{}) << c.graphic;
  }
}

// The head is 44 high on a shaft of 4. At 1900 it sits near the shaft's middle at 2000, which
// makes an arrow; at 1000 it sits on the end, which does not.
TEST(GraphicElements, AnArrowIsFatInItsMiddleOnly) {
  for (const auto& [headAt, kind] : {std::pair{1900, zqGrHorzArrow}, {1000, zqGrOther}}) {
    GraphicsPage p(Box({3000, 3004, 1000, 3000}, "fill=black @shaft") +
                   Box({2980, 3024, headAt, headAt + 60}, "fill=black @head") + Lines(1000, 3));
    p.RulingLine({3000, 3004, 1000, 3000});
    p.Collect();
    MergeGrElems(p.page, p["head"], p["shaft"]);
    EXPECT_EQ(GraphLinePreTest(p.page, p["shaft"]), kind);
  }
}

TEST(GraphicElements, DistancesTurnWithTheText) {
  zqGraphicElem e;
  e.rect = {100, 200, 300, 400};
  const zqRect other(10, 30, 520, 600);
  Counts above;
  for (int32_t orientation = 0; orientation <= 4; ++orientation)
    above.push_back(e.EffectiveDistFromEdgeToRect(orientation, zqDirTop, other));
  // Each orientation measures from another edge of the element: 100 - 30 from the top, 300 - 600
  // from the left, 10 - 200 from the bottom and 520 - 400 from the right. A negative value means
  // that the other rectangle is not clear of that edge on its outer side. Orientation 4 has no
  // direction to measure in and gives the largest integer.
  EXPECT_EQ(above, (Counts{70, -300, -190, 120, INT32_MAX}));
  EXPECT_EQ(e.EffectiveDistFromEdgeToRect(1, zqDirBottom, other), 120);
  EXPECT_EQ(e.EffectiveDistFromEdgeToRect(3, zqDirLeft, other), 70);
}

TEST(GraphicElements, ABlockTakesTheBorderDrawnTightRoundIt) {
  for (const int32_t gap : {4, 100}) {
    GraphicsPage p(Box({900 - gap, 1600 + gap, 500 - gap, 4600 + gap}, "linewidth=2") +
                   Box({900, 1600, 500, 4600}, "fill=gray200") + Lines(1000, 5));
    int32_t count;
    AddFramesToGrBlocks(p.Collect().page, count);
    EXPECT_EQ(p.Sizes(), (gap == 4 ? Counts{2} : Counts{1, 1}));
  }
}
