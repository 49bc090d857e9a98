#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>
#include <utility>

/// Sorts n records by the 32-bit coordinate that key answers, equal ones in any order. In linear time where
/// the number pays for it and there is memory: dense pages bring tens of thousands of coordinates.
template <class T, class Key>
void SortByCoordinate(T* first, std::size_t n, Key key) {
  constexpr int kBits = 11, kPasses = 3;
  constexpr std::size_t kDigits = std::size_t{1} << kBits;
  const auto less = [&](const T& a, const T& b) { return key(a) < key(b); };
  if (std::is_sorted(first, first + n, less)) return;
  std::unique_ptr<T[]> room(n < 256 ? nullptr : new (std::nothrow) T[n]);
  if (!room || n > UINT32_MAX) return std::sort(first, first + n, less);

  const auto digit = [&](const T& t, int pass) {
    return ((static_cast<std::uint32_t>(key(t)) ^ 0x80000000u) >> (pass * kBits)) & (kDigits - 1);
  };
  std::uint32_t begin[kPasses][kDigits] = {};
  for (std::size_t i = 0; i < n; ++i)
    for (int pass = 0; pass < kPasses; ++pass) ++begin[pass][digit(first[i], pass)];
  T *from = first, *to = room.get();
  for (int pass = 0; pass < kPasses; ++pass) {
    if (begin[pass][digit(from[0], pass)] == n) continue;  // all the same here
    std::uint32_t sum = 0;
    for (std::uint32_t& b : begin[pass]) sum += std::exchange(b, sum);
    for (std::size_t i = 0; i < n; ++i) to[begin[pass][digit(from[i], pass)]++] = from[i];
    std::swap(from, to);
  }
  if (from != first) std::copy_n(from, n, first);
}
