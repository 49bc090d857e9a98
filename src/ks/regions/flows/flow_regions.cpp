#include "ks/regions/flows/flow_regions.h"

int16_t ConvertGrBlockSupportedFlowsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = {};
  return page.status;
}
int16_t ConvertEmbeddedSeparableFlowsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = {};
  return page.status;
}
int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = {};
  return page.status;
}
void AttachTxtlinesToFinalRegs(zqRegionPage&) {}
