#include "ks/regions/figures/surroundings.h"

zqLinesAround EnclosedRegsRelations(const zqRegionPage&, const zqRegCandidate&, const zqRegCandidate&) {
  return {};
}

bool IsPagewide(zqRegionPage&, const zqRect&, bool, bool) { return false; }
