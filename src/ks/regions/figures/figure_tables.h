#pragma once
#include "ks/regions/region_page.h"

// A ruled table is a drawing, and a drawing of boxes with text looks like a table: the doubtful cases.

/// Doubtful tables that may be forms are kept aside; the others become frames.
int16_t ConvertLowConfTables(zqRegionPage& page, int32_t& framesMade, int32_t& keptCount);
/// Disables the ruling lines that lie in the rectangle by half, and counts them.
int32_t DisableFrameTableBeam(zqRegionPage& page, const zqRect& rect);
/// Tables that are too weak among their surroundings are dissolved into figures.
int16_t ReevaluateTables(zqRegionPage& page, int32_t& convertedCount, int32_t& attachedLines);
/// Figures that are ruling lines round columns of text become regions.
int16_t ConvertTableTypeFiguresIntoRegions(zqRegionPage& page, int32_t& count);
