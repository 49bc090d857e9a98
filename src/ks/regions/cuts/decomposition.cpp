#include "ks/regions/cuts/decomposition.h"

#include "ks/regions/region_candidate.h"

int16_t ProcessComplexList(zqRegionPage& page) {
  for (zqListElement* e = page.complexList->Head(); e != nullptr; e = e->Next()) {
    auto& candidate = *static_cast<zqRegCandidate*>(e->Private());
    if (!candidate.IsDisabled()) candidate.state = zqRegFinal;
  }
  return page.status;
}
