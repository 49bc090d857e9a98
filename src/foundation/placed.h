#pragma once

#include <concepts>
#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/rect_index.h"

/// Things that are found by where they are. The index knows their numbers only; this keeps them as well, and
/// answers with them in the order in which they came. They are pointers or small records.
template <class T>
class zqPlaced {
 public:
  void Add(T thing, const zqRect& place) {
    m_index.Add(static_cast<int32_t>(m_all.size()), place);
    m_all.push_back(std::move(thing));
  }
  /// A rectangle is its own place.
  void Add(const zqRect& rect) requires std::same_as<T, zqRect> { Add(rect, rect); }

  const std::vector<T>& All() const { return m_all; }
  /// Those that may touch the rectangle.
  std::vector<T> Near(const zqRect& rect) const {
    std::vector<T> near;
    for (const int32_t number : m_index.Near(rect)) near.push_back(m_all[static_cast<size_t>(number)]);
    return near;
  }
  /// Whether one of these passes the test.
  template <class Test>
  bool Any(const zqRect& rect, Test test) const {
    return m_index.Any(rect, [&](int32_t number) { return test(m_all[static_cast<size_t>(number)]); });
  }
  /// The one with the least distance, which is no shorter than the gap to its place; null for none.
  template <class Distance>
  const T* Nearest(const zqRect& rect, Distance distance) const {
    const int32_t nearest =
        m_index.Nearest(rect, [&](int32_t number) { return distance(m_all[static_cast<size_t>(number)]); });
    return nearest < 0 ? nullptr : &m_all[static_cast<size_t>(nearest)];
  }

 private:
  std::vector<T> m_all;
  zqRectIndex m_index;
};
