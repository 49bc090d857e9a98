#pragma once
#include "ks/tables/white_space/analysis/picked_table.h"

class zqTblPrototype;

namespace wst {

/// Adds to a ruled grid the separators of the rows and columns that only white space parts.
void CheckRawProtoType(zqPickedTable& table, const zqTblPrototype& grid);
/// A ruled row of many lines may be many rows, or a few whose cells wrap. Joins the lines of the area that
/// belong to one row. False, and nothing joined, when the gaps tell nothing.
bool RePackYSegs(const zqLineMatrix& matrix, OneDSet& ySegs, const zqRect& area);

}  // namespace wst
