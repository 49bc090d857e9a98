#pragma once
#include "engine/ks.h"

/// "Mirror Structure": gives a page the structure of its master, the same page of a tagged template.
///
/// The master's containers are copied onto the page, empty. Each line, drawing and annotation of the page
/// that is found again in the master moves into the copy of its container there; what has changed is taken by
/// where it stands. The master is used up by it.
class zqAssimilate : public zqKS {
 public:
  zqAssimilate(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Mirror Structure"; }
  bool Process(zqCSO* page) override;
};
