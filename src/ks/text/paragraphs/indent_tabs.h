#pragma once
#include "engine/ks.h"

/// Puts a tab where the first line of a hanging paragraph jumps from its label or term to the text. On a page
/// with such paragraphs, single lines that jump as far, or by more than an inch, get the tab and the indent
/// too.
///
/// The page keeper "NegativeIndents" lists the paragraphs found; a key is how far one hangs.
class zqIndentTab : public zqKS {
 public:
  zqIndentTab(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Reverse Indent Tabs"; }
  bool Process(zqCSO* paragraph) override;
  bool Finalize(zqCSO* root) override;
};
