/*
 * Moves short flows that cross a gutter between columns into the figure across columns that they
 * follow. The flows over each inner gutter are tested against those figures, and a match may first
 * join pictures that stand in one row over the same caption. The number of such figures is kept in
 * the page and the first one is handed along, so both must be found before a flow is tested.
 */
#include "ks/regions/captions/column_captions.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/captions/caption_text.h"
#include "ks/regions/captions/captions.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/figure_merging.h"

namespace {

// Counts only the lines the figure already has, not those a flow would add: with 3 it still
// qualifies, with 4 it is full.
bool IsPictureWithRoomForCaption(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kFullCaption = 4;  // lines
  return element.captionLineCount < kFullCaption && ItIsBigImage(page, element);
}

/// Whether the box holds the very first text after the figure.
bool IsNextText(const zqRegionPage& page, const zqGraphicElem& figure, const zqRect& box) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  // The free space must end exactly where the text starts, so that nothing else lies between. With
  // a line size of 200 the text may begin up to 400 from the figure.
  const zqSegm free = axes.Flow(figure.FreeSpace()), text = axes.Flow(box);
  return text.DistFrom(axes.Flow(figure.rect)) <= 2 * int64_t{page.avgLineSize} &&
         (ReadsBackwards(page.pageOrientation) ? free.start == text.end : free.end == text.start);
}

/// The figure across columns whose caption the flow is, or null. first is the first such figure.
zqGraphicElem* FlowLooksLikeCaption(const zqRegionPage& page, const zqRegCandidate& flow,
                                    zqListElement* first) {
  constexpr int32_t kUnderFigure = 30;  // percent of its width
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect& box = flow.complex.BoundRect();
  // Counts down the figures across columns, so the walk ends at the last of them and not at the
  // end of the list.
  int32_t left = page.spanningFigureCount;
  for (zqListElement* e = first; e != nullptr && left > 0; e = zqGraphicElem::NextPrincipal(e)) {
    zqGraphicElem& figure = *zqGraphicElem::Of(e);
    if (!figure.IsPrincipal() || !figure.spansColumns) continue;
    --left;
    if (figure.grType == zqGrFigure && IsPictureWithRoomForCaption(page, figure) &&
        IsNextText(page, figure, box) && axes.Column(figure.rect).Contains(axes.Column(box), kUnderFigure) &&
        !GraphicSeparatesTheseElements(page, figure.rect, box, axes.horizontal, nullptr) &&
        !IsNoCaption(page, flow))
      return &figure;
  }
  return nullptr;
}

/// A caption that runs on under other pictures of the same row makes one figure of them all.
int32_t CombineFlowWithFigures(zqRegionPage& page, const zqRegCandidate& flow, zqGraphicElem& figure) {
  constexpr int32_t kMostOfIt = 51, kSameRow = 95, kOverCaption = 20;  // percent
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm caption = axes.Column(flow.complex.BoundRect());
  // A caption from 0 to 1000 under a figure from 0 to 400 has only 40 percent there: enough to be
  // matched, too little to belong to this figure alone, so its neighbours are tried.
  if (axes.Column(figure.rect).Contains(caption, kMostOfIt)) return MoveFlowTextToFigure(page, flow, figure);
  for (zqGraphicElem& other : Principals(page)) {
    // Read anew on each pass, as a merge may have changed the figure. The test runs both ways: a
    // picture of 900 inside a row of 1000 fails, because it covers only 90 percent of the row.
    const zqSegm row = axes.Flow(figure.rect), height = axes.Flow(other.rect);
    if (&other == &figure || (other.grType != zqGrImage && other.grType != zqGrFigure) ||
        !IsPictureWithRoomForCaption(page, other) || !row.Contains(height, kSameRow) ||
        !height.Contains(row, kSameRow) || !caption.Contains(axes.Column(other.rect), kOverCaption) ||
        GraphicSeparatesTheseElements(page, other.rect, figure.rect, axes.horizontal, nullptr))
      continue;
    int32_t labels = 0;
    // A failed merge ends the search, but the caption still goes to the figure.
    if (DoFigureMerging(page, other, figure, labels) != zqStatusOK) break;
  }
  return MoveFlowTextToFigure(page, flow, figure);
}

}  // namespace

int32_t AttachCaptionsAcrossColumns(zqRegionPage& page) {
  if (page.pageSeparators.empty()) return 0;
  zqListElement* first = nullptr;
  page.spanningFigureCount = FindFiguresAcrossColumns(page, page.complexList.get(), &first);
  if (page.spanningFigureCount == 0 || !IsQuarterTurn(page.pageOrientation)) return 0;
  int32_t moved = 0;
  for (const zqColSepar& separator : page.pageSeparators) {
    // Separators at a border or without a valley have no gutter to test.
    if (separator.borderSide != 0 || separator.valley == 0) continue;
    const zqRect gutter = AxesOf(page.pageOrientation).Rect(separator.position, separator.extent);
    for (const zqRegCandidate& flow : zqEnabledCandidates(page.flowList.get())) {
      if (flow.commonOrientation != page.pageOrientation || flow.lineBands > zqMostCaptionRows ||
          !RectsOverlap(flow.complex.BoundRect(), gutter))
        continue;
      if (zqGraphicElem* figure = FlowLooksLikeCaption(page, flow, first))
        moved += CombineFlowWithFigures(page, flow, *figure);
    }
  }
  return moved;
}
