#pragma once
#include "ks/regions/region_page.h"

// The bands at the head and foot of a page, and sheets with two facing pages.

/// Cuts running heads and feet off the candidates, and marks those that lie in a band.
int16_t SeparatePageHeaderFooter(zqRegionPage& page);
/// Whether the sheet may show two facing pages; with separators, one of them must run down the middle.
bool PossibleDoublePage(const zqRegionPage& page, bool withSeparators);
/// Where the columns of the page end: passes out the area of the separators, their ends, and a profile of
/// those that are not sure, when most are not. True when some were cut short.
bool CalcSeparatorsEnds(const zqRegionPage& page, zqRect& bounds, zqHistogram& lowConfidence, zqSegm& ends);
