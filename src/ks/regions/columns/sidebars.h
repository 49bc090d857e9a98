#pragma once
#include "ks/regions/region_page.h"

/// Splits the page's only main candidate into a narrow column at its side, which is final, and the main
/// column. A single line that crosses the gutter becomes a candidate of its own. Answers whether it did.
bool PageSidebarFound(zqRegionPage& page);
