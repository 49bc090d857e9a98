#pragma once
#include "ks/regions/region_page.h"

// The final regions, tables and figures, and which lies in which.

int16_t CreateFinalList(zqRegionPage& page);
void MoveRegToFinalList(zqRegionPage& page, zqListElement* element);
int32_t MoveLayersToFinalList(zqRegionPage& page, zqList* list);
/// Joins regions that continue each other, or corrects the numbers of the columns, or both.
int16_t Interpreter(zqRegionPage& page, bool reconnect, bool columns);
/// Regions and figures that overlap give way to each other on the way.
int16_t CreateHierarchy(zqRegionPage& page);
void ClearHierarchy(zqRegionPage& page);
int16_t FindHierParents(zqRegionPage& page);
void MakeHierLevels(zqRegionPage& page);
int16_t MakeFiguresList(zqRegionPage& page);
/// Candidates that are not disabled.
int32_t CountValidRegions(const zqList* list, bool withHeaderFooter);
/// -1 at the head of the page, 1 at its foot, in reading direction.
int32_t InsideHeaderFooterMargin(const zqRegionPage& page, const zqRect& rect);
void MarkHeaderFooter(const zqRegionPage& page, zqRegCandidate& candidate);
