/*
 * Turns path data into outlines made of rectangles and checks their cells, borders and relations,
 * then does the same for a grid that answers questions by cell. Shape runs a path through the
 * calculation and RectsOf reads out the resulting rectangles. Rectangles are given as top, bottom,
 * left, right, with bottom and right not included. Several tests change static settings that all
 * outlines share and set them again before they end, since later tests depend on them.
 */
#include "foundation/outline.h"

#include <gtest/gtest.h>

#include <random>

#include "foundation/grid.h"
#include "foundation/polygon.h"

namespace {

using Path = std::vector<int32_t>;
using Rects = std::vector<zqRect>;

zqOutline Shape(const Path& path, bool fill, float width, bool evenOdd = false, bool directional = true) {
  zqOutline o;
  EXPECT_EQ(
      o.CalculateFromData(static_cast<int32_t>(path.size()), path.data(), fill, width, evenOdd, directional),
      zqStatusOK);
  return o;
}

Rects RectsOf(const zqOutline& o) {
  o.GetComplex().Update();
  return {o.GetComplex().begin(), o.GetComplex().end()};
}

TEST(Outline, FlattensPaths) {
  struct Case {
    const char* what;
    Path path;
    bool fill;
    float width;
    bool evenOdd, directional;
    Rects expected;
    int32_t flatness;
  };
  // The second rectangle is given from its lower to its upper corner and so turns against the
  // first. That makes it a hole without the even-odd rule; with that rule the direction plays no
  // part. The frame is listed in bands from top to bottom.
  const Path hole = {5, 0, 0, 100, 100, 5, 60, 40, 40, 60};
  const Rects frame = {{0, 40, 0, 100}, {40, 60, 0, 40}, {40, 60, 60, 100}, {60, 100, 0, 100}};
  // In these paths 0 and 1 are followed by one point, 2 by three, 5 by two corners and 6 by
  // nothing; a point has y before x. Points on a line are included, so a line from 0 to 100 ends
  // at 101. A negative width draws one unit thick. A flatness of -1 goes with a curve, even one
  // that happens to be straight.
  const Case cases[] = {
      {"a pen as thick as the line across",
       {0, 0, 0, 1, 0, 100},
       false,
       2,
       false,
       true,
       {{-1, 1, 0, 101}},
       0},
      {"a square pen", {0, 0, 0, 1, 0, 100}, false, 2, false, false, {{-1, 1, -1, 101}}, 0},
      {"no pen", {0, 5, 5, 1, 5, 9}, false, -1, false, true, {{5, 6, 5, 10}}, 0},
      {"an elbow",
       {0, 10, 10, 1, 10, 60, 1, 40, 60},
       false,
       4,
       false,
       true,
       {{8, 10, 10, 61}, {10, 12, 10, 62}, {12, 41, 58, 62}},
       0},
      {"a hole turned the other way", hole, true, -1, false, true, frame, 0},
      {"a hole by even and odd", hole, true, -1, true, true, frame, 0},
      {"a hole of lines turned the other way",
       {0, 0,  0,  1, 0,  100, 1, 100, 100, 1, 100, 0,  6,  // clockwise
        0, 40, 40, 1, 60, 40,  1, 60,  60,  1, 40,  60, 6},
       true,
       -1,
       false,
       true,
       {{0, 40, 0, 101}, {40, 61, 0, 40}, {40, 61, 61, 101}, {61, 101, 0, 101}},
       0},
      {"a frame drawn with the pen",
       {5, 0, 0, 10, 10},
       false,
       -1,
       false,
       true,
       {{0, 1, 0, 11}, {1, 10, 0, 1}, {1, 10, 10, 11}, {10, 11, 0, 11}},
       0},
      {"a line without a beginning", {1, 0, 90, 5, 0, 0, 0, 10}, false, -1, false, true, {{0, 1, 0, 11}}, 0},
      {"a filled frame without a pen",
       {0, 0, 0, 1, 0, 10, 1, 10, 10, 1, 10, 0, 6},
       true,
       -1,
       false,
       true,
       {{0, 11, 0, 11}},
       0},
      {"two subpaths",
       {0, 0, 0, 1, 0, 9, 0, 5, 0, 1, 5, 9},
       false,
       -1,
       false,
       true,
       {{0, 1, 0, 10}, {5, 6, 0, 10}},
       0},
      {"a curve", {0, 0, 0, 2, 0, 0, 0, 9, 0, 9}, false, -1, false, true, {{0, 1, 0, 10}}, -1},
      {"a rectangle without height", {5, 7, 0, 7, 10}, true, -1, false, true, {{7, 8, 0, 10}}, 0},
      {"data that ends within an operation",
       {0, 0, 0, 1, 0, 9, 2, 1, 1, 1},
       false,
       -1,
       false,
       true,
       {{0, 1, 0, 10}},
       0},
  };
  for (const Case& c : cases) {
    const zqOutline o = Shape(c.path, c.fill, c.width, c.evenOdd, c.directional);
    EXPECT_EQ(RectsOf(o), c.expected) << c.what;
    EXPECT_EQ(o.GetFlatness(), c.flatness) << c.what;
  }
}

TEST(Outline, CutsSlantedLinesIntoBoxes) {
  zqOutline::maxPrecision = 18;
  // The line is cut into 5 boxes of 18 by 36 steps, each one cell larger both ways because its
  // ends are included: 19 by 37. Neighbours share a corner cell, so 4 cells are taken off. The
  // next line gives 8 boxes of 126 by 126 in the same way.
  EXPECT_EQ(Shape({0, 0, 0, 1, 90, 180}, false, -1).Area(), 5u * 19 * 37 - 4);
  EXPECT_EQ(Shape({0, 0, 0, 1, 1000, 1000}, false, -1).Area(), 8u * 126 * 126 - 7);
  zqOutline::bPreciseRender = true;
  const zqOutline fine = Shape({0, 0, 0, 1, 1000, 1000}, false, -1);
  EXPECT_EQ(fine.GetRect(), zqRect(0, 1001, 0, 1001));
  EXPECT_LT(fine.Area(), 1001u * 1001 / 4);
  zqOutline::bPreciseRender = false;
  zqOutline::maxPrecision = 4;
}

TEST(Outline, SurvivesAnyPathData) {
  std::mt19937 random(7);
  const int32_t odd[] = {INT32_MIN, INT32_MAX, zqUnsetCoord, 0, -1, 32768};
  for (int round = 0; round < 4000; ++round) {
    Path path(random() % 40);
    for (int32_t& v : path) {
      // A third of the values are small enough to be taken for operations, a sixth are extremes
      // and the rest ordinary coordinates. Whole operations thus turn up often, among others that
      // are broken or cut short.
      v = random() % 3 == 0   ? static_cast<int32_t>(random() % 8)
          : random() % 4 == 0 ? odd[random() % 6]
                              : static_cast<int32_t>(random() % 3000);
    }
    const float widths[] = {-1, 0, 3, 1e30f, std::numeric_limits<float>::quiet_NaN()};
    const zqOutline o = Shape(path, random() % 2, widths[random() % 5], random() % 2, random() % 2);
    EXPECT_EQ(o.IsEmpty(), !o.GetRect().IsValid());
    zqPathProfile profile;
    // Nothing is compared here; the call only has to get through the same data.
    MakePathProfile(static_cast<int32_t>(path.size()), path.data(), true, profile);
  }
}

TEST(Outline, CombinesAndCompares) {
  zqOutline o;
  EXPECT_EQ(o.GetRect(), zqRect());
  EXPECT_EQ(o.GetBorder().size(), 4u);
  // A rectangle without height is made one unit high.
  o += zqRect(5, 5, 0, 10);
  EXPECT_EQ(o.GetRect(), zqRect(5, 6, 0, 10));
  o = zqRect(0, 10, 0, 10);
  o += zqOutline(zqRect(10, 20, 0, 5));
  EXPECT_EQ(o.GetFlatness(), 0);
  EXPECT_FALSE(o.IsRect());
  int32_t share, loops;
  // The outline fills the upper half of this rectangle and half of the lower one: 50 + 25 of 100
  // cells, which is 75 percent and enough for the 70 asked.
  EXPECT_TRUE(o.Contains(zqRect(5, 15, 0, 10), 70, &share));
  EXPECT_EQ(share, 75);
  EXPECT_TRUE(o.IsContainedBy(zqRect(0, 20, 0, 10), 100));
  EXPECT_FALSE(o & zqRect(10, 20, 5, 10));
  EXPECT_TRUE(o.Adjacent(zqOutline(zqRect(10, 20, 5, 10)), false));
  EXPECT_EQ(
      o.GetBorder(&loops),
      (std::vector<zqBorderPoint>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {5, 10, 0}, {5, 20, 0}, {0, 20, 0}}));
  EXPECT_EQ(loops, 1);
  o ^= zqRect(0, 5, 0, 10);
  EXPECT_EQ(o.GetRect(), zqRect(5, 20, 0, 10));
  o &= zqOutline(zqRect(0, 100, 0, 100));
  o.Set(o.GetRect());
  // Set fills up the bounding box: the outline had 100 cells before, the box has 15 times 10.
  EXPECT_EQ(o.Area(), 150u);
  o &= zqRect();
  EXPECT_TRUE(o.IsEmpty());
}

