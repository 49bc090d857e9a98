#include "ks/regions/figures/figure_outline.h"

int16_t CalcFigureOutline(zqRegionPage& page, zqGraphicElem&) { return page.status; }

int32_t TestGraphicComponents(const zqRegionPage&, const zqGraphicElem&, int32_t& maxRects) {
  maxRects = 0;
  return 0;
}

int16_t CombineKidsRects(zqRegionPage& page, const zqGraphicElem&, zqComplex&, int32_t) {
  return page.status;
}

int16_t ExtendWhtTxtFigures(zqRegionPage& page, bool& changed) {
  changed = false;
  return page.status;
}

bool ItIsBigImage(const zqRegionPage&, const zqGraphicElem&, const int32_t*) { return false; }

void MakeComplexToMatch(const zqRegionPage&, zqGraphicElem&, zqComplex&) {}

void ContractFigure(zqRegionPage&, zqGraphicElem*) {}

int16_t FillUpFigure(zqRegionPage& page, zqGraphicElem&) { return page.status; }

int32_t SafePercentCalc(int64_t, int64_t) { return 0; }
