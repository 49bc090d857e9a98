#pragma once
#include "ks/tables/white_space/line_matrix.h"

namespace wst {
struct zqWSTPage;

// Rows in a frame or on a tint of their own, as the data of a patient above the results, are no part of a
// table that stands a blank away from it, however well their columns fit.

/// The frame in which some rows with cells stand, while all others are beyond it; unset without one.
zqRect FrameOfSome(zqWSTPage& page, const zqLineMatrix& rows);
/// Cuts regions between the two.
void SeparateFramedRows(zqWSTPage& page);

}  // namespace wst
