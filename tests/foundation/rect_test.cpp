/*
 * Pins down the arithmetic of rectangles, segments, points and linked points. Rectangles are given
 * as top, bottom, left, right, and the bottom and right edges lie outside. An unset side takes no
 * part in growing, clipping or moving, and results too large for 32 bits are capped instead of
 * wrapping.
 */
#include "foundation/rect.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

constexpr int32_t kUnset = zqUnsetCoord;

TEST(Rect, GrowingAndClippingSkipUnsetSides) {
  zqRect r;
  r.Enclose(zqPoint(5, 7));
  EXPECT_EQ(r, zqRect(5, 6, 7, 8));
  // The unset sides are skipped and right stays 8 because 3 would shrink it; only bottom grows,
  // from 8's row neighbour 6 to 20.
  r.Enclose(zqRect(kUnset, 20, kUnset, 3));
  EXPECT_EQ(r, zqRect(5, 20, 7, 8));
  // The result tells whether a side changed, so clipping to an unset rectangle gives false.
  EXPECT_FALSE(r.ClipTo(zqRect()));
  EXPECT_TRUE(r.ClipTo(zqRect(10, kUnset, 0, 30)));
  EXPECT_EQ(r, zqRect(10, 20, 7, 8));
  zqRect half(kUnset, 10, kUnset, kUnset);
  half.Offset(3, -4);
  half.Inflate(1, 1);
  half.Scale(3, 1, 3, 2);
  EXPECT_EQ(half, zqRect(kUnset, 10, kUnset, kUnset));
  zqRect out;
  EXPECT_FALSE(zqRect::Intersection(zqRect(0, 10, 0, 10), zqRect(10, 20, 0, 10), out));
  EXPECT_FALSE(zqRect(0, 10, 0, kUnset).IsValid());
  EXPECT_EQ(zqRect(0, 10, 0, kUnset).Height(), 10);
  // Left and right are both 5, so there is no width and the horizontal centre is unset.
  EXPECT_EQ(zqRect(0, 10, 5, 5).Center(), zqPoint(5, kUnset));
}

TEST(Rect, MovesIntoPlace) {
  struct Case {
    zqRect r, bounds, trapped, centred;
  };
  const Case cases[] = {
      {{0, 10, 0, 10}, {0, 20, 0, 20}, {0, 10, 0, 10}, {5, 15, 5, 15}},
      {{15, 26, -5, 5}, {0, 20, 0, 20}, {9, 20, 0, 10}, {4, 16, 5, 15}},
      {{50, 90, 50, 60}, {0, 20, 0, 20}, {0, 40, 10, 20}, {-10, 30, 5, 15}},
  };
  for (const Case& c : cases) {
    zqRect r = c.r;
    // What is too large keeps its size and is aligned at the start: height 40 in bounds of 20
    // becomes 0 to 40.
    EXPECT_EQ(r.TrapInside(c.bounds), c.r != c.trapped);
    EXPECT_EQ(r, c.trapped);
    r = c.r;
    r.CenterOn(c.bounds);
    EXPECT_EQ(r, c.centred);
  }
}

TEST(Rect, ContainsByShare) {
  struct Case {
    zqRect r;
    int32_t percent;
    bool holds;
    int32_t share;
  };
  const zqRect page(0, 100, 0, 100);
  // Shares are of the area and round down: 10 of 11 rows inside give 90. With 0 percent a sliver
  // is enough, but a mere shared edge is not.
  const Case cases[] = {
      {{10, 20, 10, 20}, 100, true, 100}, {{90, 101, 0, 10}, 100, false, 90},
      {{90, 101, 0, 10}, 90, true, 90},   {{99, 300, 0, 10}, 0, true, 0},
      {{100, 110, 0, 10}, 0, false, 0},   {{50, 60, kUnset, 10}, 1, false, 0},
  };
  for (const Case& c : cases) {
    int32_t share = -1;
    EXPECT_EQ(page.Contains(c.r, c.percent, &share), c.holds);
    EXPECT_EQ(page.Contains(c.r, c.percent), c.holds);
    EXPECT_EQ(share, c.share);
  }
  EXPECT_EQ(page.MinOverlap(zqRect(90, 200, 95, 200)), 5);
  // The last row, 99, is the border (0), 98 is inside (1) and 100 is already outside (-1).
  EXPECT_EQ(page.WhereIsPoint({99, 5}), 0);
  EXPECT_EQ(page.WhereIsPoint({98, 5}), 1);
  EXPECT_EQ(page.WhereIsPoint({100, 5}), -1);
}

