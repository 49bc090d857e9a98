#include "ks/regions/cuts/cutting.h"

void InitCutPoints(zqRegionPage&, bool) {}
bool SetNextCutPoint(zqRegionPage&, bool, int32_t, int32_t, int32_t, bool, bool) { return {}; }
void AddCutPoint(zqRegionPage&, bool, const zqRegCandidate&, int32_t, int32_t, zqCutPlace) {}
bool CleanCutPoint(zqRegionPage&, bool) { return {}; }
int32_t ActualNumbOfCutPoints(const zqRegionPage&, bool) { return {}; }
int16_t MakeAllCuts(zqRegionPage& page, bool, zqRegCandidate&, int32_t, bool* made) {
  *made = {};
  return page.status;
}
int16_t SplitDisconnectedReg(zqRegionPage& page, zqList*, zqRegCandidate&) { return page.status; }
std::vector<zqComplex> FewPiecesOf(const zqComplex&) { return {}; }
zqTxtLnSelector SelectorFor(const zqRegCandidate&) { return {}; }
void RetireCandidate(zqRegionPage&, zqRegCandidate&) {}
void StampRegTextlines(zqRegionPage&, const zqRegCandidate&, const zqTxtLnSelector&) {}
bool AllLinesReassignedToKids(const zqRegionPage&, const zqRegCandidate&, const zqTxtLnSelector&) {
  return {};
}
bool ValidateKidLinesAssignment(zqRegionPage&, const zqRegCandidate&) { return {}; }
zqLineCensus CheckAllLinesAssignments(const zqRegionPage&) { return {}; }
