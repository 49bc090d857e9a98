#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTextLine;
class zqTblPrototype;

/// The rules that a grid lacks between rows that were drawn one by one, each with its own piece of the rules
/// between the columns.
std::vector<zqRect> RulesBetweenDrawnRows(zqCSO& page, const zqTblPrototype& grid);
/// The same between rows that were written one by one: cells are written one after the other.
std::vector<zqRect> RulesBetweenWrittenRows(zqCSO& page, const zqTblPrototype& grid);

/// Rules the rows of values that stand in one ruled row, as in a table whose rules part only its groups, and
/// counts the beams. A value does not wrap: below another one, and with text beside both, it begins a row.
/// Cells whose text belongs to all these rows, or runs through them, span them.
///
/// Where the rule between two columns stops or starts within a ruled row, a cell spans them in some of its
/// lines, and so begins a row, too.
int32_t RuleRowsOfValues(zqCSO& page, const zqTblPrototype& grid);

/// Whether the texts of a cell are one value, broken because the cell is too narrow for it. The margin is
/// what its text leaves free at the sides.
bool HoldsBrokenValue(const std::vector<zqCSO*>& texts, const zqRect& cell, int32_t margin);
/// Whether the texts side by side in a ruled row were written cell by cell, with several lines to a cell.
/// They are read so: rows of their own come one after the other, and so do their lines. Values may stand
/// below each other in one cell all the same.
bool AreWrittenByCells(std::span<const std::vector<zqTextLine*>> cells);
/// Whether most lines of a cell go on in the next one, or belong together as each has a type of its own.
bool HoldsWrappedText(const std::vector<zqCSO*>& texts, const zqRect& cell);
