#include "ks/regions/flows/flow_builder.h"

int16_t MakePageTextFlows(zqRegionPage& page, int32_t* marked) {
  *marked = {};
  return page.status;
}
int32_t DeleteTextFlows(zqRegionPage&) { return {}; }
