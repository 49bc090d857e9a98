#pragma once
#include "ks/regions/region_page.h"

// The internal separators of a candidate come from several sources and strips. Here those that are one gutter
// are joined, and those that part no real columns are dropped. One that is joined to another becomes invalid.

/// Joins those that lie on each other by three quarters. Answers whether there were any.
bool MergeAdjacentSeparators(std::vector<zqColSepar>& separators);
/// Joins every later one that overlaps this one to it. Answers whether there were any.
bool MergeWithOverlappingSeparators(std::vector<zqColSepar>& separators, size_t index);
/// Joins those that continue each other: their positions nearly agree, or share at least `tolerance`.
void ConnectSeparatorChains(std::vector<zqColSepar>& separators, int32_t tolerance);

/// Makes those of the page's internal separators invalid that stand near the side of the text against the
/// flows.
void ValidateSeparatorsAtMargins(zqRegionPage& page, const zqRegCandidate& candidate);
/// Makes those invalid that have too few lines beside them, by themselves or against a close neighbour. The
/// table is sorted and has its borders.
void ValidateSeparators(zqRegionPage& page, const zqRegCandidate& candidate);
