#pragma once
#include "ks/regions/region_page.h"

// The last look at the figures of a page, when its regions stand.

/// Joins figures that belong together, and gives them labels and captions that regions still hold. Passes out
/// how many lines went, and whether a figure changed.
int16_t PostProcessFigures(zqRegionPage& page, int32_t& count, bool& changed);
/// For other callers: the principal figure with this id, or null.
zqGraphicElem* GetFigureFromNumber(const zqRegionPage& page, int32_t number);
