#pragma once
#include <cstddef>
#include <vector>

#include "foundation/rect.h"
#include "ks/regions/region_page.h"

// What the rules about text in figures ask of a figure and of its lines.

bool IsPicture(const zqGraphicElem* part);
/// Without the text.
zqRect DrawnPartOf(const zqGraphicElem& figure);

bool HasFigureLine(const zqGraphicElem& figure, const zqTxtLn& line);
std::vector<zqTxtLn*> LinesOf(zqRegionPage& page, const zqGraphicElem& figure);

ptrdiff_t WordsIn(const zqTxtLn& line);
/// Not only numbers and signs.
bool HasWord(const zqTxtLn* line);
/// Four words or more.
bool ReadsLikeSentence(const zqTxtLn& line);
/// Of the lines in a figure those that are no labels. Where most words stand in paragraphs with a sentence,
/// these are text, and the rest as well unless it is in more places.
std::vector<zqTxtLn*> TextAmongLabels(const std::vector<zqTxtLn*>& lines);
