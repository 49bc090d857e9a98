#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTextLine;
class zqTblPrototype;

/// The rules that a grid lacks between rows that were written one by one: cells are written one after the
/// other.
std::vector<zqRect> RulesBetweenWrittenRows(zqCSO& page, const zqTblPrototype& grid);

/// Whether each row of the grid is one row, with text that wraps.
bool IsRuledRowByRow(zqCSO& page, const zqTblPrototype& grid);

/// Rules the rows of values that stand in one ruled row, as in a table whose rules part only its groups, and
/// counts the beams. A value does not wrap: below another one, and with text beside both, it begins a row.
/// Cells whose text belongs to all these rows, or runs through them, span them.
///
/// Where the rule between two columns stops or starts within a ruled row, a cell spans them in some of its
/// lines, and so begins a row, too.
int32_t RuleRowsOfValues(zqCSO& page, const zqTblPrototype& grid);

/// Whether the texts side by side in a ruled row were written cell by cell, with several lines to a cell.
/// They are read so: rows of their own come one after the other, and so do their lines. Values may stand
/// below each other in one cell all the same.
bool AreWrittenByCells(std::span<const std::vector<zqTextLine*>> cells);

/// Rules the columns of values that stand in one ruled column, as in a table whose rules part only its
/// groups, and tells whether there are any. The heads of a group and the titles between the rows span its
/// columns.
bool RuleColumnsOfValues(zqCSO& page, const zqTblPrototype& grid);
