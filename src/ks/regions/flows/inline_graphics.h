#pragma once
#include "ks/regions/region_page.h"

// Graphics that are judged by the text round them.

/// Scores small graphics by how much they stand in a line like a character. Answers how many reach
/// page.inlineThreshold.
int32_t EvaluateInlineGraphics(zqRegionPage& page);
