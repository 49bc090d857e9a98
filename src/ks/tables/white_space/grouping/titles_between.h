#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions in which titles in larger letters stand above or below the rows of a table, as in a
/// price list or a curriculum vitae. The table ends there, unless what follows are groups of rows under one
/// head. In a list of prices the titles may be merely bold.
void SeparateTitlesBetweenTables(zqWSTPage& page);
/// Cuts regions up where the head of another table stands below the rows of one.
void SeparateTablesBelowOthers(zqWSTPage& page);

}  // namespace wst
