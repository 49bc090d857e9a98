#pragma once
#include <algorithm>
#include <vector>

#include "model/forms/form_object.h"

/// A ruling line of a form, drawn or typed, with the lines of the other direction that cross or touch it.
///
/// The crossings stand in the order in which they lie along the line: from the left, or from the top. Cells
/// and combs are found by walking from crossing to crossing. A crossing line reaches a side when it runs on
/// there for three times this line's thickness.
class zqOrthLine : public zqFormObject {
 public:
  enum Walk { kForward, kBackward };

  zqOrthLine() : zqFormObject(zqFormOrthLine) {}

  bool IsHorizontal() const { return m_rect.Width() > m_rect.Height(); }
  int32_t Thickness() const { return std::min(m_rect.Width(), m_rect.Height()); }
  /// Of its middle, across its direction.
  int32_t Position() const { return IsHorizontal() ? m_rect.Center().y : m_rect.Center().x; }
  /// How far another line may end from this one, and still meet it.
  int32_t Tolerance() const { return (Thickness() + 4) / 8; }

  void DoneCrossPoints() { m_crosses.clear(); }
  /// False for a parallel line.
  bool AddCrossPoint(zqOrthLine& other);
  uint32_t NumCrossPoint() const { return static_cast<uint32_t>(m_crosses.size()); }
  // All of these answer null when there is none.
  zqOrthLine* GetCrossPoint(uint32_t n) const { return n < m_crosses.size() ? m_crosses[n].line : nullptr; }
  zqOrthLine* CurrCrossPoint(int32_t position) const;
  /// The first crossing line, or backwards the last, that reaches this side.
  zqOrthLine* ExtCrossPoint(Walk walk, zqCrossType side) const;
  /// The next one that does, seen from the first crossing at a position.
  zqOrthLine* SibCrossPoint(Walk walk, int32_t position, zqCrossType side) const;

  zqFormColor m_color;
  zqLineType m_lineType = zqLineType::kNone;

 private:
  struct Cross {
    int32_t position;
    zqOrthLine* line;
  };

  std::ptrdiff_t IndexAt(int32_t position) const;  // -1 for none
  zqOrthLine* FirstReaching(std::ptrdiff_t from, Walk walk, zqCrossType side) const;

  std::vector<Cross> m_crosses;
};

/// 0 for a missing line.
inline int32_t zqThickness(const zqOrthLine* line) { return line != nullptr ? line->Thickness() : 0; }
