#pragma once
#include "engine/ks.h"
#include "ks/text/lines/line_obstacles.h"

/// Decides whether two runs belong to one piece of text: they stand close together on one baseline, and
/// neither a rule nor a box, picture or table stands between them. Text lines and compressed words are made
/// by it.
class zqTextrunCombineKS : public zqKS {
 public:
  zqTextrunCombineKS(uint32_t onMask, uint32_t exceptMask);

  /// Looks for what can stand between two runs.
  bool Initialize(zqCSO* page) override;
  bool Finalize(zqCSO* page) override;

  /// Whether the second run may follow the first; with bothWays it may also come before it.
  bool ShouldCombine(zqTextRun& first, zqTextRun& second, bool bothWays);

 protected:
  /// Font sizes tell more than the heights of the letters when form fields are sought.
  bool BySize() const;
  /// Whether a rule, a box, a picture or a table parts the two runs.
  bool StandsBetween(zqTextRun& first, zqTextRun& second);

  bool m_anyFontKey = false;  ///< runs of different fonts may be joined

 private:
  zqLineObstacles m_obstacles;
};
