#pragma once
#include "ks/regions/region_page.h"

// Regions and figures are found apart; where they overlap, one of them gives way.

/// changed: text went into a figure, or a region was split.
int16_t ReconcileRegsAndFigures(zqRegionPage& page, bool& changed);
/// Figures in regions give back the lines that do not lie on their drawings. Passes out how many did, and how
/// many lines.
void UpdateEnclosedFigures(zqRegionPage& page, int32_t& figures, int32_t& lines);
