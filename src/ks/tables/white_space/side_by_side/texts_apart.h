#pragma once
#include <cstddef>
#include <vector>

#include "ks/tables/white_space/side_by_side/bands.h"

// Texts side by side that are read one after the other, and by what they are known: one file each.
namespace wst {

/// Who signs side by side, when the band "next" begins what is said of them. The names stand below the room
/// for the hand, and what each is called above that or below the name, if anywhere. next is moved on behind
/// them.
std::vector<Block> SignaturesFrom(Bands bands, size_t& next);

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

/// Texts side by side, when the band "next" has the first line of each and their sentences all go on in the
/// next one, each below itself, as those of definitions that were set apart by a tab. next is moved on behind
/// them. The cells of a table do so, too: ask for what is left of the tables.
std::vector<Block> SentencesFrom(Bands bands, size_t& next);

// Those that their author wrote one after the other. Of recognised text the order tells nothing.

/// Those in the first of these bands. They may stand closer to each other than columns do, as each has some
/// lines. So have the heads of a table, but then its cells stand below them.
std::vector<Block> BlocksWritten(Bands bands);
/// The same of tables or menus, or the names and values of a bill beside a text. What has rows of its own,
/// written one after the other, is no column of another; nor is a text that stands further from such rows
/// than their columns from each other.
std::vector<Block> TablesWritten(Bands bands);
/// The block that was written last may go on in the bands below. Answers the first that is none of them.
size_t TakeBandsBelow(Bands bands, size_t first, std::vector<Block>& blocks);

// Whether texts side by side are the columns of a table, or are to be read one after the other.

/// Whether texts side by side are more than cells. The columns of a table may have been written in turn, too,
/// but then few have a sentence that goes on, they are of one length, and all have a title or none: the name
/// of a column, which says no more than values or single words below it. Two lines are rather a title and
/// what it says, and one alone is a name in large letters.
bool AreNoCells(std::span<const Block> blocks, bool tablesAreFound, bool areOverRow);
/// Whether texts of unlike height share their middle: each is a cell, and no line of one belongs to a line of
/// another. So do the parts of a formula.
bool AreCentred(std::span<const Block> blocks);
/// Whether no line of a text stands on one with a line of another: they are no rows.
bool AreOutOfStep(std::span<const Block> blocks);
/// Whether a text is the last column of a table, though written after all of its rows: each row has a line of
/// it, and as its cells wrap, further lines stand between the rows. Those of a text that only stands beside a
/// table go on at a step of their own.
bool IsColumnOf(const Block& text, const Block& table);

}  // namespace wst
