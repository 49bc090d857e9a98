#pragma once
#include "ks/regions/region_page.h"

// Labels, numbers at axes and other text that is part of a figure. All counts are of lines that no figure had
// before; force takes lines from other figures too.

/// For the principal elements of these kinds. Candidates of regions, which may be null, go as a whole when
/// all their lines lie in a figure.
int32_t AttachTextLinesToAllFigures(zqRegionPage& page, zqList* elements, int32_t kindMask, bool force,
                                    zqList* regions);
/// The lines in the figure, or in rect when that is given.
int32_t AttachTextLinesToThisFigure(zqRegionPage& page, zqGraphicElem& figure, bool force,
                                    const zqRect* rect = nullptr);
/// The line leaves its region, and brings its drawn bullet along. False when there is no such line.
bool AttachOneTextLineToFigure(zqRegionPage& page, zqGraphicElem& figure, int32_t lineIndex, int32_t& count);
