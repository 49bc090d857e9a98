#pragma once
#include <optional>
#include <vector>

#include "ks/structure/order/order_regions.h"

/// Where the page is divided from one side to the other, in the order of reading: no column goes on from
/// above such a place to below it. There stands a title over all that follows, or the columns below are
/// others than those above. A gutter that is open on both sides of white joins them, and so does text that
/// goes on; but columns end where a sentence goes on at the head of the next one, and something else begins
/// below them all.
std::vector<int32_t> FindDivides(const std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);

/// Whether text from below a place is read before text from above, though no sentence goes on there.
bool IsReadAcross(const std::vector<zqCSO*>& order, int32_t divide, const zqOrderFrame& frame);

/// The blocks of each section. Regions that reach over a divide are parted. Nothing when there is no memory
/// left.
std::optional<std::vector<std::vector<zqOrderElem>>> PartAtDivides(std::vector<zqOrderElem> blocks,
                                                                   const std::vector<int32_t>& divides,
                                                                   const zqOrderFrame& frame);
