#pragma once
#include <cstdint>

#include "ks/tables/white_space/line_matrix.h"

namespace wst {

/// Whether the cells of each column stand exactly below each other, with an edge or the middle at one place, as
/// those of a table do however close its columns are. All columns hold words or values: the lines of formulas
/// and programs are set below each other, too.
bool HasExactColumns(const zqLineMatrix& matrix, const OneDSet& columns, int32_t columnGap);

}  // namespace wst
