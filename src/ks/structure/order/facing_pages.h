#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;

/// The two pages that stand side by side on a sheet, as in an open book, or as two leaflets to be cut apart;
/// none of any other sheet. At the head or the foot both say the same but for their numbers, which follow
/// each other, or the same rows stand over both, and no line runs across the middle.
std::vector<zqRect> FindFacingPages(zqCSO& sheet);
