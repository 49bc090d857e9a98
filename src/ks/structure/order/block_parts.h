#pragma once
#include <cstddef>
#include <vector>

#include "foundation/onedset.h"
#include "ks/structure/order/order_regions.h"

/// Whether a block is text of its own. That of a figure is read with it.
bool IsOwnText(const zqCSO& block);

/// The lines of a block, the highest first.
std::vector<zqCSO*> LinesFromTop(const zqCSO& block, const zqOrderFrame& frame);

/// Places a region round these lines, which are all that it has.
void PlaceRound(zqOrderElem& block, const std::vector<zqCSO*>& lines);

/// Moves lines into a region of their own, which comes last among the blocks, and places the other anew.
/// False when there is no memory left.
bool LiftOut(std::vector<zqOrderElem>& blocks, size_t from, const std::vector<zqCSO*>& lines);

/// Takes some lines of one region out of the order: that region, or a new one where it has others. A drawing
/// stays without those that stood on it. Null when there is no memory left.
zqCSO* TakeOut(const std::vector<zqCSO*>& lines, std::vector<zqCSO*>& order);

/// Whether a title stands out beside the column below it, and so is over all of them, also where short lines
/// or something in the margin move the middle of the page: that of a column begins, ends or has its middle
/// with it.
bool StandsBetweenColumns(const zqRect& title, OneDSet columns);
