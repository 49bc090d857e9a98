#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTextLine;

/// The dots, squares and small pictures of a page that could be the bullet of a text line. Not every program
/// writes its bullets as text. zqKS::HasDrawnBullet knows only those that are figures.
class zqDrawnBullets {
 public:
  void Find(zqCSO& page);
  void Clear() { m_shapes = {}; }
  /// Whether one stands before the line, at its height.
  bool StandsBefore(zqTextLine& line) const;

 private:
  std::vector<zqRect> m_shapes;  ///< from the top of the page down
  int32_t m_tallest = 0;
};
