/*
 * Tests zqComplex, an area kept as rectangles, mostly by doing the same work on a grid of 40 by 40
 * cells and comparing the two. RandomAreas draws reproducible input, and Bitmap gives slow but
 * plain answers for set operations, the canonical form, connected parts and neighbours. Later
 * tests use fixed rectangles for what the grid cannot show, such as the ends of the coordinate
 * range, the inclusive mode and cancelling. Rectangles are written top, bottom, left, right, with
 * bottom and right outside, unless an area is in inclusive mode.
 */
#include "foundation/complex.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <queue>
#include <random>
#include <utility>

#include "foundation/complexlist.h"
#include "foundation/onedset.h"

namespace {

/// An area cell by cell, to hold against the one made of rectangles.
class Bitmap {
 public:
  static constexpr int kSize = 40;

  Bitmap() = default;
  // Doubles as a check of the area itself, since its rectangles must be valid and must not
  // overlap. EXPECT is used because ASSERT returns from its function, which a constructor does not
  // allow.
  explicit Bitmap(const zqComplex& c) {
    for (const zqRect& r : c) {
      EXPECT_TRUE(r.IsValid());
      Each(r, [&](bool& cell) {
        EXPECT_FALSE(cell) << "two rectangles share a cell";
        cell = true;
      });
    }
  }
  // Cells outside the grid are dropped without notice, so areas to be compared have to stay within
  // 0 to 40.
  void Each(const zqRect& r, const std::function<void(bool&)>& visit) {
    for (int y = std::max(0, r.top); y < std::min(kSize, r.bottom); ++y) {
      for (int x = std::max(0, r.left); x < std::min(kSize, r.right); ++x) visit(m_cells[y][x]);
    }
  }
  void Set(const zqRect& r, bool on) {
    Each(r, [on](bool& cell) { cell = on; });
  }
  // Cells outside the grid count as empty, which lets callers ask for row -1 or row kSize without
  // a test of their own.
  bool At(int y, int x) const { return y >= 0 && y < kSize && x >= 0 && x < kSize && m_cells[y][x]; }
  bool operator==(const Bitmap&) const = default;

  Bitmap Join(const Bitmap& b, const std::function<bool(bool, bool)>& rule) const {
    Bitmap result;
    for (int i = 0; i < kSize * kSize; ++i) {
      result.m_cells[i / kSize][i % kSize] =
          rule(m_cells[i / kSize][i % kSize], b.m_cells[i / kSize][i % kSize]);
    }
    return result;
  }
  uint64_t Area() const {
    uint64_t area = 0;
    for (const auto& row : m_cells)
      area += static_cast<uint64_t>(std::count(std::begin(row), std::end(row), true));
    return area;
  }

  /// The longest runs of each row, each as far down as it stays the same.
  std::vector<zqRect> Canonical() const {
    std::vector<zqRect> open, result;
    // Runs one row past the grid: that row is empty and so closes the rectangles still open.
    for (int y = 0; y <= kSize; ++y) {
      std::vector<zqRect> runs;
      for (int x = 0; x < kSize; ++x) {
        if (!At(y, x)) continue;
        const int left = x;
        while (At(y, x)) ++x;
        runs.emplace_back(y, y + 1, left, x);
      }
      // A run with the same left and right as an open rectangle takes over its top and so carries
      // it on. Otherwise the open rectangle ends here and goes into the result.
      for (const zqRect& above : open) {
        const auto same = std::find_if(runs.begin(), runs.end(),
                                       [&](const zqRect& r) { return r.XProj() == above.XProj(); });
        if (same == runs.end())
          result.push_back(above);
        else
          same->top = above.top;
      }
      open = runs;
    }
    std::sort(result.begin(), result.end());
    return result;
  }

