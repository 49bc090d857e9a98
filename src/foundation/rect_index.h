#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "foundation/rect.h"

/// Answers "which objects may touch this rectangle" without a look at all of them.
///
/// Objects are known by their numbers, usually their places in a list, and answers come in ascending order
/// without doubles: a rule that takes "the first in the list" gives the same result over an answer as over
/// the whole list. An answer holds every object whose rectangle touches the one asked for, if only in a
/// corner or with no area; the caller still makes its own test. A rectangle with an unset side touches
/// everything.
///
/// Who makes a step fast builds an index, asks it, and drops it; it is not told when objects move.
class zqRectIndex {
 public:
  /// Cells should be about as large as the rectangles that are asked for.
  explicit zqRectIndex(int32_t cellSize = 256) : m_cellSize(cellSize > 0 ? cellSize : 1) {}

  /// Numbers start at 0 and should have no large gaps. Adding a number again enlarges its rectangle to hold
  /// both.
  void Add(int32_t number, const zqRect& rect);
  std::vector<int32_t> Near(const zqRect& rect) const;
  /// Whether one of these passes the test. They are tried in no order, and some more than once.
  bool Any(const zqRect& rect, const std::function<bool(int32_t)>& test) const;
  /// The first of those with the least distance; -1 for none. A distance may be measured in any way that
  /// makes it no shorter than the gap between the two rectangles.
  int32_t Nearest(const zqRect& rect, const std::function<int64_t(int32_t)>& distance) const;
  void Clear();

 private:
  /// Both ends belong to it; empty by default.
  struct Box {
    int32_t top = INT32_MAX, bottom = INT32_MIN, left = INT32_MAX, right = INT32_MIN;

    bool Touches(const Box& b) const {
      return top <= b.bottom && b.top <= bottom && left <= b.right && b.left <= right;
    }
    bool IsEmpty() const { return top > bottom; }
    double Size() const { return IsEmpty() ? 0 : (1.0 + bottom - top) * (1.0 + right - left); }
  };

  static Box BoxOf(const zqRect& rect);
  Box CellsOf(const Box& box) const;
  /// Puts the number into the cells that its box covers and did not cover before.
  void Enter(int32_t number, const Box& before) const;
  template <class Test>
  bool Search(const Box& box, Test test) const;

  int32_t m_cellSize;
  std::vector<Box> m_boxes;  ///< by number
  // Most indexes are small and never need their cells: they are filled at the first question that does.
  mutable std::unordered_map<uint64_t, std::vector<int32_t>> m_cells;
  mutable std::vector<int32_t> m_large;  ///< those that would fill too many cells
  mutable int32_t m_entered = 0;         ///< numbers below this are in the cells
};
