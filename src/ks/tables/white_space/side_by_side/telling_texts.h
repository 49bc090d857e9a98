#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/blocks.h"

namespace wst {

/// Texts side by side that tell by their words that each is read as a whole, however they were written. When
/// the band "next" begins such texts, this answers them, and moves next on behind them.
///
/// - Twins (texts_beside.h).
/// - Texts that name themselves what they tell, as the dates of an order beside where it goes. No line of one
///   then names what stands beside it. Where there is nothing but such facts, they may have been written row
///   by row, as a patient and the date of birth, and are read so.
/// - A text at the side of others, as a postal address beside the number and date of an invoice. Amid other
///   columns an address is a cell, and in a form its lines are the values of names, as "Street".
std::vector<Block> TellingTextsFrom(Bands bands, size_t& next);

}  // namespace wst
