#pragma once
#include "ks/regions/region_page.h"

// Whether rows of text that something drawn sets apart, a rule between them or a tint behind one, are rows of
// one table all the same: their pieces stand in the same columns.

/// Whether the rows on both sides of a gap have the same columns. They are looked for between the sides of
/// bounds.
bool ColumnsGoOnAcross(const zqRegionPage& page, const zqRect& bounds, const zqSegm& gap);
/// Whether the columns of the rows just above a rule go on below it, as those of a head do. Rules between all
/// rows part these, and the table finders join them again.
bool IsBelowHead(const zqRegionPage& page, const zqRect& bounds, const zqSegm& rule);
/// Whether the columns of the row on a bar, or of the last one, go on in the text above it or below.
bool ColumnsGoOnBeside(const zqRegionPage& page, const zqRect& bar);
/// Whether several rows that follow each other have the same columns.
bool HoldsTable(const zqRegionPage& page, const zqRect& area);
