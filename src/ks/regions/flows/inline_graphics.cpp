#include "ks/regions/flows/inline_graphics.h"

int32_t EvaluateInlineGraphics(zqRegionPage&) { return {}; }
int16_t CombineTwinFigures(zqRegionPage& page, bool* changed) {
  *changed = {};
  return page.status;
}
