#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Sets the running head and foot apart that the pages before have, too. Above a table that goes on from one
/// of them, or below it, they would be its first or last rows.
void SeparateRunningRows(zqWSTPage& page);

}  // namespace wst
