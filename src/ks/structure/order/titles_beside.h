#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Of tables or pictures side by side, each with a title above it, every one is read behind its own title.
/// False when there is no memory left.
bool PutTitlesToTheirs(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
