#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

namespace stacks {
/// Makes a table, with its separators, of each stack of the region matrix that is one. A single region that
/// turns out to hold the columns of the page is cut into them.
void CheckRegMatrix(zqWSTPage& page);
}  // namespace stacks

}  // namespace wst
