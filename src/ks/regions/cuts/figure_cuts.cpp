/*
 * Settles how figures and candidates share the page, in three separate passes over the principal
 * graphics. One notes the text that lies on text boxes, one subtracts large figures that stand
 * across column gutters from the candidates under them, and one moves turned text into the figure
 * beside it. The passes work on the page's own lists and lines. The first two leave a failure in
 * page.status and stop there, while the third answers how many lines it moved.
 */
#include "ks/regions/cuts/figure_cuts.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_overlap.h"
#include "ks/regions/figures/surroundings.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

namespace {

// The outline comes first; the stored location serves only where no outline was set. Callers test
// the number of rectangles in the result, as either one may have several.
const zqComplex& AreaOf(zqGraphicElem& element) {
  return element.outline.IsEmpty() ? *element.GetLocationPtr() : element.outline.GetComplex();
}

// A graphic that crosses 5 lines and covers 1 of them only in part fails, because its edge would
// divide that line. One that crosses no line fails too.
bool CoversWholeLinesOnly(const zqGraphicElem& element) {
  return element.crossedLineCount > 0 && element.partlyCoveredLineCount == 0;
}

/// Replaces the candidates that the rectangle divides by their pieces.
int16_t SubtractOverlappingFigureFromRegions(zqRegionPage& page, const zqRect& figure) {
  // A piece grows over its underlined lines, and may meet the figure again; it is not cut a second time.
  const int32_t firstPiece = page.nextRegionNumber;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.number >= firstPiece || !(candidate.complex & figure)) continue;
    // The subtraction works on a copy, so a candidate that yields no pieces keeps its area and
    // stays in the list as it was.
    zqComplex rest = candidate.complex;
    page.status = rest -= figure;
    if (page.status != zqStatusOK) break;
    const std::vector<zqComplex> pieces = FewPiecesOf(rest);
    if (pieces.empty()) continue;

    zqTxtLnSelector selector = SelectorFor(candidate);
    zqRegCandidate* made = nullptr;
    for (const zqComplex& piece : pieces) {
      selector.SetComplexToCheck(&piece, kHalfInside);
      page.status = MakeRegAndPutInList(page, page.complexList.get(), selector, &made, true);
      if (page.status != zqStatusOK) return page.status;
      if (made == nullptr) continue;
      made->parentNumb = candidate.number;
    }
    if (made != nullptr) {
      RetireCandidate(page, candidate);
    } else {
      // It stays with the lines that no piece took, and must not be cut by the rows of the others.
      selector = SelectorFor(candidate);
      page.status = CalcRegProperties(page, candidate, selector);
    }
  }
  return page.status;
}

/// Whether lines of other candidates stand between a figure and a candidate beside it.
bool TextStandsBetween(const zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& figure,
                       zqAxes axes) {
  const zqRect& bounds = candidate.complex.BoundRect();
  const zqSegm own = axes.Column(bounds), other = axes.Column(figure);
  if (segm::Meet(own, other)) return false;
  zqTxtLnSelector selector;
  selector.checkMode = 0;
  // The strip runs from the near side of the figure to the far side of the candidate. With the
  // figure at 100 to 400 and the candidate at 450 to 480 it is 400 to 480. It therefore takes in
  // the candidate itself, whose lines are left out by their region number below.
  selector.rectToCheck = axes.Rect(
      own.start > other.end ? zqSegm(other.end, own.end) : zqSegm(own.start, other.start), axes.Flow(bounds));
  return std::ranges::any_of(LinesNear(page, selector.rectToCheck), [&](int32_t i) {
    return page.lines[static_cast<size_t>(i)].regionNumb != candidate.number &&
           SelectTextlineFromArray(page, i, selector);
  });
}

bool IsLabelOf(const zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& figure) {
  constexpr int32_t kReachInTypeSizes = 4;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect& bounds = candidate.complex.BoundRect();
  // The reach grows with the smallest type of the candidate. For type 20 high it is 80, so a
  // figure at 100 to 400 looks for labels from 20 to 480, and a figure whose longer side is under
  // 80 takes none.
  const int32_t reach = Times(candidate.minFontHeight, kReachInTypeSizes);
  if (!segm::Overlap(axes.Flow(bounds), axes.Flow(figure))) return false;
  if (LongerSide(figure) < reach) return false;
  zqRect near = axes.Rect(Widened(axes.Column(figure), reach), axes.Flow(figure));
  near.ClipTo(page.cso->m_visRect);
  return near.Contains(bounds, kHalfInside) && !TextStandsBetween(page, candidate, figure, axes);
}

