#pragma once
#include "engine/ks.h"

/// "Free Panels" takes the text of panels out of the drawing on which they lie. On a map of bus lines, each
/// has the name of a station and what stops there: in the drawing nobody could find it, and some readers skip
/// that as a whole. The words beside the panels are labels, and stay.
class zqFreePanels : public zqKS {
 public:
  zqFreePanels(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Free Panels"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* page) override;
};
