#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"

inline constexpr uint8_t zqPaper = 250;        // gray; the palest tints are darker
inline constexpr int32_t zqSameTintEdge = 15;  // units; tints painted in pieces differ by less

/// The tints of whole rows, from the top down, of the fills that may be such: many are painted cell by cell,
/// or twice, and a cell over several rows is part of each. None where there are so many that they are a
/// drawing.
std::vector<zqRect> zqRowTints(std::vector<zqRect> pieces);
