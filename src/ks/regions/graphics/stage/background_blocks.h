#pragma once
#include "ks/regions/region_page.h"

/// Says what each filled box is: a white underlay or a mere tint, which are artifacts; the dark ground of
/// light text, a background block; or, with other graphics on it, a figure.
int16_t ProcessGrBlocks(zqRegionPage& page);

// For other callers.
/// Merges each text box with the border drawn tight round it; count receives the number of merges.
int16_t AddFramesToGrBlocks(zqRegionPage& page, int32_t& count);
