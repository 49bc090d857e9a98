#pragma once
#include <cstdint>

class zqTable;

/// Many tables have no lines but one below the head, and short ones in it, each under a name that several
/// columns have in common. The finders make a row of each line of text there, and columns of what only heads
/// begin at. This gives such a head its cells anew: the columns are those of the values below, a name spans
/// what its line does, and text that wraps is one cell.
///
/// The cells must be numbered; answers whether they have to be numbered again.
bool MendRuledHead(zqTable& table);

/// Whether a line is drawn between the text of the first row and that of the second, and hardly any below.
bool IsFirstRowRuledOff(zqTable& table);
/// Whether the first line between its rows is the one below that of this index, and hardly any follow.
bool AreFirstRowsRuledOff(zqTable& table, int32_t last);
