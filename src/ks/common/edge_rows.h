#pragma once
#include <cstdint>
#include <span>

/// A row of text, or several that touch each other.
struct zqEdgeRow {
  int32_t size = 0;   ///< across the lines
  int32_t white = 0;  ///< up to the next row, away from the edge of the page
};

/// Whether the outermost row of a page keeps away from the text, as a running head or a page number does: there
/// is more white beside it than it is high, and clearly more than between most rows of the page. In text with
/// wide leading every line has that much white beside it.
///
/// The rows are those of the page from its edge inwards; lineSize is the usual height of one line.
bool zqKeepsAway(std::span<const zqEdgeRow> rows, int32_t lineSize);
