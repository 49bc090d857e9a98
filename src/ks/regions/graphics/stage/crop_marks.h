#pragma once
#include "ks/regions/region_page.h"

/// A page prepared for print has a short horizontal and a short vertical rule beyond each corner of its trim
/// box. They go into print artifacts, and the page's rectangle becomes the trim box. count receives the
/// number of elements taken out.
int16_t RemoveLShapedCropMarks(zqRegionPage& page, int32_t& count);
