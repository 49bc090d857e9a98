#include "ks/regions/columns/region_columns.h"

int16_t FindPageSizeColumns(zqRegionPage& page, bool* changed) {
  *changed = false;
  return page.status;
}

int16_t SeparateRegionColumns(zqRegionPage& page, zqRegCandidate&, bool, bool* split) {
  *split = false;
  return page.status;
}
