#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Of heads side by side, each with its own texts and pictures below it, as "Before" and "After" on a slide,
/// every one is read with what stands below it. A region that holds several of them is taken apart. False
/// when there is no memory left.
bool ReadColumnsBelowHeads(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
