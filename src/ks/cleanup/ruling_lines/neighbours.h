#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "foundation/rect_index.h"

class zqBeam;
class zqCSO;

// Nearly every rule about lines compares one thing with those close to it. These two answer in list order, so
// a rule reads, and decides, as if it went through the whole list.

inline zqRect Inflated(zqRect rect, int32_t dx, int32_t dy) {
  rect.Inflate(dx, dy);
  return rect;
}

/// Objects of the page by their visible rectangles. Those of which nothing can be seen are near nothing.
class zqObjectCache {
 public:
  zqObjectCache() = default;
  explicit zqObjectCache(std::vector<zqCSO*> objects);
  /// Of these kinds below root, without what lies in the excluded kinds.
  static std::vector<zqCSO*> Collect(zqCSO& root, uint32_t types, uint32_t excluded = 0);

  const std::vector<zqCSO*>& Objects() const { return m_objects; }
  // Those that overlap or touch the rectangle.
  std::vector<int32_t> NumbersNear(const zqRect& rect) const { return m_index.Near(rect); }
  std::vector<zqCSO*> Near(const zqRect& rect) const;

 private:
  std::vector<zqCSO*> m_objects;
  zqRectIndex m_index;
};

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
