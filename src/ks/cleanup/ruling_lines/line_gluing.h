#pragma once

struct zqRulingPage;

// Pages draw one rule in many pieces: cell by cell, or stopping at every line that crosses. These steps make
// the pieces one line again. All but the first leave the raw lines sorted when they have glued any.

/// Joins pieces that meet end to end exactly, or whose gap is painted over.
void ConnectThroughRects(zqRulingPage& page, bool horizontal);
// Both join pieces that touch, or that a crossing line links, until no more can be joined.
void GlueHorizontalLines(zqRulingPage& page);
/// Also lets each vertical line reach through the horizontal ones at its ends.
void GlueVerticalLines(zqRulingPage& page);
