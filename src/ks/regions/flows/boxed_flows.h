#pragma once
#include "ks/regions/region_page.h"

/// Marks the long flows that have a frame or a tinted block for themselves: each is very likely a region of
/// its own.
void MarkBoxedFlows(zqRegionPage& page);
