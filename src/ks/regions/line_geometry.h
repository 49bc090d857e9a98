#pragma once
#include <array>

#include "ks/regions/region_page.h"

class zqOutline;

// Where text lines lie against an area, and what surrounds a rectangle. A line counts with its visible
// rectangle; an area that holds it exactly has it inside.

bool IsLineInside(const zqRect& area, zqCSO& line);
bool IsLineInside(const zqRect& area, const zqTxtLn& line);
bool IsLineInside(const zqComplex& area, zqCSO& line);
bool IsLineInside(const zqComplex& area, const zqTxtLn& line);
bool IsLineInside(zqOutline& area, zqCSO& line);
/// How much of the line's rectangle the area covers.
int64_t LineOverlapArea(const zqRect& area, zqCSO& line);
int64_t LineOverlapArea(const zqComplex& area, zqCSO& line);
int64_t LineOverlapArea(const zqComplex& area, const zqTxtLn& line);

/// Whether the glyphs of some line reach into the area with more than their descenders.
bool OverlappingLineFound(zqRegionPage& page, const zqRect& area);
bool OverlappingLineFound(zqRegionPage& page, const zqComplex& area);

/// Tells every working candidate whether there is text, and whether there are graphics, above and below it.
void CheckAboveAndBelow(zqRegionPage& page);

/// What is nearest to a rectangle in each direction. Distances and line numbers are -1 where there is
/// nothing; across a corner the larger of the two gaps counts.
struct zqVicinity {
  enum Sector { kAboveLeft, kAbove, kAboveRight, kLeft, kItself, kRight, kBelowLeft, kBelow, kBelowRight };
  using Numbers = std::array<int32_t, 9>;
  static constexpr Numbers kNothing{-1, -1, -1, -1, -1, -1, -1, -1, -1};

  std::array<zqGraphicElem*, 9> graphic{};
  Numbers graphicDist = kNothing;  ///< 0 also for one that sticks out of the rectangle
  Numbers line = kNothing;
  Numbers lineDist = kNothing;  ///< lines that overlap the rectangle do not count
};
zqVicinity CheckVicinity(const zqRegionPage& page, const zqRect& rect);
