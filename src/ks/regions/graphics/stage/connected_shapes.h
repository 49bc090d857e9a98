#pragma once
#include <cstdint>

#include "ks/regions/region_page.h"

/// Makes one drawing of shapes with words on them that lines lead to, one from another, as in a flow chart.
/// The lines merely touch them, and might pass for rules between texts.
int16_t JoinConnectedShapes(zqRegionPage& page);
