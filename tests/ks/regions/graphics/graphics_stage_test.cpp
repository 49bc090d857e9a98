/*
 * Checks what the graphics stage makes of whole pages: which objects are put away as decoration,
 * which stay as elements of some kind, and which are joined. Most tests put their objects in a
 * white gap between two blocks of text, so that the text does not affect them unless a case wants
 * it to. Process collects the elements, sets up the frames and runs the stage; tests of a single
 * step call Collect and then that step. Frames and ruling lines have to be registered before
 * either.
 */
#include "ks/regions/graphics/stage/steps.h"
#include "model/artifact.h"
#include "tests/ks/regions/graphics/graphics_page.h"

namespace {

/// Text above and below a white gap from 2580 to 3900.
std::string TextWithGap() { return Lines(1000, 16) + Lines(3900, 16); }

/// Draws the rules, and lets the page know them as ruling lines.
std::unique_ptr<GraphicsPage> PageWithRules(const std::vector<zqRect>& rules, const std::string& text) {
  std::string drawn;
  for (const zqRect& rule : rules) drawn += Rule(rule);
  auto p = std::make_unique<GraphicsPage>(drawn + text);
  for (const zqRect& rule : rules) {
    p->RulingLine(rule);
    // A horizontal rule adds its extent in x to the one histogram, a vertical rule its extent in y
    // to the other.
    rule.Width() > rule.Height() ? p->page.horzRulesHist += rule.XProj()
                                 : p->page.vertRulesHist += rule.YProj();
  }
  return p;
}

/// Arms of 200, 48 away from the corners of a box.
std::vector<zqRect> MarksAround(const zqRect& box, int32_t rightArms = 200) {
  std::vector<zqRect> marks;
  // The four thickness of a rule lies outside the box and its inner face on the box's edge. For a
  // corner at 302, 302 the horizontal arm covers 298 to 302 in y and 50 to 250 in x, which ends 48
  // short of the vertical arm's column at 298.
  for (int32_t y : {box.top - 4, box.bottom}) {
    marks.push_back({y, y + 4, box.left - 252, box.left - 52});
    // The right-hand horizontal arms alone take the other length, so a different value makes the
    // set uneven.
    marks.push_back({y, y + 4, box.right + 52, box.right + 52 + rightArms});
  }
  for (int32_t x : {box.left - 4, box.right}) {
    marks.push_back({box.top - 252, box.top - 52, x, x + 4});
    marks.push_back({box.bottom + 52, box.bottom + 252, x, x + 4});
  }
  return marks;
}

}  // namespace

TEST(GraphicsStage, CropMarksTrimThePage) {
  const zqRect trimBox(302, 6298, 302, 4798);
  const auto p = PageWithRules(MarksAround(trimBox), Lines(1000, 30));
  int32_t count;
  EXPECT_EQ(RemoveLShapedCropMarks(p->Collect().page, count), zqStatusOK);
  EXPECT_EQ(count, 8);
  EXPECT_EQ(p->page.pageRect, trimBox);
  EXPECT_EQ(p->Kinds(), Counts{});
  ASSERT_EQ(p->page.cso->NumKidsOfType(zqTypeArtifact), 4u);
  // The loop ends at the first kid that is no artifact, so it relies on the artifacts standing
  // before the text. There is one for each corner, with its two arms.
  for (zqCSO* kid = p->page.cso->FirstKid(); kid->IsOfType(zqTypeArtifact); kid = kid->Next()) {
    EXPECT_EQ(static_cast<zqArtifact*>(kid)->m_kind, zqArtPrint);
    EXPECT_EQ(kid->NumKids(), 2u);
  }
}

