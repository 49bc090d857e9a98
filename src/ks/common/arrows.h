#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqGraphic;

struct zqArrow {
  zqPoint from, to;
  double head = 0;  ///< how large it is, which is also how far it may end before a text
};

/// Lines with a filled triangle at their end, and bands with a head at one.
std::vector<zqArrow> FindArrows(const std::vector<zqCSO*>& drawings);

/// Whether a path is the outline of an arrow as broad as a band, with a head at one end or both.
bool IsBroadArrow(const zqGraphic& path);

/// The texts between which arrows lead, as on a flow chart. Each is complete, whatever stands beside it.
class zqChartTexts {
 public:
  zqChartTexts() = default;
  explicit zqChartTexts(zqCSO& page);

  /// Whether a text stands in an open box, or an arrow leads on from it.
  bool IsStep(const zqRect& text) const;
  /// Whether each of two lines has an arrow of its own that leads on from it.
  bool AreSteps(const zqRect& line, const zqRect& next) const;

 private:
  std::vector<zqArrow> m_arrows;
  /// Boxes of which only the two upright sides are drawn, with an arrow at one of them.
  std::vector<zqRect> m_openBoxes;
};
