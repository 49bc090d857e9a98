#pragma once
#include "engine/ks.h"

/// "Find Regions" divides a page into text regions, figures, tables and what is only decoration, and moves
/// the page's lines and drawings under them. "Order Regions" then puts the results into reading order.
///
/// This class only drives. What it knows of a page is a zqRegionPage, and its steps are functions over that.
class zqFindRegions : public zqKS {
 public:
  zqFindRegions(uint32_t onMask, uint32_t exceptMask);

  const char* Name() override { return "Find Regions"; }
  bool Process(zqCSO* page) override;
  bool Finalize(zqCSO* page) override;

 private:
  bool ProcessPage(zqCSO* cso);
};
