#pragma once

struct zqRegionPage;

/// Makes decoration of frames and rules that only set text apart, as in a form or round a notice.
void SetTextFramesAside(zqRegionPage& page);
