#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Makes tables of rows with columns of values that the other rules have left in running text: those want air
/// between the rows, or regions without other text, and find one table in a region. A region may be gone
/// afterwards.
void MakeTablesOfValues(zqWSTPage& page);

}  // namespace wst
