#pragma once
#include "ks/regions/region_page.h"

// A long flow that has a frame or a tinted block for itself is very likely a region of its own.

/// The graphSupport of such a flow; from this value on a flow counts as one.
inline constexpr int32_t zqBoxedFlow = 90;

/// Answers how many flows it has marked.
int32_t MarkGraphicSupportedFlows(zqRegionPage& page);

/// The flows that meet a candidate; all 0 for a short one.
struct zqFlowCounts {
  int32_t spanningBoxed = 0;  ///< in a box, and as wide as the candidate
  int32_t others = 0;         ///< the rest of those that lie in it
  int32_t outside = 0;        ///< those that reach out of it
};
zqFlowCounts CountGraphicSupportedFlows(const zqRegionPage& page, const zqRegCandidate& candidate);
/// Gaps of page.yGapProps at which flows surely break count nearly as if a rule lay in them.
void ReinforceGraphicSupportedFlows(zqRegionPage& page);
