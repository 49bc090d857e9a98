#pragma once
#include "ks/regions/region_page.h"

// Text in frames, which waits in the framed list, is taken out of the candidates of the complex list.

int16_t ProcessFramedRegs(zqRegionPage& page);
/// Replaces a candidate that has nothing but framed text by one candidate for each frame.
int16_t SplitRegIntoSetOfFramedRegs(zqRegionPage& page, zqRegCandidate& candidate, bool* done);
/// Cuts a candidate round the first frame that spans it in one direction.
int16_t SeparateRegionByRegSizeFrames(zqRegionPage& page, zqRegCandidate& candidate, bool* done);
/// The bounds of a candidate's rows and columns; unset without lines.
zqRect GetRegTextRect(const zqRegCandidate& candidate);
