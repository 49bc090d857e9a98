#pragma once
#include "ks/tables/white_space/table_page.h"

// The steps in which "Group White Space Table" finds tables, one file each.
namespace wst {

/// Sets the running head and foot apart that the pages before have, too. Above a table that goes on from one
/// of them, or below it, they would be its first or last rows.
void SeparateRunningRows(zqWSTPage& page);
/// Sets the notes apart that a short rule parts from the rows above them. Their numbers and texts would be
/// two cells each.
void SeparateNotesBelowRows(zqWSTPage& page);
/// Makes a table of the values of a form that have their names below them in small letters. Each is one cell
/// with its name, and names are no heads of what stands further down.
void MakeTablesOfNamedValues(zqWSTPage& page);
/// Makes tables of rows that are parted by drawings of one width: rules, or tints, with bare rows between
/// them or none. What keeps to common columns is seen as a whole and judged once, and only then cut out. A
/// tint tells which lines are one row, however many there are in its cells, and however these are set to each
/// other.
void MakeTablesOfPartedRows(zqWSTPage& page);
/// Gives the tables without column rules the heads that stand above them, below a rule as long as another of
/// the table. One over several columns, or that stands high above its own, was left out when the rows were
/// found.
void TakeHeadsIn(zqWSTPage& page);
/// Makes tables of rows that blank bands part from each other, when their cells hold unlike numbers of lines.
/// The lines may be set to each other at the top, at the foot or in the middle, and the gaps between columns
/// may be as narrow as those between the words of a justified cell.
void MakeTablesBetweenBlanks(zqWSTPage& page);
/// Cuts regions up where the head of another table stands below the rows of one.
void SeparateTablesBelowOthers(zqWSTPage& page);
/// Cuts up the regions in which titles in larger letters stand above or below the rows of a table, as in a
/// price list or a curriculum vitae. The table ends there, unless what follows are groups of rows under one
/// head. In a list of prices the titles may be merely bold.
void SeparateTitlesBetweenTables(zqWSTPage& page);
/// Takes the title out of a table that has it among its heads, in larger letters than all other text.
void SeparateTitlesAmongHeads(zqWSTPage& page);
/// Makes a table of terms with what they mean: commands, abbreviations or parts at the left, and behind a
/// gap, all from one place on, the text of each, which may take several lines. One row holds a term with its
/// whole text.
void MakeTablesOfPairs(zqWSTPage& page);

namespace stacks {
/// Fills the page's region matrix with the stacks. A table inside a single region is made on the way.
void MakeRegMatrix(zqWSTPage& page);
/// Makes a table, with its separators, of each stack of the region matrix that is one. A single region that
/// turns out to hold the columns of the page is cut into them.
void CheckRegMatrix(zqWSTPage& page);
}  // namespace stacks

// Tables that go on over the page. What is left for the next one is often too little to show columns by
// itself: a row, or one whose cells have many lines.

/// Makes a table of the rows at the top of the page that stand in the columns of the one that the page before
/// has ended with. "Combine Tables" joins the two, and also one that was found there already and has the same
/// columns.
void GoOnWithTableBefore(zqWSTPage& page);
/// Keeps the columns of the table that the page ends with.
void NoteTableAtEnd(zqWSTPage& page);

// Tables of form fields: a section with the headings of the columns, and sections of fields below it.

/// Divides the rows of ruled tables in which fields stand above each other.
void CheckRawFormTables(zqWSTPage& page);
/// Fills the page's region matrix with the runs of sections, each with its header first.
void FindFormTables(zqWSTPage& page);
/// Makes a table, with its separators, of each.
void MakeFormTables(zqWSTPage& page);

}  // namespace wst
