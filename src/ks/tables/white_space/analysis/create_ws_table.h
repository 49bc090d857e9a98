#pragma once
#include "ks/tables/white_space/table_page.h"

/// "Analyze White Space Table" finds the rows and columns of a table that a caller has picked.
///
/// That it is a table is no longer in question. One whose lines make a grid gets the separators that the grid
/// lacks; any other is read from its text alone. Nothing is made here but beams, from which "Create Rows and
/// Cells" builds the cells.
class zqCreateWSTableKS : public zqWSTUtil {
 public:
  using zqWSTUtil::zqWSTUtil;
  const char* Name() override { return "Analyze White Space Table"; }
  bool Process(zqCSO* object) override;
};
