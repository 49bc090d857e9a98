#pragma once
#include "ks/regions/region_page.h"

// What happens when the regions, tables and figures of a page stand, one file each.

/// Lines that no region, table or figure has taken go to the final region that they touch most.
int16_t CatchFugitiveLines(zqRegionPage& page);

// When the figures of a page stand: what else belongs in them, and what does not.

/// Loose drawings that lie wholly in a figure become part of it.
int16_t MergeEnclosedGraphics(zqRegionPage& page);
/// Text in figures that is no label becomes regions of its own (what_is_drawn.h tells which). Answers whether
/// any did.
bool MakeRegionsOfFigureText(zqRegionPage& page);

// The results become objects in the page's tree.

int16_t CreateEmptyCSOs(zqRegionPage& page);
bool CreateRegion(zqRegionPage& page, zqRegCandidate& candidate);
int16_t FillUpCSOs(zqRegionPage& page);
/// A form XObject is judged as a picture, by its bounds. When it was taken for decoration but draws text,
/// which may be all that the page has, it becomes a figure instead.
int16_t KeepFormsWithText(zqRegionPage& page);
int16_t RemoveEmptyRegs(zqRegionPage& page);

// What is left on the page finds a home, and the results are handed on.

int16_t PageCleanUp(zqRegionPage& page);
/// The container that suits an object best, and how well: 100 when it lies in it. Null without a choice.
zqCSO* FindBestParent(const zqRegionPage& page, const std::vector<zqCSO*>& homes, zqCSO* object,
                      int32_t* score);
void ReleasePage(zqRegionPage& page);
void RemoveDependentsFromList(zqRegionPage& page, zqList* list);
