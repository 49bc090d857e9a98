#include "ks/regions/layout_memory/learned_layout.h"

void GetDocEnvironment(zqRegionPage&) {}