TEST(Outline, HoldsAPolygonWhenAllowed) {
  const Path triangle = {0, 0, 0, 1, 0, 100, 1, 100, 0, 6};
  EXPECT_TRUE(Shape(triangle, true, -1).GetPolygon().IsEmpty());
  zqOutline::allowPolygon = true;
  zqOutline o = Shape(triangle, true, -1);
  EXPECT_EQ(o.GetPolygon().Points(), 3);
  EXPECT_EQ(o.Area(), 5000u);
  EXPECT_TRUE(o & zqRect(10, 20, 10, 20));
  // Lies within the bounding box but beyond the slanted side, so the answer has to come from the
  // polygon and not from the box.
  EXPECT_FALSE(o & zqRect(80, 90, 80, 90));
  EXPECT_EQ(o.GetBorder().size(), 3u);
  const zqOutline copy(o);
  o += zqRect(0, 10, 0, 10);
  // After the addition the outline is a plain rectangle. The copy taken before keeps its own
  // polygon and its area of 5000.
  EXPECT_TRUE(o.IsRect());
  EXPECT_EQ(copy.Area(), 5000u);
  zqOutline::allowPolygon = false;
}

TEST(Grid, AnswersByCell) {
  zqGrid grid(100, zqRect(0, 250, 0, 300), 15);
  EXPECT_EQ(grid.Columns(), 3);
  EXPECT_EQ(grid.Rows(), 3);
  int32_t c0, c1, r0, r1;
  ASSERT_TRUE(grid.Limits(zqRect(120, 130, 199, 201), c0, c1, r0, r1));
  // The right edge 201 is not included, so the last column is that of 200, which is 2. Rows 120 to
  // 129 all fall in row 1.
  EXPECT_EQ((std::vector<int32_t>{c0, c1, r0, r1}), (std::vector<int32_t>{1, 2, 1, 1}));
  EXPECT_FALSE(grid.Limits(zqRect(0, 10, 300, 310), c0, c1, r0, r1));

  grid.AddHist(zqRect(50, 150, 0, 100), 5);
  EXPECT_EQ(grid.GetHist(zqRect(0, 250, 0, 300), false), 10);
  // The block reaches two cells with 5 in each: with false their values are summed to 10, with
  // true the answer is 2.
  EXPECT_EQ(grid.GetHist(zqRect(0, 250, 0, 300), true), 2);
  EXPECT_EQ(grid.GetHistSize(-1, 0), 0);

  const zqRect block(50, 250, 50, 300);
  grid.AddRect(block);
  grid.AddComplex(zqOutline(block).GetComplex());
  grid.AddOutline(zqOutline(block));
  EXPECT_EQ(grid.GetRectArea(0, 0), 2500u);
  // The last row ends with the grid at 250, so this cell has only 50 by 100 covered.
  EXPECT_EQ(grid.GetOutlineArea(2, 2), 5000u);
  zqOutline corner(zqRect(60, 240, 60, 90));
  corner += zqRect(60, 90, 60, 240);
  const zqOutline straight(zqRect(60, 240, 60, 90)), outside(zqRect(0, 50, 0, 300)),
      across(zqRect(0, 60, 60, 70));
  EXPECT_TRUE(grid.CheckRectCoverage(straight) && grid.CheckComplexCoverage(straight) &&
              grid.CheckOutlineCoverage(straight));
  // This strip shares cells with the block but ends where the block begins, so an occupied cell
  // alone must not count as overlap.
  EXPECT_FALSE(grid.CheckRectOverlap(outside) || grid.CheckComplexOverlap(outside) ||
               grid.CheckOutlineOverlap(outside));
  EXPECT_TRUE(grid.CheckRectOverlap(across) && grid.CheckComplexOverlap(across) &&
              grid.CheckOutlineOverlap(across));
  EXPECT_FALSE(grid.CheckRectCoverage(across) || grid.CheckComplexCoverage(across) ||
               grid.CheckOutlineCoverage(across));
  EXPECT_FALSE(grid.CheckOutlineCoverage(corner));  // its box reaches a cell that it misses
  EXPECT_TRUE(grid.CheckOutlineCoverage(block));
  EXPECT_TRUE(grid.CheckOutlineCoverage(straight.GetComplex()));
  grid.Reset();
  EXPECT_FALSE(grid.CheckOutlineOverlap(block));

  // With cells of size 1 this area would need billions of rows and columns; the grid still has to
  // be built and to find the far corner.
  const zqGrid absurd(1, zqRect(INT32_MIN, INT32_MAX, 0, INT32_MAX), zqGridHist);
  EXPECT_TRUE(absurd.Limits(zqRect(INT32_MAX - 1, INT32_MAX, 0, 1), c0, c1, r0, r1));
  // A cell size of 0 must not lead to a division by zero; the grid gets one column.
  EXPECT_EQ(zqGrid(0, zqRect(0, 9, 0, 9), zqGridRect).Columns(), 1);
}

}  // namespace
