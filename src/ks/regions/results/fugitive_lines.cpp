#include "ks/regions/results/fugitive_lines.h"

int16_t CatchFugitiveLines(zqRegionPage& page, bool& changed) {
  changed = false;
  return page.status;
}
