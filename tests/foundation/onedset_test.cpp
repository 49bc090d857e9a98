/*
 * Checks a set of segments on a line, chiefly against a model: a row of 40 cells in which a bit
 * says whether the stretch between two neighbouring places is covered. Random operations go to
 * both, and Runs turns the cells back into the segments that the set should hold. A segment
 * includes its start but not its end, and touching segments merge into one. Smaller tests pin down
 * measures, refusals, positions and printed text.
 */
#include "foundation/onedset.h"

#include <gtest/gtest.h>

#include <bitset>
#include <random>
#include <string>
#include <tuple>
#include <vector>

namespace {

constexpr int kPlaces = 40;
using Cells = std::bitset<kPlaces>;

// The places where segments begin and end: ordinary ones, and others that leave 32 bits when subtracted.
std::vector<std::int32_t> Places(bool extreme) {
  std::vector<std::int32_t> places;
  // The extreme places are 107374183 apart and begin at INT32_MIN. The last would be 2147483672, a
  // little more than INT32_MAX, so the sum is made in 64 bits and clamped.
  for (int i = 0; i <= kPlaces; ++i)
    places.push_back(extreme ? zqClampCoord(INT32_MIN + i * ((std::int64_t{1} << 32) / kPlaces + 1)) : i - 7);
  return places;
}

std::vector<zqSegm> Runs(const Cells& cells, const std::vector<std::int32_t>& places) {
  std::vector<zqSegm> runs;
  for (int i = 0; i < kPlaces; ++i) {
    if (!cells[i]) continue;
    // The end is only a placeholder; the next statement sets it and moves it on with each further
    // cell. Cells 2, 3 and 5 give places 2 to 4 and 5 to 6.
    if (i == 0 || !cells[i - 1]) runs.emplace_back(places[i], 0);
    runs.back().end = places[i + 1];
  }
  return runs;
}

std::vector<zqSegm> Segms(const OneDSet& set) { return {set.begin(), set.end()}; }

// Thousands of operations, each compared with the same one on a row of cells.
TEST(OneDSet, AgreesWithABitmap) {
  std::mt19937 random(7);
  for (const bool extreme : {false, true}) {
    const auto places = Places(extreme);
    const auto segment = [&](Cells& cells) {
      const int a = static_cast<int>(random() % (kPlaces + 1)),
                b = static_cast<int>(random() % (kPlaces + 1));
      cells.reset();
      for (int i = a; i < b; ++i) cells.set(i);
      // When a is not below b no cell is set, and the set has to treat the segment as empty:
      // adding or removing it changes nothing, intersecting with it leaves nothing.
      return zqSegm(places[a], places[b]);  // often without extent
    };
    OneDSet sets[2];
    Cells cells[2], part;
    for (int step = 0; step < 20000; ++step) {
      const int k = random() % 2;
      OneDSet& set = sets[k];
      const zqSegm s = segment(part);
      const bool all = random() % 4 == 0;  // the other set in place of the segment
      const Cells& by = all ? cells[1 - k] : part;
      const OneDSet& other = sets[1 - k];
      std::int16_t status;
      switch (random() % 8) {
        case 0:
          // These operators return a status, not the set, so they cannot be chained.
          status = all ? set &= other : set &= s;
          cells[k] &= by;
          break;
        case 1:
        case 2:
          status = all ? set -= other : set -= s;
          cells[k] &= ~by;
          break;
        // Five cases in eight add, which keeps the sets from running empty.
        default:
          status = all ? set += other : set += s;
          cells[k] |= by;
      }
      ASSERT_EQ(status, zqStatusOK);
      if (random() % 3) continue;  // let additions gather
      const auto runs = Runs(cells[k], places);
      ASSERT_EQ(Segms(set), runs);
      if (part.any()) {
        ASSERT_EQ(set & s, (cells[k] & part).any());
        ASSERT_EQ(set.Contains(s), (part & ~cells[k]).none());
      }
      ASSERT_EQ(set & other, (cells[0] & cells[1]).any());
      ASSERT_EQ(set.Contains(other), (cells[1 - k] & ~cells[k]).none());
      const int cell = random() % kPlaces;
      // The place is where its cell begins. If only the cell before is covered, it is the end of a
      // segment and must count as outside.
      ASSERT_EQ(set & places[cell], cells[k][cell]);
      OneDSet rest, gaps;
      ASSERT_EQ(set.GetComplement(places[0], places[kPlaces], &rest), zqStatusOK);
      ASSERT_EQ(Segms(rest), Runs(~cells[k], places));
      ASSERT_EQ(set.GetAllGaps(&gaps), zqStatusOK);
      ASSERT_EQ(gaps.Count(), std::max(set.Count() - 1, 0));
      zqSegm gap;
      std::int32_t index;
      if (gaps & places[cell]) {
        ASSERT_TRUE(set.GetParentGap(places[cell], &gap, &index));
        // The index follows the order in which GetAllGaps lists the gaps.
        ASSERT_EQ(gap, gaps.GetSegm(index));
      } else {
        ASSERT_FALSE(set.GetParentGap(places[cell], &gap, &index));
      }
    }
  }
}

OneDSet Make(std::initializer_list<zqSegm> segms) {
  OneDSet set;
  for (const zqSegm& s : segms) set += s;
  return set;
}

TEST(OneDSet, Measures) {
  const OneDSet set = Make({{10, 12}, {0, 3}, {5, 7}, {20, 30}});
  EXPECT_EQ(set.Size(), 30);
  EXPECT_EQ(set.SumLength(), 17);
  EXPECT_EQ(set.MinSegmSize(), 2);
  EXPECT_EQ(set.MaxGapSize(), 8);
  EXPECT_EQ(set.MinGapSize(), 2);
  zqSegm s;
  EXPECT_TRUE(Make({{0, 2}, {5, 7}}).GetMaxSegm(&s, false));
  EXPECT_EQ(s, zqSegm(5, 7));
  std::int32_t first, last, min, max, sum, average;
  // Only segments wholly inside count: 5-7 and 10-12, but not 0-3, which begins before 1.
  EXPECT_EQ(set.EvaluateInsideSegm({1, 12}, &first, &last, &min, &max, &sum, &average, nullptr), 2);
  EXPECT_EQ((std::vector<int>{first, last, min, max, sum, average}), (std::vector<int>{5, 12, 2, 2, 4, 2}));
  // With nothing inside, first and last come back reversed as 30 and 0, so the count has to be
  // read before the other results. Null is allowed for results that are not wanted.
  EXPECT_EQ(set.EvaluateInsideSegm({13, 15}, &first, &last, &min, nullptr, nullptr, nullptr, nullptr), 0);
  EXPECT_EQ((std::vector<int>{first, last, min}), (std::vector<int>{30, 0, 30}));
  const zqSegm range(4, 30);
  EXPECT_EQ(set.EvaluatePeriods(&min, &max, &average, &range), 3);  // the first from the segment before
  // The starts 0, 5, 10 and 20 are 5, 5 and 10 apart; the average 20 / 3 is cut to 6.
  EXPECT_EQ((std::vector<int>{min, max, average}), (std::vector<int>{5, 10, 6}));
  const OneDSet wide = Make({{INT32_MIN, -5}, {5, INT32_MAX}});
  EXPECT_EQ(wide.Size(), INT32_MAX);
  EXPECT_EQ(wide.SumLength(), INT32_MAX);
}

TEST(OneDSet, RefusesAndShifts) {
  OneDSet set = Make({{0, 3}, {5, 7}, {10, 12}}), out;
  std::int32_t closed;
  EXPECT_EQ(set.CloseSmallGaps(2, &closed), zqStatusOK);
  EXPECT_EQ(closed, 1);
  EXPECT_EQ(Segms(set), (std::vector<zqSegm>{{0, 7}, {10, 12}}));
  // The range has to cover the whole set, and this one begins after 0. The result may not be the
  // set itself either.
  EXPECT_EQ(set.GetComplement(1, 20, &out), zqStatusRefused);
  EXPECT_EQ(set.GetComplement(0, 20, &set), zqStatusRefused);
  EXPECT_EQ(set.GetAllGaps(nullptr), zqStatusRefused);
  EXPECT_EQ(set -= zqSegm(0, 1), zqStatusOK);  // a wrong argument leaves no mark on the set
  // Adding a number shifts the set. Here 1-7 just fits below INT32_MAX, while 10-12 is pushed past
  // it and disappears.
  set += INT32_MAX - 7;
  EXPECT_EQ(Segms(set), (std::vector<zqSegm>{{INT32_MAX - 6, INT32_MAX}}));
  EXPECT_EQ(set += zqRect().XProj(), zqStatusOK);  // an unset rectangle has no projection
  EXPECT_EQ(set.Count(), 1);
}

TEST(OneDSet, TellsWhereASegmentGoes) {
  const OneDSet set = Make({{0, 3}, {5, 7}, {10, 12}});
  // An index names the segment that holds the point or, failing that, the next one: 4 lies before
  // segment 1. The end of a segment still counts as inside for a start, as 3 does for 0-3. An end
  // beyond all segments gives -1 unless the whole segment lies behind the set.
  const struct {
    zqSegm s;
    bool before, after, startInside;
    std::int32_t start;
    bool endInside;
    std::int32_t end;
  } cases[] = {{{-5, -1}, true, false, false, 0, false, 0},
               {{13, 15}, false, true, false, 2, false, 2},
               {{3, 4}, false, false, true, 0, false, 1},
               {{4, 11}, false, false, false, 1, true, 2},
               {{6, 20}, false, false, true, 1, false, -1}};
  for (const auto& c : cases) {
    bool before, after, startInside, endInside;
    std::int32_t start, end;
    set.WhereIsSegm(c.s, &before, &after, &startInside, &start, &endInside, &end);
    EXPECT_EQ(std::make_tuple(before, after, startInside, start, endInside, end),
              std::make_tuple(c.before, c.after, c.startInside, c.start, c.endInside, c.end));
  }
}

TEST(OneDSet, Prints) {
  char text[400] = {};
  std::FILE* f = fmemopen(text, sizeof text, "w");
  Make({{0, 3}, {5, 7}, {10, 12}}).PrintIt(f, "gaps");
  // Closing flushes the stream into the buffer, so it has to come before the comparison.
  std::fclose(f);
  EXPECT_STREQ(text,
               "\n gaps\n Entries:3;\n  size:12-0=12; sum=7; Min/max segm=2/3; Min/max gap=2/3;"
               "\n  --- min-max;  size;    gap;             min-max;  size;    gap;"
               "\n  0]    0-   3    3  M     2  m       2]   10-  12    2  m"
               "\n  1]    5-   7    2  m     3  M");
}

}  // namespace
