#pragma once
#include <vector>

#include "ks/structure/order/order_regions.h"

/// Of short texts below each other, each of which names what stands beside it, every one is read before its
/// own: the days of a journey, the steps of a guide, the dates of what happened, or "Name:" on a form. False
/// when there is no memory left.
bool PutTextsToNames(std::vector<zqCSO*>& order, const zqOrderFrame& frame);

/// Makes one block again of two that are no columns but rows, as commands and what they do: the file has
/// written the lines of one right behind those of the other. False when there is no memory left.
bool JoinRows(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);
