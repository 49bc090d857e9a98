#pragma once
#include "ks/regions/region_page.h"

// How a figure and a region that touch each other stand: over it, round it, or poking into it.

/// Whether the figure really lies over the candidate's text. useOutline judges by its outline in any case.
bool FigOverlapsReg(zqRegionPage& page, zqGraphicElem& figure, const zqRegCandidate& candidate,
                    bool useOutline);
/// 50 to 90 when a large figure wraps round a tall text, else 0. Passes out how much of the text it covers.
int32_t L_ShapedFigureAroundTextReg(const zqRegionPage& page, const zqComplex& figureArea,
                                    const zqRegCandidate& candidate, int32_t& percent);
/// Passes out how much of the text is covered, and on how many sides it reaches the figure's bounds.
bool L_ShapedFigureAroundComplex(const zqRegionPage& page, const zqComplex& figureArea,
                                 const zqComplex& textArea, int32_t& percent, int32_t& sides);
/// Whether the area fills more than 60 percent of its bounds; passes out how much.
bool ComplexIsCompact(const zqComplex& area, int32_t& percent);
/// A figure that fills more of its bounds, or has more of itself in those of a text, does not just poke into
/// it. Percent.
inline constexpr int32_t zqMostCompactnessToPoke = 70, zqMostInsideToPoke = 80;
/// Above this answer of L_ShapedFigureAroundTextReg, or of the next, the figure is taken to do so.
inline constexpr int32_t zqWrapsOrPokes = 60;
/// 90 when the figure only pokes into the candidate's bounds, 5 when most of it lies there; passes out that
/// share, and with wantRest what it leaves of the bounds.
int32_t FigurePenetratesTextReg(const zqRegionPage& page, const zqComplex& figureArea,
                                const zqRegCandidate& candidate, int32_t& percent, bool wantRest,
                                zqComplex& rest);
/// The lines of a candidate, or with null of all regions, that lie in the figure's outline by half.
int32_t TextlinesInsideFigure(zqRegionPage& page, zqGraphicElem& figure, const zqRegCandidate* candidate);
bool IsRegionEasilyDetachableFromFigure(const zqGraphicElem& figure, const zqRegCandidate& candidate);
/// Answers how many of the selected lines went; a failure is left in the page's status. A candidate that
/// loses its last line is disabled.
int32_t MoveTextIntoFigure(zqRegionPage& page, zqRegCandidate& candidate, zqGraphicElem& figure,
                           const zqTxtLnSelector& selector);
