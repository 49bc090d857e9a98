#include "ks/regions/captions/captions.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/captions/caption_text.h"
#include "ks/regions/captions/column_captions.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/figures/surroundings.h"
#include "ks/regions/graphics/text_relation.h"

namespace {

/// A page with less text has nothing to tell a caption from.
constexpr int32_t kFewestTextLines = 16;
constexpr int32_t kCaptionKinds = zqGrImage | zqGrOther | zqGrFigure | zqGrDifficult;
/// Both sides of a figure that can have a caption, in line sizes.
constexpr int64_t kSmallestFigure = 8;
constexpr int32_t kMostRowsOfSecondCaption = 2;
constexpr int32_t kMostRowsOfStackedCaptions = 31;

using Figures = std::vector<zqGraphicElem*>;

/// Makes a flow of the selected lines of another; null when there are none.
zqRegCandidate* SplitOffFlow(zqRegionPage& page, const zqRegCandidate& flow, zqTxtLnSelector selector) {
  zqRegCandidate* piece = nullptr;
  if (MakeRegAndPutInList(page, page.flowList.get(), selector, &piece, false) != zqStatusOK ||
      piece == nullptr)
    return nullptr;
  piece->parentNumb = flow.number;
  for (zqTxtLn& line : LinesBetween(page, piece->firstLine, piece->lastLine)) {
    if (std::exchange(line.mark, -1) == piece->number) line.flowNumb = piece->number;
  }
  return piece;
}

/// The captions of figures that stand one above the other chain into one flow; it is cut at each figure.
void SplitMulticaptionFlow(zqRegionPage& page, zqRegCandidate& flow, const Figures& figures) {
  constexpr int32_t kBeforeCut = 1;
  const zqAxes axes = AxesOf(flow.commonOrientation);
  OneDSet cuts;
  for (const zqGraphicElem* figure : figures) {
    const zqSegm height = axes.Flow(figure->rect);
    if (RectsOverlap(figure->rect, flow.complex.BoundRect()) && flow.crossGaps.Contains(height))
      cuts += height;
  }
  if (cuts.Count() == 0) return;

  zqTxtLnSelector selector;
  selector.flowNumb = flow.number;
  selector.firstLine = flow.firstLine;
  selector.lastLine = flow.lastLine;
  selector.mark = kBeforeCut;
  for (const zqSegm& cut : cuts) {
    bool any = false;
    for (zqTxtLn& line : LinesBetween(page, flow.firstLine, flow.lastLine)) {
      const bool before =
          line.flowNumb == flow.number && segm::Middle(axes.Flow(line.CombinedFrame())) <= cut.end;
      line.mark = before ? kBeforeCut : -1;
      any |= before;
    }
    if (!any) continue;
    zqRegCandidate* piece = SplitOffFlow(page, flow, selector);
    if (piece == nullptr) break;
    piece->origin = zqRegFigureText;
  }
  selector.mark = -1;
  if (SplitOffFlow(page, flow, selector) == nullptr) return;
  flow.state = zqRegDisabled;
  flow.origin = zqRegFigureText;
}

/// A figure from margin to margin, and ordinary text after it.
bool PagewidePair(zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& flow) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  return segm::Covers(axes.Column(figure.FreeSpace()), axes.Column(page.pageRect)) &&
         IsPagewide(page, figure.rect, false, true) && IsPagewide(page, flow.complex.BoundRect(), true, true);
}

/// Whether it stands under the figure by three quarters.
bool FollowsFigure(const zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& flow,
                   int32_t maxDistance) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect& box = flow.complex.BoundRect();
  const int32_t distance = figure.EffectiveDistFromEdgeToRect(page.pageOrientation, zqDirBottom, box);
  const int32_t mayOverlap = flow.lineBands <= 1 ? page.minLineSize / 4 : page.minLineSize - 1;
  return distance <= maxDistance && distance >= -mayOverlap &&
         axes.FlowSize(box) <= axes.FlowSize(figure.rect) &&
         axes.Column(box).OverlapSize(axes.Column(figure.rect)) >= zqScaled(axes.ColumnSize(box), 3, 4);
}

/// The photographer's name, turned along a side of the picture.
bool RunsAlongFigure(const zqRegionPage& page, const zqGraphicElem& figure, const zqRegCandidate& flow,
                     int32_t maxDistance) {
  constexpr int32_t kBeside = 90;  // percent of its length
  constexpr int32_t kMostRows = 2;
  if (page.pageOrientation != zqOrientUpright || flow.lineBands > kMostRows ||
      !IsSideways(flow.commonOrientation))
    return false;
  const zqRect& box = flow.complex.BoundRect();
  const int32_t gap =
      figure.DistFromEdgeToRect(flow.commonOrientation == zqOrientCCW ? zqDirLeft : zqDirRight, box);
  return figure.rect.YProj().Contains(box.YProj(), kBeside) && gap >= -(page.minLineSize / 4) &&
         gap <= maxDistance / 2;
}

/// The element of the flow list with the only flow that can be the figure's caption; null when there is none,
/// or a second.
zqListElement* FindPotentialCaptionFlow(const zqRegionPage& page, const zqGraphicElem& figure,
                                        int32_t maxDistance) {
  zqListElement* found = nullptr;
  for (zqListElement* e = page.flowList != nullptr ? page.flowList->Head() : nullptr; e != nullptr;
       e = e->Next()) {
    const zqRegCandidate& flow = CandidateOf(e);
    if (flow.IsDisabled() || flow.lineBands > zqMostCaptionRows) continue;
    if (flow.commonOrientation == page.pageOrientation ? !FollowsFigure(page, figure, flow, maxDistance)
                                                       : !RunsAlongFigure(page, figure, flow, maxDistance))
      continue;
    if (found != nullptr) return nullptr;
    found = e;
  }
  return found;
}

