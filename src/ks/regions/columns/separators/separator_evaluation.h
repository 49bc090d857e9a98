#pragma once
#include "ks/regions/region_page.h"

/// Weighs separators that know only their profile against all else: the order in which the text was written,
/// flows, bullets, pictures, ruling lines, the widths of the columns. It changes confidences and removes no
/// separator. Without a candidate they are those of the page, and get the ends between which no line crosses.
///
/// Answers how sure it is that the columns are those of a table without rules.
int32_t EvaluateMinBasedSepars(zqRegionPage& page, const zqHistogram& profile,
                               std::vector<zqColSepar>& separators, const zqRegCandidate* candidate);

/// How often text was written across a separator, where it stands between labels and their values: these were
/// written row by row, and no label is running text, as the lines of a column are. The text above and below a
/// table, which runs across the separator, is no column: the last line of a paragraph may end before it.
/// Behind the values of so many labels more may follow, whose lines wrap. 0 for any other separator.
int32_t RowsWrittenAcross(const zqRegionPage& page, const zqColSepar& separator, const zqRect& area,
                          int32_t labelsBefore = 0);
