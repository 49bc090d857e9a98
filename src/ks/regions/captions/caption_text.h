#pragma once
#include "ks/regions/region_page.h"

// How a flow that was found to be a caption becomes part of its figure.

/// The figure grows over the lines. Answers how many of them had no figure before.
int32_t MoveFlowTextToFigure(zqRegionPage& page, const zqRegCandidate& flow, zqGraphicElem& figure);
/// Whether the lines that a selector picks under a figure begin the text that follows there.
bool IsNoCaption(const zqRegionPage& page, const zqTxtLnSelector& text);
bool IsNoCaption(const zqRegionPage& page, const zqRegCandidate& flow);
/// Whether a rule runs between two rectangles, along lines that are horizontal or not.
bool GraphicSeparatesTheseElements(const zqRegionPage& page, const zqRect& a, const zqRect& b,
                                   bool horizontal, const zqGraphicElem* ignore);
/// Disables a candidate that has no line left, and tells whether it did.
bool DisableEmptyRegion(const zqRegionPage& page, zqRegCandidate& candidate);
bool DisableEmptyRegion(const zqRegionPage& page, zqList* list, int32_t number);