  /// The connected parts, in the order of their first cells.
  std::vector<Bitmap> Parts(bool diagonal) const {
    std::vector<Bitmap> parts;
    // Cells move from rest into a part as they are found, so none is queued twice and the scan
    // goes on with what is left.
    Bitmap rest = *this;
    for (int i = 0; i < kSize * kSize; ++i) {
      if (!rest.At(i / kSize, i % kSize)) continue;
      Bitmap& part = parts.emplace_back();
      std::queue<std::pair<int, int>> todo;
      const auto take = [&](int y, int x) {
        if (!rest.At(y, x)) return;
        rest.m_cells[y][x] = false;
        part.m_cells[y][x] = true;
        todo.emplace(y, x);
      };
      take(i / kSize, i % kSize);
      for (; !todo.empty(); todo.pop()) {
        const auto [y, x] = todo.front();
        for (int dy = -1; dy <= 1; ++dy) {
          for (int dx = -1; dx <= 1; ++dx) {
            // With diagonal set, the eight cells around count as neighbours, otherwise the four
            // that share an edge.
            if (diagonal || dy == 0 || dx == 0) take(y + dy, x + dx);
          }
        }
      }
    }
    return parts;
  }

 private:
  bool m_cells[kSize][kSize] = {};
};

// The sequence of mt19937 is laid down by the standard, so a failing round comes back with the
// same seed. A distribution class would not promise that.
class RandomAreas {
 public:
  explicit RandomAreas(uint32_t seed) : m_random(seed) {}
  int Below(int n) { return static_cast<int>(m_random() % static_cast<uint32_t>(n)); }
  // Gives at least one cell: top is at most 38 and bottom at least top + 1, cut off at 40.
  zqRect Rect(int most) {
    const int top = Below(Bitmap::kSize - 1), left = Below(Bitmap::kSize - 1);
    return {top, std::min(Bitmap::kSize, top + 1 + Below(most)), left,
            std::min(Bitmap::kSize, left + 1 + Below(most))};
  }
  zqComplex Area(int rects, int most) {
    zqComplex c;
    for (int i = 0; i < rects; ++i) c += Rect(most);
    return c;
  }

