/*
 * Settles, one pass after another, which class every principal graphic element ends with. The
 * passes share no result but the elements themselves: each reads the grType that earlier ones left
 * and may overwrite it, so their order in CertifyFigures matters. Undecided elements first become
 * figures, text boxes or artifacts, then pieces of one object are merged, and only then are
 * figures weeded out that are really rules, frames or drawings tangled with text. Errors travel
 * through page.status, and the last step hands on whether merging changed anything.
 */
#include "ks/regions/figures/steps.h"

#include <unordered_map>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/flows/flow_regions.h"
#include "ks/regions/graphics/ruling_lines.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/graphic.h"

namespace {

/// Several rules that were combined, and are together still no more than a rule along the text.
void DemoteThinFigureToLine(const zqRegionPage& page, zqGraphicElem& element) {
  // A combined element 320 long may be at most 10 thick to count as a rule, since 32 * 10 <= 320;
  // at 11 it keeps its class.
  constexpr int64_t kLengthPerThickness = 32;
  if (element.grType != zqGrFigure || element.componentCount <= 1 || !IsQuarterTurn(page.pageOrientation))
    return;
  const zqAxes axes = AxesOf(page.pageOrientation);
  if (element.csoType == (axes.horizontal ? zqTypeHorizontalLine : zqTypeVerticalLine) &&
      kLengthPerThickness * axes.FlowSize(element.rect) <= axes.ColumnSize(element.rect))
    element.grType = axes.horizontal ? zqGrHorzLine : zqGrVertLine;
}

// zqGrFrame is not in the list, so SettleClasses can pass frames on to ProcessGrFrame.
bool KeepsItsClass(const zqGraphicElem& element) {
  constexpr int32_t kSettled[] = {zqGrBackground, zqGrVertLine, zqGrHorzLine, zqGrBox,
                                  zqGrTextBox,    zqGrBullet,   zqGrArtifact, zqGrDifficult};
  return element.IsGrFigure() || std::ranges::find(kSettled, element.grType) != std::end(kSettled);
}

/// A watermark: a single picture under many lines, across the gutter.
bool IsImageBehindColumns(const zqRegionPage& page, const zqGraphicElem& element) {
  constexpr int32_t kFewLines = 8;
  return element.grType == zqGrOther && element.csoType == zqTypeImage && element.componentCount == 1 &&
         element.overlappedLineCount > kFewLines && element.figureOrigin == zqFigPlain &&
         element.headerFooterSide == 0 && element.columnNumber < 0 &&
         RectObstructsSeparators(page, element.rect, page.pageSeparators) > 0;
}

/// A frame is decoration, unless its own drawing reaches inside and nothing else stands there.
void ProcessGrFrame(zqRegionPage& page, const zqElemIndex& index, zqGraphicElem& frame) {
  constexpr uint64_t kLeastAreaDrawnInside = 32;
  GraphicsToTextRelation(page, &frame);
  zqComplex inside;
  inside.Set(frame.rect);
  // An outline with a single entry is not subtracted: if that entry were the whole rectangle,
  // nothing would be left inside to test.
  if (frame.outline.GetComplex().GetNumberOfEntries() > 1) inside -= frame.outline.GetComplex();

  // Classes are read as they stand at this moment of the loop in SettleClasses, so elements
  // visited before the frame already count with their new class.
  const bool framesFigure = std::ranges::any_of(index.Near(frame.rect), [&](zqGraphicElem* other) {
    const bool figureLike = other->IsFigureOrBlock() || other->grType == zqGrTextBox ||
                            other->grType == zqGrDifficult || other->grType == zqGrFrame;
    return other != &frame && figureLike && (*other->GetLocationPtr() & inside);
  });
  // The areas are simply added up, so a spot covered by two components counts twice. A sum of 31
  // makes the frame an artifact, 32 lets it stay a frame.
  uint64_t drawn = inside.OverlapArea(VisibleShape(frame));
  for (const zqGraphicElem* component : frame.components)
    drawn += inside.OverlapArea(VisibleShape(*component));
  if (framesFigure || drawn < kLeastAreaDrawnInside) frame.grType = zqGrArtifact;
}

/// What is no line, frame or decoration by now is a figure. Answers whether that changed an element.
bool SettleClasses(zqRegionPage& page) {
  const zqElemIndex index(page);
  bool changed = false;
  for (zqGraphicElem& element : Principals(page)) {
    // This must come before KeepsItsClass: an element demoted to a line is then settled, and is
    // not turned back into a figure below.
    DemoteThinFigureToLine(page, element);
    if (KeepsItsClass(element)) continue;
    if (element.grType == zqGrFrame) {
      ProcessGrFrame(page, index, element);
    } else {
      element.grType = IsImageBehindColumns(page, element) ? zqGrTextBox : zqGrFigure;
      // Only this branch reports a change. Demoted rules and frames turned into artifacts do not
      // by themselves make CertifyFigures count the spanning figures again.
      changed = true;
    }
  }
  return changed;
}

/// Figures no thicker than a line of text that lie in a ruling line, and do not stand in the text.
void DropFiguresThatAreRules(zqRegionPage& page) {
  // Halfway between the smallest and the average line: sizes 8 and 12 give a limit of 10. The sum
  // is taken in 64 bits so that it cannot overflow.
  const int64_t lineSize = (int64_t{page.minLineSize} + page.avgLineSize) / 2;
  for (zqGraphicElem& figure : Principals(page)) {
    if (!figure.IsGrFigure() || figure.inlineScore >= page.inlineThreshold || figure.IsHorzArrow() ||
        figure.IsVertArrow() || ShorterSide(figure.rect) > lineSize)
      continue;
    const int32_t kind = GraphLinePreTest(page, figure);
    if (kind == zqGrHorzLine || kind == zqGrVertLine) figure.grType = zqGrArtifact;
  }
}

bool JoinsTwoRegions(const zqRegionPage& page, const zqGraphicElem& figure) {
  const zqComplex& outline = figure.outline.GetComplex();
  if (outline.IsEmpty()) return false;
  const zqRegCandidate* met = nullptr;
  // The search uses the bounding box, so each line must also meet the outline itself; a line in a
  // hollow of the drawing does not count. Remembering one region is enough, as the first different
  // one ends the search.
  for (int32_t i : LinesNear(page, outline.BoundRect())) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree() || line.regCandidate == nullptr || !(outline & line.cso->m_visRect)) continue;
    if (met != nullptr && met != line.regCandidate) return true;
    met = line.regCandidate;
  }
  return false;
}

