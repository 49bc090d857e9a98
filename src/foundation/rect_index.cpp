/*
 * Sorts rectangles into a grid of square cells so that a small question looks at few of them. Add
 * widens a box in m_boxes; the first Search that covers few enough cells enters the numbers from
 * m_entered on, and Add keeps those already entered up to date. Search hands candidates to a test
 * and ends at the first that passes, which Near uses to collect and Any to decide. Nearest asks
 * Near over growing areas.
 */
#include "foundation/rect_index.h"

#include <algorithm>

namespace {

constexpr double kMostCellsOfAnObject = 256;

// The casts to 32 bits keep a negative column from spilling into the half of the row: row -1,
// column 2 gives 0xFFFFFFFF00000002.
uint64_t Key(int64_t row, int64_t column) {
  return uint64_t{static_cast<uint32_t>(row)} << 32 | static_cast<uint32_t>(column);
}

}  // namespace

zqRectIndex::Box zqRectIndex::BoxOf(const zqRect& r) {
  if (r.top == zqUnsetCoord || r.bottom == zqUnsetCoord || r.left == zqUnsetCoord || r.right == zqUnsetCoord)
    return {INT32_MIN, INT32_MAX, INT32_MIN, INT32_MAX};
  return {std::min(r.top, r.bottom), std::max(r.top, r.bottom), std::min(r.left, r.right),
          std::max(r.left, r.right)};
}

zqRectIndex::Box zqRectIndex::CellsOf(const Box& box) const {
  if (box.IsEmpty()) return box;
  // Division rounds towards zero, so with cells of 256 both -255 and 255 fall in cell 0. It never
  // reverses the order of two coordinates, so boxes that touch share a cell.
  return {box.top / m_cellSize, box.bottom / m_cellSize, box.left / m_cellSize, box.right / m_cellSize};
}

void zqRectIndex::Add(int32_t number, const zqRect& rect) {
  if (number < 0) return;
  if (static_cast<size_t>(number) >= m_boxes.size()) m_boxes.resize(static_cast<size_t>(number) + 1);
  Box& box = m_boxes[number];
  const Box before = box, added = BoxOf(rect);
  box = {std::min(box.top, added.top), std::max(box.bottom, added.bottom), std::min(box.left, added.left),
         std::max(box.right, added.right)};
  if (number < m_entered) Enter(number, before);
}

void zqRectIndex::Enter(int32_t number, const Box& outgrown) const {
  const Box before = CellsOf(outgrown), cells = CellsOf(m_boxes[number]);
  if (cells.Size() > kMostCellsOfAnObject) {
    // A number joins m_large once, when it first exceeds the limit, as 16 by 17 cells do with 272.
    // It also stays in the cells entered earlier, so a search can meet it twice.
    if (before.Size() <= kMostCellsOfAnObject) m_large.push_back(number);
    return;
  }
  for (int64_t row = cells.top; row <= cells.bottom; ++row) {
    const bool knownRow = before.top <= row && row <= before.bottom;
    for (int64_t column = cells.left; column <= cells.right; ++column) {
      if (!knownRow || column < before.left || column > before.right)
        m_cells[Key(row, column)].push_back(number);
    }
  }
}

template <class Test>
bool zqRectIndex::Search(const Box& box, Test test) const {
  const Box cells = CellsOf(box);
  const auto passes = [&](int32_t number) {
    // An empty box must be ruled out by itself, because its extreme ends pass Touches against a
    // box that covers the whole range.
    return !m_boxes[number].IsEmpty() && m_boxes[number].Touches(box) && test(number);
  };

  // Looking into a cell costs about as much as looking at eight objects.
  if (8 * cells.Size() >= static_cast<double>(m_boxes.size())) {
    for (size_t number = 0; number < m_boxes.size(); ++number) {
      if (passes(static_cast<int32_t>(number))) return true;
    }
    return false;
  }
  for (const auto end = static_cast<int32_t>(m_boxes.size()); m_entered < end; ++m_entered)
    Enter(m_entered, {});
  if (std::ranges::any_of(m_large, passes)) return true;
  for (int64_t row = cells.top; row <= cells.bottom; ++row) {
    for (int64_t column = cells.left; column <= cells.right; ++column) {
      const auto cell = m_cells.find(Key(row, column));
      if (cell != m_cells.end() && std::ranges::any_of(cell->second, passes)) return true;
    }
  }
  return false;
}

std::vector<int32_t> zqRectIndex::Near(const zqRect& rect) const {
  const Box box = BoxOf(rect);
  std::vector<int32_t> found;
  // Sorting an object in costs about as much as looking at sixteen, and a large one is met in many cells.
  // When that many turn up, one look at all is cheaper.
  const size_t most = std::max<size_t>(m_boxes.size() / 16, 16);
  // With 1600 objects the walk stops at the 101st find, repeats included, and found is then filled
  // afresh below.
  const bool many = Search(box, [&](int32_t number) { return found.push_back(number), found.size() > most; });
  if (many) {
    found.resize(m_boxes.size());
    size_t count = 0;
    for (size_t number = 0; number < m_boxes.size(); ++number) {
      // Without a branch: which of them touch cannot be foreseen.
      const Box& b = m_boxes[number];
      found[count] = static_cast<int32_t>(number);
      count += (b.top <= box.bottom) & (box.top <= b.bottom) & (b.left <= box.right) & (box.left <= b.right) &
               !b.IsEmpty();
    }
    found.resize(count);
    return found;
  }
  if (!std::ranges::is_sorted(found)) std::ranges::sort(found);
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}

bool zqRectIndex::Any(const zqRect& rect, const std::function<bool(int32_t)>& test) const {
  return Search(BoxOf(rect), std::cref(test));
}

int32_t zqRectIndex::Nearest(const zqRect& rect, const std::function<int64_t(int32_t)>& distance) const {
  const Box box = BoxOf(rect);
  // Each round asks four times as far, and a find counts only when nearer than reach, since what
  // lies outside the area is farther away than that. With cells of 256 the thirteenth round
  // reaches 2^32, which takes in all coordinates, so an empty index ends there with -1.
  for (int64_t reach = m_cellSize;; reach *= 4) {
    const bool isAll = reach > UINT32_MAX;
    int32_t nearest = -1;
    int64_t least = isAll ? INT64_MAX : reach;  // there may be others as far away
    for (const int32_t number : Near({zqClampCoord(box.top - reach), zqClampCoord(box.bottom + reach),
                                      zqClampCoord(box.left - reach), zqClampCoord(box.right + reach)})) {
      const int64_t away = distance(number);
      if (away >= least) continue;
      nearest = number;
      least = away;
    }
    if (nearest >= 0 || isAll) return nearest;
  }
}

void zqRectIndex::Clear() {
  m_boxes.clear();
  m_cells.clear();
  m_large.clear();
  m_entered = 0;
}
