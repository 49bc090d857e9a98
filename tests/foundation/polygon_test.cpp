/*
 * Checks borders, polygons and the integer mathematics under them, often against areas whose size
 * can be counted. Borders are walked from areas made of rectangles, and polygons are set from
 * rectangles or from such areas and then combined. Random areas test whole properties, such as a
 * border that gives back its area, while small tables fix the special cases. Points are built with
 * y before x, whereas border points list x first.
 */
#include "foundation/polygon.h"

#include <gtest/gtest.h>

#include <random>

#include "foundation/complex.h"
#include "foundation/complexborder.h"
#include "foundation/mathutil.h"

namespace {

zqPolygon Square(const zqRect& r) {
  zqPolygon p;
  p.Set(r);
  return p;
}

TEST(ComplexBorder, WalksRoundEveryEdge) {
  zqComplex ring;
  for (const zqRect& r :
       {zqRect(0, 10, 0, 30), zqRect(10, 20, 0, 10), zqRect(10, 20, 20, 30), zqRect(20, 30, 0, 30)})
    ring += r;
  zqComplexBorder border;
  int32_t loops;
  ASSERT_EQ(border.MakeBorder(ring, &loops), zqStatusOK);
  EXPECT_EQ(loops, 2);
  // The area is 30 by 30 with a hole of 10 by 10. A link holds its position, its two ends, the
  // side and the loop. The upper edge of the hole is the bottom of the area above it, and the walk
  // round the hole runs the other way, so its first point is the right end, x = 20.
  EXPECT_EQ(border.Links()[0], (brdLink{0, 0, 30, brdSide::Top, 0}));
  EXPECT_EQ(border.Links()[4], (brdLink{10, 10, 20, brdSide::Bottom, 1}));
  EXPECT_EQ(border.GetPtArray()[4], (zqBorderPoint{20, 10, 1}));

  // On any area, outer loops less holes give back its size, and every edge turns into the next.
  std::mt19937 random(3);
  for (int round = 0; round < 1000; ++round) {
    zqComplex c;
    for (uint32_t i = random() % 40 + 1; i > 0; --i) {
      const auto top = static_cast<int32_t>(random() % 30), left = static_cast<int32_t>(random() % 30);
      c += zqRect(top, top + 1 + static_cast<int32_t>(random() % 6), left,
                  left + 1 + static_cast<int32_t>(random() % 6));
    }
    ASSERT_EQ(border.MakeBorder(c, &loops), zqStatusOK);
    const auto points = border.GetPtArray();
    ASSERT_EQ(points.size(), border.Links().size());
    int64_t doubled = 0;
    for (size_t i = 0; i < points.size(); ++i) {
      size_t next = i + 1;
      // The points of a loop stand together. The last one has to join the first of its own loop,
      // so the inner loop steps back to where that loop begins.
      if (next == points.size() || points[next].loop != points[i].loop) {
        for (next = i; next > 0 && points[next - 1].loop == points[i].loop;) --next;
      }
      const zqBorderPoint &a = points[i], &b = points[next];
      // Just one coordinate may change along an edge: none would mean a repeated point, both a
      // slanted edge.
      ASSERT_TRUE((a.x == b.x) != (a.y == b.y));
      // The cross products of a closed loop add up to twice its area, with holes negative. For the
      // corners (0, 0), (20, 0), (20, 10) and (0, 10) the terms are 0, 200, 200 and 0, twice 200.
      doubled += int64_t{a.x} * b.y - int64_t{a.y} * b.x;
    }
    ASSERT_EQ(doubled, 2 * static_cast<int64_t>(c.Area()));
  }
}

TEST(ComplexBorder, HasCornersOnlyWhereItTurns) {
  // Where edges run on straight, no point is left, as in the middle of the four rectangles. Two
  // areas that meet only at a corner give two loops, with the shared point in both.
  const struct {
    const char* name;
    std::vector<zqRect> rects;
    std::vector<zqBorderPoint> points;
  } cases[] = {
      {"nothing", {}, {}},
      {"one", {{0, 10, 0, 20}}, {{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}}},
      {"four around a point",
       {{0, 5, 0, 10}, {0, 5, 10, 20}, {5, 10, 0, 10}, {5, 10, 10, 20}},
       {{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}}},
      {"overlapping", {{0, 10, 0, 15}, {0, 10, 5, 20}}, {{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}}},
      {"along a straight edge",
       {{0, 5, 0, 5}, {5, 9, 0, 9}},
       {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {9, 5, 0}, {9, 9, 0}, {0, 9, 0}}},
      {"corner to corner",
       {{0, 5, 0, 5}, {5, 9, 5, 9}},
       {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 5, 0}, {5, 5, 1}, {9, 5, 1}, {9, 9, 1}, {5, 9, 1}}},
  };
  for (const auto& c : cases) {
    zqComplex area;
    for (const zqRect& r : c.rects) area.FastAdd(r);
    zqComplexBorder border;
    ASSERT_EQ(border.MakeBorder(area), zqStatusOK) << c.name;
    EXPECT_EQ(border.GetPtArray(), c.points) << c.name;
  }
}

