#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Makes tables of rows that have a tint, each its own or every other one. The tints tell which lines are one
/// row, however many there are in its cells, and however these are set to each other.
void MakeTablesOnTints(zqWSTPage& page);

}  // namespace wst
