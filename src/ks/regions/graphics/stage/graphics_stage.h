#pragma once
#include "ks/regions/region_page.h"

// From the classified elements to the first figures, before anybody looks at the text.

/// Takes out what is no content, and joins what belongs together.
int16_t ProcessGraphics(zqRegionPage& page);
/// Gives the figures their outlines, joins those that then overlap, and grows them over lines at their edges.
int16_t UpdateFigureLocations(zqRegionPage& page);
/// Renews the outlines of all figures; changed tells whether one of them covers more or less now.
int16_t StraightenFiguresOutline(zqRegionPage& page, bool& changed);
