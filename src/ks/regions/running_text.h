#pragma once
#include "ks/regions/region_page.h"

// Running text: several rows below each other, of one size and of some length. It is never the label of a
// drawing, whatever is drawn behind it or round it, so no figure takes it, and none is made over it.

/// Marks the lines of the page that are running text. Runs once, when the tables have their lines.
void MarkRunningText(zqRegionPage& page);
/// The rows of running text that stand in the rectangle by half.
int32_t CountRunningRows(const zqRegionPage& page, const zqRect& rect);
