#include "ks/regions/cuts/wide_separators.h"

int16_t CalcPagewideYProjs(zqRegionPage& page) { return page.status; }
int16_t SeparateByPagewideElems(zqRegionPage& page, zqRegCandidate&, bool* made) {
  *made = {};
  return page.status;
}
int16_t SeparateAllByRegionwideElems(zqRegionPage& page, zqList*, int32_t, bool* changed, bool) {
  *changed = {};
  return page.status;
}
bool FindXSlicePts(zqRegionPage&, const zqRegCandidate&) { return {}; }
bool YSliceIsBetter(zqRegionPage&) { return {}; }
