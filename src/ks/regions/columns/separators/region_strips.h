#pragma once
#include "ks/regions/region_page.h"

// A candidate whose columns change on the way down has no white gap in the profile of all its lines. It is
// cut into strips across the columns, and strips whose columns agree are joined again.

struct zqStripSize {
  int32_t count = 1;  ///< strips that the page's text has room for
  int32_t size = 0;
};
/// About an inch, or the fewest lines that make a column.
zqStripSize CalcStripSize(zqRegionPage& page);

/// Replaces the page's internal separators by the gaps of the candidate's joined strips. A candidate that is
/// too short for two strips is not tried for columns again.
void MakeStripBasedInternalSeparators(zqRegionPage& page, zqRegCandidate& candidate);