 private:
  std::mt19937 m_random;
};

std::vector<zqRect> RectsOf(const zqComplex& c) { return {c.begin(), c.end()}; }

TEST(Complex, SetOperationsMatchABitmap) {
  RandomAreas random(1);
  for (int round = 0; round < 400; ++round) {
    // From some hundred small rectangles to a few large ones, which take other ways through the code.
    constexpr int kMany[] = {700, 150, 20, 4}, kMost[] = {2, 4, 15, 15};
    const int many = kMany[round % 4], most = kMost[round % 4];
    zqComplex c;
    Bitmap expected;
    for (int i = 0; i < many; ++i) {
      const zqRect r = random.Rect(most);
      // Adds three times out of four, so that areas grow but also get holes.
      const bool add = random.Below(4) != 0;
      ASSERT_EQ(add ? c += r : c -= r, zqStatusOK);
      expected.Set(r, add);
    }
    ASSERT_EQ(Bitmap(c), expected);
    ASSERT_EQ(c.Area(), expected.Area());

    const zqComplex other = random.Area(1 + random.Below(many), most);
    const zqRect r = random.Rect(30);
    const Bitmap others(other);
    Bitmap box;
    box.Set(r, true);
    struct Case {
      const char* name;
      // The compound operators return a status and not the area, hence int16_t.
      std::function<int16_t(zqComplex&)> with, withRect;
      std::function<bool(bool, bool)> rule;
    };
    const Case cases[] = {
        {"+=", [&](auto& a) { return a += other; }, [&](auto& a) { return a += r; },
         [](bool a, bool b) { return a || b; }},
        {"-=", [&](auto& a) { return a -= other; }, [&](auto& a) { return a -= r; },
         [](bool a, bool b) { return a && !b; }},
        {"&=", [&](auto& a) { return a &= other; }, [&](auto& a) { return a &= r; },
         [](bool a, bool b) { return a && b; }},
        {"^=", [&](auto& a) { return a ^= other; }, [&](auto& a) { return a ^= r; },
         [](bool a, bool b) { return a != b; }},
    };
    for (const Case& k : cases) {
      // Fresh copies, as the operators change their left side and c is needed for the next case.
      zqComplex a(c), b(c);
      ASSERT_EQ(k.with(a), zqStatusOK) << k.name;
      ASSERT_EQ(Bitmap(a), expected.Join(others, k.rule)) << k.name << " an area, round " << round;
      ASSERT_EQ(k.withRect(b), zqStatusOK) << k.name;
      ASSERT_EQ(Bitmap(b), expected.Join(box, k.rule)) << k.name << " a rectangle, round " << round;
      // Called for its effect: counting brings the area into canonical form, without which the
      // rectangles could be cut in another way and the next comparison would fail.
      a.GetNumberOfEntries();
      ASSERT_EQ(RectsOf(a), expected.Join(others, k.rule).Canonical()) << k.name << " round " << round;
      ASSERT_EQ(a.Area(), expected.Join(others, k.rule).Area());
      zqRect bound;
      for (const zqRect& e : a) bound.Enclose(e);
      ASSERT_EQ(a.BoundRect(), bound);
    }
  }
}

TEST(Complex, UncheckedRectanglesAreSortedOutByTheCanonicalForm) {
  RandomAreas random(2);
  for (int round = 0; round < 500; ++round) {
    zqComplex c;
    Bitmap expected;
    for (int i = random.Below(30); i >= 0; --i) {
      const zqRect r = random.Rect(12);
      c.FastAdd(r);
      expected.Set(r, true);
    }
    // Bitmap fails on shared cells, so this expects the overlaps left by FastAdd to be gone from
    // the copy.
    const zqComplex copy(c);
    ASSERT_EQ(Bitmap(copy), expected);
    ASSERT_EQ(c.GetNumberOfEntries(), static_cast<int32_t>(expected.Canonical().size()));
    ASSERT_EQ(RectsOf(c), expected.Canonical());
    ASSERT_EQ(c.Area(), expected.Area());
    int32_t n = static_cast<int32_t>(RectsOf(c).size());
    ASSERT_EQ(c.GetEntry(n), nullptr);
    const std::vector<zqRect> rects = RectsOf(c);
    while (n-- > 0) ASSERT_EQ(*c.GetEntry(n), rects[static_cast<size_t>(n)]);
  }
}

TEST(Complex, ConnectedPartsAndHolesMatchABitmap) {
  RandomAreas random(3);
  for (int round = 0; round < 1000; ++round) {
    zqComplex c = random.Area(1 + random.Below(60), round % 2 ? 4 : 9);
    const Bitmap all(c);
    const bool diagonal = random.Below(2);
    const std::vector<Bitmap> parts = all.Parts(diagonal);

    zqComplex filled(c);
    const int16_t status = filled.Fill(diagonal);
    Bitmap expected = all, outside;
    const zqRect box = c.BoundRect();
    outside.Set(box, true);
    outside = outside.Join(all, [](bool a, bool b) { return a && !b; });
    // A hole needs at least four canonical rectangles, one on each side of it, so below that
    // nothing is expected to change.
    if (c.GetNumberOfEntries() > 3) {
      for (const Bitmap& gap : outside.Parts(diagonal)) {
        zqRect gapBox;
        for (const zqRect& r : gap.Canonical()) gapBox.Enclose(r);
        // A gap is a hole if its box stays clear of all four sides of the area's box; one that
        // reaches a side is open to the outside.
        const bool hole = gapBox.top > box.top && gapBox.bottom < box.bottom && gapBox.left > box.left &&
                          gapBox.right < box.right;
        if (hole) expected = expected.Join(gap, [](bool a, bool b) { return a || b; });
      }
      // An area that already fills its box has nothing to fill, and the call is refused.
      ASSERT_EQ(status, outside.Area() ? zqStatusOK : zqStatusRefused);
    }
    ASSERT_EQ(Bitmap(filled), expected) << "round " << round;

    ASSERT_EQ(c.NumberConnectedComplexs(diagonal), static_cast<int32_t>(parts.size()));
    // Starts at 1 because the part with the first cell stays behind in c, while the others come
    // out in the order of their first cells.
    for (size_t i = 1; i < parts.size(); ++i) {
      const auto part = c.RemoveDisconnectedComplex(diagonal);
      ASSERT_TRUE(part);
      ASSERT_EQ(Bitmap(*part), parts[i]) << "part " << i << " of round " << round;
      // Asking about the whole joins what has not been taken, and nothing gets lost.
      if (i == 1) {
        ASSERT_TRUE((c & zqRect(0, 40, 0, 40)));
      }
    }
    ASSERT_FALSE(c.RemoveDisconnectedComplex(diagonal));
    ASSERT_EQ(Bitmap(c), parts[0]);
  }
}

TEST(Complex, QuestionsMatchABitmap) {
  RandomAreas random(4);
  for (int round = 0; round < 3000; ++round) {
    const zqComplex c = random.Area(1 + random.Below(12), 8),
                    other = random.Area(1 + random.Below(round % 2 ? 2 : 40), 4);
    const Bitmap cells(c), others(other);
    const Bitmap both = cells.Join(others, [](bool a, bool b) { return a && b; });
    // The share of other that lies in c, in whole percent rounded down: 3 of 8 cells give 37,
    // which is not enough for 40.
    const int32_t share = static_cast<int32_t>(double(both.Area()) * 100.0 / double(others.Area()));
    int32_t found;
    EXPECT_EQ(c & other, both.Area() > 0);
    EXPECT_EQ(c.OverlapArea(other), both.Area());
    // At 0 percent there must still be some overlap, so areas that lie apart give false.
    EXPECT_EQ(c.Contains(other, 0), both.Area() > 0);
    EXPECT_EQ(c.Contains(other, 100), share == 100);
    EXPECT_EQ(c.Contains(other, 40, &found), share >= 40);
    EXPECT_EQ(found, share);

    bool edge = false, corner = false;
    for (int i = 0; i < Bitmap::kSize * Bitmap::kSize; ++i) {
      const int y = i / Bitmap::kSize, x = i % Bitmap::kSize;
      if (!cells.At(y, x)) continue;
      edge = edge || others.At(y - 1, x) || others.At(y + 1, x) || others.At(y, x - 1) || others.At(y, x + 1);
      corner = corner || others.At(y - 1, x - 1) || others.At(y - 1, x + 1) || others.At(y + 1, x - 1) ||
               others.At(y + 1, x + 1);
    }
    // Areas that overlap are not adjacent, even where other cells of them touch side by side.
    const bool apart = both.Area() == 0;
    EXPECT_EQ(c.Adjacent(other, false), apart && edge);
    EXPECT_EQ(c.Adjacent(other, true), apart && (edge || corner));

    const zqPoint p(random.Below(Bitmap::kSize), random.Below(Bitmap::kSize));
    EXPECT_EQ(c.IsPointIn(p), cells.At(p.y, p.x));
    OneDSet section;
    for (int x = 0; x < Bitmap::kSize; ++x) {
      // A horizontal line touches the row below it and the row above it, so cells from both belong
      // to its sections.
      if (cells.At(p.y, x) || cells.At(p.y - 1, x)) section += zqSegm(x, x + 1);
    }
    EXPECT_EQ(c.NumHorizontalSections(p.y), section.Count());
    zqSegm s;
    // Sections are numbered from 0, so 1 asks for the second.
    EXPECT_EQ(c.NthHorizontalSection(p.y, 1, s), section.Count() > 1);
    if (section.Count() > 1) {
      EXPECT_EQ(s, section.GetSegm(1));
    }
    EXPECT_EQ(c.HorizontalSection(p.y, s), section.Count() > 0);
    if (section.Count() > 0) {
      // HorizontalSection spans from the first start to the last end, gaps included.
      EXPECT_EQ(s, zqSegm(section.Start(), section.End()));
    }
  }
}

TEST(Complex, UnionKeepsWhatIsThereAndCutsTheNewRectangle) {
  zqComplex c;
  c += zqRect(0, 10, 0, 10);
  c += zqRect(5, 15, 5, 15);
  // Top equals bottom, so this holds no cells and must leave no trace.
  c += zqRect(5, 5, 0, 90);
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 10, 0, 10}, {5, 10, 10, 15}, {10, 15, 5, 15}}));
  // 100 for the first rectangle, and 25 + 50 for the pieces left of the second.
  EXPECT_EQ(c.Area(), 175u);
  EXPECT_EQ(c.GetNumberOfEntries(), 3);
  // Counting has recut the same 175 cells into rows, each as wide as possible.
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 5, 0, 10}, {5, 10, 0, 15}, {10, 15, 5, 15}}));
  c.Set(c.BoundRect());
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 15, 0, 15}}));
  // Assigns the area to itself, which must not lose its rectangles.
  c = std::as_const(c);
  EXPECT_EQ(c.Area(), 225u);
}

