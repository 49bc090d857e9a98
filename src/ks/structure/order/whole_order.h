#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads a page in another order where that is clearly better as a whole. Looked at are all orders that come
/// from cutting the page straight across or straight down, again and again, with what stands in a panel read
/// in one go.
///
/// Each step from a text to the next has a price: the way down, aside or up; less where a sentence goes on, a
/// title stands above its text, or a name beside it. So has a cut that tears rows, or a region. Dearest is
/// what comes too early: a step before the one that it counts on from, or leads on from by an arrow, and
/// anything before the title of the page above it. Pictures go with the text that they stand at.
///
/// False when there is no memory left.
bool ReadInBestOrder(std::vector<zqCSO*>& order, const std::vector<zqRect>& panels,
                     const std::vector<int32_t>& divides, zqCSO& page, const zqOrderFrame& frame);
