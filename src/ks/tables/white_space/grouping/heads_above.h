#pragma once

#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Gives the tables without column rules the heads that stand above them, below a rule as long as another of
/// the table. One over several columns, or that stands high above its own, was left out when the rows were
/// found.
void TakeHeadsIn(zqWSTPage& page);

}  // namespace wst
