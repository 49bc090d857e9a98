#pragma once
#include "ks/regions/region_page.h"

// An internal separator first covers only the stretch in which it was found. Here it gets its true ends.

/// Stretches the page's internal separators along the candidate until text stands in their way.
void ExtendWhiteSeparators(zqRegionPage& page, const zqRegCandidate& candidate);
/// Cuts them where graphics lie across them. Sorts the table, and answers how many inner ones it then has.
int32_t CutSeparatorsByGraphics(zqRegionPage& page, const zqRegCandidate& candidate);
/// Where a separator that starts so far down the area starts indeed. The last line of a text that runs across
/// above it has nothing beside it when it is short, and would pass for the first of a column.
int32_t EndOfTextAcross(const zqRegionPage& page, const zqRect& area, const zqColSepar& s, int32_t start);
