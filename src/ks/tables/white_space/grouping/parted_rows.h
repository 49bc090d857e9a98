#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Makes tables of rows that are parted by drawings of one width: rules, or tints, with bare rows between
/// them or none. What keeps to common columns is seen as a whole and judged once, and only then cut out. A
/// tint tells which lines are one row, however many there are in its cells, and however these are set to each
/// other.
void MakeTablesOfPartedRows(zqWSTPage& page);

}  // namespace wst
