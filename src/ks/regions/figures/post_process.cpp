#include "ks/regions/figures/post_process.h"

int16_t PostProcessFigures(zqRegionPage& page, int32_t& count, bool& changed) {
  count = 0;
  changed = false;
  return page.status;
}

zqGraphicElem* GetFigureFromNumber(const zqRegionPage&, int32_t) { return {}; }
