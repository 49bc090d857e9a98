#pragma once
#include "ks/regions/region_page.h"

/// Weighs separators that know only their profile against all else: the order in which the text was written,
/// flows, bullets, pictures, ruling lines, the widths of the columns. It changes confidences and removes no
/// separator. Without a candidate they are those of the page, and get the ends between which no line crosses.
///
/// Answers how sure it is that the columns are those of a table without rules; 0 with noWST.
int32_t EvaluateMinBasedSepars(zqRegionPage& page, const zqHistogram& profile,
                               std::vector<zqColSepar>& separators, const zqRegCandidate* candidate,
                               bool noWST);
