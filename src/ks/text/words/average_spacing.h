#pragma once
#include "engine/ks.h"

/// Learns how far apart each font of the page sets its letters. Whoever measures the gap between two runs
/// takes that much off, so that a loosely set font does not look like one word after another.
class zqAverageSpacing : public zqKS {
 public:
  zqAverageSpacing(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Average Spacing"; }
  bool Process(zqCSO* page) override;
};
