#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Measures a paragraph by itself: alignment, margins and leading, unless another source has settled them.
class zqGetParagraphAspects : public zqParagraphKS {
 public:
  zqGetParagraphAspects(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Paragraph Aspects"; }
  bool Process(zqCSO* paragraph) override;
};

/// Corrects what paragraphs look like by themselves against their region. A line alone says little about its
/// alignment; it takes that of the region's other text. What the lines' common centre suggests is believed
/// where the rest of the region speaks for it.
class zqAverageRegionAspects : public zqParagraphKS {
 public:
  zqAverageRegionAspects(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Average Region Aspects"; }
  bool Process(zqCSO* page) override;
  bool ProcessOneRegion(zqCSO* page, zqCSO* region);
};

/// Measures the paragraphs that stand alone near the page's edges against its main text.
class zqAverageMarginAspects : public zqParagraphKS {
 public:
  zqAverageMarginAspects(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Average Margin Aspects"; }
  bool Process(zqCSO* page) override;
};
