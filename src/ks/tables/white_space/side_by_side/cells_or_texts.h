#pragma once
#include <span>

#include "ks/tables/white_space/side_by_side/blocks.h"

// Whether texts side by side are the columns of a table, or are to be read one after the other.

namespace wst {

/// Whether texts side by side are more than cells. The columns of a table may have been written in turn, too,
/// but then few have a sentence that goes on, they are of one length, and all have a title or none: the name
/// of a column, which says no more than values or single words below it. Two lines are rather a title and
/// what it says, and one alone is a name in large letters.
bool AreNoCells(std::span<const Block> blocks, bool tablesAreFound);
/// Whether texts of unlike height share their middle: each is a cell, and no line of one belongs to a line of
/// another. So do the parts of a formula.
bool AreCentred(std::span<const Block> blocks);
/// Whether a text is the last column of a table, though written after all of its rows: each row has a line of
/// it, and as its cells wrap, further lines stand between the rows. Those of a text that only stands beside a
/// table go on at a step of their own.
bool IsColumnOf(const Block& text, const Block& table);

}  // namespace wst