// Each case spoils one condition: marks that lie well inside the page, arms of 210 among arms of
// 200, or a drawing left of the trim edge at 302. The page then keeps its full size.
TEST(GraphicsStage, WhatOnlyLooksLikeCropMarksStays) {
  const zqRect trimBox(302, 6298, 302, 4798);
  const struct {
    const char* what;
    std::vector<zqRect> rules;
    std::string more;
  } cases[] = {
      {"brackets round a picture", MarksAround({2850, 3680, 1900, 3150}), ""},
      {"arms of two lengths", MarksAround(trimBox, 210), ""},
      {"a drawing outside", MarksAround(trimBox), Box({3000, 3100, 50, 150})},
  };
  for (const auto& c : cases) {
    const auto p = PageWithRules(c.rules, TextWithGap() + c.more);
    int32_t count;
    RemoveLShapedCropMarks(p->Collect().page, count);
    EXPECT_EQ(count, 0) << c.what;
    EXPECT_EQ(p->page.pageRect, zqRect(0, 6600, 0, 5100)) << c.what;
  }
}

TEST(GraphicsStage, TellsDecorationFromContent) {
  // Means that no element is left and that the object has moved into an artifact of the page. That
  // differs from zqGrArtifact, where the element stays in the list with that kind and the object
  // stays where it was.
  constexpr int32_t kGone = 0;
  // Many cases come in pairs that differ in one respect. A picture past all four edges of the page
  // goes, while one past the left edge stays an image. A gray200 box is an artifact when empty, a
  // text box under text and a figure under a drawing. On a gray200 ground, a gray196 shape passes
  // for a step of the same gradient, while gray100 makes it a shape of its own.
  const struct {
    const char* what;
    std::string objects;
    int32_t kind;
  } cases[] = {
      {"a picture that bleeds on all sides", At("Image", {-500, 7000, -500, 5600}, "@it"), kGone},
      {"a picture that bleeds on one", At("Image", {2800, 3600, -500, 2000}, "@it"), zqGrImage},
      {"a shape half off the page", At("Graphic", {2800, 3600, -1000, 1000}, "fill=black @it"), kGone},
      {"a border at the page's edge", Box({-2, 6602, -2, 5102}, "linewidth=4 @it"), kGone},
      {"a rule at the top edge", Rule({0, 4, 1000, 2000}, "@it"), kGone},
      {"the same on a picture", At("Image", {0, 500, 900, 1500}) + Rule({0, 80, 1000, 2000}, "@it"),
       zqGrHorzLine},
      {"a rule over all content", Rule({900, 904, 600, 4500}, "@it"), zqGrArtifact},
      {"a rule between paragraphs", Rule({3000, 3004, 600, 4500}, "@it"), zqGrHorzLine},
      {"a shape along the side of the sheet",
       At("Graphic", {0, 6600, 0, 900}, "fill=gray200 path=0,0,0,1,0,900,1,6600,600,1,6600,0,6 @it"),
       zqGrArtifact},
      {"a further step of the gradient behind a page",
       At("Graphic", {0, 6600, 0, 5000}, "fill=gray200 path=0,0,0,1,0,5000,1,6600,4800,1,6600,0,6") +
           At("Graphic", {2800, 3600, 600, 2000}, "fill=gray196 @it"),
       zqGrArtifact},
      {"a shape of its own on such a ground",
       At("Graphic", {0, 6600, 0, 5000}, "fill=gray200 path=0,0,0,1,0,5000,1,6600,4800,1,6600,0,6") +
           At("Graphic", {2800, 3600, 600, 2000}, "fill=gray100 @it"),
       zqGrOther},
      {"a band of a gradient along the head of the sheet", At("FormXObj", {0, 400, 0, 5100}, "shading @it"),
       zqGrArtifact},
      {"the frame of a panel that runs off the sheet",
       Box({-4, 800, -4, 5104}, "linewidth=4 @it") + Line({400, 480, 600, 1200}), zqGrArtifact},
      {"a band behind a heading, as a picture",
       At("FormXObj", {2900, 3100, 500, 4600}, "@it") + Lines(2960, 1, 600, 2000), zqGrArtifact},
      {"a picture that fills the upper half", At("FormXObj", {0, 2500, 0, 5100}, "@it"), zqGrOther},
      {"white on white", Box({900, 2700, 500, 4600}, "fill=white @it"), kGone},
      {"an empty tint", Box({2800, 3600, 600, 2000}, "fill=gray200 @it"), zqGrArtifact},
      {"a tint under text", Box({900, 2700, 500, 4600}, "fill=gray200 @it"), zqGrTextBox},
      {"the ground of white text",
       Box({2900, 3300, 500, 4600}, "fill=black @it") + Lines(3000, 2, 600, 4500, "fill=white"), zqGrTextBox},
      {"the bar of a heading above a tint",
       Box({2900, 3100, 500, 4600}, "fill=black @it") + Box({3098, 3300, 500, 4600}, "fill=gray200") +
           Lines(2960, 1, 600, 2000, "fill=white") + Lines(3160, 1, 600, 4000),
       zqGrTextBox},
      {"the ground of a drawing",
       Box({2800, 3600, 600, 2000}, "fill=gray200 @it") +
           At("Graphic", {2900, 3500, 700, 1900}, "fill=black"),
       zqGrFigure},
  };
  for (const auto& c : cases) {
    GraphicsPage p(c.objects + TextWithGap());
    const zqGraphicElem* element = p.Process().Find("it");
    EXPECT_EQ(element != nullptr ? element->grType : kGone, c.kind) << c.what;
    EXPECT_EQ(p.InArtifact("it"), c.kind == kGone) << c.what;
  }
}

