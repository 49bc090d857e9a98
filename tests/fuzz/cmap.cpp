// CMap text as an encoding of codes and as a table of text.
#include "fonts/cmap.h"
#include "host/op.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size > 1 << 20) return 0;
  _t_FTData document;
  EncodingMap encoding;
  UniTable unicode;
  for (const CMapTarget target : {CMapTarget{&encoding, nullptr}, CMapTarget{nullptr, &unicode}}) {
    StmMemory memory{data, static_cast<std::int32_t>(size)};
    CMapBudget budget;
    budget.stores = 1'000'000;
    std::int32_t err = 0;
    ParseCMapText(&document, &StmMemoryRead, &memory, target, &budget, &err);
  }
  return 0;
}
