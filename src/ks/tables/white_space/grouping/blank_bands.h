#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Makes tables of rows that blank bands part from each other, when their cells hold unlike numbers of lines.
/// The lines may be set to each other at the top, at the foot or in the middle, and the gaps between columns
/// may be as narrow as those between the words of a justified cell.
void MakeTablesBetweenBlanks(zqWSTPage& page);

}  // namespace wst
