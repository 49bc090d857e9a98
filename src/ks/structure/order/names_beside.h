#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Of short texts below each other, each of which names what stands beside it, every one is read before its
/// own: the days of a journey, the steps of a guide, the dates of what happened, or "Name:" on a form. False
/// when there is no memory left.
bool PutTextsToNames(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
