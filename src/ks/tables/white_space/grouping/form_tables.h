#pragma once
#include "ks/tables/white_space/table_page.h"

// Tables of form fields: a section with the headings of the columns, and sections of fields below it.
namespace wst {

/// Divides the rows of ruled tables in which fields stand above each other.
void CheckRawFormTables(zqWSTPage& page);
/// Fills the page's region matrix with the runs of sections, each with its header first.
void FindFormTables(zqWSTPage& page);
/// Makes a table, with its separators, of each.
void MakeFormTables(zqWSTPage& page);

}  // namespace wst
