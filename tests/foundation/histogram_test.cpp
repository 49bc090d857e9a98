/*
 * Checks zqHistogram, a step function kept as points: each value holds from its point up to the
 * next, and the last point brings it back to 0. Random histograms are compared with plain counting
 * per cell, and small ones with results worked out by hand. Of copies the points out for
 * comparison, so the tests also see that no point is left where the value does not change. Make
 * builds a histogram from such points.
 */
#include "foundation/histogram.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <random>

#include "foundation/onedset.h"

namespace {

using Points = std::vector<zqHistPoint>;

Points Of(const zqHistogram& h) { return {h.begin(), h.end()}; }

// The last point must have the value 0, or MakeFromArray refuses the array.
zqHistogram Make(const Points& points) {
  zqHistogram h;
  EXPECT_EQ(h.MakeFromArray(static_cast<std::int32_t>(points.size()), points.data()), zqStatusOK);
  return h;
}

constexpr int kCells = 30;

// Random sums of weighted segments, compared with counting cell by cell; also at places whose distances need
// more than 32 bits.
TEST(Histogram, AgreesWithCounting) {
  std::mt19937 random(11);
  const auto any = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  for (int round = 0; round < 6000; ++round) {
    std::array<std::int64_t, kCells + 1> place;
    // There are 31 borders for 30 cells. Odd rounds put them at -5 to 25. Even rounds spread them
    // from INT32_MIN to 2008936315, so each place fits 32 bits while the whole width does not.
    for (int i = 0; i <= kCells; ++i)
      place[i] = round % 2 ? i - 5 : INT32_MIN + i * (std::int64_t{1} << 32) / 31;
    const auto at = [&](int i) { return static_cast<std::int32_t>(place[i]); };
    std::array<std::int64_t, kCells> count{};
    zqHistogram h;
    for (int n = any(12); n >= 0; --n) {
      // a may equal or exceed b, and the weight may be 0. The loop below then adds nothing, and
      // AddSegm must accept the call and change nothing either.
      const int a = any(kCells + 1), b = any(kCells + 1), weight = any(4);
      if (any(4)) {
        ASSERT_EQ(h.AddSegm({at(a), at(b)}, weight), zqStatusOK);
        for (int i = a; i < b; ++i) count[i] += weight;
      } else {
        // Adds a copy of the histogram to itself, which doubles each value. With at most 12 steps
        // a cell reaches no more than 3 x 2^11 = 6144, so the cast to 32 bits below loses nothing.
        ASSERT_EQ(h += zqHistogram(h), zqStatusOK);
        for (auto& c : count) c *= 2;
      }
    }
    Points points;
    // Runs one past the last cell, with the value 0, to get the closing point. A point is noted
    // only where the value differs from the one before, which is 0 ahead of the first.
    for (int i = 0; i <= kCells; ++i) {
      const auto value = static_cast<std::int32_t>(i < kCells ? count[i] : 0);
      if (value != (points.empty() ? 0 : points.back().value)) points.push_back({at(i), value});
    }
    ASSERT_EQ(Of(h), points);

    // b is at least a + 1 and at most kCells, so the range is never empty.
    const int a = any(kCells), b = a + 1 + any(kCells - a), level = any(5);
    const zqSegm range(at(a), at(b));
    std::int64_t area = 0, total = 0;
    OneDSet above;
    for (int i = 0; i < kCells; ++i) {
      const std::int64_t piece = count[i] * (place[i + 1] - place[i]);
      total += piece;
      if (i >= a && i < b) area += piece;
      // Only values strictly above the level count, which is what GetSegments must deliver.
      if (count[i] > level) above += zqSegm(at(i), at(i + 1));
    }
    ASSERT_EQ(h.GetArea(range), area);
    ASSERT_EQ(h.GetArea(), total);
    // The average is in thousandths and taken over the whole width of the range, including
    // stretches where the value is 0.
    ASSERT_EQ(h.GetAverage1000(range),
              static_cast<std::int64_t>(static_cast<__int128>(area) * 1000 / (place[b] - place[a])));
    // The end is written as &count[b - 1] + 1 because b may be 30, which is no valid index.
    ASSERT_EQ(h.GetMax(&range), *std::max_element(&count[a], &count[b - 1] + 1));
    const zqSegm all = h.TotalRange();
    // The minimum is compared only where the range meets the histogram. The place reported for it
    // must really hold that value, whichever of several equal places it is.
    if (h.Count() && range.start < all.end && all.start < range.end) {
      std::int32_t where;
      ASSERT_EQ(h.GetMin(&range, &where), *std::min_element(&count[a], &count[b - 1] + 1));
      ASSERT_EQ(h.GetHistValue(where), h.GetMin(&range));
    }
    OneDSet segments;
    ASSERT_EQ(h.GetSegments(&segments, level), zqStatusOK);
    ASSERT_TRUE(segments == above);

    zqHistogram clipped;
    const zqSegm limit = range;
    // Clipping keeps what rises above the level, less the level itself, and nothing outside the
    // limit.
    ASSERT_EQ(h.Clip(clipped, level, &limit, nullptr, nullptr, nullptr), zqStatusOK);
    for (int i = 0; i < kCells; ++i)
      ASSERT_EQ(clipped.GetHistValue(at(i)),
                i >= a && i < b ? std::max<std::int64_t>(count[i] - level, 0) : 0);
  }
}

TEST(Histogram, WorkedExample) {
  zqHistogram h;
  for (const zqSegm& s : {zqSegm(100, 400), zqSegm(150, 250), zqSegm(300, 500)}) h += s;
  // The three segments overlap: 150 to 250 lies within the first, and the third covers the end of
  // the first from 300 to 400. The value is 2 in both places and 1 elsewhere.
  EXPECT_EQ(Of(h), (Points{{100, 1}, {150, 2}, {250, 1}, {300, 2}, {400, 1}, {500, 0}}));
  EXPECT_EQ(h.GetArea(), 600);
  // Half of the area of 600 is 300. There are 50 up to 150, 250 up to 250 and 300 up to 300, so
  // the half is filled by the last unit before 300, at 299.
  EXPECT_EQ(h.GetMedian1000(), 299000);
  // From 200 to 420 the pieces are 100, 50, 200 and 20, in all 370. Over a width of 220 that is
  // 1.6818, cut off to 1681.
  EXPECT_EQ(h.GetAverage1000(200, 420), 1681);
  zqSegm range, first, last;
  // Of two equally high steps, the first is reported.
  EXPECT_EQ(h.RangeOfMax(&range), 2);
  EXPECT_EQ(range, zqSegm(150, 250));
  const zqSegm within(200, 350);
  // The maximum is met twice within 200 to 350, and both steps are cut to that range.
  EXPECT_EQ(h.GetMax(&within, &first, &last), 2);
  EXPECT_EQ(first, zqSegm(200, 250));
  EXPECT_EQ(last, zqSegm(300, 350));
  std::int32_t n;
  std::vector<zqHistSegm> valleys;
  EXPECT_EQ(h.GetLocalMins(n, nullptr, nullptr, nullptr, nullptr, nullptr, &valleys), zqStatusOK);
  ASSERT_EQ(n, 1);
  EXPECT_EQ(valleys[0].start, 250);
  // The valley from 250 to 300 is raised to its banks of 2, so its two points vanish and one step
  // runs from 150 to 400.
  EXPECT_EQ(h.FillUpMin(valleys[0]), zqStatusOK);
  EXPECT_EQ(Of(h), (Points{{100, 1}, {150, 2}, {400, 1}, {500, 0}}));

  zqHistogram dense;
  dense.AddSegm({0, 5000}, 500);
  // 5000 x 500 x 1000 is 2.5 billion, more than a signed 32-bit number holds, so the sum must be
  // formed in a wider type.
  EXPECT_EQ(dense.GetAverage1000(0, 5000), 500000);
  dense.AddSegm({0, 5000}, INT32_MAX);
  dense.AddSegm({0, 5000}, INT32_MAX);
  // Values stop at INT32_MAX instead of wrapping round.
  EXPECT_EQ(dense.GetMax(), INT32_MAX);
}

TEST(Histogram, StepsOutside) {
  zqHistogram h(zqSegm(10, 20));
  zqSegm step;
  // Outside the points the value is 0, and the step reaches from the nearest point out to a fixed
  // limit. Place 20 already lies outside, since a segment does not include its end.
  EXPECT_EQ(h.GetHistValue(5, &step), 0);
  EXPECT_EQ(step, zqSegm(-1073741824, 10));
  EXPECT_EQ(h.GetHistValue(20, &step), 0);
  EXPECT_EQ(step, zqSegm(20, 1073741823));
  EXPECT_EQ(h.GetPoint(2), (zqHistPoint{0, -1}));
  EXPECT_EQ(h += zqSegm(20, 30), zqStatusOK);  // an old error is no reason to stop
  // The histogram ends at 30 by now. The points below show that appending adds nothing before that
  // end: the value stays 1 up to 30, and from 30 to 40 it is 2, not 4.
  EXPECT_EQ(h.AppendHist({25, 40}, 2), zqStatusOK);
  EXPECT_EQ(h.AppendHist({30, 40}, 2), zqStatusOK);
  EXPECT_EQ(Of(h), (Points{{10, 1}, {30, 2}, {40, 0}}));
  // The last value is 2 and not 0, so the array is refused, and the histogram is left empty rather
  // than with its former points.
  const zqHistPoint unended[] = {{0, 1}, {5, 2}};
  EXPECT_EQ(h.MakeFromArray(2, unended), zqStatusRefused);
  EXPECT_EQ(h.Count(), 0);
}

TEST(Histogram, FindsValleys) {
  const zqHistogram h = Make({{0, 3}, {10, 1}, {20, 4}, {25, 2}, {30, 5}, {40, 0}});
  EXPECT_EQ(h.GetLowestLocalMin(), 1);
  std::int32_t n, first, last, min, max, average10;
  std::vector<zqHistSegm> valleys;
  h.GetLocalMins(n, &first, &last, &min, &max, &average10, &valleys);
  // last is the end of the last valley. The average is in tenths and ignores widths: (1 + 2) / 2
  // gives 15, although the first valley is twice as wide.
  EXPECT_EQ((std::vector<int>{n, first, last, min, max, average10}), (std::vector<int>{2, 10, 30, 1, 2, 15}));
  EXPECT_EQ(valleys[0].leftPeak, 3);
  EXPECT_EQ(valleys[0].rightPeak, 4);
  EXPECT_EQ(valleys[1].leftPeak, 4);
  EXPECT_EQ(valleys[1].rightPeak, 5);
  std::int32_t sorted = 0;
  // Makes the first valley the higher one, so that sorting has to swap the two and put the value 2
  // in front.
  valleys[0].value = 9;
  zqHistogram::SortMinPoints(2, valleys.data(), true, &sorted);
  EXPECT_EQ(sorted, 2);
  EXPECT_EQ(valleys[0].start, 25);
  // These steps rise and then fall, so there is no valley, and the outputs must be set to 0
  // instead of keeping the numbers from the call above.
  Make({{0, 1}, {5, 3}, {9, 0}}).GetLocalMins(n, &first, nullptr, &min, nullptr, nullptr, nullptr);
  EXPECT_EQ((std::vector<int>{n, first, min}), (std::vector<int>{0, 0, 0}));
}

// From 8 at 100 to 0 at 120, by way of one step of 4.
TEST(Histogram, MeasuresSlopes) {
  const zqHistogram h = Make({{0, 8}, {100, 4}, {120, 0}, {140, 8}, {200, 0}});
  const zqHistSegm high{0, 100, 8, 0, 0}, low{120, 140, 0, 0, 0};
  // The line runs from 4 above that step to 4 below it: two triangles of 10 by 4.
  EXPECT_DOUBLE_EQ(h.DeviationFromLinear(high, low), 40.0);
  // That takes 2 x 40 / 8 off the width of 20; in units of 5, the height of 8 falls over 2 of them.
  EXPECT_DOUBLE_EQ(h.EquivalentSlopeSteepnessPerUnit(high, low, 5), 4.0);
  // The width of 10 that is left is less than one unit of 20. The result is then the full height
  // of 8, not twice that.
  EXPECT_DOUBLE_EQ(h.EquivalentSlopeSteepnessPerUnit(high, low, 20), 8.0);
  // From a step to itself there is no fall, hence no slope.
  EXPECT_DOUBLE_EQ(h.EquivalentSlopeSteepnessPerUnit(high, high, 5), 0.0);
  std::int32_t left, right;
  const zqHistSegm valley{120, 140, 0, 8, 8};
  h.EvaluateMin(&valley, 1, 0, 5, &left, &right);
  EXPECT_EQ(right, 80);
}

TEST(Histogram, FillsValleys) {
  // Each case starts from a fresh histogram, since fill changes it. Where the status is
  // zqStatusRefused, the points afterwards equal those before: a refused call may not leave the
  // work half done.
  const struct {
    const char* name;
    Points before;
    std::function<std::int16_t(zqHistogram&)> fill;
    std::int16_t status;
    Points after;
  } cases[] = {
      {"level banks",
       {{0, 3}, {10, 1}, {20, 3}, {30, 0}},
       [](zqHistogram& h) {
         return h.FillUpMin({10, 20, 1, 3, 3});
       },
       zqStatusOK,
       {{0, 3}, {30, 0}}},
      {"higher on the right",
       {{0, 3}, {10, 1}, {20, 4}, {30, 0}},
       [](zqHistogram& h) {
         // The valley is filled to the lower bank, here 3. Its point at 10 goes, while the rise to
         // 4 at 20 stays.
         return h.FillUpMin({10, 20, 1, 3, 4});
       },
       zqStatusOK,
       {{0, 3}, {20, 4}, {30, 0}}},
      {"higher on the left",
       {{0, 5}, {10, 1}, {20, 3}, {30, 0}},
       [](zqHistogram& h) {
         // Here the lower bank is on the right, so the point at 20 goes and the one at 10 now
         // carries 3.
         return h.FillUpMin({10, 20, 1, 5, 3});
       },
       zqStatusOK,
       {{0, 5}, {10, 3}, {30, 0}}},
      {"no bank so high",
       {{0, 3}, {10, 1}, {20, 3}, {30, 0}},
       [](zqHistogram& h) {
         // Banks of 9 are not found in this histogram, whose values end at 3.
         return h.FillUpMin({10, 20, 1, 9, 9});
       },
       zqStatusRefused,
       {{0, 3}, {10, 1}, {20, 3}, {30, 0}}},
      {"flood",
       {{0, 5}, {10, 1}, {12, 2}, {20, 5}, {30, 0}},
       [](zqHistogram& h) {
         std::int32_t left, right;
         // Raises both steps of the valley, 1 and 2, to the level of 3. left is the start of the
         // step that forms the left bank, at 0, and not the edge of the valley at 10.
         const std::int16_t status = h.FloodValley(15, 3, &left, &right);
         EXPECT_EQ(left, 0);
         EXPECT_EQ(right, 20);
         return status;
       },
       zqStatusOK,
       {{0, 5}, {10, 3}, {20, 5}, {30, 0}}},
      {"flood without a bank",
       {{0, 5}, {10, 1}, {20, 0}},
       [](zqHistogram& h) { return h.FloodValley(15, 3, nullptr, nullptr); },
       zqStatusRefused,
       {{0, 5}, {10, 1}, {20, 0}}},
      {"merge",
       {{0, 5}, {10, 1}, {20, 3}, {30, 1}, {40, 6}, {50, 0}},
       [](zqHistogram& h) {
         // Both valleys rise to 3, the height of the ridge between them, and become one step from
         // 10 to 40.
         return h.MergeMinToNext({10, 20, 1, 5, 3}, {30, 40, 1, 3, 6});
       },
       zqStatusOK,
       {{0, 5}, {10, 3}, {40, 6}, {50, 0}}},
      {"merge to a level neighbour",
       {{0, 3}, {10, 1}, {20, 3}, {30, 1}, {40, 3}, {50, 0}},
       [](zqHistogram& h) {
         // The outer banks are as high as the ridge, so everything becomes a single step.
         return h.MergeMinToNext({10, 20, 1, 3, 3}, {30, 40, 1, 3, 3});
       },
       zqStatusOK,
       {{0, 3}, {50, 0}}},
      {"merge unequal valleys",
       {{0, 5}, {10, 1}, {20, 3}, {30, 2}, {40, 6}, {50, 0}},
       [](zqHistogram& h) {
         // The floors are 1 and 2, and only valleys of equal depth are merged.
         return h.MergeMinToNext({10, 20, 1, 5, 3}, {30, 40, 2, 3, 6});
       },
       zqStatusRefused,
       {{0, 5}, {10, 1}, {20, 3}, {30, 2}, {40, 6}, {50, 0}}},
  };
  for (const auto& c : cases) {
    zqHistogram h = Make(c.before);
    EXPECT_EQ(c.fill(h), c.status) << c.name;
    EXPECT_EQ(Of(h), c.after) << c.name;
  }
}

TEST(Histogram, TellsWhereASegmentFalls) {
  using enum zqHistPlace::Start;
  using enum zqHistPlace::End;
  const zqHistogram h = Make({{10, 3}, {20, 1}, {30, 3}, {40, 2}, {50, 0}});
  // An index names the last point at or before that end of the segment, and -1 means that there is
  // none. The codes depend on the weight: 20 to 30 has the value 1 between two steps of 3, so a
  // weight of 2 levels it with both, while a weight of 1 leaves it below them.
  const struct {
    zqSegm segment;
    int32_t weight;
    zqHistPlace place;
  } cases[] = {
      {{0, 5}, 1, {.before = true}},
      {{0, 10}, 1, {.before = true, .endOnPoint = true, .endIndex = 0}},
      {{50, 60}, 1, {.after = true, .startOnPoint = true, .startIndex = 4, .endIndex = 4}},
      {{0, 60}, 1, {false, false, false, false, -1, 4, kStartOutside, kBehindDrop}},
      {{10, 50}, 1, {false, false, true, true, 0, 4, kAboveBefore, kOnDrop}},
      {{20, 30}, 2, {false, false, true, true, 1, 2, kJoinsBoth, kOnLevelledRise}},
      {{20, 30}, 1, {false, false, true, true, 1, 2, kBelowBefore, kOnRise}},
      {{25, 35}, 1, {false, false, false, false, 1, 2, kInsideBelowNext, kBehindRise}},
      {{25, 45}, 2, {false, false, false, false, 1, 3, kInsideMeetsNext, kBehindDrop}},
      {{40, 45}, 1, {false, false, true, false, 3, 3, kJoinsBefore, kBehindDrop}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(h.WhereIsSegm(c.segment, c.weight), c.place) << c.segment.start << ' ' << c.segment.end;
  EXPECT_EQ(zqHistogram().WhereIsSegm({0, 5}, 1), zqHistPlace{});

  // The codes foretell which points come and go.
  for (int32_t start = 5; start < 50; start += 5) {
    // Starting at 15 or later, the end lies beyond the first point, so each segment tried here
    // overlaps the histogram.
    for (int32_t end = std::max(start + 5, 15); end <= 55; end += 5) {
      for (const int32_t weight : {1, 2, 3}) {
        const zqHistPlace place = h.WhereIsSegm({start, end}, weight);
        // A segment needs a point at each end, new unless one is there already, and a point goes
        // where the raised value equals its neighbour. Raising 20 to 30 by 2 adds none and removes
        // two, so 5 points become 3. Raising 25 to 35 by 1 adds two and makes 7.
        const int gone = (place.startCode == kJoinsBoth) + (place.startCode == kJoinsBefore) +
                         (place.endCode == kOnLevelledRise);
        zqHistogram raised = h;
        raised.AddSegm({start, end}, weight);
        EXPECT_EQ(raised.Count(), h.Count() + !place.startOnPoint + !place.endOnPoint - gone)
            << start << ' ' << end << ' ' << weight;
      }
    }
  }
}

}  // namespace
