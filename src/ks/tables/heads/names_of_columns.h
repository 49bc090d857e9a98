#pragma once
#include <cstdint>

#include "ks/tables/heads/cell_values.h"

class zqTable;

// Whether a row has the names of the columns below it.

namespace head_cells {

/// By its look, its place or what it says.
bool NamesColumns(const zqTable& table, const Cells& cells, int32_t row);
/// Words over columns of nothing but numbers head them, also beside a few numbers, as in "0", "up to 1 m".
/// One with a colon names what stands beside it, and a sentence names nothing.
bool AreWordsOverNumbers(const Cells& cells, int32_t row);
/// Whether the first row has names of columns beside an empty corner, over rows that all have a name of their
/// own. What goes on from the page before may leave it empty too, but seldom fills the row.
bool LeavesCornerEmpty(const zqTable& table, const Cells& cells);

}  // namespace head_cells
