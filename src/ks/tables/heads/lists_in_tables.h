#pragma once
#include <cstdint>
#include <optional>

#include "ks/tables/heads/cell_values.h"

// Whether the columns of a table are several lists side by side, of which none names the rows of the others.

namespace head_cells {

/// Whether the head of the first column recurs beside it, or heads stand over several columns each, which
/// hold the same kinds of values in the same order.
bool HoldListsSideBySide(const Cells& cells);
/// The first column of a list that goes on beside itself without heads: its first row has values, where those
/// of the columns before it have names, and then come the same kinds of values in the same order.
std::optional<int32_t> ListWithoutHeads(const Cells& cells);

}  // namespace head_cells
