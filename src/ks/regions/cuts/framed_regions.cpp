#include "ks/regions/cuts/framed_regions.h"

int16_t ProcessFramedRegs(zqRegionPage& page, bool* changed) {
  *changed = {};
  return page.status;
}
int16_t SplitRegIntoSetOfFramedRegs(zqRegionPage& page, zqRegCandidate&, bool* done) {
  *done = {};
  return page.status;
}
int16_t SeparateRegionByRegSizeFrames(zqRegionPage& page, zqRegCandidate&, bool* done) {
  *done = {};
  return page.status;
}
zqRect GetRegTextRect(const zqRegCandidate&) { return {}; }
