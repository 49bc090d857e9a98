#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Marks the paragraphs that the document pass may take for running heads, running feet or page numbers, with
/// the corner or edge of the page that they stand at. They are small, stand by themselves in ordinary
/// letters, and come first or last on the page.
class zqCheckArtifactEligibility : public zqParagraphKS {
 public:
  zqCheckArtifactEligibility(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check Artifact Eligibility"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* paragraph) override;
  /// Takes the mark from those that have other text before and after them.
  bool Finalize(zqCSO* page) override;

  /// Ragged and justified text count as the same.
  static bool SameJustification(const zqParagraph& a, const zqParagraph& b);

 private:
  static bool IsPartOfAFlow(zqParagraph& paragraph);

  float m_pageFontSize = 0;  ///< points; 0 without text
  zqWritingMode m_mainWritingMode = zqWriteLrTb;
  uint64_t m_pageArea = 0;
};
