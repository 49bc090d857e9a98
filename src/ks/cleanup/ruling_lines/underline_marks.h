#pragma once

struct zqRulingPage;

/// Gives the plain beams that run under, over or through a text, and end about where it ends, the type of
/// that decoration. A line that ends at other lines on both sides is a table's, whatever stands on it.
void MarkUnderlines(zqRulingPage& page);
