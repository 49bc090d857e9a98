#pragma once
#include <cstdint>

#include "ks/tables/white_space/table_page.h"

// A table with air between its rows comes from region finding in slices. A stack is a group of regions below
// each other whose text stands in the same columns.
namespace wst {

/// Contents, fields, lists side by side, and drawings that are no ornaments forbid one.
bool MayHoldTable(zqWSTPage& page, zqCSO& region);
/// The same whatever is drawn in the region: the table may stand clear of it.
bool MayHoldTableAmidFigures(zqWSTPage& page, zqCSO& region);
/// Whether lower may go on where upper ends: it has an edge in common, and is neither far off nor behind
/// something else. With a rule between them the edges may differ and the gap be wider.
bool Continues(zqWSTPage& page, const zqRect& upper, const zqRect& lower, int32_t minLineHeight, bool ruled);
bool BigGapBetween(const zqRect& upper, const zqRect& lower, int32_t minLineHeight, bool ruled);

}  // namespace wst
