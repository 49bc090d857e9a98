#include "ks/regions/flows/boxed_flows.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "model/obj_iter.h"

namespace {

/// Shorter flows, and candidates of fewer lines, are left to the cuts.
constexpr int32_t kLong = 16;

/// The flow that lies in the rectangle, when no other touches it.
zqRegCandidate* RectOwnsThisFlow(const zqRegionPage& page, const zqRect& rect) {
  zqRegCandidate* owned = nullptr;
  for (zqRegCandidate& flow : zqEnabledCandidates(page.flowList.get())) {
    const zqRect& bounds = flow.complex.BoundRect();
    if (!RectsOverlap(bounds, rect)) continue;
    if (owned != nullptr || !rect.Contains(bounds, 100)) return nullptr;
    owned = &flow;
  }
  return owned;
}

}  // namespace

int32_t MarkGraphicSupportedFlows(zqRegionPage& page) {
  if (page.flowList->GetCount() < 2) return 0;
  int32_t count = 0;
  const auto mark = [&](const zqRect& box, bool again) {
    zqRegCandidate* flow = RectOwnsThisFlow(page, box);
    if (flow == nullptr || flow->lineBands < kLong || (!again && flow->graphSupport >= zqBoxedFlow)) return;
    flow->graphSupport = zqBoxedFlow;
    ++count;
  };
  // Tinted blocks have left the graphics by now.
  zqObjBag_It<zqCSO> artifacts(*page.cso, zqTypeArtifact);
  while (zqCSO* artifact = artifacts++) {
    zqCSO* block = artifact->FirstKid();
    if (block != nullptr && block->Next() == nullptr && block->IsOfType(zqTypeRect))
      mark(block->m_visRect, true);
  }
  for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (element.grType == zqGrTextBox || element.grType == zqGrFrame) mark(element.rect, false);
  }
  return count;
}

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
