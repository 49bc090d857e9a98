#include "ks/regions/cuts/figure_cuts.h"

int16_t ExtractBackgroundedFigures(zqRegionPage& page) { return page.status; }
int16_t ExtractObstructingBigFigures(zqRegionPage& page, int32_t* count) {
  *count = {};
  return page.status;
}
int32_t AttachNonDominantRegsToFigures(zqRegionPage&) { return {}; }
