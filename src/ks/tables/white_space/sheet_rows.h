#pragma once
#include <vector>

#include "ks/tables/white_space/line_matrix.h"

namespace wst {

/// The rows of a sheet, as calculations are made on: it is written row by row, and after all rows come the
/// cells whose text wraps. So these tell where they belong, however close the rows stand.
///
/// Answers of each line whether it is more of the same row as the one above; nothing where the text is that
/// of no sheet, or no cell of it wraps.
std::vector<bool> FindRowsOfSheet(const zqLineMatrix& matrix);

}  // namespace wst
