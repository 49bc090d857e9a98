#include "ks/regions/figures/certification.h"

int16_t CertifyFigures(zqRegionPage& page, bool& changed) {
  changed = false;
  return page.status;
}

int16_t ResolveSiblingGraphElems(zqRegionPage& page, bool& changed) {
  changed = false;
  return page.status;
}
