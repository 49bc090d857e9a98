#pragma once
#include <cstdint>

struct zqRect;
struct zqRulingPage;

// What shows only when the beams of a page are seen together, and beside its text.

/// Sorts the beams that may rule a table into horzRefs and vertRefs. In a table that the user has picked, the
/// edge of a shaded block counts only when it runs from one drawn line to another.
void MakeBeamRefArrays(zqRulingPage& page);
/// Disables the beams that are so thick that text stands in them.
void ReclassifyBckgrBeams(zqRulingPage& page, bool horizontal);

/// Just above the usual gap between the frames of two cells; 0 where cells have no frames of their own.
struct zqCellSpacing {
  int32_t horizontal = 0;  ///< between horizontal beams
  int32_t vertical = 0;
};
zqCellSpacing IsHTMLType(zqRulingPage& page, int32_t maxGap);
/// Makes one double rule of close parallel beams without text between them. area holds all beams.
void MergeDoubleBeams(zqRulingPage& page, const zqRect& area, const zqCellSpacing& spacing);

/// Notes of each beam whether any other touches it.
void MarkIsolatedBeams(zqRulingPage& page);
/// A line at the edge of the page, or across all of it, rules no table.
void CheckUsabilityForTables(zqRulingPage& page);
