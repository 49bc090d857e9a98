#pragma once
#include "ks/regions/region_page.h"

/// Takes every candidate of the complex list apart, by frames, into columns and between rows, and then the
/// pieces in turn. What nothing divides becomes final.
int16_t ProcessComplexList(zqRegionPage& page);
