#include "ks/regions/figures/reconcile.h"

int16_t ReconcileRegsAndFigures(zqRegionPage& page, bool& changed) {
  changed = false;
  return page.status;
}

void UpdateEnclosedFigures(zqRegionPage&, int32_t& figures, int32_t& lines) {
  figures = 0;
  lines = 0;
}
