#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Joins each table with the next when both have the same columns and only a rule lies between them. The rule
/// then parts two rows, and the column separators of the upper table serve both.
void CombineConsecutiveTables(zqWSTPage& page);

}  // namespace wst
