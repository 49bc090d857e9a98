#pragma once
#include <vector>

#include "ks/tables/cells/table_ks.h"

class zqTable;
class zqTableCell;
class zqTableRow;

/// "Dissolve Tables": a table has a row with two cells, whatever spoke for it when it was found. What turns
/// out to have none, boxes one below the other, a frame or a fraction, is text, and so are articles in boxes
/// side by side, each with its title. Each cell becomes a region, so that its text stays together and apart
/// from the next. A box of sentences or with a list that stands on a table is no row of it either.
class zqDissolveTables : public zqTableKS {
 public:
  zqDissolveTables(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Dissolve Tables"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* table) override;

 private:
  /// Makes a region of what a cell holds, before an object of the page.
  bool TakeOutOfCell(zqTableCell& cell, zqCSO& before);
  /// Takes the boxes of text that stand on a table out of it.
  bool TakeOffBoxes(zqTable& table, const std::vector<zqTableRow*>& rows);
};
