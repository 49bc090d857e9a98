#pragma once
#include <cstdint>
#include <optional>

#include "ks/tables/heads/cell_values.h"

class zqTable;

// Whether a row has the names of the columns below it, or values as the rows below it have.

namespace head_cells {

/// By its look, its place or what it says.
bool NamesColumns(const zqTable& table, const Cells& cells, int32_t row);
/// Words over columns of nothing but numbers head them, also beside a few numbers, as in "0", "up to 1 m".
/// One with a colon names what stands beside it, and a sentence names nothing.
bool AreWordsOverNumbers(const Cells& cells, int32_t row);
/// Whether the first row has names of columns beside an empty corner, over rows that all have a name of their
/// own. What goes on from the page before may leave it empty too, but seldom fills the row.
bool LeavesCornerEmpty(const zqTable& table, const Cells& cells);

// --- Values in the first row

/// Whether it has a sentence, or a value over others of its form or the same words, from the given column on.
bool ReadsAsData(const Cells& cells, int32_t firstColumn);
/// Whether its first cell has such a value, as 1938 is above other years. Then a wide cell beside that spans
/// no names.
bool StartsWithValue(const Cells& cells);
/// Whether it has amounts over others, and nothing that names a column of them. Numbers that rise from column
/// to column may do so, as sizes in one unit, if they do not go on below.
bool StartsWithAmounts(const Cells& cells);
/// Whether a number of it recurs below, and another text beside that in other rows. Heads that are repeated
/// amid the rows recur together, and "Yes" may be the answer below "Yes".
bool RecursBelow(const Cells& cells);
/// Whether it has a tick over others, or dashes in half of the columns. One dash may name a column, as of
/// what has no sound.
bool StartsWithSigns(const Cells& cells);
/// Whether it begins with one weekday, and the next row with another. "Monday, closed" heads no hours.
bool StartsWithWeekday(const Cells& cells);
/// Whether a cell of the first row is a line to write on, as behind "Number of guests:". Then it is filled in
/// as the others are.
bool StartsWithLineToFillIn(const Cells& cells);

// --- Several lists side by side, of which none names the rows of the others

/// Whether the head of the first column recurs beside it, or heads stand over several columns each, which
/// hold the same kinds of values in the same order.
bool HoldListsSideBySide(const Cells& cells);
/// The first column of a list that goes on beside itself without heads: its first row has values, where those
/// of the columns before it have names, and then come the same kinds of values in the same order.
std::optional<int32_t> ListWithoutHeads(const Cells& cells);

}  // namespace head_cells
