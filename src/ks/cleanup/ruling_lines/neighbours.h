#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "foundation/rect_index.h"

class zqBeam;

// Nearly every rule about lines compares one thing with those close to it. The index answers in list order,
// so a rule reads, and decides, as if it went through the whole list.

/// Lines, disabled ones too, by the places they had when it was made: it serves one pass over them.
class zqLineIndex {
 public:
  /// The reach of a line is how far beyond its rectangle it is still found.
  explicit zqLineIndex(std::vector<zqBeam*> lines, int32_t (*reach)(const zqBeam&) = nullptr);
  /// The same numbers, but it finds lines of this direction only, and so pays nothing for their crossings.
  zqLineIndex OfDirection(bool horizontal) const;

  std::vector<zqBeam*> Near(const zqRect& rect) const;
  bool AnyNear(const zqRect& rect, const std::function<bool(const zqBeam&)>& test) const;
  std::vector<int32_t> NumbersNear(const zqRect& rect) const { return m_index.Near(rect); }
  /// Visits the enabled lines after number i that come within dx and dy of it, until visit answers false.
  /// That may enlarge line i, which then reaches further lines.
  void VisitLater(int32_t i, int32_t dx, int32_t dy, const std::function<bool(int32_t)>& visit) const;

 private:
  std::vector<zqBeam*> m_lines;
  zqRectIndex m_index;
};
