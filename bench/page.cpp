// links: model
// What a dense page costs: up to 50,000 objects in containers are made, walked, sorted and destroyed.
// The largest leave the processor's caches.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include "model/container.h"
#include "model/graphic.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/page.h"
#include "run/session.h"

namespace {

// What the model needs around it while pages exist. The destructor undoes the constructor's steps
// in reverse order. The benchmarks declare it first, so that it outlives their pages.
struct Session {
  Session() {
    session = zqSession::NewSession(id, before);
    session->m_page.AcquireWindow(0, "1");
    zqProcessSession::AcquireAreas();
  }
  ~Session() {
    zqProcessSession::ReleaseAreas();
    session->m_page.ReleaseWindow(0);
    zqSession::FreeSession(id, before);
  }
  uint32_t id = 0, before = 0;
  zqSessionData* session;
};

/// Containers of so many rectangles each, every third one white, each overlapping the next.
std::unique_ptr<zqPage> MakePage(int64_t n, int64_t perGroup = 10) {
  auto page = std::make_unique<zqPage>(false);
  zqCSO* group = nullptr;
  zqCSO* last = nullptr;
  for (int32_t i = 0; i < n; ++i) {
    // The first rectangle opens a container, so group is set before anything is appended to it.
    if (i % perGroup == 0) page->Append(group = new zqContainer("Div", zqTypeContainer, false));
    auto* rect = new zqGraphicRect(zqTypeRect, false);
    // Ten in a row, by whole division: i = 23 gives y = 24 and x = 150. With a step of 50 and a
    // width of 55, neighbours in a row share 5; rows are 12 apart and 10 high and do not touch.
    const int32_t y = i / 10 * 12, x = i % 10 * 50;
    rect->m_data = {zqPathRect, y, x, y + 9, x + 54};
    rect->m_filled = true;
    rect->m_fillColor.SetGray(i % 3 == 0 ? 255 : 0);
    rect->SetRect(zqRect(y, y + 10, x, x + 55), zqPathBoth);
    group->Append(rect);
    // The links run through the whole page in one chain, across the borders of containers and
    // rows.
    if (last != nullptr) zqCSO::AddZOrderObjects(*rect, *last);
    last = rect;
  }
  return page;
}

void Build(benchmark::State& state, bool flat) {
  const Session session;
  for (auto _ : state) {
    // Flat means a group as large as the page, hence a single container. Otherwise 500 rectangles
    // make 50 containers.
    auto page = MakePage(state.range(0), flat ? state.range(0) : 10);
    page->CalculateBounds(true, 0);
    state.PauseTiming();
    // Destroying is kept out of this time; Destroy measures it with the pauses the other way
    // round.
    page.reset();
    state.ResumeTiming();
  }
}

void Destroy(benchmark::State& state) {
  const Session session;
  for (auto _ : state) {
    state.PauseTiming();
    auto page = MakePage(state.range(0));
    state.ResumeTiming();
    page.reset();
  }
}

void Walk(benchmark::State& state, const char* aspect, uint32_t groupMask) {
  const Session session;
  const auto page = MakePage(state.range(0));
  int64_t found = 0;
  for (auto _ : state) {
    // Without a group mask the walk asks for paths, by type or by aspect. With one it asks for
    // containers too, and passes the rectangle type as a further condition.
    zqObjBag_It<zqCSO> walk(*page, zqAnyPath | groupMask, aspect, groupMask != 0 ? uint32_t{zqTypeRect} : 0,
                            nullptr, 0, nullptr, 0, nullptr);
    // The count starts again in each round, so the counter shows what one walk finds and not the
    // sum.
    for (found = 0; walk++ != nullptr;) ++found;
  }
  state.counters["found"] = static_cast<double>(found);
}

/// All objects in any order into a list, which sorts them, and from there under a new container in painting
/// order.
void Sort(benchmark::State& state) {
  const Session session;
  // Made once outside the loop, so that successive rounds get different orders.
  std::mt19937 random(1);
  for (auto _ : state) {
    state.PauseTiming();
    // Each round needs a page of its own, since MoveUnder gives the objects another parent.
    auto page = MakePage(state.range(0));
    std::vector<zqCSO*> objects;
    // The objects are collected before the clock runs, so the walk is not part of the time.
    zqObjBag_It<zqCSO> walk(*page, zqAnyPath);
    while (zqCSO* object = walk++) objects.push_back(object);
    std::shuffle(objects.begin(), objects.end(), random);
    state.ResumeTiming();
    zqObjList<zqCSO> list;
    for (zqCSO* object : objects) list.add(*object);
    list.MoveUnder(new zqContainer("Div", zqTypeContainer, false), true, true);
    state.PauseTiming();
    page.reset();
    state.ResumeTiming();
  }
}

void Sizes(benchmark::internal::Benchmark* b) {
  // Tenfold steps, so that growth faster than the number shows at once.
  for (const int64_t n : {500, 5'000, 50'000}) b->Arg(n);
  b->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(Build, Groups, false)->Apply(Sizes);
BENCHMARK_CAPTURE(Build, OneLongGroup, true)->Apply(Sizes);
BENCHMARK_CAPTURE(Walk, ByType, nullptr, 0)->Apply(Sizes);
BENCHMARK_CAPTURE(Walk, ByAspect, "white", 0)->Apply(Sizes);
BENCHMARK_CAPTURE(Walk, ByContent, nullptr, zqTypeContainer)->Apply(Sizes);
BENCHMARK(Sort)->Apply(Sizes);
BENCHMARK(Destroy)->Apply(Sizes);

}  // namespace

int main(int argc, char** argv) {
  // A run of the engine works on a heap that has long grown.
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_MMAP_THRESHOLD, 1 << 30);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
