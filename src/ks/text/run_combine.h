#pragma once
#include <array>
#include <vector>

#include "engine/ks.h"
#include "foundation/rect.h"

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

  bool m_anyFontKey = false;  ///< runs of different fonts may be joined

 private:
  /// Visible rectangles within the page's objects, sorted by either axis.
  struct Obstacles {
    std::vector<const zqRect*> byLeft;
    std::vector<const zqRect*> byTop;
  };
  Obstacles Find(zqCSO& page, uint32_t types) const;
  static bool StandsBetween(const Obstacles& obstacles, zqTextRun& first, zqTextRun& second);

  Obstacles m_blocks;
  Obstacles m_horizontalRules;
  Obstacles m_verticalRules;
};