int32_t AttachNonDominantRegsToThisFigure(zqRegionPage& page, zqGraphicElem& figure,
                                          const std::vector<zqRegCandidate*>& turned) {
  int32_t moved = 0;
  for (zqRegCandidate* candidate : turned) {
    // The vector is gathered once for all figures, so a candidate may have been disabled on behalf
    // of an earlier figure. Its pointers must stay valid until the last figure is done.
    if (candidate->IsDisabled() || !IsLabelOf(page, *candidate, figure.rect)) continue;
    zqTxtLnSelector selector;
    selector.regionNumb = candidate->number;
    moved += MoveTextIntoFigure(page, *candidate, figure, selector);
  }
  return moved;
}

}  // namespace

int16_t ExtractBackgroundedFigures(zqRegionPage& page) {
  for (zqGraphicElem& box : zqPrincipals(page.graphicList.get())) {
    if (box.grType != zqGrTextBox) continue;
    if (CoversWholeLinesOnly(box)) {
      const zqComplex& area = AreaOf(box);
      zqTxtLnSelector selector;
      selector.checkMode = 0;
      if (area.GetNumberOfEntries() > 1) {
        selector.SetComplexToCheck(&area, 0);
      } else {
        selector.rectToCheck = area.IsEmpty() ? box.rect : area.BoundRect();
      }
      zqRegCandidate* text = nullptr;
      page.status = MakeRegAndPutInList(page, page.backgroundList.get(), selector, &text, false);
      if (page.status != zqStatusOK) break;
    }
    // The box changes its type even when it covers no whole lines and nothing was noted. Only a
    // failure above leaves it a text box.
    box.grType = zqGrArtifact;
  }
  return page.status;
}

int16_t ExtractObstructingBigFigures(zqRegionPage& page) {
  constexpr uint64_t kPartOfPage = 16;
  if (page.pageSeparators.empty() || page.complexList->GetCount() == 0) return zqStatusOK;
  for (zqGraphicElem& figure : zqPrincipals(page.graphicList.get())) {
    // A figure that covers every line of the page would leave nothing to stand beside it, so it
    // cuts nothing.
    if (!figure.IsGrFigure() || !CoversWholeLinesOnly(figure) || figure.crossedLineCount == page.LineCount())
      continue;
    // The subtraction takes a single rectangle, so figures with a stepped or divided area are
    // passed over.
    if (AreaOf(figure).GetNumberOfEntries() != 1) continue;
    const zqRect rect = AreaOf(figure).BoundRect();
    // On a page of 1600 by 2000 the least area is 200000, which a figure of 400 by 500 just
    // reaches.
    if (rect.Area() < page.pageRect.Area() / kPartOfPage || page.textRect.Contains(rect, 100)) continue;
    figure.obstructedSeparators = RectObstructsSeparators(page, rect, page.pageSeparators);
    if (figure.obstructedSeparators == 0 || IsPagewide(page, rect, true, false)) continue;
    figure.spansColumns = true;
    if (SubtractOverlappingFigureFromRegions(page, rect) != zqStatusOK) break;
  }
  return page.status;
}

int32_t AttachNonDominantRegsToFigures(zqRegionPage& page) {
  // On a level page slanted text counts as turned, which brings the slanted labels of an axis into their
  // chart.
  std::vector<zqRegCandidate*> turned;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    // The test works both ways: on a turned page it is the level text that is gathered.
    if (IsLevel(candidate.commonOrientation) != IsLevel(page.pageOrientation)) turned.push_back(&candidate);
  }
  int32_t moved = 0;
  for (zqGraphicElem& figure : zqPrincipals(page.graphicList.get())) {
    if (figure.IsGrFigure()) moved += AttachNonDominantRegsToThisFigure(page, figure, turned);
  }
  return moved;
}
