#pragma once
#include "ks/regions/region_page.h"

/// Says what each filled box is: a white underlay or a mere tint, which are artifacts; the dark ground of
/// light text, a background block; or, with other graphics on it, a figure.
int16_t ProcessGrBlocks(zqRegionPage& page);
