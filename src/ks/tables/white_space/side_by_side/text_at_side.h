#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/blocks.h"

namespace wst {

/// A text at the side of others, as a postal address beside the number and date of an invoice, when the band
/// "next" begins them. A sheet writes them row by row. Amid other columns an address is a cell, and in a form
/// its lines are the values of names, as "Street". next is moved on behind them.
std::vector<Block> TextAtSideFrom(Bands bands, size_t& next);

}  // namespace wst
