#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"

class zqCSO;

/// What keeps two pieces of text on one baseline apart: boxes, pictures, tables, and rules across the line,
/// but not those of squared paper. While lines are made, also the space between close columns. The names
/// below the lines to sign on are apart as these are, and so are those below pictures.
///
/// It points at the rectangles of the page's objects, so they must stay while it is in use.
class zqLineObstacles {
 public:
  void Find(zqCSO& page);
  void FindCloseColumns(zqCSO& page);
  void Clear() {
    m_blocks = m_horizontalRules = m_verticalRules = m_closeColumns = {};
    m_pictures.clear();
  }
  /// Whether one lies in the gap from a to b. Direction is seen as by measure.
  bool StandsBetween(zqCSO& measure, const zqRect& a, const zqRect& b) const;

 private:
  /// Visible rectangles, sorted by either axis.
  struct Obstacles {
    std::vector<const zqRect*> byLeft;
    std::vector<const zqRect*> byTop;
  };
  static Obstacles Find(zqCSO& page, uint32_t types);
  static Obstacles Sorted(std::vector<const zqRect*> rects);
  static void LeaveOutSquares(zqCSO& page, Obstacles& verticalRules);
  const zqRect* RuleAbove(const zqRect& text) const;
  const zqRect* PictureAbove(const zqRect& text) const;
  static bool StandsBetween(const Obstacles& obstacles, zqCSO& measure, const zqRect& a, const zqRect& b);

  Obstacles m_blocks;
  Obstacles m_horizontalRules;
  Obstacles m_verticalRules;
  std::vector<const zqRect*> m_pictures;  ///< sorted by where they end
  std::vector<zqRect> m_columnGaps;
  Obstacles m_closeColumns;  ///< these
};
