#pragma once
#include <vector>

#include "ks/structure/order/order_regions.h"

/// Parts the titles of tables side by side that make one text, and the title of a table from that of the text
/// beside it. False when there is no memory left.
bool PartAtTables(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);

/// Lifts out of a headline's region what stands beside it at the head of another column. False when there is
/// no memory left.
bool PartHeadlines(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);

/// The parts of a page that are read one after the other, each with its blocks as they came. Mostly it is
/// one.
///
/// The panels of a folded leaflet are pages by themselves. And a headline over several columns divides them:
/// what lies above it is read before it and what lies below it afterwards, also in a column whose white runs
/// past the headline's end. Where other blocks stand beside it, at the side of the page, this holds for its
/// own side alone. A rule between texts that stand side by side divides them in the same way.
std::vector<std::vector<zqOrderElem>> DivideIntoParts(const std::vector<zqOrderElem>& blocks,
                                                      const std::vector<zqRect>& rules, const zqRect& sheet,
                                                      const zqOrderFrame& frame);
