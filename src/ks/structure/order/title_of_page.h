#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads the title of a page, as of a slide, before what stands below it. Labels in the margin, such as the
/// dates of some events, come before the text with which the title was found in one region. False when there
/// is no memory left.
bool ReadTitleFirst(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
