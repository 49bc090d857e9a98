#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions in which a title in larger letters stands below the rows of a table, as between two
/// price lists. The table ends there, unless what follows are groups of rows under one head.
void SeparateTitlesBetweenTables(zqWSTPage& page);

}  // namespace wst
