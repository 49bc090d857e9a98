#include "ks/regions/captions/captions.h"

int32_t AttachCaptions(zqRegionPage&, zqList*) { return 0; }

zqListElement* FindPotentialCaptionFlow(const zqRegionPage&, const zqGraphicElem&, int32_t, int32_t, bool) {
  return {};
}

bool CheckTextBelow(const zqRegionPage&, const zqGraphicElem&, int32_t& edge, int32_t& distance, int32_t) {
  edge = 0;
  distance = 0;
  return false;
}
