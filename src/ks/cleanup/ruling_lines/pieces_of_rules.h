#pragma once

struct zqRulingPage;

/// Adds the edges of cells that only the rules below them show. Many programs rule each cell of a row for
/// itself, so what looks like one rule across the table is drawn in pieces, and these meet where its columns
/// do. Where the rule above a row and the one below it are both parted at the same place, two cells meet.
void AddEdgesBetweenPieces(zqRulingPage& page);
