#pragma once
#include "ks/regions/region_page.h"

// Two repairs of the final regions and the numbers of their columns.

/// Joins rectangular regions of which one goes on where the other ends, in the same type and leading. Near
/// ones that cannot be joined end in one column.
int16_t ReconnectRectangularRegions(zqRegionPage& page);
/// What the columns hold now, by their numbers.
std::vector<zqColContent> EvalColumnsContents(const zqRegionPage& page);
/// Splits a column that has another column's content in one of its gaps; content without a column there joins
/// it. Answers how many regions, tables and figures got a new number.
int32_t CorrectColumnsNumbers(zqRegionPage& page);
