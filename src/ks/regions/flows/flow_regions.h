#pragma once
#include "ks/regions/region_page.h"

/// Flows that are a column of their own by type size and distance become candidates of the complex list and
/// leave the flow list. They are numbered from the start of the lines on.
int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page);

/// Sets regCandidate of every line outside tables to its final region, or to null.
void AttachTxtlinesToFinalRegs(zqRegionPage& page);
