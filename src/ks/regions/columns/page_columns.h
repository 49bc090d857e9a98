#pragma once
#include "ks/regions/region_page.h"

// The columns of the page, when its regions are final. Regions that were not made by splitting into columns
// join the column that they stand in.

/// How many different columns the final regions stand in.
size_t CountAllColumns(const zqRegionPage& page);
/// Stretches the complete separators along the page, until regions stand in their way.
void ExtendUsedSeparators(zqRegionPage& page);
void AttachRegionsToColumns(zqRegionPage& page);

/// Places in the table of complete separators.
struct zqLimitingSeparators {
  int32_t first = 0;  ///< 0 also when none stands before
  int32_t last = -1;  ///< -1 when none stands after
  bool operator==(const zqLimitingSeparators&) const = default;
};
/// The complete separators on the two sides of a rectangle, which may stick out beyond the first by tolerance
/// and beyond the last by extension.
zqLimitingSeparators FindLimitingSeparators(const zqRegionPage& page, const zqRect& rect, int32_t tolerance,
                                            int32_t extension);
