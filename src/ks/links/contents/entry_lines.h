#pragma once
#include "ks/links/contents/toc_page.h"

namespace links {

/// Cuts the lines of each entry into their parts, and puts these into the containers "TOCI_Label",
/// "TOCI_Title", "TOCI_Leader" and "TOCI_Page". Where a line cannot be cut, it stays whole, and is the title.
void DoTocItems(zqTocPage& page);

}  // namespace links
