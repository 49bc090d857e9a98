#include "ks/regions/figures/figure_tables.h"

int16_t ConvertLowConfTables(zqRegionPage& page, int32_t& framesMade, int32_t& keptCount) {
  framesMade = 0;
  keptCount = 0;
  return page.status;
}

int32_t DisableFrameTableBeam(zqRegionPage&, const zqRect&) { return 0; }

int16_t ReevaluateTables(zqRegionPage& page, int32_t& convertedCount, int32_t& attachedLines) {
  convertedCount = 0;
  attachedLines = 0;
  return page.status;
}

int16_t ConvertTableTypeFiguresIntoRegions(zqRegionPage& page, int32_t& count) {
  count = 0;
  return page.status;
}
