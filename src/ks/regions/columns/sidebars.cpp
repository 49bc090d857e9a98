#include "ks/regions/columns/sidebars.h"

bool PageSidebarFound(zqRegionPage&) { return false; }
