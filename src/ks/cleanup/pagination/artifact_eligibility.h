#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Notes for each paragraph the corner or edge of the page that it is nearest to, if the document pass may
/// take it for a running head, running foot or page number. It may take all but those in tables and figures;
/// what they are, only the pages together show.
class zqCheckArtifactEligibility : public zqParagraphKS {
 public:
  zqCheckArtifactEligibility(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check Artifact Eligibility"; }
  bool Process(zqCSO* paragraph) override;
};
