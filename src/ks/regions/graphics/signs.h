#pragma once
#include "ks/regions/graphics/elements.h"

/// Whether a small drawing stands free in a row of short texts as a word would, such as a tick or an arrow in
/// the cell of a table. Such signs make no drawing of the words beside them.
bool StandsForWord(const zqRegionPage& page, const zqElemIndex& index, const zqGraphicElem& element);
