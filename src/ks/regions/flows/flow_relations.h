#pragma once
#include "ks/regions/region_page.h"

// How a flow stands to the candidate that holds it, and to the other flows there.

/// The first candidate of the complex list in whose outline the flow lies; null when there is none.
zqRegCandidate* GetFlowParent(const zqRegionPage& page, const zqRegCandidate& flow);
/// The other flows with this parent.
std::vector<const zqRegCandidate*> SiblingFlows(const zqRegionPage& page, const zqRegCandidate& flow,
                                                const zqRegCandidate& parent);

/// Whether the flow's usual type size is also its largest or its smallest, or nearly.
bool HasOneMainSize(const zqRegCandidate& flow);

/// How surely a flow is a column of its own, on the side where its lines begin and on that where they end.
struct zqFlowSeparation {
  int32_t before = 0;
  int32_t after = 0;
};
/// Judges by type size, distance and the step of the rows.
zqFlowSeparation CalcFlowSepartionConf(const zqRegionPage& page, const zqRegCandidate& flow,
                                       const zqRegCandidate& parent);

// For other callers: the lines that two candidates share.

/// Something for the lines of two candidates: those of the first alone, of the second alone, and of both.
template <class T>
struct zqShared {
  T onlyFirst{};
  T onlySecond{};
  T both{};
};
/// Counts the lines that lie in the outlines.
zqShared<int32_t> RegnsRelation(const zqRegionPage& page, const zqRegCandidate& a, const zqRegCandidate& b);
/// Counts the lines that carry the numbers.
zqShared<int32_t> CompareRegionToFlow(const zqRegionPage& page, const zqRegCandidate& region,
                                      const zqRegCandidate& flow);
/// Makes an outline, as a candidate in no list, of each of the three groups that has lines.
int16_t OverlapRegs(const zqRegionPage& page, const zqRegCandidate& a, const zqRegCandidate& b,
                    zqShared<std::unique_ptr<zqRegCandidate>>& out);
