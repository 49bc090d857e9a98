#pragma once
#include "ks/regions/region_page.h"

// Joins figures that belong to one picture: the halves of a chart, the parts of a diagram.

/// Merges elements of these kinds unless text or other graphics lie between them; with tight only those that
/// all but touch. lineCount receives the number of lines that the grown figures took in.
int16_t MergeFigures(zqRegionPage& page, int32_t grTypes, bool tight, bool& merged, int32_t& lineCount);
/// Merges without asking, and renews outline and lines of the figure.
int16_t DoFigureMerging(zqRegionPage& page, zqGraphicElem& from, zqGraphicElem& into, int32_t& lineCount);
/// Whether the figure has a caption, and is compact enough for that to mark one of its sides.
bool RealCaptionAttached(const zqGraphicElem& figure);
