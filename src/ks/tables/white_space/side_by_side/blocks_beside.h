#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions in which texts stand side by side that are no cells: the addresses at the head of a
/// letter, the boxes of a bill. Each was written as a whole, and nothing above or below goes on in their
/// columns. Once the tables are found, what was written in columns is read so, however short its lines are.
///
/// Such texts are known by what they say (facts_beside.h, signatures.h, text_at_side.h), else by the order in
/// which they were written (written_in_turn.h), and else by the blanks between them. Of the last two
/// cells_or_texts.h tells whether they are the columns of a table.
void SeparateBlocksSideBySide(zqWSTPage& page, bool tablesAreFound);

}  // namespace wst
