#pragma once
#include <vector>

#include "foundation/rect.h"

struct zqRulingPage;

/// What is tinted from side to side, be it painted at once or cell by cell, from the top down.
std::vector<zqRect> TintsAcross(zqRulingPage& page);

/// The rows of tables whose rows are tinted in turn, from the top down. Their tints say where a row begins
/// and ends, but their edges are no rules: the rows between them, which lie on the bare paper, have none.
std::vector<zqRect> FindStripes(zqRulingPage& page);
