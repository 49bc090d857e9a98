#pragma once
#include "ks/tables/cells/table_ks.h"

/// "Join Tables": where the rows below a table stand in its columns, and nothing lies between, they are its
/// own, however each part was found: the heads by the tints of their cells, say, and the values by the white
/// space between them. Apart, the values would have no heads.
class zqJoinTables : public zqTableKS {
 public:
  zqJoinTables(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Join Tables"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* page) override;
};
