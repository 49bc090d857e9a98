#include "ks/cleanup/ruling_lines/beam.h"

void zqBeam::Set(const zqBeam& other) {
  const bool keptUsable = usable;
  const uint32_t keptIndex = ocIndex;
  const uint16_t sure = other.GetConfidence();
  *this = other;
  confidence = sure;
  usable = keptUsable;
  ocIndex = keptIndex;
  firstTable = lastTable = group = -1;
  original = nullptr;
  modified = false;
}
