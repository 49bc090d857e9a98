#pragma once
#include "ks/regions/region_page.h"

/// Merges elements of these kinds that overlap or touch into figures: the strokes of a drawing, a picture and
/// what is drawn on it. With loose, intricate drawings need only lie within each other's bounds.
int16_t CombineGraphics(zqRegionPage& page, int32_t grTypes, bool loose);
