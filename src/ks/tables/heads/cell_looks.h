#pragma once
#include <cstddef>
#include <cstdint>

#include "ks/tables/heads/cell_values.h"

class zqTable;

// Which cells are set off from others by their font, or by the colours of their text and their background.

namespace head_cells {

/// Whether a row has a look that the values below it do not have. The names of the rows may have it, too, and
/// so do heads that are repeated amid the rows.
bool StandsOut(const zqTable& table, const Cells& cells, int32_t row = 0);
/// Whether the names of the rows stand out beside their values.
bool NamesStandOut(const zqTable& table, const Cells& cells);

bool AreOfOneFont(zqTableCell& a, zqTableCell& b);
/// Of one font, and on one ground.
bool LookAlike(zqTableCell& a, zqTableCell& b);

/// One number for the font and colours that all cells of the first row have, and no others; 0 when there are
/// no such. In two pieces of a table the heads look alike.
size_t LookOfHeads(zqTable& table);
/// Whether the first row of a table stands out.
bool FirstRowStandsOut(zqTable& table);

}  // namespace head_cells
