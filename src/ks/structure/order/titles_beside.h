#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Of tables or pictures side by side, each with a title above it, every one is read behind its own title.
/// False when there is no memory left.
bool PutTitlesToTheirs(std::vector<zqCSO*>& order, const zqOrderFrame& frame);

/// Of texts side by side, each with a line of another type in the middle below it, every one is read before
/// its own line: a value below its name, or what follows from a condition.
void PutLinesToTheirs(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