TEST(Planar, HowSegmentsMeet) {
  struct Case {
    zqPoint p3, p4;
    segmRelation relation;
  };
  const zqPoint p1(0, 0), p2(10, 10);
  // A shared or touching end is reported before anything more general: the second case lies on the
  // same line as p1-p2 but gives zqP2IsP3, not zqCollinear. Being on that line without touching is
  // zqApart.
  const Case cases[] = {
      {{0, 10}, {10, 0}, zqCrossing}, {{10, 10}, {20, 20}, zqP2IsP3}, {{5, 5}, {20, 20}, zqCollinear},
      {{20, 20}, {30, 30}, zqApart},  {{5, 5}, {0, 9}, zqP3OnA},      {{0, 9}, {5, 5}, zqP4OnA},
      {{-5, 5}, {5, -5}, zqP1OnB},    {{5, 15}, {15, 5}, zqP2OnB},    {{0, 0}, {0, 9}, zqP1IsP3},
      {{9, 0}, {10, 10}, zqP2IsP4},   {{0, 1}, {0, 9}, zqApart},
  };
  for (const Case& c : cases)
    EXPECT_EQ(SegmRelationType(p1, p2, c.p3, c.p4), c.relation) << c.p3.y << ' ' << c.p3.x;
  zqPoint at;
  EXPECT_TRUE(IntersPt(zqPoint(0, 0), zqPoint(5, -5), zqPoint(0, -5), zqPoint(5, 0), at));
  // The lines meet at 2.5 and -2.5; halves are rounded away from zero.
  EXPECT_EQ(at, zqPoint(3, -3));
  EXPECT_FALSE(IntersPt(zqPoint(0, 0), zqPoint(5, 5), zqPoint(1, 0), zqPoint(6, 5), at));
  // Differences between these points take 33 bits with the sign, so a product of two does not fit
  // into 64 bits.
  const zqPoint far(INT32_MIN, INT32_MIN), other(INT32_MAX, INT32_MAX);
  EXPECT_EQ(OrientedClockwise(far, other, zqPoint(INT32_MAX, INT32_MIN)), 1);
  EXPECT_EQ(RayIntersects(zqPoint(0, INT32_MIN), far, other), 1);
}

TEST(Polygon, CanonicalForm) {
  zqPolygon p;
  for (const zqPoint& q :
       {zqPoint(10, 0), zqPoint(10, 10), zqPoint(0, 10), zqPoint(0, 5), zqPoint(0, 0), zqPoint(0, 0)})
    p.Append(q, 0);
  // Takes out the repeated corner and (0, 5), which lies in the middle of an edge, and starts at
  // (0, 0).
  EXPECT_TRUE(p.Canonize());
  EXPECT_EQ(p.Points(), 4);
  EXPECT_EQ(*p.Vertex(0), zqPoint(0, 0));
  EXPECT_EQ(p.Orientation(), 1);
  EXPECT_EQ(p.Area(), 100u);
  // Corner numbers wrap round in both directions: with four corners -4 becomes 0 and 5 becomes 1.
  EXPECT_EQ(p.CircleNumber(-4), 0);
  EXPECT_EQ(p.CircleNumber(5), 1);
  // The answer is 1 for inside, 0 for on the border and -1 for outside.
  EXPECT_EQ(p.IsPointIn({0, 0}), 0);
  EXPECT_EQ(p.IsPointIn({10, 5}), 0);
  EXPECT_EQ(p.IsPointIn({5, 5}), 1);
  EXPECT_EQ(p.IsPointIn({5, 11}), -1);
  EXPECT_EQ(p.MakeFill(), zqStatusOK);

  zqPolygon eight;
  for (const zqPoint& q : {zqPoint(0, 0), zqPoint(10, 10), zqPoint(10, 0), zqPoint(0, 10)})
    eight.Append(q, 0);
  // Two edges of this polygon cross in the middle.
  EXPECT_EQ(eight.MakeFill(), zqStatusImpossible);
}

