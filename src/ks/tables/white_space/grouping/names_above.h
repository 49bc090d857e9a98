#pragma once

namespace wst {
struct zqWSTPage;

/// Makes a table of names side by side that each have one value right below, as the signs and the date in the
/// head of a letter, or the facts about an order. Read row by row, all names would come before all values.
void MakeTablesOfNamesAbove(zqWSTPage& page);

}  // namespace wst
