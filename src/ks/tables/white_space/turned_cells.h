#pragma once
#include <span>
#include <vector>

#include "ks/tables/white_space/grouping/boundaries.h"

// A word that is turned by a quarter stands in the middle of the rows that it names. Its cell spans them.
namespace wst {

/// The place of rows, with the turned words at their side that name several of them.
zqRect WithTurnedNames(std::span<zqCSO* const> regions, const zqRect& rows);
/// Gives each of the table's turned words a column, and answers their cells.
std::vector<zqRect> TakeTurnedCellsIn(zqWSTPage& page, const zqLineMatrix& matrix, zqTableLayout& table);
/// Those above the columns of a table in the region are its first row.
void TakeTurnedHeadsIn(zqCSO& region, zqTextBlock& table);

}  // namespace wst
