#include "ks/regions/cuts/cut_choice.h"

int32_t SelectYSlicePtFromCandidates(zqRegionPage&, const zqRegCandidate&, int32_t, bool) { return {}; }
