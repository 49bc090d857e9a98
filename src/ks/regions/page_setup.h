#pragma once
#include "ks/regions/region_page.h"

// What the page is like before anybody looks for regions: its lines, their sizes and directions, its ruling
// lines.

int16_t InitPage(zqRegionPage& page);
int16_t MakeTextLineArray(zqRegionPage& page);
int16_t EvaluateLineArray(zqRegionPage& page);
int32_t SmoothExtraneousText(zqRegionPage& page);
int16_t GetPageInfo(zqRegionPage& page);
/// Counts a turned word that no figure has taken, amid text that runs beside it, as upright: by itself it
/// would tear the lines of that text apart. True when there are any.
bool CountLabelsAmidTextAsUpright(zqRegionPage& page);
void InitPageParts(zqRegionPage& page);
/// Writing modes from -1 to 11, orientations from -1 to 5, where -1 sums up all; null for others.
zqUniformPart* GetPagePart(zqRegionPage& page, int32_t writingMode, int32_t orientation);
zqUniformPart* GetPagePart(zqRegionPage& page, const zqRegCandidate& candidate);
int16_t MakeHomogeneousParts(zqRegionPage& page);
