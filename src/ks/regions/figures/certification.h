#pragma once
#include "ks/regions/region_page.h"

// Once the regions are final, it is settled which graphic elements are figures.

int16_t CertifyFigures(zqRegionPage& page);
/// The pieces into which one drawing was taken apart become one element again: an object has one parent.
int16_t ResolveSiblingGraphElems(zqRegionPage& page, bool& changed);
