#pragma once
#include "ks/structure/headings/paragraph_index.h"

/// Slides, sheets and books of recipes have a title on each page. One that is too long for its line was
/// shrunk, and is no lower for it: it gets the size of the others, by which headings are told and ranked.
void LevelPageTitles(const zqParagraphIndex& index);
