#pragma once
#include <unordered_set>

#include "ks/tables/cells/table_ks.h"

/// "Get Cell Types" tells header cells from data cells, and derives a table's line styles from its cells'
/// borders.
///
/// In a table that is mostly numbers the words are the headers. In any other the first row and the first
/// column are, when they stand out in some way. Then it looks for what they miss: rows of headers further
/// down, and cells that stand where headers do but head nothing.
///
/// It is given cells, and decides for their tables when it has seen all.
class zqGetCellTypes : public zqTableKS {
 public:
  zqGetCellTypes(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Cell Types"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* cell) override;
  bool Finalize(zqCSO* page) override;

 private:
  std::unordered_set<const zqCSO*> m_tables;
};
