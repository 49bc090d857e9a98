#pragma once
#include "ks/tables/white_space/line_matrix.h"

namespace wst {

/// Makes one row of the lines of cells that are centred to each other. A cell of one line then stands beside
/// the gap between the two lines of its neighbour, or beside the second of three, and the rows of text are
/// none of the table.
void JoinCentredRows(zqLineMatrix& matrix);
/// Whether some lines of text are such a row: their cells have unlike numbers of lines, and one middle.
bool AreCentredCells(zqLineMatrix lines);

}  // namespace wst
