#pragma once
#include <vector>

#include "ks/structure/order/order_regions.h"

/// Divides the blocks of a page where a headline stands over several columns. What lies above it is read
/// before it and what lies below it afterwards, also in a column whose white runs past the headline's end.
/// Where other blocks stand beside it, at the side of the page, this holds for its own side alone.
///
/// The parts are given in reading order, the blocks of each as they came. One part when nothing divides the
/// page.
std::vector<std::vector<zqOrderElem>> DivideAtHeadlines(const std::vector<zqOrderElem>& blocks,
                                                        const zqOrderFrame& frame);
