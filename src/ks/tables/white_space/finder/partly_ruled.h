#pragma once
#include "ks/tables/white_space/table_page.h"

namespace wst {

/// Many tables draw a frame and a rule under the head, and leave the rest to white space. Adds the separators
/// that the ruled tables of the page lack, except where a cell just holds several lines.
void CheckExistingTables(zqWSTPage& page);

}  // namespace wst
