#pragma once
#include "engine/ks.h"

/// Lifts the drawings in the rows and cells of a table up to the table, before its first row. Only a script
/// of one's own runs it.
class zqFixFolioset : public zqKS {
 public:
  zqFixFolioset(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Fix Folioset Structure"; }
  bool Process(zqCSO* object) override;
};
