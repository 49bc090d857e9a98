#pragma once
#include "ks/tables/heads/cell_values.h"

// Which cell names its row. Most often that is the first one, but that may only count the rows.

namespace head_cells {

/// Whether most rows have a name of their own, and behind it a column of values, which are no further names
/// but numbers, such as "100 million", words that recur, or longer texts.
bool AreRowsNamed(const Cells& cells);
/// Beside values a row has one name: words behind it are values too, unless names have several rows in
/// common.
void KeepOneNameToARow(const Cells& cells);

}  // namespace head_cells
