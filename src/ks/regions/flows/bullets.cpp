#include "ks/regions/flows/bullets.h"

int32_t DetectCharBullets(zqRegionPage&) { return {}; }
int32_t DetectGraphBullets(zqRegionPage&) { return {}; }
uint8_t ExtractPotentialBullet(const zqRegionPage&, int32_t, bool* more, zqRect&) {
  *more = {};
  return {};
}
