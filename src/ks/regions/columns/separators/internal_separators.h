#pragma once
#include "ks/regions/columns/column_set.h"
#include "ks/regions/region_page.h"

// The page's internalSeparators are those between the columns of the candidate in hand. They come from its
// profile, from its strips or from rules in it, and are then completed.

/// Makes one of each gap between the columns.
void MakeInternalSeparatorsFromColSet(zqRegionPage& page, const columnSet& columns);
/// Makes one of each drawn line that has some lines of text on both sides and none across.
void MakeGraphicsBasedInternalSeparators(zqRegionPage& page, const zqRegCandidate& candidate);
/// Gives them their true ends, drops the weak ones, adds a border on each side, and notes all in the page's
/// completeSeparators. False when no inner one is left.
bool CompleteSeparatorSet(zqRegionPage& page, const zqRegCandidate& candidate);
