#pragma once
#include "ks/regions/region_page.h"

/// Weighs the gaps that FindYSlicePtCandidates has just described and records a cut in those whose priority
/// exceeds the threshold, 1 to 99. With useColumns it avoids cutting through the page's columns. Answers the
/// number of cuts.
int32_t SelectYSlicePtFromCandidates(zqRegionPage& page, const zqRegCandidate& candidate, int32_t threshold,
                                     bool useColumns);
