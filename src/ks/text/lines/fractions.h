#pragma once
#include "engine/ks.h"

/// "Find Fractions" puts the two parts of a fraction into the line that it stands in, the upper one first: "a
/// 3/4 cup". On the page they stand above and below that line, and would be read before and after it.
///
/// A fraction is known by its bar: a rule as long as the text that is centred over it and under it, at half
/// the height of the letters beside it.
class zqFindFractions : public zqKS {
 public:
  zqFindFractions(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Fractions"; }
  bool Process(zqCSO* page) override;
};
