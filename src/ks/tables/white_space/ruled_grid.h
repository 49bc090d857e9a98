#pragma once
#include <cstdint>
#include <optional>

#include "ks/tables/grid/prototype.h"

// The grid that the page's beams make of a table so far, before white space adds to it.
namespace wst {

/// Builds a new prototype from the beams in its rectangle. Answers a status.
int16_t LoadGrid(zqTblPrototype& grid);
/// The same, and whether they divide the table at all; a frame alone does not.
bool BeDoneRawTable(zqTblPrototype& grid);

/// With its borders, so that a separator across it meets them.
zqRect RowRect(const zqTblPrototype& grid, int32_t row);
/// Inside its borders; none where no cell begins.
std::optional<zqRect> CellRect(const zqTblPrototype& grid, int32_t row, int32_t column);

// For other callers.
/// The prototype of the ruled table with exactly this rectangle; null when "Find Frames" has left none.
zqTblPrototype* GetTopLogicalTableData(const zqRect& rect);

}  // namespace wst
