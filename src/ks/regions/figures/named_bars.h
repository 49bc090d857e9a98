#pragma once
#include <vector>

#include "ks/regions/region_page.h"

/// Whether the bar of a chart may look so: a solid box, or a slim one that passes for a rule, if a thick one.
bool MayBeBar(const zqRegionPage& page, const zqCSO& object);

/// The bars of a chart, and the texts beside or below them that name each.
struct zqNamedBars {
  std::vector<zqGraphicElem*> drawn;  ///< the principal elements that have the bars
  std::vector<int32_t> names;         ///< lines
};

std::vector<zqNamedBars> FindNamedBars(const zqRegionPage& page);
