#pragma once
#include "engine/ks.h"

/// "Find Underlines" makes an attribute of the text of what was only drawn: the beams marked as lines under,
/// over or through text, and the annotations that do the same. It cuts the runs where a decoration ends, and
/// notes how far each run is raised or lowered; the final clean-up makes spans of both.
///
/// It is also the last to look at drawings: those that no figure or table has taken become an artifact.
class zqUnderlineKS : public zqKS {
 public:
  zqUnderlineKS(uint32_t on, uint32_t except);
  const char* Name() override { return "Find Underlines"; }
  bool Process(zqCSO* region) override;
  bool Finalize(zqCSO* page) override;

 private:
  bool FindGraphicLineDecorations(zqCSO& region);
  /// Null when that fails.
  zqArtifact* MakeLayoutArtifact(const std::vector<zqCSO*>& drawings);
};
