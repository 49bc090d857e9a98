#include "ks/regions/flows/boxed_flows.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/region_candidate.h"

namespace {

/// Shorter flows, and candidates of fewer lines, are left to the cuts.
constexpr int32_t kLong = 16;

}  // namespace

zqFlowCounts CountGraphicSupportedFlows(const zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kMarginInLineHeights = 4;
  zqFlowCounts counts;
  if (candidate.lineCount < kLong || page.flowList->GetCount() < 2) return counts;
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const zqRect bounds = candidate.complex.BoundRect();
  const zqSegm core = Widened(axes.Column(bounds), -Times(candidate.avgThickness, kMarginInLineHeights));
  for (const zqRegCandidate& flow : zqEnabledCandidates(page.flowList.get())) {
    const zqRect& rect = flow.complex.BoundRect();
    if (!RectsOverlap(rect, bounds)) continue;
    const bool spans = flow.graphSupport >= zqBoxedFlow && segm::Covers(axes.Column(rect), core);
    ++(!bounds.Contains(rect, 100) ? counts.outside : spans ? counts.spanningBoxed : counts.others);
  }
  return counts;
}

void ReinforceGraphicSupportedFlows(zqRegionPage& page) {
  constexpr int32_t kNearlyARule = 80;  // evidence
  for (txtProjProp& row : page.yGapProps) {
    if (row.flowBreak == 100) row.graphSeparator = kNearlyARule;
  }
}
