#pragma once
#include "engine/ks.h"

/// "Read Drawn Signs" lets the ticks, dots and dashes that fill the columns of a table count as its text, and
/// the boxes beside an answer, too: each gives way to a letter, so that all that looks for lines, columns and
/// tables goes by it. "Clean Up Objects" puts the drawings back into the place of their letters, each as a
/// figure with a name. A gap to be filled in is told with the text beside it.
class zqReadDrawnSigns : public zqKS {
 public:
  zqReadDrawnSigns(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Read Drawn Signs"; }
  bool ShouldProcess(zqCSO*) override { return RecognitionMode() == zqModeTag; }
  bool Process(zqCSO* page) override;
};
