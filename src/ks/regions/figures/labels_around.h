#pragma once
#include "ks/regions/region_page.h"

/// Gives each drawing the labels that stand round it: the names below an axis, the numbers beside it, the
/// words at the slices of a pie. Rules and curves that these show to be one chart become one figure, with all
/// that its program has painted amid them. Answers how many lines have left the text of the page.
int32_t AttachLabelsAroundDrawings(zqRegionPage& page);
