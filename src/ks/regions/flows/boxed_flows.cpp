#include "ks/regions/flows/boxed_flows.h"

#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "model/obj_iter.h"

namespace {

/// Shorter flows are left to the cuts.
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

void MarkBoxedFlows(zqRegionPage& page) {
  if (page.flowList->GetCount() < 2) return;
  const auto mark = [&](const zqRect& box) {
    zqRegCandidate* flow = RectOwnsThisFlow(page, box);
    if (flow != nullptr && flow->lineBands >= kLong) flow->boxed = true;
  };
  // Tinted blocks have left the graphics by now.
  zqObjBag_It<zqCSO> artifacts(*page.cso, zqTypeArtifact);
  while (zqCSO* artifact = artifacts++) {
    zqCSO* block = artifact->FirstKid();
    if (block != nullptr && block->Next() == nullptr && block->IsOfType(zqTypeRect)) mark(block->m_visRect);
  }
  for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (element.grType == zqGrTextBox || element.grType == zqGrFrame) mark(element.rect);
  }
}
