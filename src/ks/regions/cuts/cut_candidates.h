#pragma once
#include "ks/regions/region_page.h"

/// Describes the rows and gaps of a candidate in page.yGapProps and forgets earlier cuts between rows.
/// Answers the number of gaps, or 0 when the candidate is not to be cut between rows.
///
/// In header and footer mode it also gathers what speaks for a cut below a running head and above a running
/// foot. Only then the three arguments before count: a profile of where the page's separators run, whether
/// the sheet may show two pages, and the ends of the separators, which may be null.
int32_t FindYSlicePtCandidates(zqRegionPage& page, const zqRegCandidate& candidate,
                               const zqHistogram& separatorHistogram, bool possibleDoublePage,
                               const zqSegm* separator, bool headerFooterMode);
