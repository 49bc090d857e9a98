#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTableCell;

// What all who look for head cells ask of a cell: which places it takes, and whether its text is a value.

namespace head_cells {

/// The cells of a table, row by row.
using Cells = std::vector<zqTableCell*>;

/// The rows and columns that a cell covers, as a rectangle.
zqRect SlotsOf(const zqTableCell& cell);
/// Whether it is the first of its table.
bool IsCorner(const zqTableCell& cell);
/// The cells that hold something, by the rows that they begin in.
std::map<int32_t, Cells> FilledRowsOf(const Cells& cells);

/// Without white space at its ends.
std::wstring TextOf(const zqCSO& object);
/// Digits without letters, but not with a row of dots as in a table of contents. A field stands for a number,
/// and so does a tick.
bool IsNumber(zqTableCell& cell);
/// A dash stands for a number that is missing, or for a word; with statisticians a full stop does. An account
/// may have the sign of its currency before it.
bool IsDash(const zqTableCell& cell);

/// As amounts do, also with a sign before them or a unit behind them.
bool BeginsWithNumber(std::wstring_view text);
/// Whether a number is an amount, and no year, date, time or range, such as head columns.
bool IsAmount(std::wstring_view text);
/// The number in a text that IsAmount.
double AmountOf(std::wstring text);
/// Text that names nothing. A name may end in a row of dots.
bool IsSentence(std::wstring_view text);

}  // namespace head_cells
