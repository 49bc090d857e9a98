#pragma once
#include <vector>

#include "engine/ks.h"

/// "Remove Dot Leaders" makes artifacts of the rows of dots between words, so that nobody hears them. They are
/// what contents are known by, so it runs when all that reads the page has done so and its records are stored.
class zqRemoveDotLeaders : public zqKS {
 public:
  zqRemoveDotLeaders(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Dot Leaders"; }
  bool Process(zqCSO* page) override;

 private:
  /// A place of several rows is told once.
  bool SilenceRowsThatGoOn(zqCSO& page, const std::vector<zqCSO*>& fields);
};
