#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads numbered steps in the order of their numbers where they are spread over the page: round a picture,
/// or in rows side by side. False when there is no memory left.
bool ReadStepsInTurn(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
