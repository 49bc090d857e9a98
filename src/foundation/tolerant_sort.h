#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

/// Sorts by a comparison that need not be a true order, such as "further left, unless the two are within a
/// hair of each other". The standard sorts may run past the array with those.
///
/// Items keep their order unless before(a, b) says that the later one, a, belongs before b. Whatever the
/// comparison answers, every item is there once afterwards, the work is n log n, and the result is the same
/// with every compiler and library.
template <class T, class Before>
void zqTolerantSort(std::vector<T>& items, Before before) {
  constexpr size_t kRun = 16;  // so many are sorted by insertion; then runs are merged
  const size_t count = items.size();
  for (size_t i = 1; i < count; ++i) {
    for (size_t j = i; j % kRun != 0 && before(items[j], items[j - 1]); --j)
      std::swap(items[j], items[j - 1]);
  }

  std::vector<T> merged;
  for (size_t run = kRun; run < count; run *= 2) {
    merged.clear();
    merged.reserve(count);
    for (size_t start = 0; start < count; start += 2 * run) {
      const size_t middle = std::min(start + run, count), end = std::min(middle + run, count);
      for (size_t a = start, b = middle; a < middle || b < end;) {
        const bool second = a == middle || (b < end && before(items[b], items[a]));
        merged.push_back(std::move(items[second ? b++ : a++]));
      }
    }
    items.swap(merged);
  }
}
