#pragma once
#include "ks/regions/region_page.h"

/// Where dozens of small graphics crowd together without text, they are one drawing.
int16_t DetectGraphicIntensiveSmallFigures(zqRegionPage& page);
