#pragma once
#include "ks/regions/region_page.h"

// A long flow that has a frame or a tinted block for itself is very likely a region of its own.

/// The graphSupport of such a flow; from this value on a flow counts as one.
inline constexpr int32_t zqBoxedFlow = 90;

/// Answers how many flows it has marked.
int32_t MarkGraphicSupportedFlows(zqRegionPage& page);
