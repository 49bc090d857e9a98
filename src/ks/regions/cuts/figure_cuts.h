#pragma once
#include "ks/regions/region_page.h"

// Figures that lie behind the first candidates, cut through them, or take them in.

/// Boxes behind text become artifacts; the text on each is noted in the background list.
int16_t ExtractBackgroundedFigures(zqRegionPage& page);
/// Large figures that stand across the page's columns cut the candidates that they divide.
int16_t ExtractObstructingBigFigures(zqRegionPage& page);
/// Turned text beside a figure, such as the label of an axis, goes into it. Answers the number of lines.
int32_t AttachNonDominantRegsToFigures(zqRegionPage& page);
