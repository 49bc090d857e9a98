#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Parts the rows right below a ruled table that go on in its columns, such as those of averages, from the
/// notes that stand beside them and beyond the table.
void SeparateNotesBesideRows(zqWSTPage& page);

}  // namespace wst