TEST(GraphicsStage, ATitleMayStandOnATabAtTheEdgeOfAFrame) {
  const zqRect frame(2650, 3850, 500, 4600);
  GraphicsPage p(Box(frame, "linewidth=8") + Box({2656, 2900, 560, 1500}, "fill=black @tab") +
                 Lines(2740, 1, 700, 1200, "fill=white") + TextWithGap());
  // The ring reaches inwards from 2650 to 2658 and the tab begins at 2656, so the two overlap by
  // 2. The frame is registered before Process, which sets up the frames before it runs the stage.
  p.Frame(frame, 8);
  EXPECT_EQ(p.Process()["tab"].grType, zqGrTextBox);
}

TEST(GraphicsStage, AFrameMayLeaveRoomForALogo) {
  // The path goes up the left side from 4200 to 700 and then along the top. Coming down the right
  // side to 4200 makes it a frame with an open foot. Stopping at the top right corner, or turning
  // off into the middle afterwards, does not.
  const std::string top = "0,4200,400,1,700,400,1,700,4700";
  for (const auto& [rest, isFrame] :
       {std::pair{",1,4200,4700", true}, {"", false}, {",1,4200,4700,1,2000,2000", false}}) {
    GraphicsPage p(
        At("Graphic", {700, 4200, 400, 4700}, "stroke=black linewidth=4 path=" + top + rest + " @it") +
        Lines(1000, 6, 600, 4000));
    p.Collect();
    // SetGroundsAside is called here without the rest of the stage, so the lines get a known value
    // first.
    for (zqTxtLn& line : p.page.lines) line.runningRow = 0;
    SetGroundsAside(p.page);
    EXPECT_EQ(p["it"].ground, isFrame) << rest;
  }
}

TEST(GraphicsStage, AnUnderlineThatLeavesTakesItsPiecesAndIsForgotten) {
  GraphicsPage p(Lines(1000, 5) + Line({2000, 2080, -400, 1000}) + Rule({2076, 2080, -400, 300}, "@a") +
                 Rule({2076, 2080, 300, 1000}, "@b"));
  // One ruling line spans both pieces, which meet at 300. It begins 400 left of the page, as the
  // text above it does.
  p.RulingLine({2076, 2080, -400, 1000}, zqBeamUnderText);
  static_cast<zqBeam*>(p.page.rulingLines->Head()->Private())->extraRect = {1000, 2080, -400, 4500};
  p.Collect();
  // Makes sure that the link is there to begin with, so that the null below shows that it was
  // cleared. The element leaves the list, and a line that still pointed at it would refer to
  // something gone.
  ASSERT_EQ(p.page.lines[0].frameElem, &p["a"]);
  ASSERT_EQ(ProcessGraphics(p.page), zqStatusOK);
  EXPECT_TRUE(p.InArtifact("a") && p.InArtifact("b"));
  EXPECT_EQ(p.page.lines[0].frameElem, nullptr);
  EXPECT_EQ(p.page.graphicList->GetCount(), 0u);
}

