#pragma once
#include "ks/tables/white_space/table_page.h"

// Tables that go on over the page. What is left for the next one is often too little to show columns by
// itself: a row, or one whose cells have many lines.
namespace wst {

/// Makes a table of the rows at the top of the page that stand in the columns of the one that the page before
/// has ended with. "Combine Tables" joins the two, and also one that was found there already and has the same
/// columns.
void GoOnWithTableBefore(zqWSTPage& page);
/// Keeps the columns of the table that the page ends with.
void NoteTableAtEnd(zqWSTPage& page);

}  // namespace wst
