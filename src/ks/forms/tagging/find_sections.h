#pragma once
#include "engine/ks.h"

/// "Find Sections" divides a form page at its long, strong rules. Each of the page's kids moves into the
/// section in whose band it lies, a rule into the one above it; leading artifacts, and what lies below all
/// text, stay.
class zqFindSections : public zqKS {
 public:
  zqFindSections(uint32_t on, uint32_t except);
  const char* Name() override { return "Find Sections"; }
  bool Process(zqCSO* page) override;
};
