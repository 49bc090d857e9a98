#pragma once
#include "ks/regions/region_page.h"

// A caption is a short flow of text just after a figure. Its lines go into the figure.

inline constexpr int32_t zqMostCaptionRows = 6;

/// For the figures in each of the candidates, or with null for all of the page. Answers how many lines went.
int32_t AttachCaptions(zqRegionPage& page, zqList* regions);
/// Whether text follows the figure in reading direction; passes out where it begins, and how far that is.
bool CheckTextBelow(const zqRegionPage& page, const zqGraphicElem& figure, int32_t& edge, int32_t& distance,
                    int32_t orientation);
