#pragma once
#include "ks/regions/region_page.h"

/// Finds the chart or diagram of many separate strokes and short labels: a band across the text where
/// graphics gather and text thins out. Searches each candidate that has a column, or else the whole page;
/// count receives the number of figures made in candidates.
int16_t DetectSparseFigures(zqRegionPage& page, int32_t& count, bool inRegions);
