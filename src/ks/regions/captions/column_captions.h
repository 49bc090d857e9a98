#pragma once
#include "ks/regions/region_page.h"

/// The caption of a picture across columns often runs over the gutter too, and so lies in no column. Answers
/// how many lines went into figures.
int32_t AttachCaptionsAcrossColumns(zqRegionPage& page);
