#pragma once
#include <algorithm>
#include <span>
#include <vector>

#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/region_page.h"

// The few words that all rules about figures and captions use.

/// The lines that lie in the element wholly, in part, or in one of its holes.
inline int32_t CoveredLineCount(const zqGraphicElem& element) {
  return element.crossedLineCount + element.partlyCoveredLineCount + element.enclosedLineCount;
}
/// Widens the range of the figure's lines to this record.
inline void NoteLineOfFigure(zqGraphicElem& figure, int32_t line) {
  figure.firstLine = figure.firstLine < 0 ? line : std::min(figure.firstLine, line);
  figure.lastLine = std::max(figure.lastLine, line);
}
/// The records in a range, which may be unset.
std::span<zqTxtLn> LinesBetween(zqRegionPage& page, int32_t first, int32_t last);

/// What the element's own object paints.
const zqComplex& VisibleShape(const zqGraphicElem& element);

/// Lets the selector ask for this share of a line in the area; a rectangle is asked as one.
void SetAreaToCheck(zqTxtLnSelector& selector, const zqComplex& area, int32_t percent);
