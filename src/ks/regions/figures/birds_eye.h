#pragma once
#include "ks/regions/region_page.h"

// The page as a whole: figures that stand in a band of their own, outside the columns, are one picture with
// the labels beside them.

/// The figures that may be parts of a larger one: not those with a caption, and no photographs.
std::vector<zqGraphicElem*> FiguresInBirdsEyeView(zqRegionPage& page);
/// Makes one figure of each band that holds only figures and labels, on the page or within limit. Passes out
/// whether that changed any, and how many lines they took.
void BirdViewFiguresCorrection(zqRegionPage& page, bool& changed, int32_t& count, const zqRect* limit);
