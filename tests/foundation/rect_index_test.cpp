/*
 * Checks the rectangle index against a plain scan of the same rectangles. Random ones are added
 * under the numbers 0 to 1999, and each query must then return what a comparison with all of them
 * finds. A second test adds unset, extreme and inverted rectangles.
 */
#include "foundation/rect_index.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

TEST(RectIndex, AnswersWhatALookAtAllWould) {
  std::mt19937 random(1);
  const auto any = [&] {
    const int32_t size = random() % 20 == 0 ? 6000 : 200;
    const auto below = [&](int32_t n) { return static_cast<int32_t>(random() % n); };
    const int32_t top = below(7000) - 500, left = below(5000) - 500;
    return zqRect(top, top + below(size), left, left + below(size));
  };
  zqRectIndex index(128);
  std::vector<zqRect> rects(2000);
  for (int32_t i = 0; i < 2300; ++i) {  // the last ones enlarge the first
    const zqRect rect = any();
    rects[i % 2000].Enclose(rect);
    index.Add(i % 2000, rect);
    if (i == 500) index.Near(rect);  // it still learns of what comes later
  }
  for (int32_t i = 0; i < 300; ++i) {
    const zqRect asked = any();
    std::vector<int32_t> touching;
    for (int32_t n = 0; n < 2000; ++n) {
      const zqRect& r = rects[n];
      if (r.top <= asked.bottom && asked.top <= r.bottom && r.left <= asked.right && asked.left <= r.right)
        touching.push_back(n);
    }
    // Comparing vectors also fixes the order: ascending numbers, none twice, with shared edges
    // counted as touching.
    ASSERT_EQ(index.Near(asked), touching);

    const auto distance = [&](int32_t n) {
      const zqRect& r = rects[n];
      // The n % 3 adds up to 2 to the gap, so the closest rectangle need not win. Ties go to the
      // lowest number.
      return int64_t{std::max({0, r.top - asked.bottom, asked.top - r.bottom})} +
             std::max({0, r.left - asked.right, asked.left - r.right}) + n % 3;
    };
    int32_t nearest = 0;
    for (int32_t n = 1; n < 2000; ++n)
      if (distance(n) < distance(nearest)) nearest = n;
    ASSERT_EQ(index.Nearest(asked, distance), nearest);
  }
}

TEST(RectIndex, BearsUnsetAndHugeRectangles) {
  zqRectIndex index(1);
  index.Add(0, zqRect());
  index.Add(2, zqRect(INT32_MAX, INT32_MAX, INT32_MAX, INT32_MAX));
  // Top 20 exceeds bottom 10, yet the query from 12 to 13 below must find it. Number 1 was never
  // added and must not appear.
  index.Add(3, zqRect(20, 10, 5, 5));
  EXPECT_EQ(index.Near(zqRect()), (std::vector<int32_t>{0, 2, 3}));
  EXPECT_EQ(index.Near(zqRect(12, 13, 0, 5)), (std::vector<int32_t>{0, 3}));
  const auto number = [](int32_t n) { return int64_t{n}; };
  EXPECT_EQ(index.Nearest(zqRect(), number), 0);
  EXPECT_EQ(zqRectIndex().Nearest(zqRect(1, 2, 3, 4), number), -1);
}

}  // namespace
