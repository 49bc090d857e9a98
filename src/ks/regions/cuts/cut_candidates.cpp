#include "ks/regions/cuts/cut_candidates.h"

int32_t FindYSlicePtCandidates(zqRegionPage&, const zqRegCandidate&, const zqHistogram&, bool, const zqSegm*,
                               bool) {
  return {};
}
