#pragma once
#include "ks/tables/heads/cell_values.h"

class zqTable;

// Heads of columns that stand below the first row.

namespace head_cells {

/// Under a heading that spans columns stand their own headings, down to the foot of the cells beside it. They
/// may be numbers, such as years.
void HeadSubheadings(const zqTable& table, const Cells& cells);
/// On a printed sheet a title, a block of other cells or empty rows may stand above the names of the columns:
/// these are the first row with a text in each column. So are names that several columns have in common right
/// above them.
void HeadNamesBelowTitles(const zqTable& table, const Cells& cells);
/// Names of columns that stand out are heads also where they recur amid the rows, beside a new name for the
/// first.
void HeadRepeatedNames(const zqTable& table, const Cells& cells);

}  // namespace head_cells
