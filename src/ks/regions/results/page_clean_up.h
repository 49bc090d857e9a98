#pragma once
#include "ks/regions/region_page.h"

// What is left on the page finds a home, and the results are handed on.

int16_t PageCleanUp(zqRegionPage& page);
/// The container that suits an object best, and how well: 100 when it lies in it. Null without a choice.
zqCSO* FindBestParent(const zqRegionPage& page, const std::vector<zqCSO*>& homes, zqCSO* object,
                      int32_t* score);
void ReleasePage(zqRegionPage& page);
void RemoveDependentsFromList(zqRegionPage& page, zqList* list);