void RejectDifficultFigures(zqRegionPage& page) {
  for (zqGraphicElem& figure : Principals(page)) {
    if (figure.IsGrFigure() && CoveredLineCount(figure) != 0 && figure.captionLineCount <= 0 &&
        JoinsTwoRegions(page, figure))
      figure.grType = zqGrDifficult;
  }
}

/// A single thin stroke as wide as the text and many lines high only frames it.
void ConvertWeirdFiguresToArtifacts(zqRegionPage& page) {
  constexpr int32_t kNearlyAll = 95;  // percent
  constexpr int64_t kManyLines = 8;
  if (!IsQuarterTurn(page.pageOrientation) || page.nextColumnNumber <= 0) return;
  const zqAxes axes = AxesOf(page.pageOrientation);
  for (zqGraphicElem& element : Principals(page)) {
    // The test of csoType also guards the cast to zqGraphic below, which is valid for that type
    // only.
    if (element.componentCount != 1 || element.grType != zqGrFigure || element.csoType != zqTypeGraphic ||
        element.filled || !element.stroked)
      continue;
    const auto& path = static_cast<const zqGraphic&>(*element.cso);
    // With a smallest line of 10 the pen may be at most 5 wide, and with an average line of 12 the
    // element must run along at least 96 of the text's height.
    const int64_t pen = zqClampCoord(double{path.m_lineWidth});
    if (!path.m_stroked || pen <= 0 || 2 * pen > page.minLineSize ||
        axes.Flow(element.rect).OverlapSize(axes.Flow(page.textRect)) < kManyLines * page.avgLineSize ||
        !axes.Column(element.rect).Contains(axes.Column(page.textRect), kNearlyAll))
      continue;
    element.grType = zqGrArtifact;
  }
}

int16_t MergeSibling(zqRegionPage& page, zqGraphicElem& sibling, zqGraphicElem& piece) {
  // Worked out before the merge, while both elements still have their own rectangles and classes.
  const bool apart = !segm::Meet(piece.rect.XProj(), sibling.rect.XProj()) ||
                     !segm::Meet(piece.rect.YProj(), sibling.rect.YProj());
  const bool spread =
      apart && (piece.IsFigureOrBlock() || sibling.IsFigureOrBlock() || piece.grType == zqGrUnknown);
  if (MergeGrElems(page, sibling, piece) != zqStatusOK) return page.status;
  // The relation to the text is taken anew for the merged element, before its overlappedLineCount
  // decides the class.
  GraphicsToTextRelation(page, &piece);
  // The bars of a chart lie apart too; only text between the pieces makes a figure difficult.
  if (spread) piece.grType = piece.overlappedLineCount > 0 ? zqGrDifficult : zqGrFigure;
  return page.status;
}

}  // namespace

int16_t CertifyFigures(zqRegionPage& page) {
  ClearTextFigureOverlapFlags(page);
  if (SettleClasses(page))
    page.spanningFigureCount = FindFiguresAcrossColumns(page, page.complexList.get(), nullptr);
  bool changed = false;
  if (ResolveSiblingGraphElems(page, changed) != zqStatusOK) return page.status;
  DropFiguresThatAreRules(page);
  AttachTxtlinesToFinalRegs(page);
  RejectDifficultFigures(page);
  ConvertWeirdFiguresToArtifacts(page);
  return page.status == zqStatusOK ? ReconcileRegsAndFigures(page, changed) : page.status;
}

int16_t ResolveSiblingGraphElems(zqRegionPage& page, bool& changed) {
  changed = false;
  std::unordered_map<const zqCSO*, std::vector<zqGraphicElem*>> byObject;
  for (zqGraphicElem& element : Principals(page)) {
    if (element.grType != zqGrBullet) byObject[element.cso].push_back(&element);
  }
  for (zqGraphicElem& piece : Principals(page)) {
    if (piece.splitFrom < 0 || piece.grType == zqGrBullet) continue;
    for (zqGraphicElem* sibling : byObject[piece.cso]) {
      // The lists were filled before any merging, so they may still name elements absorbed since;
      // those are no longer principal and are passed over. An element that was not split off
      // itself can still be absorbed here if it shares the object.
      if (sibling == &piece || !sibling->IsPrincipal()) continue;
      changed = true;
      if (MergeSibling(page, *sibling, piece) != zqStatusOK) return page.status;
    }
  }
  return page.status;
}
