#pragma once
#include "engine/ks.h"

/// "Order Margin Notes" reads each note in the margin with the paragraph that it stands beside. Until then
/// the notes were set aside by "Find Margin Notes", or are a column of their own, which comes before or after
/// all of the text.
class zqOrderMarginNotes : public zqKS {
 public:
  zqOrderMarginNotes(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Order Margin Notes"; }
  bool Process(zqCSO* page) override;

 private:
  /// What "Find Margin Notes" has set aside.
  bool BringBack(zqCSO* page);
};
