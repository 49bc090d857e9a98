#pragma once
#include "ks/common/directions.h"
#include "ks/regions/region_page.h"

// The space between separators becomes candidates, and gets the numbers of the page's columns.

/// Appends a candidate to the working list for each stretch between two of the page's internal separators,
/// and answers whether it made any. Only those of a pageSplit are tried for columns again, and not when they
/// may be a table's.
bool MakeColumnRegions(zqRegionPage& page, const zqRegCandidate& candidate, bool pageSplit, bool maybeTable);
/// A candidate of the lines that lie in the rectangle, whose ends are first moved out of the rows. Null when
/// there are none.
zqRegCandidate* MakeOneColumn(zqRegionPage& page, const zqRegCandidate& candidate, zqRect rect,
                              bool pageSplit);
/// Gives the figures and tables in a column its number; answers whether there were any.
bool MarkFiguresAndTablesInsideCol(zqRegionPage& page, const zqRect& column, zqAxes axes, int32_t number);
