#pragma once
#include "ks/regions/region_page.h"

// Whether rows of text that something drawn sets apart, a rule between them or a tint behind one, are rows of
// one table all the same: their pieces stand in the same columns.

/// Whether the columns of the rows just above a rule or a gap go on below it. Both are looked for between the
/// sides of bounds.
bool ColumnsGoOnAcross(const zqRegionPage& page, const zqRect& bounds, const zqSegm& gap);
/// Whether the columns of the row on a bar, or of the last one, go on in the text above it or below.
bool ColumnsGoOnBeside(const zqRegionPage& page, const zqRect& bar);
