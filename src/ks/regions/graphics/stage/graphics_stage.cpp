/*
 * Turns a page's classified graphics into figures in two passes that share the page's graphic list
 * and its status. The first takes out artifacts and grounds, then joins the elements that remain.
 * The second computes outlines, joins figures again where these changed, and lets figures take in
 * the text lines they cover in part. A step that fails ends its pass, and the status goes back to
 * the caller.
 */
#include "ks/regions/graphics/stage/graphics_stage.h"

#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/stage/artifacts.h"
#include "ks/regions/graphics/stage/steps.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/line_geometry.h"
#include "model/cso.h"

namespace {

constexpr int32_t kCombinable = zqAnyGrType & ~(zqGrBox | zqGrBackground | zqGrBullet | zqGrArtifact);

int16_t Recombine(zqRegionPage& page) {
  if (CombineGraphics(page, zqGrFigure, false) != zqStatusOK) return page.status;
  return CombineGraphics(page, zqGrBackground, false);
}

bool CrossesLines(const zqGraphicElem& element) {
  return element.IsFigureOrBlock() && element.partlyCoveredLineCount > 0;
}

/// A line that figures cover in part goes to the one that covers most of it.
int16_t GrowOverCrossedLines(zqRegionPage& page) {
  // The index must know the outlines as well as the elements, or a line near an outline that
  // reaches further would miss its figure.
  zqElemIndex index(page);
  for (zqGraphicElem& figure : Principals(page)) {
    if (CrossesLines(figure) && !figure.outline.IsEmpty()) index.Grown(figure, figure.outline.GetRect());
  }
  zqCancelPoll poll(page);
  for (const zqTxtLn& line : page.lines) {
    if (poll.Cancelled()) break;
    if (!line.IsFree() || !line.IsTxtLine()) continue;
    const zqRect place = line.cso->m_visRect;
    zqGraphicElem* best = nullptr;
    int64_t most = 0;
    for (zqGraphicElem* figure : index.Near(place)) {
      const zqComplex& outline = figure->outline.GetComplex();
      if (!CrossesLines(*figure) || !(outline & place) || IsLineInside(*figure->GetLocationPtr(), line))
        continue;
      const int64_t covered = LineOverlapArea(outline, line);
      // With outlines covering 30 and 50 units of a line, the second gets it. On a tie the first
      // one found stays, and a figure that covers nothing gets no line.
      if (covered > most) best = figure, most = covered;
    }
    if (best == nullptr) continue;
    if (!Succeeded(page, best->outline.GetComplex() += place)) break;
    // Later lines are measured against the grown outline, so the order of lines can decide which
    // figure wins.
    index.Grown(*best, place);
  }
  return page.status;
}

}  // namespace

int16_t ProcessGraphics(zqRegionPage& page) {
  if (FilterOutArtifacts(page) != zqStatusOK || page.graphicList->GetCount() == 0) return page.status;
  MarkApparentArtifacts(page);
  // This must precede the joins: grounds marked as artifacts are outside kCombinable, so a page
  // background cannot pull everything on it into one figure.
  SetGroundsAside(page);
  for (auto* step : {JoinConnectedShapes, DetectGraphicIntensiveSmallFigures, SplitDisconnectedGraphics,
                     ExtendGrLines, ProcessGrBlocks}) {
    if (step(page) != zqStatusOK) return page.status;
  }
  // Strict joins come first, so that the loose round starts from groups already formed.
  for (const bool loose : {false, true}) {
    if (CombineGraphics(page, kCombinable, loose) != zqStatusOK) return page.status;
  }
  SetTextFramesAside(page);
  DetectCheckboxes(page);
  return page.status;
}

int16_t StraightenFiguresOutline(zqRegionPage& page, bool& changed) {
  ClearTextFigureOverlapFlags(page);
  changed = false;
  for (zqGraphicElem& figure : Principals(page)) {
    if (!figure.IsFigureOrBlock()) continue;
    // A figure without an outline is compared by its own area: 400 before and an outline of 380
    // now counts as changed.
    const uint64_t before =
        figure.outline.IsEmpty() ? static_cast<uint64_t>(figure.area) : figure.outline.Area();
    if (!Succeeded(page, CalcFigureOutline(page, figure))) break;
    if (figure.IsSolid() || figure.outline.IsEmpty() || figure.outline.Area() == before) continue;
    changed = true;
    GraphicsToTextRelation(page, &figure);
  }
  return page.status;
}

int16_t UpdateFigureLocations(zqRegionPage& page) {
  if (page.graphicList->GetCount() == 0) return page.status;
  bool changed;
  if (StraightenFiguresOutline(page, changed) != zqStatusOK || (changed && Recombine(page) != zqStatusOK))
    return page.status;
  bool linesCrossed = false;
  for (zqGraphicElem& figure : Principals(page)) {
    // Growing measures and extends outlines, so a figure that still has none gets it here.
    if (figure.IsFigureOrBlock() && figure.outline.IsEmpty() &&
        !Succeeded(page, CalcFigureOutline(page, figure)))
      return page.status;
    linesCrossed |= CrossesLines(figure);
  }
  return linesCrossed && GrowOverCrossedLines(page) == zqStatusOK ? Recombine(page) : page.status;
}
