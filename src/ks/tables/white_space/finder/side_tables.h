#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

namespace side_by_side {
/// Makes a table, with its separators, of each group of the region matrix that is no set of text columns.
void CheckRegMatrix(zqWSTPage& page);
}  // namespace side_by_side

/// On a scanned page: makes a table of the small regions below a shaded bar, if a column of amounts stands
/// under its right end.
void GrabSmallRegions(zqWSTPage& page);

}  // namespace wst
