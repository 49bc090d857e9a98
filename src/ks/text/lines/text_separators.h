#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// A line that only draws a rule with hyphens, underscores or bullets becomes an artifact, so that it is not
/// read aloud.
class zqFindTextSeparators : public zqParagraphKS {
 public:
  zqFindTextSeparators(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Text Separators"; }
  bool Process(zqCSO* line) override;
};
