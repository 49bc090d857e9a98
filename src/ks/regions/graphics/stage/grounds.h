#pragma once
#include "ks/regions/region_page.h"

/// What is drawn behind running text or round it is its ground: panels, frames, watermarks, the lines of
/// ruled paper. A tint still parts the text from its surroundings; all others become decoration.
void SetGroundsAside(zqRegionPage& page);

/// Whether a picture is the ground of the text on it, which takes most of its place then. One with a few
/// words on it is there to be seen.
bool IsGroundOf(const zqRect& text, const zqRect& picture);
