#pragma once
#include "ks/regions/region_page.h"

// When the figures of a page stand: what else belongs in them, and what does not.

/// Loose drawings that lie wholly in a figure become part of it.
int16_t MergeEnclosedGraphics(zqRegionPage& page);
/// Text in figures that is no label becomes regions of its own (what_is_drawn.h tells which). Answers whether
/// any did.
bool MakeRegionsOfFigureText(zqRegionPage& page);
