#include "ks/regions/cuts/gap_rows.h"

int16_t CalcYGapsProperties(zqRegionPage& page, const zqRegCandidate&, const zqGapRules&, bool) {
  return page.status;
}
int16_t SetYPropTxtLinesInfo(zqRegionPage& page, const zqTxtLnSelector&, bool, int32_t, int32_t* lineCount) {
  *lineCount = {};
  return page.status;
}
zqRowMeasure CalcDisbalanceEvalParams(const zqRegionPage&, const zqRegCandidate&) { return {}; }
int32_t TextlineDisbalance(const zqSegm&, const txtProjProp&) { return {}; }
