#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Names that run up or down the left edge, each beside its own part of the page, are read before that part.
/// False when there is no memory left.
bool PutUprightNamesToTheirs(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
