#pragma once
#include "ks/regions/region_page.h"

// The flows of the page: a second view of the candidates, as blocks of lines that were written one after the
// other. Each is a candidate in the flow list, whose lines carry its number as their flowNumb and stay with
// the candidate that they are in.

/// Adds the flows of all candidates of the complex list.
int16_t MakePageTextFlows(zqRegionPage& page);

// For other callers.
/// Answers how many there were.
int32_t DeleteTextFlows(zqRegionPage& page);
