#pragma once
#include <vector>

#include "foundation/placed.h"

class zqTextRun;

/// Signs that a font lacks are taken from another, and some are raised. They may be drawn apart from the
/// line, and fill the gaps that it left for them.
class zqFilledGaps {
 public:
  /// The runs in the order in which they were drawn.
  explicit zqFilledGaps(const std::vector<zqTextRun*>& runs);

  /// What begins at most a blank behind a run, and ends before the next one in its font; null when nothing of
  /// another font was drawn there.
  zqTextRun* FillerBetween(zqTextRun& run, zqTextRun& next) const;
  /// The runs with the fillers in their gaps.
  std::vector<zqTextRun*> InPlace() const;

 private:
  zqPlaced<zqTextRun*> m_runs;
};
