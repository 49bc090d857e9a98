#pragma once
#include <cstdint>

#include "engine/ks.h"

/// "Order Figures" gives the figures and tables of a region their place among its paragraphs. Region finding
/// leaves them at the front of the region; one that lies in the text goes into its line, any other between
/// the paragraphs, or into the one that wraps round it.
///
/// It runs on regions first. A second run, on all figures and tables, makes blocks of those that are left and
/// finds how the blocks are aligned.
class zqOrderFigures : public zqKS {
 public:
  zqOrderFigures(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Order Figures"; }
  bool Process(zqCSO* object) override;
};
