#pragma once
#include "ks/regions/region_page.h"

/// Figures that the page has before region finding are trusted. One that has swept up a column of text takes
/// its turned labels, and is split at a white gap. count receives the number of splits.
int16_t ProcessPredefinedFigures(zqRegionPage& page, int32_t& count);
