#pragma once
#include "ks/regions/region_page.h"

/// What is drawn behind running text or round it is its ground: panels, frames, watermarks, the lines of
/// ruled paper. A tint still parts the text from its surroundings; all others become decoration.
void SetGroundsAside(zqRegionPage& page);
