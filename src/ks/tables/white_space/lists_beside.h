#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions that hold lists side by side, as a menu does: each has a heading of its own and a
/// price beside each dish. Their rows are often at one height, but no row runs across.
void SeparateListsSideBySide(zqWSTPage& page);

}  // namespace wst
