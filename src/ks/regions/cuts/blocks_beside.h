#pragma once
#include "ks/regions/region_page.h"

/// Divides a candidate whose lines are blocks of text side by side: two addresses at the head of a letter, an
/// article and the calendar beside it. Such blocks are too short for columns, or stand on one part of a page
/// only. Tells whether there were any.
int16_t SeparateBlocksSideBySide(zqRegionPage& page, zqRegCandidate& candidate, bool* made);
