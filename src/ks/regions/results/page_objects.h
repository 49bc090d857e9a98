#pragma once
#include "ks/regions/region_page.h"
#include "model/obj_list.h"

class zqOutline;

// The results become objects in the page's tree.

int16_t CreateEmptyCSOs(zqRegionPage& page);
bool CreateRegion(zqRegionPage& page, zqRegCandidate& candidate);
int16_t FillUpCSOs(zqRegionPage& page);
void MoveRegTextlinesIntoCSO(const zqRegionPage& page, const zqRegCandidate& candidate,
                             zqObjList<zqCSO>& objects);
/// The kids of the page that lie in the outline by half, and the boxes that touch it.
void SelectKidCSOs(const zqRegionPage& page, const zqOutline& outline, int32_t orientation, uint32_t include,
                   uint32_t exclude, bool byRect, zqObjList<zqCSO>& objects);
int16_t RemoveEmptyRegs(zqRegionPage& page);
