#pragma once
#include "ks/regions/region_page.h"

// Flows that stand apart become candidates of the complex list and leave the flow list.

/// Flows between two rules that stand across the page's columns, with text all round. Passes out how many.
int16_t ConvertEmbeddedSeparableFlowsIntoRegions(zqRegionPage& page, int32_t* converted);
/// Flows that are a column of their own by type size and distance. They are numbered from the start of the
/// lines on.
int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page);

/// For other callers: flows that have a box for themselves. Text on a tint is set apart without it.
int16_t ConvertGrBlockSupportedFlowsIntoRegions(zqRegionPage& page, int32_t* converted);

/// Sets regCandidate of every line outside tables to its final region, or to null.
void AttachTxtlinesToFinalRegs(zqRegionPage& page);
