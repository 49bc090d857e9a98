#pragma once
#include <functional>
#include <vector>

#include "ks/regions/region_page.h"

// How a graphic lies among the text lines, which tells a figure from a frame, a background or a decoration.

/// Counts the lines that the element overlaps, covers and encloses, finds the free space round it, and notes
/// on each line which element covers it most. Every step that makes or reshapes an element calls it; null is
/// allowed. withLines receives the element's rectangle with the lines that it overlaps.
void GraphicsToTextRelation(zqRegionPage& page, zqGraphicElem* element, zqRect* withLines = nullptr);
/// The lines forget which element covers them.
void ClearTextFigureOverlapFlags(zqRegionPage& page);

/// The line without its descenders.
zqRect BodyOf(const zqTxtLn& line);
/// The numbers of the records whose object may touch the rectangle, ascending; from an index that is made
/// once for the page.
std::vector<int32_t> LinesNear(const zqRegionPage& page, const zqRect& rect);
/// Whether one of these passes the test; quick when many do.
bool AnyLineNear(const zqRegionPage& page, const zqRect& rect,
                 const std::function<bool(const zqTxtLn&)>& test);
/// The records that a selector with a rectangle picks, ascending. Looks only at those near the rectangle.
std::vector<int32_t> SelectLinesInRect(const zqRegionPage& page, const zqTxtLnSelector& selector);
/// How many lines, of those that no figure or table has, lie in the rectangle with this share; 0 is any part.
int32_t CountLinesInRect(const zqRegionPage& page, const zqRect& rect, int32_t percent);
