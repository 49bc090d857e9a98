#pragma once
#include "ks/regions/region_page.h"

/// Takes from what "Evaluate Environment" has learned the columns that agree with the page's own separators,
/// and the places of its running head and foot.
void GetDocEnvironment(zqRegionPage& page);
