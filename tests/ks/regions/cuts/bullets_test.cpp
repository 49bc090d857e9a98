/*
 * Checks how bullets that stand apart from their text are found, first as characters and then as
 * small graphics, and how graphics near text are scored. The bullet tables set text at 800 and
 * marks at 600, so the left edge of a line after detection tells whether a bullet was joined to
 * it. Graphics are put on the page's graphic list through Element before their detector runs.
 * Results are read from the page itself, so each case builds a page of its own.
 */
#include "ks/regions/flows/bullets.h"

#include "ks/regions/flows/inline_graphics.h"
#include "tests/ks/regions/cuts/cut_page.h"

namespace {

/// Where each of the first lines begins, with its bullet.
Counts Starts(const CutPage& p, size_t count) {
  Counts starts;
  for (size_t i = 0; i < count; ++i) starts.push_back(p.page.lines[i].CombinedFrame().left);
  return starts;
}

TEST(CharBullets, InAColumnJoinTheirLines) {
  const auto mark = [](const char* text, int32_t top, int32_t left = 600) {
    // A mark is as high as a row and by default ends at 640, which leaves a gap of 160 before text
    // at 800.
    return At(std::string("TextLine \"") + text + "\"", {top, top + 80, left, left + 40});
  };
  // These rows count by their number: without them the same two bullets are expected to stay apart
  // from their lines.
  const std::string body = Lines(2000, 14);
  const struct {
    const char* what;
    std::string rest;
    Counts starts;
    bool ruled = false;
  } cases[] = {
      {"two bullets", mark("•", 1000) + mark("• ", 1100) + body, {600, 600}},
      {"letters", mark("a", 1000) + mark("b", 1100) + body, {800, 800}},
      {"one above its place", mark("•", 1000) + mark("•", 1070) + body, {800, 800}},
      {"out of line", mark("•", 1000) + mark("•", 1100, 700) + body, {800, 800}},
      {"on a nearly empty page", mark("•", 1000) + mark("•", 1100), {800, 800}},
      {"in the column of a table", mark("•", 1000) + mark("•", 1100) + body, {800, 800}, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    CutPage p(Lines(1000, 2, 800) + c.rest);
    // The rule stands between the marks and the text and runs past both rows, from 950 to 1250.
    if (c.ruled) p.page.vertRulesX = zqSegm(700, 706), p.page.vertRulesY = zqSegm(950, 1250);
    EXPECT_EQ(DetectCharBullets(p.page), c.starts[0] == 600 ? 2 : 0);
    EXPECT_EQ(Starts(p, 2), c.starts);
  }
}

TEST(CharBullets, MayBeTheFirstRunOfTheirLine) {
  const auto item = [](int32_t top) {
    return "  TextLine\n  " + At("TextRun \"•\"", {top, top + 80, 600, 640}) + "  " +
           At("TextRun \"Item\"", {top, top + 80, 800, 2000});
  };
  CutPage p(item(1000) + item(1100) + Lines(2000, 14));
  bool more = false;
  zqRect rect;
  // Asked before detection, so that this rectangle can be compared with the one the detector
  // stores; more is true because the Item run follows.
  EXPECT_EQ(ExtractPotentialBullet(p.page, 1, &more, rect), 0x95);
  EXPECT_TRUE(more);
  EXPECT_EQ(DetectCharBullets(p.page), 2);
  EXPECT_EQ(p.page.lines[1].charBulletLine, 1);
  EXPECT_EQ(p.page.lines[1].charBulletRect, rect);
  EXPECT_EQ(p.page.bulletExtent, zqRect(1000, 1180, 600, 640));
}

TEST(GraphicBullets, InAColumnJoinTheirLines) {
  const auto dot = [](int32_t top) { return zqRect(top, top + 30, 600, 630); };
  // In the last case the drawing ends at 595, 5 short of the third dot, and shares the heights
  // 1240 to 1255 with it, so that dot is not taken for a bullet.
  const struct {
    const char* what;
    std::vector<zqRect> shapes;
    Counts starts;
  } cases[] = {
      {"three dots", {dot(1025), dot(1125), dot(1225)}, {600, 600, 600}},
      {"one dot", {dot(1025)}, {800, 800, 800}},
      {"at different heights", {dot(1005), dot(1145), dot(1225)}, {800, 800, 800}},
      {"bars", {{1035, 1045, 600, 660}, {1135, 1145, 600, 660}}, {800, 800, 800}},
      {"one with a shadow", {dot(1025), dot(1125), {1125, 1155, 635, 640}}, {600, 600, 800}},
      {"one in a drawing", {dot(1025), dot(1125), dot(1225), {1240, 1500, 300, 595}}, {600, 600, 800}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::string objects = Lines(1000, 3, 800) + Lines(2000, 2);
    for (size_t i = 0; i < c.shapes.size(); ++i)
      objects += At("Image", c.shapes[i], "@s" + std::to_string(i));
    CutPage p(objects);
    for (size_t i = 0; i < c.shapes.size(); ++i) p.Element("s" + std::to_string(i), zqGrFigure);
    EXPECT_EQ(DetectGraphBullets(p.page), std::ranges::count(c.starts, 600));
    EXPECT_EQ(Starts(p, 3), c.starts);
  }
}

TEST(GraphicBullets, StandAtTheBaselineWhateverElseReachesOutOfTheLine) {
  const auto dot = [](int32_t top) {
    return At("Image", {top, top + 30, 600, 630}, "@s" + std::to_string(top));
  };
  // The small run reaches down to 1290, 110 below its neighbour, yet the dot must still match: it
  // sits 25 below the top of the large run, just as in the row above.
  CutPage p(Lines(1000, 1, 800) + "  TextLine\n  " + At("TextRun \"The sum of x\"", {1100, 1180, 800, 2000}) +
            "  " + At("TextRun \"i\" size=5", {1150, 1290, 2000, 2030}) + Lines(2000, 2) + dot(1025) +
            dot(1125));
  for (const char* name : {"s1025", "s1125"}) p.Element(name, zqGrFigure);
  EXPECT_EQ(DetectGraphBullets(p.page), 2);
}

TEST(InlineGraphics, ScoreByDistanceRowAndSize) {
  const struct {
    zqRect rect;
    int32_t score;
  } cases[] = {
      {{1110, 1170, 2050, 2110}, 100},  // like a character
      {{1110, 1170, 3000, 3060}, 66},   // far behind the line
      {{1400, 1460, 3000, 3060}, 33},   // between paragraphs
      {{1300, 1600, 3000, 3300}, 0},    // a picture
  };
  // A score of 50 or more counts as inline, so 100 and 66 give one graphic, 33 and 0 none.
  for (const auto& c : cases) {
    CutPage p(Lines(1000, 1) + Lines(1100, 1, 600, 2000) + Lines(1700, 2) + At("Image", c.rect, "@sign"));
    const zqGraphicElem& sign = p.Element("sign", zqGrFigure);
    p.Candidate();
    EXPECT_EQ(EvaluateInlineGraphics(p.page), c.score >= 50 ? 1 : 0);
    EXPECT_EQ(sign.inlineScore, c.score);
  }
}

}  // namespace
