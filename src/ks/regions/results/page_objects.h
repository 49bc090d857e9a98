#pragma once
#include "ks/regions/region_page.h"

// The results become objects in the page's tree.

int16_t CreateEmptyCSOs(zqRegionPage& page);
bool CreateRegion(zqRegionPage& page, zqRegCandidate& candidate);
int16_t FillUpCSOs(zqRegionPage& page);
int16_t RemoveEmptyRegs(zqRegionPage& page);
