#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/blocks.h"

// Texts side by side that their author wrote one after the other. Of recognised text the order tells nothing.

namespace wst {

/// Those in the first of these bands. They may stand closer to each other than columns do, as each has some
/// lines. So have the heads of a table, but then its cells stand below them.
std::vector<Block> BlocksWritten(Bands bands);
/// The same of tables or menus, or the names and values of a bill beside a text. What has rows of its own,
/// written one after the other, is no column of another; nor is a text that stands further from such rows
/// than their columns from each other.
std::vector<Block> TablesWritten(Bands bands);
/// The block that was written last may go on in the bands below. Answers the first that is none of them.
size_t TakeBandsBelow(Bands bands, size_t first, std::vector<Block>& blocks);

}  // namespace wst
