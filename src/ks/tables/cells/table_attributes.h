#pragma once
#include <optional>

#include "ks/common/object_cache.h"
#include "ks/tables/cells/cell_borders.h"
#include "ks/tables/cells/table_ks.h"

/// "Table Attributes" gives each new cell its alignment, its background colour and its borders. At the end of
/// the page the cells of each column of a regular table are aligned like most of them.
class zqTableAttrKS : public zqTableKS {
 public:
  zqTableAttrKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Table Attributes"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* object) override;
  bool Finalize(zqCSO* page) override;

 private:
  // From Initialize to Finalize.
  std::optional<zqCellBorders> m_borders;
  std::optional<zqObjectCache> m_fills;
};
