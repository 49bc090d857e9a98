#pragma once
#include "ks/regions/region_page.h"

// Bullets that stand in a column before text lines are given to these lines, so that no cut parts them and no
// drawn one is taken for a figure. Both steps answer how many they have found.

int32_t DetectCharBullets(zqRegionPage& page);
int32_t DetectGraphBullets(zqRegionPage& page);
/// A large number or capital belongs to all lines that it stands before: its column is none of the page's.
void AttachInitials(zqRegionPage& page);

// For other callers.
/// The first character of a line whose first run is short enough for a bullet, else a blank. Passes out
/// whether more runs follow, and the place of the first.
uint8_t ExtractPotentialBullet(const zqRegionPage& page, int32_t line, bool* more, zqRect& rect);
