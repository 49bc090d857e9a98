#pragma once
#include <optional>

#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Finds a table whose cells stand exactly below each other, however close its columns are. It has all rows
/// with several texts: the columns of one that goes on beyond them are found by their wider gaps.
std::optional<zqInnerTable> FindTableInExactColumns(const zqTextBlock& text);

/// Makes tables of rows with columns of values that the other rules have left in running text: those want air
/// between the rows, or regions without other text, and find one table in a region. A region may be gone
/// afterwards.
void MakeTablesOfValues(zqWSTPage& page);

}  // namespace wst
