#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions in which texts stand side by side that are no cells: the addresses at the head of a
/// letter, the boxes of a bill. Each was written as a whole, and nothing above or below goes on in their
/// columns. Once the tables are found, what was written in columns is read so, however short its lines are.
///
/// Such texts are known by what they say, else by the order in which they were written, and else by the
/// blanks between them (texts_apart.h).
void SeparateBlocksSideBySide(zqWSTPage& page, bool tablesAreFound);
/// Parts the rows right below a ruled table that go on in its columns, such as those of averages, from the
/// notes that stand beside them and beyond the table.
void SeparateNotesBesideRows(zqWSTPage& page);
/// Parts the names of columns from each other and from the rows of fields below them, where they have several
/// lines: each is read as a whole.
void SeparateHeadsOverFields(zqWSTPage& page);

}  // namespace wst
