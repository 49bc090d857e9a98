#pragma once
#include <span>

#include "ks/regions/region_page.h"

// Figures and the columns of the page.

/// Marks and counts the figures that lie across separators of the page. first, which may be null, receives
/// the first of them.
int32_t FindFiguresAcrossColumns(zqRegionPage& page, const zqList* candidates, zqListElement** first);
/// Elements of these kinds that fill a column get the number of the nearest region in it.
void AttachFiguresToColumns(zqRegionPage& page, int32_t typeMask, int32_t& count);
/// Whether a drawing of many parts fills a column of the document; passes out its stretch of that column.
bool IsColumnSizeFigure(const zqRegionPage& page, const zqGraphicElem& element, zqRect& columnRect);
/// Whether a likely gutter of the page runs through the room between two figures side by side.
bool RunsGutterThrough(const zqRegionPage& page, const zqRect& room);
/// How many separators the rectangle straddles, somewhere between their ends.
int32_t RectObstructsSeparators(const zqRegionPage& page, const zqRect& rect,
                                std::span<const zqColSepar> separators);
