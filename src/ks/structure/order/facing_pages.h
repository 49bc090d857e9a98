#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;

/// The two pages of a sheet that shows an open book; none of any other sheet. Their numbers follow each other
/// and stand as far from the middle, and no line runs across it.
std::vector<zqRect> FindFacingPages(zqCSO& sheet);
