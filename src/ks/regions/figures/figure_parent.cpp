#include "ks/regions/figures/figure_parent.h"

bool NegligibleIntersectionWithText(zqRegionPage&, zqGraphicElem&, const zqList*, zqTextIntersection&) {
  return false;
}

zqRegCandidate* FindFigureParent(zqRegionPage&, zqGraphicElem&, bool) { return {}; }
