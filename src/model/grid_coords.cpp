#include "model/grid_coords.h"

#include <algorithm>
#include <new>

bool zqGridCoords::SetCount(uint32_t n) {
  m_borders.clear();
  return n == 0 ? (m_borders.resize(1), true) : Grow(n);
}

bool zqGridCoords::Grow(uint32_t n) {
  const uint32_t old = Count();
  if (n > kMaxCount - old) return false;
  try {
    m_borders.resize(size_t{old} + n + 1);
  } catch (const std::bad_alloc&) {
    return false;
  }
  m_borders[old] = {};
  return true;
}

bool zqGridCoords::Set(uint32_t i, int32_t coord) {
  if (i >= m_borders.size()) return false;
  m_borders[i] = {coord, true};
  return true;
}

void zqGridCoords::Clear(uint32_t i) {
  if (i < m_borders.size()) m_borders[i] = {};
}

void zqGridCoords::Remove(uint32_t i) {
  if (i < m_borders.size()) m_borders.erase(m_borders.begin() + i);
}

void zqGridCoords::ClearAll() { std::fill(m_borders.begin(), m_borders.end(), Border{}); }

bool zqGridCoords::AreAllSet() const {
  return !m_borders.empty() &&
         std::all_of(m_borders.begin(), m_borders.end(), [](Border b) { return b.set; });
}

void zqGridCoords::Reverse() { std::reverse(m_borders.begin(), m_borders.end()); }
