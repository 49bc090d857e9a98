#pragma once
#include "engine/ks.h"

/// Marks the spacing between letters and words that runs can lose without moving a letter.
///
/// Some programs draw each letter on its own and still set a spacing, which then says nothing but confuses
/// readers that measure gaps. A stretch of runs with one spacing loses it together or not at all.
class zqCheckKerning : public zqKS {
 public:
  zqCheckKerning(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Modify Kerning"; }
  bool Process(zqCSO* page) override;
};