TEST(Polygon, CornersOutsideAnyLoopEndNoWalk) {
  zqPolygon p = Square({0, 10, 0, 10}), box = Square({5, 15, 5, 15});
  p.Append(zqPoint(-5, 5), -1);
  p.Append(zqPoint(20, 20), 1);
  p.Append(zqPoint(30, 30), 1);
  // The result is not looked at, nor are those of ContainsAll and &= below; these calls only have
  // to return.
  p.Area();
  EXPECT_TRUE(p & box);
  p.ContainsAll(box);
  p &= box;
}

TEST(Polygon, HoldsTheCellsOfItsArea) {
  std::mt19937 random(9);
  for (int round = 0; round < 500; ++round) {
    zqComplex c;
    for (int i = 0; i < 8; ++i) {
      const auto top = static_cast<int32_t>(random() % 20), left = static_cast<int32_t>(random() % 20);
      c += zqRect(top, top + 8, left, left + 8);
    }
    c.ChangeScale(2, 2, true);  // so that the middle of a cell is a point
    zqPolygon p;
    ASSERT_EQ(p.Set(c), zqStatusOK);
    // An area in several pieces cannot become one polygon. Set still returns zqStatusOK, so
    // callers have to look at IsEmpty as well.
    if (!c.IsConnected(false)) {
      EXPECT_TRUE(p.IsEmpty());
      continue;
    }
    // Edges lie on even numbers after the doubling, so odd points are never on the border and 0 is
    // not a possible answer. Both loops begin and end outside the area, which reaches 56 at most.
    for (int32_t y = -1; y < 60; y += 2) {
      for (int32_t x = -1; x < 60; x += 2)
        ASSERT_EQ(p.IsPointIn({y, x}) == 1, c.IsPointIn({y, x})) << y << ' ' << x;
    }
  }
}

TEST(Polygon, IntersectionAndUnion) {
  struct Case {
    zqRect a, b;
    int16_t met;
    uint64_t common;
    int16_t joined;
    uint64_t both;
    int32_t corners;
  };
  // Squares apart have an empty intersection, which is a success, but no union: that fails and
  // leaves the first square as it was, with area 100 and 4 corners.
  const Case cases[] = {
      {{0, 10, 0, 10}, {5, 15, 5, 15}, zqStatusOK, 25, zqStatusOK, 175, 8},
      {{0, 10, 0, 10}, {5, 15, -5, 5}, zqStatusOK, 25, zqStatusOK, 175, 8},
      {{0, 10, 0, 10}, {2, 5, 2, 5}, zqStatusOK, 9, zqStatusOK, 100, 4},
      {{2, 5, 2, 5}, {0, 10, 0, 10}, zqStatusOK, 9, zqStatusOK, 100, 4},
      {{0, 10, 0, 10}, {20, 30, 0, 10}, zqStatusOK, 0, zqStatusImpossible, 100, 4},
  };
  for (const Case& c : cases) {
    zqPolygon a = Square(c.a), b = Square(c.b);
    EXPECT_EQ(a += b, c.joined);
    EXPECT_EQ(a.Area(), c.both);
    EXPECT_EQ(a.Points(), c.corners);
    // Each operation changes a, so it is set anew before the next.
    a.Set(c.a);
    EXPECT_EQ(a &= b, c.met);
    EXPECT_EQ(a.Area(), c.common);
    a.Set(c.a);
    EXPECT_EQ(a & b, c.common > 0);
  }
}

