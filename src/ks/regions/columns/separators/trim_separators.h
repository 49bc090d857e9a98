#pragma once
#include "ks/regions/region_page.h"

// An internal separator first covers only the stretch in which it was found. Here it gets its true ends.

/// Stretches the page's internal separators along the candidate until text stands in their way.
void ExtendWhiteSeparators(zqRegionPage& page, const zqRegCandidate& candidate);
/// Cuts them where graphics lie across them. Sorts the table, and answers how many inner ones it then has.
int32_t CutSeparatorsByGraphics(zqRegionPage& page, const zqRegCandidate& candidate);
/// Pulls an end of the only one in by a row when a flow of text ends there.
void CorrectSeparEnds(zqRegionPage& page, const zqRegCandidate& candidate);
