#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;

/// Narrow areas between the columns of tables without rules whose cells stand so close to each other that they
/// look like words of one line. In three rows or more there is a gap clearly wider than a blank, and what stands
/// behind it begins at one place, or ends there.
std::vector<zqRect> zqFindCloseColumns(zqCSO& page);
