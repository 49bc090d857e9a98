#pragma once
#include <vector>

#include "ks/structure/order/order_regions.h"

/// Parts a region whose lines stand at several pictures side by side: what stands below or above one picture
/// alone is a text of its own. False when there is no memory left.
bool PartTextsAtPictures(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);

/// Whether a text stands directly below a picture.
bool IsBelowPicture(const zqCSO& text, const zqCSO& picture, const zqOrderFrame& frame);

/// Of pictures side by side, each is read with the text directly below it: its name, or notes on it.
void PutTextsBelowPictures(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
