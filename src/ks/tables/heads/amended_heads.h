#pragma once
#include "ks/tables/heads/cell_values.h"

class zqTable;

// What the first look at a table misses: heads of columns below the first row, and cells that stand where
// heads do, but head nothing.

namespace head_cells {

/// Under a heading that spans columns stand their own headings, down to the foot of the cells beside it. They
/// may be numbers, such as years.
void HeadSubheadings(zqTable& table, const Cells& cells);
/// On a printed sheet a title, a block of other cells or empty rows may stand above the names of the columns:
/// these are the first row with a text in each column. So are names that several columns have in common right
/// above them.
void HeadNamesBelowTitles(const zqTable& table, const Cells& cells);
/// Names of columns that stand out are heads also where they recur amid the rows, beside a new name for the
/// first.
void HeadRepeatedNames(const zqTable& table, const Cells& cells);

/// What names nothing heads no row: an empty cell, bullets, a sentence or a note across the table, and the
/// first of several lists side by side. The values that such a list begins with head no column.
void UnheadNameless(const zqTable& table, const Cells& cells);
/// A name over all columns heads them when it stands alone. Where others of its look follow amid the rows,
/// each names its own part of them. They may have empty cells beside them, if names with values look
/// otherwise.
void UnheadSections(const zqTable& table, const Cells& cells);
/// In a form whose cells have their names in them, no value is the head of others.
void UnheadNamedValues(const Cells& cells);

// --- Which cell names its row. Most often that is the first one, but that may only count the rows.

/// Whether most rows have a name of their own, and behind it a column of values, which are no further names
/// but numbers, such as "100 million", words that recur, or longer texts. In a form most rows may be one cell
/// each, which leaves no room for values.
bool AreRowsNamed(const Cells& cells);
/// Beside values a row has one name: words behind it are values too, unless names have several rows in
/// common.
void KeepOneNameToARow(const Cells& cells);

}  // namespace head_cells
