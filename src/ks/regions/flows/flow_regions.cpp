#include "ks/regions/flows/flow_regions.h"

#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/flows/flow_relations.h"
#include "ks/regions/region_candidate.h"

namespace {

bool CutBesideFlow(zqRegionPage& page, zqRegCandidate& flow) {
  constexpr int32_t kSeparable = 75;
  zqRegCandidate* parent = GetFlowParent(page, flow);
  if (parent == nullptr || flow.lineCount >= parent->lineCount) return false;
  const zqFlowSeparation separation = CalcFlowSepartionConf(page, flow, *parent);

  InitCutPoints(page, false);
  const auto cutAt = [&](int32_t position, int32_t sure, zqCutPlace place) {
    zqSegm gap;
    int32_t index = -1;
    if (sure >= kSeparable && parent->alongGaps.GetParentSegm(position, &gap, &index))
      AddCutPoint(page, false, *parent, index, sure, place);
  };
  const zqSegm width = zqAxes{AreLinesHorizontal(page, *parent)}.Column(flow.complex.BoundRect());
  cutAt(width.start - 1, separation.before, zqCutAtEnd);
  cutAt(width.end + 1, separation.after, zqCutAtStart);

  bool made = false;
  page.status = MakeAllCuts(page, false, *parent, parent->state, &made);
  if (page.status != zqStatusOK || !made) return false;
  for (zqRegCandidate& candidate : zqCandidates(page.complexList.get())) {
    if (candidate.parentNumb == parent->number) candidate.columnNumb = page.nextColumnNumber++;
  }
  return true;
}

}  // namespace

int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = 0;
  if (PossibleDoublePage(page, true) || page.flowList->GetCount() < 2) return page.status;
  for (zqListElement *e = page.flowList->Head(), *next; e != nullptr && page.status == zqStatusOK; e = next) {
    next = e->Next();
    zqRegCandidate& flow = CandidateOf(e);
    if (flow.IsDisabled() || !CutBesideFlow(page, flow)) continue;
    page.flowList->Delete(e);
    ++*converted;
  }
  return page.status;
}

void AttachTxtlinesToFinalRegs(zqRegionPage& page) {
  std::unordered_map<int32_t, zqRegCandidate*> regions;
  for (zqRegCandidate& region : zqCandidates(page.regionList.get())) regions.emplace(region.number, &region);
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree()) continue;
    const auto region = regions.find(line.regionNumb);
    line.regCandidate = region != regions.end() ? region->second : nullptr;
  }
}