/// The flow that begins with the first text after the figure, at most two lines away, if it is a caption.
zqListElement* FindCaption(zqRegionPage& page, const zqGraphicElem& figure, int32_t lineSize) {
  int32_t edge = 0, distance = 0;
  if (!CheckTextBelow(page, figure, edge, distance, page.pageOrientation) || distance > 2 * int64_t{lineSize})
    return nullptr;
  zqListElement* found = FindPotentialCaptionFlow(page, figure, distance);
  if (found == nullptr || PagewidePair(page, figure, CandidateOf(found)) ||
      GraphicSeparatesTheseElements(page, figure.rect, CandidateOf(found).complex.BoundRect(),
                                    AxesOf(page.pageOrientation).horizontal, &figure) ||
      IsNoCaption(page, CandidateOf(found)))
    return nullptr;
  return found;
}

/// Answers how many lines went; the flow is then gone.
int32_t TakeCaption(zqRegionPage& page, zqGraphicElem& figure, zqListElement* flow) {
  const int32_t moved = MoveFlowTextToFigure(page, CandidateOf(flow), figure);
  if (moved == 0) return 0;
  GraphicsToTextRelation(page, &figure);
  page.flowList->Delete(flow);
  figure.grType = zqGrFigure;
  figure.captionLineCount += moved;
  return moved;
}

int32_t AttachCaptionOf(zqRegionPage& page, zqGraphicElem& figure, int32_t lineSize) {
  zqListElement* flow = FindCaption(page, figure, lineSize);
  if (flow == nullptr) return 0;
  const bool oneRow = CandidateOf(flow).lineBands <= 1;
  int32_t moved = TakeCaption(page, figure, flow);
  if (moved == 0) return 0;
  const int32_t gutters = RectObstructsSeparators(page, figure.rect, page.pageSeparators);
  if (gutters > 0) figure.figureOrigin = zqFigCaptioned;
  // Across two columns a single row may be the picture's credit, with the caption after it.
  if (oneRow && gutters == 1) {
    flow = FindCaption(page, figure, lineSize);
    if (flow != nullptr && CandidateOf(flow).lineBands <= kMostRowsOfSecondCaption)
      moved += TakeCaption(page, figure, flow);
  }
  return moved;
}

/// For the figures that overlap the region; with null for all.
int32_t AttachRegionCaptions(zqRegionPage& page, const zqRegCandidate* region, const Figures& figures) {
  if (region != nullptr && region->commonOrientation != page.pageOrientation) return 0;
  const int32_t lineSize =
      region != nullptr && region->avgThickness != 0 ? region->avgThickness : page.avgLineSize;
  int32_t moved = 0;
  for (zqGraphicElem* figure : figures) {
    if (!figure->IsPrincipal() || figure->captionLineCount != 0 || figure->figureOrigin == zqFigLargeFrame ||
        (region != nullptr && !RectsOverlap(figure->rect, region->complex.BoundRect())))
      continue;
    moved += AttachCaptionOf(page, *figure, lineSize);
  }
  return moved;
}

}  // namespace

int32_t AttachCaptions(zqRegionPage& page, zqList* regions) {
  if (page.textLineCount < kFewestTextLines || page.flowList == nullptr || page.flowList->GetCount() == 0 ||
      !IsQuarterTurn(page.pageOrientation))
    return 0;
  Figures figures;
  bool any = false;
  for (zqGraphicElem& element : Principals(page)) {
    if (!element.ContainsSubType(kCaptionKinds)) continue;
    any = true;
    if (ShorterSide(element.rect) >= kSmallestFigure * page.avgLineSize) figures.push_back(&element);
  }
  if (!any) return 0;

  // The flows from the first that has been split on were all seen before.
  std::vector<zqRegCandidate*> flows;
  for (zqRegCandidate& flow : zqCandidates(page.flowList.get())) {
    if (flow.origin == zqRegFigureText) break;
    if (!flow.IsDisabled() && flow.commonOrientation == page.pageOrientation && flow.headerFooter == 0 &&
        flow.lineBands > 1 && flow.lineBands <= kMostRowsOfStackedCaptions)
      flows.push_back(&flow);
  }
  for (zqRegCandidate* flow : flows) SplitMulticaptionFlow(page, *flow, figures);

  if (regions == nullptr) return AttachRegionCaptions(page, nullptr, figures);
  if (regions->GetCount() == 0) return 0;
  int32_t moved = 0;
  for (const zqRegCandidate& region : zqEnabledCandidates(regions))
    moved += AttachRegionCaptions(page, &region, figures);
  return moved + AttachCaptionsAcrossColumns(page);
}

bool CheckTextBelow(const zqRegionPage& page, const zqGraphicElem& figure, int32_t& edge, int32_t& distance,
                    int32_t orientation) {
  const auto side = orientation == zqOrientUpright ? &zqRect::bottom
                    : orientation == zqOrient180   ? &zqRect::top
                    : orientation == zqOrientCCW   ? &zqRect::right
                                                   : &zqRect::left;
  edge = distance = 0;
  if (figure.FreeSpace().*side == page.pageRect.*side) return false;
  edge = figure.FreeSpace().*side;
  const int64_t forward = int64_t{edge} - figure.rect.*side;
  distance = zqClampCoord(side == &zqRect::bottom || side == &zqRect::right ? forward : -forward);
  return true;
}
