#pragma once
#include "ks/regions/region_page.h"

/// Makes one element of the four lines that some programs draw a check box with. In a grid they would touch more.
void JoinSidesOfCheckboxes(zqRegionPage& page);
/// Marks the small hollow boxes that stand on the text lines of a form.
void DetectCheckboxes(zqRegionPage& page);
