#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Reads what stands in brackets at the margin, such as the points for a question or "[Function]" beside a
/// declaration, after the text that it stands beside, where it would break into a sentence of several lines.
///
/// It stays in its line until paragraphs and lists are made, and leaves it before the hyphens at the ends of
/// lines are looked at.
class zqMoveMarginRemarks : public zqParagraphKS {
 public:
  zqMoveMarginRemarks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Move Margin Remarks"; }
  bool Process(zqCSO* paragraph) override;
};
