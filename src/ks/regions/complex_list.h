#pragma once
#include "ks/regions/region_page.h"

// The first candidates of a page, one for each direction of its text.

int16_t InitializeComplexList(zqRegionPage& page);
int32_t CountHomogeneousParts(zqRegionPage& page, zqUniformPart** first);
int16_t InitOrientedRegions(zqRegionPage& page, zqUniformPart& part);
/// Whether the part's lines have an area for themselves; passes it out.
bool IsContinuousRegion(zqRegionPage& page, const zqUniformPart& part, zqComplex& area);
/// Cuts off what another part's rectangle takes, where that costs the part no line.
bool EdgeRectRemoved(zqRegionPage& page, const zqUniformPart& part, zqComplex& area, const zqRect& rect);
int16_t InitNonContinuousRegs(zqRegionPage& page, const zqUniformPart& part);
int16_t CopyFramedRegsToComplexList(zqRegionPage& page, const zqUniformPart& part);
void MergeEmbeddedParts(zqRegionPage& page);
void ReconnectAdjacentParts(zqRegionPage& page);
/// A single large slanted line over other text is a stamp and stands apart, and so does a level word behind
/// several lines.
void ExtractStampLayers(zqRegionPage& page);
