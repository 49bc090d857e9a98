#pragma once
#include "ks/regions/region_page.h"

// Graphic elements and candidates against the page's ruling lines.

/// By size alone: zqGrVertLine, zqGrHorzLine or zqGrOther.
int32_t GraphLineAbsSizeTest(const zqRegionPage& page, const zqRect& rect);
/// The same, but only what lies in a ruling line is a line. One that sits on a ruling line and is fat in the
/// middle is zqGrHorzArrow or zqGrVertArrow, and gets that bit.
int32_t GraphLinePreTest(const zqRegionPage& page, zqGraphicElem& element);

/// Whether ruling lines span the candidate both ways, and one runs in one of the page's internalSeparators.
bool RegionHeldTogetherByOrthogLines(zqRegionPage& page, zqRegCandidate& candidate);
/// The plain ruling lines that are still in force.
int32_t CountGraphicBeams(const zqRegionPage& page);
/// The border of a picture separates nothing: disables its lines, and answers how many. Without rolesKnown
/// the two may come in any order, and need not be border and picture at all.
int32_t DisableFrameOrthLines(zqRegionPage& page, const zqGraphicElem& frame, const zqGraphicElem& image,
                              bool rolesKnown);
/// An image, or a figure that began as one.
bool IsPhoto(const zqGraphicElem& element);
/// One stroked rectangle without a fill, as is drawn round a picture.
bool IsBareRectangle(const zqGraphicElem& element);

// For other callers.
/// Projects the plain ruling lines of one direction that overlap the rectangle, on the y axis or the x axis.
int16_t OrthogLinesProjSegms(zqRegionPage& page, bool vertical, bool yProj, const zqRect& rect, OneDSet& set);
