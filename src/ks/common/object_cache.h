#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect_index.h"

class zqCSO;

/// Objects of the page by their visible rectangles, as those were when it was made. It answers in the order
/// of its objects, so a rule decides as if it went through all of them. Those of which nothing can be seen
/// are near nothing.
class zqObjectCache {
 public:
  zqObjectCache() = default;
  explicit zqObjectCache(std::vector<zqCSO*> objects);

  const std::vector<zqCSO*>& Objects() const { return m_objects; }
  // Those that overlap or touch the rectangle.
  std::vector<int32_t> NumbersNear(const zqRect& rect) const { return m_index.Near(rect); }
  std::vector<zqCSO*> Near(const zqRect& rect) const;
  /// Those of which the area holds at least so many per cent; with 0, all that overlap it.
  std::vector<zqCSO*> In(const zqRect& area, int32_t percent) const;

 private:
  std::vector<zqCSO*> m_objects;
  zqRectIndex m_index;
};
