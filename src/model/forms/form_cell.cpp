#include "model/forms/form_cell.h"

#include <cstdlib>

void zqFormCell::SetCellID(zqHeading side, zqFormCell* cell, uint32_t bits) {
  if (cell == nullptr || m_borders[side] == zqBorderNone) {
    m_cells[side] = cell;
  } else if (m_cells[side] != cell) {
    m_cells[side] = nullptr;
  }
  m_borders[side] = cell != nullptr ? m_borders[side] | bits : zqBorderNone;
}

bool zqFormCell::IsComb(uint32_t* sides, int32_t* width) const {
  constexpr int32_t kSamePen = 2;  // units
  uint32_t drawn = 0;
  int32_t count = 0, sum = 0;
  bool onePen = true;
  for (const zqHeading side : zqHeadings) {
    if (!HasLine(side)) continue;
    drawn |= 1u << side;
    ++count;
    sum += m_lines[side]->Thickness();
    onePen &= std::abs(m_lines[side]->Thickness() - zqThickness(m_lines[zqHeadingBottom])) <= kSamePen;
  }
  const bool comb =
      IsEmpty() && HasLine(zqHeadingBottom) && (!HasLine(zqHeadingTop) || drawn == kAllSides) && onePen;
  if (sides != nullptr) *sides = drawn;
  if (width != nullptr) *width = comb ? (sum + count / 2) / count : 0;
  return comb;
}
