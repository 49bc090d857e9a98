#pragma once
#include <vector>

#include "ks/tables/white_space/grouping/boundaries.h"

// A word that is turned by a quarter stands in the middle of the rows that it names. Its cell spans them.
namespace wst {

/// Gives each of the table's turned words a column, and answers their cells.
std::vector<zqRect> TakeTurnedCellsIn(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout& table);
/// Those above the columns of a table in the region are its first row.
void TakeTurnedHeadsIn(zqCSO& region, zqTextBlock& table);

}  // namespace wst
