#pragma once
#include "ks/tables/cells/table_ks.h"

/// "Find Spans" gives a table of rows and cells its grid: it numbers the cells, settles the table's
/// direction, and records where each row and column begins. A table whose cells make no grid keeps them, and
/// counts no rows and no columns.
class zqFindSpans : public zqTableKS {
 public:
  zqFindSpans(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Spans"; }
  bool Process(zqCSO* object) override;
};
