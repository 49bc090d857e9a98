#pragma once
#include <cstdint>

#include "ks/tables/heads/cell_values.h"

// Whether the first row has values as the rows below it, and no heads.

namespace head_cells {

/// Whether it has a sentence, or a value over others of its form, from the given column on.
bool ReadsAsData(const Cells& cells, int32_t firstColumn);
/// Whether it has amounts over others, and nothing that names a column of them. Numbers that rise from column
/// to column may do so, as sizes in one unit, if they do not go on below.
bool StartsWithAmounts(const Cells& cells);
/// Whether a number of it recurs below, and another text beside that in other rows. Heads that are repeated
/// amid the rows recur together, and "Yes" may be the answer below "Yes".
bool RecursBelow(const Cells& cells);
/// Whether it has a tick or a dash over others.
bool StartsWithSigns(const Cells& cells);
/// Whether it begins with one weekday, and the next row with another. "Monday, closed" heads no hours.
bool StartsWithWeekday(const Cells& cells);

}  // namespace head_cells
