#pragma once
#include <span>
#include <vector>

#include "foundation/rect.h"

// Words that are turned by a quarter to save room, and belong to a table of upright text all the same: the
// name of several rows at their side, what the rows have in common, and the heads of narrow columns.

/// Whether a word has lines on all four sides, as a label in a drawing amid the text.
bool StandsAmid(const zqRect& word, std::span<const zqRect> lines);
/// Which of the turned words are cells of the tables that the upright lines make, in the order of the words.
std::vector<bool> FindTurnedCells(std::span<const zqRect> words, std::span<const zqRect> upright);
