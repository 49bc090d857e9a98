#pragma once
#include "ks/regions/region_page.h"

// Evidence for a cut where the text changes at a gap. These mark page.yGapProps, in this order.

/// Changes of alignment and type size, and gaps that are larger than the others.
int16_t CalcGapArrayIrregularities(zqRegionPage& page, const zqRegCandidate& candidate);
/// Gaps that no flow crosses.
void MarkFlowBreaks(zqRegionPage& page, const zqRegCandidate& candidate);
/// Where a long candidate changes its layout, and a lone line stands before or after a blocked body.
void CatchTextLayoutChanges(zqRegionPage& page, const zqRegCandidate& candidate);
