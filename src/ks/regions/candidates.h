#pragma once
#include "ks/regions/region_page.h"

// Lines are picked by selectors and made into region candidates.

/// Makes a candidate of the lines that the selector picks; null when there are none. attach gives it the
/// lines. In the table list it is the selector's rectangle instead, and always takes its lines.
int16_t MakeRegAndPutInList(zqRegionPage& page, zqList* list, zqTxtLnSelector& selector, zqRegCandidate** out,
                            bool attach);
int16_t MakeNewRegion(zqRegionPage& page, const zqRect& rect, int32_t orientation,
                      std::unique_ptr<zqRegCandidate>& out);
int16_t AddRegToList(zqRegionPage& page, zqList* list, std::unique_ptr<zqRegCandidate> candidate);
int16_t CalcRegProperties(zqRegionPage& page, zqRegCandidate& candidate, zqTxtLnSelector& selector);
int32_t CalcAlignment(const zqHistogram& histogram, int32_t total, int32_t* left, int32_t* right);
/// Moves the lines of one candidate into another and disables it. The outlines are joined, by rectangle or
/// as they touch.
int16_t CombineRegns(zqRegionPage& page, zqRegCandidate& kept, zqRegCandidate& absorbed, bool asRect);
int32_t SelectTxtLinesForReg(zqRegionPage& page, int32_t mark, const zqTxtLnSelector& selector,
                             int32_t* first, int32_t* last, zqRect* bounds);
bool SelectTextlineFromArray(const zqRegionPage& page, int32_t index, const zqTxtLnSelector& selector);
int32_t CountSelectedTxtLines(const zqRegionPage& page, const zqTxtLnSelector& selector,
                              int32_t* first = nullptr, int32_t* last = nullptr);
int32_t CountAttachedTxtLines(const zqRegionPage& page, const zqGraphicElem& element);
int16_t EvalSubregionYProjs(zqRegionPage& page, bool vertical, const zqTxtLnSelector& selector, OneDSet* out);
int16_t MakeRegXHistogram(zqRegionPage& page, const zqRegCandidate& candidate, zqHistogram& histogram,
                          const zqTxtLnSelector* extra = nullptr);
int32_t AttachTextLinesToReg(zqRegionPage& page, int32_t number, const zqTxtLnSelector& selector);
void AttachTextLinesToFrameReg(zqRegionPage& page, int32_t number, const zqTxtLnSelector& selector);
bool AreLinesHorizontal(const zqRegionPage& page, const zqRegCandidate& candidate);
bool AreLinesHorizontal(int32_t orientation, int32_t writingMode);
/// The picked lines, sorted by position.
std::vector<tlRef> MakeTextLineRefs(const zqRegionPage& page, const zqTxtLnSelector& selector);
/// -1, 0 or 1. The first line says in which direction; turned lines go from left to right.
int CmpLines(const tlRef& a, const tlRef& b);

// For other callers.
int32_t DetachTextLinesFromFrameReg(zqRegionPage& page, int32_t number);
