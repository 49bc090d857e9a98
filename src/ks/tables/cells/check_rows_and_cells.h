#pragma once
#include "ks/tables/cells/table_ks.h"

class zqTable;

/// "Check Rows and Cells" divides tables that their ruling lines have left in one block: a single row into
/// rows, and a single column into columns, by the white space between their text.
class zqCheckRowsAndCells : public zqTableKS {
 public:
  zqCheckRowsAndCells(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check Rows and Cells"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* object) override;

 private:
  // False when the tree refuses an object.
  bool CreateRows(zqTable& table, zqCSO& row);
  bool CreateColumns(zqTable& table);
  /// Null when the tree refuses it.
  template <class Container>
  zqCSO* NewAfter(zqCSO& sibling);
};
