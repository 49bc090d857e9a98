#pragma once
#include <vector>

#include "foundation/rect.h"

struct zqRulingPage;

/// The rows of tables whose rows are tinted in turn, from the top down. Their tints say where a row begins
/// and ends, but their edges are no rules: the rows between them, which lie on the bare paper, have none.
std::vector<zqRect> FindStripes(zqRulingPage& page);