TEST(Complex, WhatIsLeftOfAnAreaIsCanonical) {
  zqComplex c, steps;
  c += zqRect(0, 10, 0, 10);
  steps += zqRect(0, 2, 0, 5);
  steps += zqRect(2, 4, 0, 4);
  c -= steps;
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 2, 5, 10}, {2, 4, 4, 10}, {4, 10, 0, 10}}));
  steps += zqRect(2, 4, 4, 5);
  // steps now covers rows 0 to 4 up to column 5 evenly, so the two upper pieces have to join into
  // one.
  c -= steps;
  c += zqRect(0, 4, 0, 2);  // a union cuts what comes in, and leaves it so
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 4, 0, 2}, {0, 4, 5, 10}, {4, 10, 0, 10}}));
}

TEST(Complex, ThinBarOverManyDots) {
  zqComplex c;
  // Dots of one column with a gap between them. The thin bar then adds the 15000 gaps of row 0, so
  // the area is 30000 + 3000000 + 15000. In canonical form that is one bar, 15000 dots in row 1
  // and the large block.
  for (int i = 0; i < 15000; ++i) c += zqRect(0, 2, 2 * i, 2 * i + 1);
  c += zqRect(100, 200, 0, 30000);
  c += zqRect(0, 1, 0, 30000);
  EXPECT_EQ(c.Area(), 3045000u);
  EXPECT_EQ(c.GetNumberOfEntries(), 15002);
}

