#pragma once
#include "ks/regions/region_page.h"

/// A caption of one line may have become the first line of the text after its picture, instead of a flow of
/// its own. Answers how many lines went into figures.
int32_t AttachCaptionsToFinalRegions(zqRegionPage& page);
