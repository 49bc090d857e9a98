#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/blocks.h"

// Texts side by side that tell by their words that each is read as a whole, however they were written. When
// the band "next" begins such texts, these answer them, and move next on behind them.

namespace wst {

/// Twins (texts_beside.h). Each may have been written as a whole, or all row by row.
std::vector<Block> TwinsFrom(Bands bands, size_t& next);
/// Texts that name themselves what they tell, as the dates of an order beside where it goes. No line of one
/// then names what stands beside it. Where there is nothing but such facts, they may have been written row by
/// row, as a patient and the date of birth, and are read so.
std::vector<Block> FactsFrom(Bands bands, size_t& next);

}  // namespace wst