TEST(Complex, CoordinatesAtTheEdgeOfTheirRange) {
  constexpr int32_t low = INT32_MIN, high = INT32_MAX;
  // high - low is 2^32 - 1, and its square still fits in 64 unsigned bits.
  const uint64_t side = UINT32_MAX;
  zqComplex c;
  c += zqRect(low, high, low, high);
  EXPECT_EQ(c.Area(), side * side);
  EXPECT_EQ(c -= zqRect(0, 1, 0, 1), zqStatusOK);
  EXPECT_EQ(c.Area(), side * side - 1);
  int32_t share;
  c.Contains(zqRect(low, high, low, high), 100, &share);
  EXPECT_EQ(share, 100);  // rounded in its 53 bits
  // A line on the bottom edge touches the row above it. On the top edge, the row above would lie
  // outside the 32-bit range.
  EXPECT_EQ(c.NumHorizontalSections(high), 1);
  EXPECT_EQ(c.NumHorizontalSections(low), 1);
  EXPECT_EQ(c.Fill(false), zqStatusOK);
  EXPECT_EQ(c.GetNumberOfEntries(), 1);
  zqComplex grown;
  // Rounding INT32_MIN down to a multiple of 1000 would give -2147484000, which does not fit in 32
  // bits; the call must still succeed.
  EXPECT_EQ(c.BuildExpanded(grown, 1000, 1000), zqStatusOK);
  EXPECT_EQ(c.ChangeScale(7, -7, true), zqStatusOK);
  c = zqRect(high - 1, high, low, low + 1);
  EXPECT_EQ(c.Reduce(4), zqStatusOK);
  c.IncludeRgtBot();
  c.ExcludeRgtBot();
  EXPECT_EQ(c.GetNumberOfEntries(), 1);
}

TEST(Complex, InclusiveModeNamesTheLastCells) {
  zqComplex c;
  c += zqRect(0, 10, 0, 10);
  // From here right and bottom name the last cell inside, so 10 becomes 9 while the area stays
  // 100.
  c.IncludeRgtBot();
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 9, 0, 9}}));
  EXPECT_EQ(c.BoundArea(), 100u);
  // Taking away a bare rectangle is refused in this mode, whereas adding one works and reads it as
  // inclusive.
  EXPECT_EQ(c -= zqRect(0, 1, 0, 1), zqStatusRefused);
  EXPECT_EQ(c += zqRect(0, 9, 10, 19), zqStatusOK);
  c.Update();
  EXPECT_EQ(RectsOf(c), (std::vector<zqRect>{{0, 9, 0, 19}}));
  zqComplex corner;
  corner += zqRect(0, 5, 0, 5);
  // corner is still in the usual mode and stands for 5 by 5 cells, so 200 - 25 = 175 remain.
  EXPECT_EQ(c -= corner, zqStatusOK);
  c.ExcludeRgtBot();
  EXPECT_EQ(c.Area(), 175u);
}