TEST(Polygon, SharesAndBridges) {
  zqComplex l;
  l += zqRect(0, 100, 0, 20);
  l += zqRect(80, 100, 0, 100);
  zqPolygon p;
  ASSERT_EQ(p.Set(l), zqStatusOK);
  EXPECT_EQ(p.Points(), 6);
  EXPECT_TRUE(p.Contains(zqRect(10, 30, 5, 15), 100));
  EXPECT_FALSE(p.Contains(zqRect(10, 30, 5, 25), 100));
  int32_t share;
  EXPECT_TRUE(p.Contains(zqRect(10, 30, 5, 25), 50, &share));
  // The rectangle is 20 wide and reaches 5 beyond the upright part of the area.
  EXPECT_EQ(share, 75);
  bool ok;
  zqPolygon line = Square({10, 30, 5, 25});
  EXPECT_FALSE(p.Contains(line, &ok, 50, &share));
  // Given as a polygon, the same rectangle yields false along with ok false, so ok has to be read
  // before the result is believed.
  EXPECT_FALSE(ok);

  zqPolygon joined = Square({0, 100, 0, 100});
  ASSERT_EQ(joined.Enclose(zqRect(0, 100, 200, 300), false), zqStatusOK);
  EXPECT_EQ(joined.BoundRect().right, 301);
  // The squares have 20000 together; the rest is the bridge across the gap of 100, which must stay
  // narrow.
  EXPECT_GT(joined.Area(), 20000u);
  EXPECT_LT(joined.Area(), 22000u);
  EXPECT_EQ(joined.Enclose(zqRect(500, 600, 500, 600), false), zqStatusImpossible);
}

TEST(MathUtil, Tolerances) {
  EXPECT_EQ(zqMathUtil::LinearInterpolate(5, 10, 0, 100, 200), 150);
  EXPECT_EQ(zqMathUtil::LinearInterpolate(50, 10, 0, 100, 200), 100);
  // A range without extent gives the second value. Outside a range, as above, the nearer end is
  // taken.
  EXPECT_EQ(zqMathUtil::LinearInterpolate(3, 3, 3, 1, 2), 2);
  EXPECT_EQ(zqMathUtil::LinearInterpolate(0, INT32_MIN, INT32_MAX, INT32_MAX, INT32_MIN), -1);
  const int32_t roots[][2] = {{15, 4}, {12, 3}, {-7, 0}, {1, 1}, {INT32_MAX, 46341}};
  // Rounds to the nearest whole number, so 15 gives 4 and 12 gives 3; negative numbers give 0.
  for (const auto& [a, root] : roots) EXPECT_EQ(SQRTLong(a), root);
}

TEST(MathUtil, Angles) {
  EXPECT_EQ(Dgr2Rad10000(90, 1), 15708);
  EXPECT_EQ(Dgr2Rad10000(400, 1), 6981);
  // 400 degrees were reduced to 40, but 360 is not reduced: its 62832 does not fit into 16 bits
  // and wraps round to 62832 - 65536.
  EXPECT_EQ(Dgr2Rad10000(360, 1), -2704);
  EXPECT_EQ(Rad2Dgr10000(7854, 1), 450229);
  EXPECT_EQ(SinRad16K(15708, 10000), 16383);
  EXPECT_EQ(CosRad16K(0, 5), 16384);
  EXPECT_EQ(ArcTanRad10000(1, 2), 4637);
  // Whole degrees, despite the name: the angle is about 26.57.
  EXPECT_EQ(ArcTanDgr10000(1, 2), 26);
  EXPECT_NEAR(CosDgr10000(60, 1), 5000, 5);
  EXPECT_EQ(fastSquareRoot(4.0), 2.0);
  for (double x : {2.0, 0.3, 1e10, 12345.678}) EXPECT_NEAR(fastSquareRoot(x) / std::sqrt(x), 1, 1e-4);
  // The counter is wider than 16 bits, as an int16_t could not pass INT16_MAX to end the loop. The
  // results are dropped; the calls only have to cope with the whole range.
  for (int32_t a = INT16_MIN; a <= INT16_MAX; a += 97) {
    for (int16_t scale : {1, 3, 10000})
      SinRad10000(static_cast<int16_t>(a), scale), CosDgr16K(static_cast<int16_t>(a), scale);
  }
}

}  // namespace
