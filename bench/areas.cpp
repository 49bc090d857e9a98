// links: foundation
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "foundation/complex.h"
#include "foundation/grid.h"
#include "foundation/outline.h"

namespace {

using Words = std::vector<zqRect>;

/// The words of a dense page: lines of boxes of uneven width and height, some of which touch or overlap. The
/// page grows with the number, so that the density stays the same.
Words Page(int64_t words, uint32_t seed) {
  // The seed alone fixes the page, so two benchmarks that ask for the same number and seed time
  // the same words.
  std::mt19937 random(seed);
  const auto below = [&](uint32_t n) { return static_cast<int32_t>(random() % n); };
  // For 1000 words this is sqrt(250) = 15.8, cut to 15, plus 1: 16 boxes a line and so 63 lines.
  // Width and height both grow with the root of the number.
  const auto perLine = static_cast<int32_t>(std::sqrt(static_cast<double>(words) / 4)) + 1;
  Words page;
  for (int32_t y = 0; static_cast<int64_t>(page.size()) < words; y += 60) {
    for (int32_t i = 0, x = 0; i < perLine && static_cast<int64_t>(page.size()) < words; ++i) {
      const int32_t width = 40 + below(200);
      // The order is top, bottom, left, right. A box ends 45 to 64 below its line's y while the
      // next line begins at 60, so tall boxes can reach into the line below.
      page.emplace_back(y + below(12), y + 45 + below(20), x, x + width);
      // The step to the next box is its width plus 12 down to minus 7: neighbours stand up to 12
      // apart or overlap by up to 7.
      x += width + 12 - below(20);
    }
  }
  return page;
}

/// Times work on one page after the other. There are as many small pages as make up a large one: a single
/// small page would soon be known to the processor by heart.
template <class Prepare, class Work>
void Time(benchmark::State& state, Prepare prepare, Work work) {
  using Prepared = decltype(prepare(Words()));
  std::vector<Prepared> pages;
  // 1000 words give 100 pages, 50000 give 2, 100000 give 1. All are prepared before the timed
  // loop, so prepare costs nothing in the figures.
  for (int64_t n = 0; n < std::max<int64_t>(1, 100000 / state.range(0)); ++n) {
    pages.push_back(prepare(Page(state.range(0), static_cast<uint32_t>(n))));
  }
  size_t next = 0;
  for (auto _ : state) {
    // Without DoNotOptimize the compiler could drop work whose result nobody reads.
    benchmark::DoNotOptimize(work(pages[next]));
    next = (next + 1) % pages.size();
  }
}

zqComplex United(const Words& page) {
  zqComplex c;
  for (const zqRect& r : page) c += r;
  return c;
}

void Add(benchmark::State& state) {
  Time(
      state, [](Words page) { return page; }, [](const Words& page) { return United(page).Area(); });
}

// The pages have the same seeds as in Add, so a difference between the two figures comes from the
// order of the words.
void AddInAnyOrder(benchmark::State& state) {
  const auto shuffled = [](Words page) {
    std::shuffle(page.begin(), page.end(), std::mt19937(2));
    return page;
  };
  Time(state, shuffled, [](const Words& page) { return United(page).Area(); });
}

void CanonicalForm(benchmark::State& state) {
  Time(state, United, [](const zqComplex& page) {
    // Work on a copy: the prepared page comes round again, and an Update in place would leave
    // later rounds nothing to do. The time includes the copy.
    zqComplex c(page);
    c.Update();
    return c.GetNumberOfEntries();
  });
}

void SubtractFromThePage(benchmark::State& state) {
  Time(state, United, [](const zqComplex& page) {
    zqComplex white;
    white.Set(page.BoundRect());
    // What is left is the bounding box without the words. Taking that from the page again removes
    // no area, but both sides have many edges to compare.
    white -= page;
    zqComplex shadow(page);
    shadow -= white;
    return shadow.GetNumberOfEntries();
  });
}

void ConnectedParts(benchmark::State& state) {
  const auto canonical = [](const Words& page) {
    zqComplex c = United(page);
    // The update happens while preparing, so the time is that of counting the parts alone.
    c.Update();
    return c;
  };
  Time(state, canonical, [](const zqComplex& page) { return page.NumberConnectedComplexs(true); });
}

/// Outlines of four rectangles each, as slanted lines have.
void UniteOutlines(benchmark::State& state) {
  const auto slanted = [](const Words& page) {
    std::vector<zqOutline> shapes;
    for (const zqRect& r : page) {
      zqOutline& o = shapes.emplace_back();
      // Four strips of width 10 whose tops step down by x / 4 in whole numbers: 0, 2, 5 and 7 for
      // x = 0, 10, 20 and 30.
      for (int32_t x = 0; x < 40; x += 10) o += zqRect(r.top + x / 4, r.bottom, r.left + x, r.left + x + 10);
    }
    return shapes;
  };
  Time(state, slanted, [](const std::vector<zqOutline>& shapes) {
    zqOutline all;
    for (const zqOutline& o : shapes) all += o;
    return all.GetComplex().GetNumberOfEntries();
  });
}

void AskTheGrid(benchmark::State& state) {
  Time(
      state, [](Words page) { return page; },
      [](const Words& page) {
        zqRect bound;
        // The grid is given its bounds when it is made, so the words are walked once beforehand.
        for (const zqRect& r : page) bound.Enclose(r);
        zqGrid grid(300, bound, zqGridOutline);
        int hits = 0;
        for (const zqRect& r : page) {
          const zqOutline o(r);
          // Ask before adding, or an outline would meet itself in the grid. The first question
          // goes to an empty grid.
          hits += grid.CheckOutlineOverlap(o);
          grid.AddOutline(o);
        }
        return hits;
      });
}

void Sizes(benchmark::internal::Benchmark* b) {
  b->Arg(1000)->Arg(10000)->Arg(50000)->Arg(100000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(Add)->Apply(Sizes);
BENCHMARK(AddInAnyOrder)->Apply(Sizes);
BENCHMARK(CanonicalForm)->Apply(Sizes);
BENCHMARK(SubtractFromThePage)->Apply(Sizes);
BENCHMARK(ConnectedParts)->Apply(Sizes);
BENCHMARK(UniteOutlines)->Apply(Sizes);
BENCHMARK(AskTheGrid)->Apply(Sizes);

}  // namespace

BENCHMARK_MAIN();
