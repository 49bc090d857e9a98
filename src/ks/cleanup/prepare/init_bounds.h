#pragma once
#include "engine/ks.h"

/// "Initialize Boundaries" gives the objects of a page whose structure was loaded, or built after a master,
/// their rectangles and outlines, and numbers the cells of its tables.
class zqInitBounds : public zqKS {
 public:
  zqInitBounds(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Initialize Boundaries"; }
  bool Process(zqCSO* page) override;
};
