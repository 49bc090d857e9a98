#pragma once
#include <unordered_set>

#include "ks/tables/cells/table_ks.h"

class zqTable;
class zqTableCell;

/// With the tag that belongs to it.
void SetHeader(zqTableCell& cell, bool header);

/// Whether the first row has colours or a font that no other cell has.
bool FirstRowStandsOut(zqTable& table);

/// One number for the font and colours that all cells of the first row have, and no others; 0 when there are
/// no such. In two pieces of a table the heads look alike.
size_t LookOfHeads(zqTable& table);

/// "Get Cell Types" tells header cells from data cells, and derives a table's line styles from its cells'
/// borders.
///
/// In a table that is mostly numbers the words are the headers. In any other only the first row and the first
/// column can be, when they stand out in some way. It is given cells, and decides for their tables when it
/// has seen all.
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
