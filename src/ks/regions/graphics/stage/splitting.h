#pragma once
#include "ks/regions/region_page.h"

// One path may draw several things, and one line may be drawn by several paths.

/// Makes an element of each separate piece of a path. The path itself stays whole.
int16_t SplitDisconnectedGraphics(zqRegionPage& page);
/// Merges into each line what lies on it or continues it.
int16_t ExtendGrLines(zqRegionPage& page);
