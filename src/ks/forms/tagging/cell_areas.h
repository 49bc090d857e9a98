#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;

/// A cell of the page's tables, and the room that it takes up.
struct zqCellArea {
  zqCSO* cell;
  zqRect area;
};

/// The cells of all tables on a tagged page, empty ones too: those have no content that would tell where they
/// are, but stand among others that have.
std::vector<zqCellArea> CellAreas(zqCSO& page);
