#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Makes tables of the rows that stand between rules of one length, as those of papers do: one above the
/// head, one below it, and one below the last row.
void MakeTablesBetweenRules(zqWSTPage& page);
/// The same of rows that have a rule between each two, and none above the first or below the last: it takes
/// these in, and the heads above them.
void MakeTablesPartedByRules(zqWSTPage& page);

}  // namespace wst
