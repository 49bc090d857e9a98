#pragma once
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;

/// Reads the texts of a page as the file draws them, where that is better than the order found by their
/// places.
///
/// Most programs draw a page in the order in which its author wrote it, though nothing holds them to it. So
/// the drawing order is a witness: it is believed where it contradicts nothing that the places make sure,
/// tears no sentence, and lets the eye go a shorter way or tells of rows: where white runs across the page,
/// what stands below it may be a row of its own, or end all columns. A region that was drawn in several goes,
/// as it holds the title of a box below or lines of two columns, is parted. Where the whole order is not
/// believed, a sentence still goes on where it was drawn on. False when there is no memory left.
bool ReadAsDrawn(std::vector<zqCSO*>& order, const std::vector<zqRect>& rules, const zqOrderFrame& frame);
