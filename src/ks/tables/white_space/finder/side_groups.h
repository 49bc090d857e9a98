#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

namespace side_by_side {
/// Fills the page's region matrix with groups of regions that may be the columns of one table. Lists and
/// blocks of contents entries join none; the latter are noted.
void MakeRegMatrix(zqWSTPage& page);
}  // namespace side_by_side

}  // namespace wst
