#pragma once
#include "ks/regions/region_page.h"

// Which region a figure stands in.

/// How a figure lies over the regions of a list.
struct zqTextIntersection {
  int32_t count = 0;                 ///< regions that it overlaps
  zqRegCandidate* region = nullptr;  ///< when that is one
  int64_t area = 0;                  ///< of all overlaps
  int32_t maxThickness = 0;          ///< the shorter side of the thickest
  bool beyondText = false;           ///< a large figure that stands mostly beside the page's text
  int32_t withLines = 0;             ///< regions that have lines in the figure
};

/// True as well when the figure overlaps no region.
bool NegligibleIntersectionWithText(zqRegionPage& page, zqGraphicElem& figure, const zqList* regions,
                                    zqTextIntersection& overlap);
/// The final region that holds the figure, or null. Without keepInset a large picture at the side of a wide
/// text stands on its own.
zqRegCandidate* FindFigureParent(zqRegionPage& page, zqGraphicElem& figure, bool keepInset);
