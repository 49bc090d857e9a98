#pragma once
#include "ks/regions/region_page.h"

// The columns of the page, when its regions are final. Regions that were not made by splitting into columns
// join the column that they stand in.

/// How many different columns the candidates of a list stand in. The outputs, the lowest and highest number
/// or -1, may be null.
int32_t CountAllColumns(const zqRegionPage& page, const zqList* list, int32_t* first, int32_t* last);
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
