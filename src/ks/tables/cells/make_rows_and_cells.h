#pragma once
#include "ks/tables/cells/table_ks.h"

struct zqRect;
class zqTable;
class zqTblPrototype;

/// "Create Rows and Cells" gives a table without rows the rows and cells of the grid that the page's beams
/// make in it, and moves its content into them. Without such a grid the table gets one cell, which "Check
/// Rows and Cells" may divide.
class zqMakeRowsAndCells : public zqTableKS {
 public:
  zqMakeRowsAndCells(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Create Rows and Cells"; }
  /// Takes a table, or a page with its tables.
  bool Process(zqCSO* object) override;

 private:
  /// The text that decides on repairs is looked for below context.
  bool ProcessOneTable(zqTable& table, zqCSO& context);
  bool FindGrid(zqTable& table, zqCSO& context, int32_t rotation, zqTblPrototype& grid) const;
  bool MakeRows(zqTable& table, const zqTblPrototype& grid, int32_t rotation);
  bool MakeSingleCellTable(zqTable& table);
  /// Null when the tree refuses it.
  template <class Container>
  Container* AppendNew(zqCSO& parent, const zqRect& rect);
};
