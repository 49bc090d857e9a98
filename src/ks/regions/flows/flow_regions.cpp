#include "ks/regions/flows/flow_regions.h"

#include <algorithm>
#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/flows/boxed_flows.h"
#include "ks/regions/flows/flow_relations.h"
#include "ks/regions/region_candidate.h"

namespace {

/// Offers each live flow to convert, and takes those out of the list for which it answers true.
template <class Convert>
int32_t ConvertFlows(zqRegionPage& page, Convert convert) {
  int32_t converted = 0;
  if (page.flowList->GetCount() < 2) return 0;
  for (zqListElement *e = page.flowList->Head(), *next; e != nullptr && page.status == zqStatusOK; e = next) {
    next = e->Next();
    zqRegCandidate& flow = CandidateOf(e);
    if (flow.IsDisabled() || !convert(flow)) continue;
    page.flowList->Delete(e);
    ++converted;
  }
  return converted;
}

// --- Lifting a flow out of its parent

/// The parent of a flow that may be lifted out of it; null for others. A parent gives up one flow only.
zqRegCandidate* ParentOfConvertible(const zqRegionPage& page, const zqRegCandidate& flow) {
  if (flow.complex.GetNumberOfEntries() != 1 || !HasOneMainSize(flow)) return nullptr;
  zqRegCandidate* parent = GetFlowParent(page, flow);
  if (parent == nullptr || parent->origin == zqRegLiftedFlow || parent->origin == zqRegAroundFlow)
    return nullptr;
  return flow.lineCount < parent->lineCount ? parent : nullptr;
}

/// Replaces the parent by the flow and what lies round it, when each line clearly belongs to one of the two.
bool SplitAlongFlow(zqRegionPage& page, zqRegCandidate& parent, const zqRegCandidate& flow) {
  zqTxtLnSelector inFlow, around;
  inFlow.regionNumb = around.regionNumb = parent.number;
  inFlow.flowNumb = flow.number;
  inFlow.rectToCheck = flow.complex.BoundRect();
  inFlow.checkMode = 0;
  const int32_t flowLines = CountSelectedTxtLines(page, inFlow, nullptr, nullptr, nullptr);
  if (flowLines == 0 || flowLines == parent.lineCount) return false;
  zqComplex restArea = parent.complex;
  page.status = restArea -= inFlow.rectToCheck;
  if (page.status != zqStatusOK) return false;
  around.SetComplexToCheck(&restArea, 0);
  if (flowLines + CountSelectedTxtLines(page, around, nullptr, nullptr, nullptr) != parent.lineCount)
    return false;

  zqRegCandidate *lifted = nullptr, *rest = nullptr;
  page.status = MakeRegAndPutInList(page, page.complexList.get(), inFlow, &lifted, true);
  if (page.status == zqStatusOK)
    page.status = MakeRegAndPutInList(page, page.complexList.get(), around, &rest, true);
  if (page.status != zqStatusOK) return false;
  if (lifted == nullptr || rest == nullptr) {
    if (zqRegCandidate* half = lifted != nullptr ? lifted : rest) {
      HandOverLines(page, *half, parent.number);
      half->state = zqRegDisabled;
    }
    return false;
  }
  lifted->origin = zqRegLiftedFlow;
  lifted->state = zqRegFinal;
  rest->origin = zqRegAroundFlow;
  lifted->parentNumb = rest->parentNumb = parent.number;
  RetireCandidate(page, parent);
  return true;
}

// --- Flows that are columns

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

int16_t ConvertGrBlockSupportedFlowsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = 0;
  if (!IsQuarterTurn(page.pageOrientation)) return page.status;
  *converted = ConvertFlows(page, [&page](const zqRegCandidate& flow) {
    zqRegCandidate* parent = flow.graphSupport >= zqBoxedFlow ? ParentOfConvertible(page, flow) : nullptr;
    return parent != nullptr && SplitAlongFlow(page, *parent, flow);
  });
  return page.status;
}

int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page, int32_t* converted) {
  *converted = 0;
  if (PossibleDoublePage(page, true)) return page.status;
  *converted = ConvertFlows(page, [&page](zqRegCandidate& flow) { return CutBesideFlow(page, flow); });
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