TEST(Complex, ShapeOperations) {
  const auto make = [](std::initializer_list<zqRect> rects) {
    zqComplex c;
    for (const zqRect& r : rects) c += r;
    return c;
  };
  zqComplex steps = make({{0, 10, 0, 10}, {20, 30, 30, 40}}), out;
  // No row has more than one run here, and the answer is still no.
  EXPECT_FALSE(steps.IsHorizontallyConvex());
  EXPECT_EQ(steps.HorizontallyConvexClosure(out), zqStatusOK);
  EXPECT_EQ(RectsOf(out), (std::vector<zqRect>{{0, 20, 0, 30}, {20, 30, 30, 40}}));
  EXPECT_TRUE(out.IsHorizontallyConvex());
  EXPECT_EQ(steps.VerticallyConvexClosure(), zqStatusOK);
  EXPECT_TRUE(steps.IsVerticallyConvex());

  out.DeleteAllBlocks();
  // Edges move outwards to multiples of 10 and are not pushed out by 10: -3 goes to -10, 7 to 10,
  // -12 to -20 and 18 to 20.
  EXPECT_EQ(make({{-3, 7, -12, 18}}).BuildExpanded(out, 10, 10), zqStatusOK);
  EXPECT_EQ(RectsOf(out), (std::vector<zqRect>{{-10, 10, -20, 20}}));
  EXPECT_EQ(make({{0, 1, 0, 1}}).BuildExpanded(out, -1, 1), zqStatusRefused);

  // Leaves a hole of 3 rows by 2 columns, small enough for Smooth to close.
  zqComplex notched = make({{0, 20, 0, 50}, {20, 23, 0, 20}, {20, 23, 22, 50}, {23, 40, 0, 50}});
  EXPECT_EQ(notched.Smooth(10, 10), zqStatusOK);
  EXPECT_EQ(notched.GetNumberOfEntries(), 1);

  zqComplex board = make({{0, 20, 0, 30}});
  // Cuts the board into squares of 10 and keeps those the function accepts: (0,0), (0,20) and
  // (10,10).
  EXPECT_EQ(board.AndWithCells(10, 10, [](const zqRect& cell) { return (cell.top + cell.left) % 20 == 0; }),
            zqStatusOK);
  board.Update();
  EXPECT_EQ(RectsOf(board), (std::vector<zqRect>{{0, 10, 0, 10}, {0, 10, 20, 30}, {10, 20, 10, 20}}));

  std::unique_ptr<zqComplex> copy;
  EXPECT_EQ(board.CopyScaled(40, false, copy), zqStatusOK);
  EXPECT_TRUE(copy->IsEmpty());
  EXPECT_EQ(board.ChangeScale(2, 3, true), zqStatusOK);
  // The first factor is horizontal and the second vertical: 30 columns times 2 and 20 rows times 3
  // both give 60.
  EXPECT_EQ(board.BoundRect(), zqRect(0, 60, 0, 60));
}

TEST(Complex, LongWorkStopsWhenAsked) {
  zqComplex c;
  for (int i = 0; i < 5000; ++i) c += zqRect(2 * i, 2 * i + 1, 0, i % 7 + 1);
  zqComplex::SetAbortCallback([](void*) { return true; }, nullptr);
  EXPECT_EQ(c.Update(), zqStatusCancelled);
  // An exception from the callback does not get out of Update and does not count as a wish to
  // stop.
  zqComplex::SetAbortCallback([](void*) -> bool { throw 1; }, nullptr);
  EXPECT_EQ(c.Update(), zqStatusOK);
  // The callback is static and would reach later tests. The checks above are EXPECT, so that a
  // failure does not return before this line.
  zqComplex::SetAbortCallback(nullptr, nullptr);
}

TEST(ComplexList, AWalkBearsThatAnAreaLeaves) {
  zqComplex a, b, c;
  zqComplexList list;
  for (zqComplex* one : {&a, &b, &c}) list.Add(one);
  // Add puts an area at the front, so the walk goes c, b, a.
  ASSERT_EQ(list.First(), &c);
  // The walk stands at c and b would be next, so the list has to move its position on to a.
  list.Detach(&b);  // the next
  EXPECT_EQ(list.Next(), &a);
  EXPECT_EQ(list.Next(), nullptr);
}

}  // namespace
