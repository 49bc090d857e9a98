#include "foundation/rect_index.h"

#include <algorithm>

namespace {

constexpr double kMostCellsOfAnObject = 256;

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
  return {box.top / m_cellSize, box.bottom / m_cellSize, box.left / m_cellSize, box.right / m_cellSize};
}

void zqRectIndex::Add(int32_t number, const zqRect& rect) {
  if (number < 0) return;
  if (static_cast<size_t>(number) >= m_boxes.size()) m_boxes.resize(static_cast<size_t>(number) + 1);
  Box& box = m_boxes[number];
  const Box before = CellsOf(box), added = BoxOf(rect);
  box = {std::min(box.top, added.top), std::max(box.bottom, added.bottom), std::min(box.left, added.left),
         std::max(box.right, added.right)};

  const Box cells = CellsOf(box);
  if (cells.Size() > kMostCellsOfAnObject) {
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

std::vector<int32_t> zqRectIndex::Near(const zqRect& rect) const {
  const Box box = BoxOf(rect), cells = CellsOf(box);
  std::vector<int32_t> found;
  const auto take = [&](int32_t number) {
    if (!m_boxes[number].IsEmpty() && m_boxes[number].Touches(box)) found.push_back(number);
  };

  // Looking into a cell costs about as much as looking at eight objects.
  if (8 * cells.Size() >= static_cast<double>(m_boxes.size())) {
    for (size_t number = 0; number < m_boxes.size(); ++number) take(static_cast<int32_t>(number));
    return found;
  }
  for (int32_t number : m_large) take(number);
  for (int64_t row = cells.top; row <= cells.bottom; ++row) {
    for (int64_t column = cells.left; column <= cells.right; ++column) {
      const auto cell = m_cells.find(Key(row, column));
      if (cell == m_cells.end()) continue;
      for (int32_t number : cell->second) take(number);
    }
  }
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}

void zqRectIndex::Clear() {
  m_boxes.clear();
  m_cells.clear();
  m_large.clear();
}
