#pragma once
#include "ks/regions/region_page.h"

// A frame holds a drawing with its labels, or ordinary text. The first kind becomes a figure.

/// Whether it is a rule from side to side of the frame. Short ones pass for drawings elsewhere, but here they
/// part the cells of a small table.
bool PartsFrame(const zqGraphicElem& element, const zqRect& frame);
/// Frames inside other frames become figures at once, and leave the list of frames.
int16_t ReclassifyEnclosedFrames(zqRegionPage& page);
/// Whether the frame holds a figure. Passes out the lines inside it and on its ring, where it gets to count.
bool EvalGraphicsInsideFrame(zqRegionPage& page, const zqComplex& frame, int32_t& linesInside,
                             int32_t& linesOnRing);
/// Merges the elements in the frame into one figure; null when there are none, or running text among them.
int16_t ConvertFrameIntoFigure(zqRegionPage& page, const zqComplex& frame, zqGraphicElem*& figure);
int16_t ConvertAllGraphicsInsideToFigure(zqRegionPage& page, const zqRect& rect, zqGraphicElem*& figure);
/// The same for a figure whose outline is still to be found. Bullets stay with their lines. Passes out how
/// many elements were merged into the first, and the rectangle round all.
zqGraphicElem* MergeAllInside(zqRegionPage& page, const zqRect& rect, bool rectIsOutline, int32_t& merged,
                              zqRect& bounds);
/// Ruled structures that look more like forms or drawings than like tables become figures, and leave the
/// page's tablePrototypes.
int16_t ConvertDenseIrregularStructsToFigures(zqRegionPage& page, int32_t& count);

/// The free lines in a rectangle, by how they run.
struct zqFrameText {
  struct Group {
    int32_t count = 0;
    zqHistogram x, y;
  };
  Group same;   ///< as the text of the page
  Group other;  ///< at right angles to it
  Group none;
  int32_t Total() const { return same.count + other.count + none.count; }
};
zqFrameText EvaluateTextInsideFrame(const zqRegionPage& page, const zqRect& rect);
/// For other callers: whether the rectangle holds just one line, which fills more than half of it; passes out
/// how many it holds.
bool IrregularTextInsideFrame(const zqRegionPage& page, const zqRect& rect, int32_t& count);
