#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Joins the regions in which the columns of one sheet were found. The page was written row by row, and the
/// cells of each column stand exactly below each other.
void JoinColumnsOfSheets(zqWSTPage& page);

}  // namespace wst
