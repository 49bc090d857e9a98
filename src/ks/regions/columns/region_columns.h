#pragma once
#include "ks/regions/region_page.h"

class columnSet;

// Decides whether a candidate is one column, several, or a table without rules, and splits it.

/// Splits the candidates of the page's main direction; those that were split are disabled.
int16_t FindPageSizeColumns(zqRegionPage& page);
/// split tells that a candidate for each column was appended to the working list; the caller disables this
/// one.
int16_t SeparateRegionColumns(zqRegionPage& page, zqRegCandidate& candidate, bool pageLevel, bool* split);
/// How sure it is that one of two columns, which fill the page, is a sidebar: 0, or more than 63.
int32_t SidebarColumnInsideRegion(zqRegionPage& page, const zqRegCandidate& candidate, columnSet& columns);