TEST(Rect, ExtremeCoordinatesDoNotWrap) {
  const int32_t low = INT32_MIN, high = INT32_MAX;
  zqRect r(low, high, low, high);
  EXPECT_EQ(r.Area(), uint64_t{UINT32_MAX} * UINT32_MAX);
  EXPECT_EQ(r.Width(), high);
  EXPECT_TRUE(r.Contains(r, 100));
  EXPECT_EQ(r.Center(), zqPoint(0, 0));
  // No result is expected of these calls up to Enclose; they must only get through without signed
  // overflow.
  r.Inflate(high, low);
  r.Offset(low, high);
  r.Scale(high, 1, high, 0);
  r = zqRect(low, high, low, high);
  r.CenterOn(zqRect(high - 1, high, low, low + 1));
  r.TrapInside(zqRect(0, 1, 0, 1));
  r.Enclose(zqPoint(high, low));
  EXPECT_EQ(zqSegm(low, low + 1).DistFrom(high), high);
  zqSegm s(low, high);
  s.Shrink(high);
  EXPECT_EQ(s, zqSegm(low, high));
  EXPECT_EQ(zqPoint(low, low) / -1, zqPoint(low, low));
}

TEST(Segm, SizesAndDistances) {
  zqSegm s(0, 101);
  // Length 101 comes down to 50, with 26 taken from the front and 25 from the end.
  s.Shrink(50);
  EXPECT_EQ(s, zqSegm(26, 76));
  // The value becomes the end itself, so 100 is at distance 0 and still not inside.
  s.Enclose(100);
  EXPECT_FALSE(s.IsValInside(100));
  EXPECT_EQ(s.DistFrom(100), 0);
  EXPECT_EQ(s.DistFrom(zqSegm(110, 120)), 10);
  EXPECT_EQ(s.OverlapSize(zqSegm(90, 120)), 10);
  int32_t share;
  EXPECT_TRUE(s.Contains(zqSegm(90, 120), 33, &share));
  EXPECT_EQ(share, 33);
  EXPECT_FALSE(s.Contains(zqSegm(90, 120), 100));
}

TEST(Point, DividingByZeroChangesNothing) {
  zqPoint p(7, -9);
  EXPECT_EQ(p / zqPoint(0, 3), p);
  EXPECT_EQ(p /= 0, zqPoint(7, -9));
  EXPECT_EQ(p / 2, zqPoint(3, -4));
  p.Offset(1, 2);
  // Offset adds its first argument to the second coordinate: (7, -9) becomes (9, -8), times 3 is
  // (27, -24), less (1, 1) is (26, -25).
  EXPECT_EQ(p * 3 - zqPoint(1, 1), zqPoint(26, -25));
}

TEST(PointLink, RingOfCorners) {
  auto* first = new zqPointLink(0, 0);
  // A ring must be closed by hand: a lone link points to itself both ways before others are added.
  first->next = first->prev = first;
  zqPointLink* second = first->AddAfter(0, 10);
  zqPointLink* third = first->AddBefore(10, 10);
  EXPECT_EQ(second->next, third);
  first->Invert();
  EXPECT_EQ(first->next, third);
  EXPECT_EQ(third->next, second);
  EXPECT_EQ(second->next, first);
  // This opens the ring behind third, leaving second, first, third; Invert then has to turn a
  // chain with two loose ends.
  third->SeperateAfter();
  first->Invert();
  EXPECT_EQ(second->next, nullptr);
  EXPECT_EQ(second->prev, first);
  EXPECT_EQ(third->next, first);
  // Destroy joins the neighbours first, so third now leads to second and each link can be
  // destroyed in turn.
  first->Destroy();
  EXPECT_EQ(third->next, second);
  second->Destroy();
  third->Destroy();
}

}  // namespace
