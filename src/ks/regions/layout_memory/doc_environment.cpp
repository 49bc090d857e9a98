#include "ks/regions/layout_memory/doc_environment.h"

pageEnvGroup& zqDocEnvironment::PageGrpArr(int32_t n) {
  static std::array<pageEnvGroup, kGroupCount + 1> groups;
  return groups[static_cast<size_t>(n >= 0 && n < kGroupCount ? n : kGroupCount)];
}
