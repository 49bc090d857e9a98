#pragma once
#include "ks/regions/region_page.h"

// The outline of a figure: the area by which it takes text lines, meets regions and joins other figures.

/// A rectangle where no text is near, else the shapes of the components without their holes. Measures the
/// figure against the text again on the way. A figure with a caption keeps the outline that it has.
int16_t CalcFigureOutline(zqRegionPage& page, zqGraphicElem& figure);
/// The rectangles in the shapes of an element and its components; passes out the most in one component.
int32_t TestGraphicComponents(const zqGraphicElem& element, int32_t& maxRects);
/// The shapes of an element and its components. One of more than limit rectangles counts as its bounds.
int16_t CombineKidsRects(zqRegionPage& page, const zqGraphicElem& element, zqComplex& shapes, int32_t limit);
/// Blocks with text on them take in the drawings that touch them.
int16_t ExtendWhtTxtFigures(zqRegionPage& page);
/// Whether the element is, or holds, a picture of more than 8 by 8 units: average line sizes, unless given.
bool ItIsBigImage(const zqRegionPage& page, const zqGraphicElem& element);
/// The area in which text lines belong to the figure.
void MakeComplexToMatch(const zqRegionPage& page, zqGraphicElem& figure, zqComplex& match);
/// For other callers: shrinks the outline to the drawings, after the text has left the figure.
void ContractFigure(zqRegionPage& page, zqGraphicElem* figure);
/// 0 to 100; for large numbers it may fall one short.
int32_t SafePercentCalc(int64_t part, int64_t whole);
