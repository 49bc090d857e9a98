#pragma once
#include "ks/tables/white_space/analysis/picked_table.h"

class zqTblPrototype;

namespace wst {

/// Adds to a ruled grid the separators of the rows and columns that only white space parts.
void CheckRawProtoType(zqPickedTable& table, const zqTblPrototype& grid);

}  // namespace wst
