#include "ks/regions/flows/flow_regions.h"

#include <map>
#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_regions.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/flows/flow_relations.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"

namespace {

bool CutBesideFlow(zqRegionPage& page, zqRegCandidate& flow) {
  constexpr int32_t kSeparable = 75;
  zqRegCandidate* parent = GetFlowParent(page, flow);
  if (flow.IsDisabled() || parent == nullptr || flow.lineCount >= parent->lineCount) return false;
  const zqAxes axes{AreLinesHorizontal(page, *parent)};
  const zqSegm width = axes.Column(flow.complex.BoundRect());
  // Above or below a drawing, columns are found later, with this.
  for (const zqGraphicElem& element : PayloadsOf<zqGraphicElem>(page.graphicList.get()))
    if (segm::Overlap(axes.Column(element.rect), width)) return false;
  const zqFlowSeparation separation = CalcFlowSepartionConf(page, flow, *parent);

  InitCutPoints(page, false);
  const auto cutAt = [&](int32_t position, int32_t sure, zqCutPlace place) {
    zqSegm gap;
    int32_t index = -1;
    if (sure >= kSeparable && parent->alongGaps.GetParentSegm(position, &gap, &index))
      AddCutPoint(page, false, *parent, index, sure, place);
  };
  cutAt(width.start - 1, separation.before, zqCutAtEnd);
  cutAt(width.end + 1, separation.after, zqCutAtStart);

  bool made = false;
  page.status = MakeAllCuts(page, false, *parent, parent->state, &made);
  if (page.status != zqStatusOK || !made) return false;
  for (zqRegCandidate& candidate : zqCandidates(page.complexList.get()))
    if (candidate.parentNumb == parent->number) candidate.columnNumb = page.nextColumnNumber++;
  return true;
}

}  // namespace

int16_t ConvertSeparableFlowColumnsIntoRegions(zqRegionPage& page) {
  if (PossibleDoublePage(page, true) || page.flowList->GetCount() < 2) return page.status;
  int32_t number = page.nextColumnNumber;
  for (zqListElement *e = page.flowList->Head(), *next; e != nullptr && page.status == zqStatusOK; e = next) {
    next = e->Next();
    if (CutBesideFlow(page, CandidateOf(e))) page.flowList->Delete(e);
  }
  // Later cuts may part what stands before the columns of earlier ones.
  const zqAxes axes = AxesOf(page.pageOrientation);
  std::multimap<int32_t, zqRegCandidate*> columns;
  zqRect all;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.columnNumb < number) continue;
    columns.emplace(axes.Column(candidate.complex.BoundRect()).start, &candidate);
    all.Enclose(candidate.complex.BoundRect());
  }
  zqSegm room = axes.Column(page.pageRect);
  for (auto at = columns.begin(), next = at; at != columns.end(); at = next) {
    zqRegCandidate& column = *at->second;
    column.columnNumb = number++;
    room.end = ++next != columns.end() ? next->first : axes.Column(page.pageRect).end;
    MarkFiguresAndTablesInsideCol(page, axes.Rect(room, axes.Flow(all)), axes, column.columnNumb);
    room.start = axes.Column(column.complex.BoundRect()).end;
  }
  return page.status;
}

void AttachTxtlinesToFinalRegs(zqRegionPage& page) {
  std::unordered_map<int32_t, zqRegCandidate*> regions;
  for (zqRegCandidate& region : zqCandidates(page.regionList.get())) regions.emplace(region.number, &region);
  for (zqTxtLn& line : page.lines)
    if (line.IsFree()) line.regCandidate = regions[line.regionNumb];
}
