#pragma once
#include "engine/ks.h"

/// Shows the page, or the document, as it is at this line of the script. Changes nothing. The parameters "Spy
/// ..." say where to and which pages; see zqKS::CallSpy.
class zqSpyKS : public zqKS {
 public:
  zqSpyKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {}

  bool NeedToRun() override { return true; }
  const char* Name() override { return "Spy"; }
  bool Initialize(zqCSO* root) override;
  bool Process(zqCSO*) override { return true; }
};
