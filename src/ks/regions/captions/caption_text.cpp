#include "ks/regions/captions/caption_text.h"

int32_t MoveFlowTextToFigure(zqRegionPage&, const zqRegCandidate&, zqGraphicElem&) { return 0; }

bool GraphicSeparatesTheseElements(const zqRegionPage&, const zqRect&, const zqRect&, bool,
                                   const zqGraphicElem*) {
  return false;
}

bool DisableEmptyRegion(const zqRegionPage&, zqRegCandidate&) { return false; }

bool DisableEmptyRegion(const zqRegionPage&, zqList*, int32_t) { return false; }
