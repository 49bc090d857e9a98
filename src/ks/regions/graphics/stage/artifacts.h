#pragma once
#include <vector>

#include "ks/regions/region_page.h"
#include "model/cso_types.h"

// Graphics that are no content go into artifacts, or are marked so that later steps leave them alone.

/// Takes out crop marks, and what lies beyond the page, on its edge or round all of it.
int16_t FilterOutArtifacts(zqRegionPage& page);
/// Marks the rules that bound the page's content on up to three sides; answers how many.
int32_t MarkApparentArtifacts(zqRegionPage& page);
/// At the end of the page: what no figure or region has taken is decoration.
int16_t ConvertToArtifacts(zqRegionPage& page);

/// Moves the objects of the elements and of their components into one artifact at the head of the page.
int16_t PutIntoArtifact(zqRegionPage& page, const std::vector<zqGraphicElem*>& elements, zqArtType kind);

// For other callers.
/// The same for the element at one place of the list, which moves on; with remove the element is destroyed.
int16_t ConvertGrElemWithComponentsIntoArtifact(zqRegionPage& page, zqArtType kind, zqListElement*& place,
                                                bool remove);
/// Makes one element of the graphics that are drawn round each annotation; answers the number of merges.
int32_t MarkAnnotFrames(zqRegionPage& page);
