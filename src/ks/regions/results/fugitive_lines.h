#pragma once
#include "ks/regions/region_page.h"

/// Lines that no region, table or figure has taken go to the final region that they touch most.
int16_t CatchFugitiveLines(zqRegionPage& page);
