#pragma once
#include "foundation/grid.h"
#include "foundation/subclass.h"

/// A grid that a keeper can own.
class zqSubGrid : public zqSubClass, public zqGrid {
 public:
  zqSubGrid(int32_t resolution, const zqRect& area, uint32_t modes) : zqGrid(resolution, area, modes) {}
};
