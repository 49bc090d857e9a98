#pragma once
#include "ks/regions/region_page.h"

// What stands round a figure or a frame.

/// Numbers of lines round a rectangle.
struct zqLinesAround {
  int32_t above = 0, below = 0, left = 0, right = 0;
  int32_t aboveLeft = 0, aboveRight = 0, belowLeft = 0, belowRight = 0;
};

/// Where the free lines in the outer candidate stand to the inner one; those inside it are not counted.
zqLinesAround EnclosedRegsRelations(const zqRegionPage& page, const zqRegCandidate& outer,
                                    const zqRegCandidate& inner);
/// Whether no text, and no graphics, stand beside the rectangle; each is only looked for when asked.
bool IsPagewide(zqRegionPage& page, const zqRect& rect, bool checkText, bool checkGraphics);
