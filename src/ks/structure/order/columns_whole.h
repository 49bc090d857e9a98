#pragma once
#include <cstdint>
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads a column to its end where it was left for the one beside it, as that one ends higher up. It goes on
/// when neither a divide of the page nor more white than its own blocks have between them parts it there.
void ReadColumnsToTheirEnd(std::vector<zqCSO*>& order, const std::vector<int32_t>& divides,
                           const zqOrderFrame& frame);
