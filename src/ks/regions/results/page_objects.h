#pragma once
#include "ks/regions/region_page.h"

// The results become objects in the page's tree.

int16_t CreateEmptyCSOs(zqRegionPage& page);
bool CreateRegion(zqRegionPage& page, zqRegCandidate& candidate);
int16_t FillUpCSOs(zqRegionPage& page);
/// A form XObject is judged as a picture, by its bounds. When it was taken for decoration but draws text,
/// which may be all that the page has, it becomes a figure instead.
int16_t KeepFormsWithText(zqRegionPage& page);
int16_t RemoveEmptyRegs(zqRegionPage& page);