TEST(GraphicsStage, ACrowdOfDotsIsOneFigure) {
  // The first row is one path, which is not to be split once it stands for the others.
  std::vector<zqRect> firstRow;
  std::string dots;
  for (int32_t i = 0; i < 150; ++i) {
    const zqRect dot(2900 + i / 10 * 50, 2933 + i / 10 * 50, 1500 + i % 10 * 50, 1533 + i % 10 * 50);
    // push_back returns nothing, so the other branch is cast to void to give both the same type.
    i < 9 ? firstRow.push_back(dot) : void(dots += Box(dot));
  }
  GraphicsPage p(TextWithGap() + Polygons(firstRow) + dots);
  EXPECT_EQ(p.Process().Kinds(), Counts{zqGrFigure});
  // Nine dots share one path and count as one element; the other 141 have their own, which makes
  // 142.
  EXPECT_EQ(p.Sizes(), Counts{142});

  GraphicsPage labelled(TextWithGap() + dots + Line({3100, 3180, 1600, 1900}));
  EXPECT_EQ(std::ranges::count(labelled.Process().Elements(&zqGraphicElem::figureOrigin), zqFigDense), 0);
}

TEST(GraphicsStage, JoinsAndParts) {
  // Small distances decide many of these. Rules that meet end to end join in whatever order they
  // come, while a gap of 6 keeps them apart. Pictures that overlap by 100 form a chain, but an
  // overlap of 5 is too little. A rule from 800 to 1600 ties two pictures together, and one from
  // 500 to 4600, across the whole text, does not.
  const struct {
    const char* what;
    std::string objects;
    // One number for each principal element: how many elements it consists of, itself included.
    Counts sizes;
  } cases[] = {
      {"two shapes in one path", Polygons({{2800, 3000, 600, 800}, {2800, 3000, 2000, 2200}}), {1, 1}},
      {"that meet at a corner", Polygons({{2800, 3000, 600, 800}, {3000, 3200, 800, 1000}}), {1}},
      {"a rule in pieces",
       Rule({3000, 3008, 600, 1000}) + Rule({3000, 3008, 1400, 1800}) + Rule({3000, 3008, 1000, 1400}),
       {3}},
      {"with a gap", Rule({3000, 3008, 600, 1000}) + Rule({3000, 3008, 1006, 1400}), {1, 1}},
      {"and a rule through it",
       Rule({3000, 3008, 600, 1000}) + Rule({3000, 3008, 1006, 1400}) + Rule({2800, 3200, 999, 1007}),
       {2, 1}},
      {"tints of one colour",
       Box({900, 1490, 500, 4600}, "fill=gray200") + Box({1490, 2000, 500, 4600}, "fill=gray200"),
       {2}},
      {"of two",
       Box({900, 1490, 500, 4600}, "fill=gray200") + Box({1490, 2000, 500, 4600}, "fill=gray100"),
       {1, 1}},
      {"a chain, out of order",
       At("Image", {2800, 3100, 600, 1000}) + At("Image", {2900, 3200, 1200, 1600}) +
           At("Image", {2850, 3150, 1500, 1900}) + At("Image", {2950, 3250, 900, 1300}),
       {4}},
      {"pictures that barely overlap",
       At("Image", {2800, 3100, 600, 1000}) + At("Image", {2800, 3100, 995, 1400}),
       {1, 1}},
      {"pictures that a rule joins",
       At("Image", {2800, 3100, 600, 1000}) + At("Image", {2800, 3100, 1400, 1800}) +
           Rule({3000, 3040, 800, 1600}),
       {3}},
      {"pictures on a rule across the page",
       At("Image", {2800, 3100, 600, 1000}) + At("Image", {2800, 3100, 1400, 1800}) +
           Rule({3000, 3040, 500, 4600}),
       {1, 1, 1}},
      {"drawn letters on a band across the page",
       Box({3000, 3200, 500, 4600}, "fill=black") + At("Graphic", {3060, 3140, 2000, 2060}, "fill=white") +
           At("Graphic", {3060, 3140, 2080, 2140}, "fill=white"),
       {3}},
      {"a picture in its border",
       At("Image", {2800, 3600, 600, 2000}) + Box({2795, 3605, 595, 2005}, "linewidth=4"),
       {2}},
  };
  for (const auto& c : cases) {
    GraphicsPage p(c.objects + TextWithGap());
    EXPECT_EQ(p.Process().Sizes(), c.sizes) << c.what;
  }
}

