#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/blocks.h"

namespace wst {

/// Who signs side by side, when the band "next" begins what is said of them. The names stand below the room
/// for the hand, and what each is called above that or below the name, if anywhere. next is moved on behind
/// them.
std::vector<Block> SignaturesFrom(Bands bands, size_t& next);

}  // namespace wst
