#pragma once

class zqGraphicElem;
struct zqRect;
struct zqRegionPage;

/// Makes decoration of frames and rules that only set text apart, as in a form or round a notice.
void SetTextFramesAside(zqRegionPage& page);
/// Whether a rule or arrow near a box leads to it, as in a diagram.
bool LeadsTo(const zqGraphicElem& line, const zqRect& box);
