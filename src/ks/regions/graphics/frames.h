#pragma once
#include "ks/regions/region_page.h"

class zqElemIndex;

// Ties the frames and ruling lines that earlier sources have found to the elements that draw them.

/// One element for each barcode, each decoration of a text line and each disabled ruling line.
void UtilizeOrthogLines(zqRegionPage& page);
/// Merges the elements that lie in the rectangle into one of this kind; null when there are none. Who asks
/// for many rectangles brings an index.
zqGraphicElem* ProcessUncoveredFrameBeam(zqRegionPage& page, const zqRect& rect, int32_t grType,
                                         zqElemIndex* index = nullptr);
/// One element for each frame: a figure, a frame, or an artifact when it goes round much of the page.
int16_t GrabAllFramesComponents(zqRegionPage& page);
/// Whether a stroked path round whole lines of text is a frame, whatever its shape.
bool IrregularFrameDetected(const zqRegionPage& page, const zqGraphicElem& element);
/// Adds those to the page's frames.
int16_t SaveNewFramesAsPageFrames(zqRegionPage& page);
