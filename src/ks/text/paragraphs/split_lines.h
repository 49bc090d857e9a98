#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Cuts a paragraph in two, side by side, where a wide white gap runs down its middle: two columns that were
/// read as one. For scripts of one's own; the recognition script does not need it.
class zqSplitLines : public zqParagraphKS {
 public:
  zqSplitLines(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Split Lines"; }
  bool Process(zqCSO* container) override;
  /// position is along the lines. A line that cannot be cut there stays.
  bool SplitVert(zqParagraph* paragraph, int32_t position);
};
