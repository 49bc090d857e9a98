#pragma once
#include "ks/forms/tagging/analyze_form.h"

/// "Find Line Items" makes a field of each numbered row of a section: the item's number, its text, the number
/// again, and widgets. The repeated number only guides the eye, and becomes an artifact. Then the section's
/// kids are put into reading order around these fields.
class zqFindLineItems : public zqAnalyzeForm {
 public:
  zqFindLineItems(uint32_t on, uint32_t except);
  const char* Name() override { return "Find Line Items"; }
  bool Initialize(zqCSO* root) override;
  bool Process(zqCSO* section) override;
};
