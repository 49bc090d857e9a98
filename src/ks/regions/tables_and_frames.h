#pragma once
#include "ks/regions/region_page.h"

// What "Find Frames" has found before.

int16_t ExtractTables(zqRegionPage& page);
/// A frame round a drawing becomes a figure. Text in a frame becomes a framed region, which
/// "InitializeComplexList" takes as it is when directions mix.
int16_t InitFrames(zqRegionPage& page);
/// Whether a frame holds lines of several directions. They count as lines of the most frequent one.
bool MixedFramesExist(const zqRegionPage& page);
/// The extents along the lines of the main text, which is not in frames or doubtful tables; its valleys part
/// the columns. Passes out how many lines were taken, and how many the selector picks in any orientation;
/// both may be null.
int16_t MakeDominantTextXHist(zqRegionPage& page, const zqTxtLnSelector& selector, zqHistogram& histogram,
                              int32_t* counted, int32_t* all);
