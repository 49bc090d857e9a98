#pragma once
#include "ks/regions/region_page.h"

// Flows that stand apart become candidates of the complex list and leave the flow list. Each step passes out
// how many did.

/// Flows that have a box for themselves.
int16_t ConvertGrBlockSupportedFlowsIntoRegions(zqRegionPage& page, int32_t* converted);
/// Flows that are a column of their own by type size and distance.
int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page, int32_t* converted);

/// Sets regCandidate of every line outside tables to its final region, or to null.
void AttachTxtlinesToFinalRegs(zqRegionPage& page);
