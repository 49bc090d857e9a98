#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Cuts up the regions that hold contents in columns: each column is read to its end. They are known by the
/// numbers of the pages, which rise down a column and go on in the next one.
void SeparateContentsSideBySide(zqWSTPage& page);

}  // namespace wst
