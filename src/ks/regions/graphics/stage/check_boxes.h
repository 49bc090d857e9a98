#pragma once
#include "ks/regions/region_page.h"

/// Marks the small hollow boxes that stand on the text lines of a form.
void DetectCheckboxes(zqRegionPage& page);
