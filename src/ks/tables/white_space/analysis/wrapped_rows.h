#pragma once
#include "ks/tables/white_space/line_matrix.h"

namespace wst {

/// A ruled row of many lines may be many rows, or a few whose cells wrap. Joins the lines of the area that
/// belong to one row. False, and nothing joined, when the gaps tell nothing.
bool RePackYSegs(const zqLineMatrix& matrix, OneDSet& ySegs, const zqRect& area);

}  // namespace wst
