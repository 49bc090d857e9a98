#pragma once
#include <array>

#include "model/forms/form_line.h"

/// An area that ruling lines mark out: above a fill-in line, in a corner, in an open or a closed box.
///
/// It is only a candidate. What is printed in it and in its neighbours decides whether it becomes a text
/// field, a check box, a box of a comb, the label of another cell, or nothing.
class zqFormCell : public zqFormObject {
 public:
  static constexpr uint32_t kAllSides = 0xF;

  zqFormCell() : zqFormObject(zqFormFormCell) {}

  bool IsEmpty() const { return m_fill == zqCellEmpty; }
  bool HasLine(zqHeading side) const { return m_lines[side] != nullptr; }
  /// It has a line below it and one on either side.
  bool StandsBetweenLines() const {
    return HasLine(zqHeadingBottom) && HasLine(zqHeadingLeft) && HasLine(zqHeadingRight);
  }
  /// Its only line is the one below it.
  bool IsFillInLine() const {
    return HasLine(zqHeadingBottom) && !HasLine(zqHeadingTop) && !HasLine(zqHeadingLeft) &&
           !HasLine(zqHeadingRight);
  }

  /// A second neighbour on a side leaves that side without any, until null clears it. The bits add up.
  void SetCellID(zqHeading side, zqFormCell* cell, uint32_t bits);
  zqFormCell* CellID(zqHeading side) const { return m_cells[side]; }
  /// The neighbour, if it meets this cell in one of these ways (zqBorderType).
  zqFormCell* CellID(zqHeading side, uint32_t mask) const {
    return (m_borders[side] & mask) != 0 ? m_cells[side] : nullptr;
  }
  /// Also true for a side with several neighbours.
  bool HasCell(zqHeading side) const { return m_borders[side] != zqBorderNone; }
  bool HasCell(zqHeading side, uint32_t mask) const { return CellID(side, mask) != nullptr; }

  /// Whether it could be a box of a comb: empty, standing on a line, and drawn with one pen. Passes out a bit
  /// for each side that has a line, and the pen's width.
  bool IsComb(uint32_t* sides = nullptr, int32_t* width = nullptr) const;

  int32_t m_boxBorder = 0;  ///< the line width of a square box that stands alone; 0 for other cells
  zqTmpStr<char> m_text;    ///< of the texts that lie wholly inside
  zqTmpStr<wchar_t> m_wtext;
  zqCellFill m_fill = zqCellUnknown;
  zqRect m_limits;                 ///< around what is printed in it
  zqFormField* m_owner = nullptr;  ///< the field that was made of it
  // By zqHeading.
  std::array<zqOrthLine*, 4> m_lines{};
  std::array<zqFormCell*, 4> m_cells{};
  std::array<uint32_t, 4> m_borders{};
};
