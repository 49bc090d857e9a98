#pragma once
#include "ks/regions/region_page.h"

// An internal separator first covers only the stretch in which it was found. Here it gets its true ends.

/// Stretches the page's internal separators along the candidate until text stands in their way.
void ExtendWhiteSeparators(zqRegionPage& page, const zqRegCandidate& candidate);
/// Cuts them where graphics lie across them. Sorts the table, and answers how many inner ones it then has.
int32_t CutSeparatorsByGraphics(zqRegionPage& page, const zqRegCandidate& candidate);
/// Lets them start below the text that runs across above them, also where its last line is short.
void LeaveTextAcrossWhole(zqRegionPage& page, const zqRegCandidate& candidate);