TEST(GraphicsStage, BoxesAreJoinedByLinesAndNotByTicks) {
  const struct {
    const char* what;
    // The boxes leave a gap from 1900 to 1980. The line is 12 high and fills it from side to side.
    // The tick is a square of 60 that stops 10 short of both boxes, and the same square occurs
    // again inside the second box.
    std::string between;
    bool joined;
  } cases[] = {
      {"a line", Polygons({{1190, 1202, 1900, 1980}}, "@link"), true},
      {"a tick, as the next cell has it",
       Polygons({{1166, 1226, 1910, 1970}}, "@link") + Polygons({{1166, 1226, 2700, 2760}}), false},
  };
  for (const auto& c : cases) {
    GraphicsPage p(Box({1000, 1400, 1000, 1900}, "fill=#A0C0E0") +
                   Box({1000, 1400, 1980, 2900}, "fill=#A0C0E0") + c.between + Lines(1150, 1, 1100, 1500) +
                   Lines(1150, 1, 2100, 2500) + Lines(3000, 10));
    p.Collect();
    ASSERT_EQ(JoinConnectedShapes(p.page), zqStatusOK);
    EXPECT_EQ(p["link"].connected, c.joined) << c.what;
  }
}

// The squares measure 70, and the lines beside them are 80 high and begin at 1550. At 1005 and
// 1400 a square lies within the height of its line and 80 from its start. The other cases change
// the paint, the row or the distance, which grows to 1180.
TEST(GraphicsStage, HollowSquaresOnLinesAreCheckBoxes) {
  const struct {
    const char* paint;
    int32_t top, left;
    bool checkBox;
  } cases[] = {{"linewidth=4", 1005, 1400, true},
               {"fill=black", 1005, 1400, false},
               {"linewidth=4", 1105, 1400, false},  // between the lines
               {"linewidth=4", 1005, 300, false}};  // far from them
  for (const auto& c : cases) {
    std::string objects;
    for (int32_t dy : {0, 200, 400})
      objects += Box({c.top + dy, c.top + dy + 70, c.left, c.left + 70}, c.paint) +
                 Line({1000 + dy, 1080 + dy, 1550, 3000});
    GraphicsPage p(objects);
    EXPECT_EQ(std::ranges::count(p.Process().Kinds(), zqGrFigure | zqGrCheckBox), c.checkBox ? 3 : 0)
        << objects;
  }
}

TEST(GraphicsStage, TheBarsOfABarcodeAreOneFigure) {
  std::string bars;
  // Gives 30 bars, the last from 2225 to 2235, which is where the ruling line below ends.
  for (int32_t x = 1500; x < 2250; x += 25) bars += Rule({3000, 3250, x, x + 10});
  GraphicsPage p(TextWithGap() + bars);
  p.RulingLine({3000, 3250, 1500, 2235}, zqBeamBarcodeVert);
  EXPECT_EQ(p.Process().Kinds(), Counts{zqGrFigure});
  EXPECT_EQ(p.Sizes(), Counts{30});
}

TEST(GraphicsStage, APictureThatWasPutAsideComesBackWhenItLiesOnThePage) {
  GraphicsPage p(Lines(1000, 4) + At("Image", {3000, 4000, 600, 2000}, "@photo"));
  zqCSO* photo = p.tree["photo"];
  ASSERT_TRUE(photo->Remove());
  zqList* held = nullptr;
  // Collect is not handed this list and has to find it through the keeper, so scope and name must
  // be the ones that the collecting code asks for. The list does not own the picture, which goes
  // back under the page and leaves the list empty.
  ASSERT_TRUE(zqKS::NewGlobalKeeperList(zqKeeperPage, "Tricky Images", held));
  held->Append(100, nullptr, photo, zqNotOwned);
  EXPECT_EQ(p.Collect().Kinds(), Counts{zqGrImage});
  EXPECT_EQ(photo->Parent(), p.page.cso);
  EXPECT_EQ(held->GetCount(), 0u);
}
