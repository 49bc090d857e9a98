#pragma once
#include "ks/tables/heads/cell_values.h"

class zqTable;

// Cells that stand where heads do, but head nothing.

namespace head_cells {

/// What names nothing heads no row: an empty cell, bullets, a sentence or a note across the table, and the
/// first of several lists side by side. The values that such a list begins with head no column.
void UnheadNameless(const zqTable& table, const Cells& cells);
/// A name over all columns heads them when it stands alone. Where others of its look follow amid the rows,
/// each names its own part of them. They may have empty cells beside them, if names with values look
/// otherwise.
void UnheadSections(const zqTable& table, const Cells& cells);
/// In a form whose cells have their names in them, no value is the head of others.
void UnheadNamedValues(const Cells& cells);

}  // namespace head_cells
