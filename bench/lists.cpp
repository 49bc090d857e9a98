// links: foundation
// What a dense page costs: 1,000 to 50,000 segments into a set and a histogram, and keyed elements into a
// list. Every tenfold step may take 15 times as long.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <random>
#include <string>
#include <vector>

#include "foundation/histogram.h"
#include "foundation/list.h"
#include "foundation/onedset.h"

namespace {

// Segments over an axis that grows with their number, so that the result does too.
std::vector<zqSegm> Segments(std::int64_t n) {
  static std::mt19937 random(1);
  std::vector<zqSegm> segms;
  for (std::int64_t i = 0; i < n; ++i) {
    const auto start = static_cast<std::int32_t>(random() % static_cast<std::uint64_t>(n * 40));
    segms.emplace_back(start, start + 1 + static_cast<std::int32_t>(random() % 20));
  }
  return segms;
}

void SegmentSet(benchmark::State& state) {
  std::int32_t count = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const auto segms =
        Segments(state.range(0));  // new ones each time: the processor learns short orders by heart
    state.ResumeTiming();
    OneDSet set;
    for (const zqSegm& s : segms) set += s;
    benchmark::DoNotOptimize(count = set.Count());
  }
  state.counters["segments left"] = count;
}

void Histogram(benchmark::State& state) {
  std::int32_t count = 0;
  for (auto _ : state) {
    state.PauseTiming();
    const auto segms =
        Segments(state.range(0));  // new ones each time: the processor learns short orders by heart
    state.ResumeTiming();
    zqHistogram histogram;
    for (const zqSegm& s : segms) histogram += s;
    benchmark::DoNotOptimize(count = histogram.Count());
  }
  state.counters["points"] = count;
}

// Keys in any order; every one is found once more.
void KeyedList(benchmark::State& state, std::uint16_t flags) {
  std::mt19937 random(1);
  std::vector<std::uint32_t> keys(static_cast<std::size_t>(state.range(0)));
  std::vector<std::string> names(keys.size());
  for (auto _ : state) {
    state.PauseTiming();
    for (auto& key : keys) key = static_cast<std::uint32_t>(random());
    for (std::size_t i = 0; i < keys.size(); ++i) names[i] = std::to_string(keys[i]);
    state.ResumeTiming();
    zqList list(flags);
    for (std::size_t i = 0; i < keys.size(); ++i)
      list.Add(keys[i], flags & zqListByName ? names[i].c_str() : nullptr, nullptr, zqNotOwned);
    for (std::size_t i = 0; i < keys.size(); ++i)
      benchmark::DoNotOptimize(flags & zqListByName ? list.Find(names[i].c_str()) : list.Find(keys[i]));
  }
}

void Sizes(benchmark::internal::Benchmark* b) {
  b->Arg(1000)->Arg(5000)->Arg(10000)->Arg(50000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(SegmentSet)->Apply(Sizes);
BENCHMARK(Histogram)->Apply(Sizes);
BENCHMARK_CAPTURE(KeyedList, by_number, std::uint16_t{zqListById})->Apply(Sizes);
BENCHMARK_CAPTURE(KeyedList, by_name, std::uint16_t{zqListByName})->Apply(Sizes);

}  // namespace

int main(int argc, char** argv) {
  // A run of the engine works on a heap that has long grown. Without this the larger sizes measure how the
  // system hands out fresh pages.
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_MMAP_THRESHOLD, 1 << 30);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
