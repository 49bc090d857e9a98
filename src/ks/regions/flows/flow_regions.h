#pragma once
#include "ks/regions/region_page.h"

/// Flows that are a column of their own by type size and distance become candidates of the complex list and
/// leave the flow list. Passes out how many did.
int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page, int32_t* converted);

/// Sets regCandidate of every line outside tables to its final region, or to null.
void AttachTxtlinesToFinalRegs(zqRegionPage& page);
