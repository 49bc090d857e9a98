/*
 * Makes a caption's text lines part of a figure, and holds the tests that decide whether a flow
 * may become one. Moving a flow goes line by line, each leaving its flow for the figure, then the
 * outline grows over their joint box, and last the region they came from is disabled if nothing is
 * left in it. The tests change nothing and read the lines' flow numbers, so they have to run
 * before the move, which resets those numbers to -1.
 */
#include "ks/regions/captions/caption_text.h"

#include <optional>

#include "foundation/polygon.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts_below_pictures.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/figures/figure_tools.h"
#include "model/text_line.h"

namespace {

/// Where a bridge can run from a polygon to its caption without meeting text: the middle of the widest free
/// stretch along the caption's lines.
std::optional<zqSegm> FindCaptionConnectionCorridor(const zqRegionPage& page, const zqPolygon& figure,
                                                    const zqRect& caption, const zqAxes& axes) {
  constexpr int32_t kMiddlePart = 50;  // percent
  const zqRect& bounds = figure.BoundRect();
  const zqSegm common = segm::Common(axes.Column(bounds), axes.Column(caption));
  if (RectsOverlap(bounds, caption) || segm::Length(common) <= page.minLineSize) return std::nullopt;
  const zqSegm own = axes.Flow(bounds), text = axes.Flow(caption);
  // The strip reaches from the middle of the polygon, not its edge, to the near side of the
  // caption: a polygon at 100 to 300 with a caption at 320 to 360 gives 200 to 320.
  const zqRect between = axes.Rect(common, own.end <= text.start ? zqSegm(segm::Middle(own), text.start)
                                                                 : zqSegm(text.end, segm::Middle(own)));
  OneDSet free(common);
  for (const zqTxtLn& line : page.lines) {
    const zqRect frame = line.CombinedFrame();
    // A line that only touches the strip still takes out its whole width, so what stays free is
    // clear over the full height.
    if (RectsOverlap(frame, between)) free -= axes.Column(frame);
  }
  zqSegm corridor;
  if (!free.GetMaxSegm(&corridor, true)) return std::nullopt;
  corridor.Shrink(kMiddlePart);
  return corridor;
}

/// A figure that is one polygon keeps its shape, so that it takes no text that stands beside the caption.
bool JoinCaptionToPolygon(const zqRegionPage& page, zqGraphicElem& figure, const zqRect& caption,
                          const zqAxes& axes) {
  if (!zqOutline::allowPolygon || figure.componentCount != 1 || figure.cso == nullptr) return false;
  zqPolygon polygon = figure.cso->GetOutline(zqPathVisible)->GetPolygon();
  if (polygon.IsEmpty()) return false;
  const std::optional<zqSegm> corridor = FindCaptionConnectionCorridor(page, polygon, caption, axes);
  // Without a corridor the polygon is still asked to enclose the caption. It is a local copy, so a
  // failure leaves the figure's outline as it was.
  if (polygon.Enclose(caption, axes.horizontal, corridor ? &*corridor : nullptr) != zqStatusOK) return false;
  figure.outline.GetPolygon() = polygon;
  return true;
}

}  // namespace

int32_t MoveFlowTextToFigure(zqRegionPage& page, const zqRegCandidate& flow, zqGraphicElem& figure) {
  zqRect caption;
  int32_t count = 0, region = -1;
  for (zqTxtLn& line : LinesBetween(page, flow.firstLine, flow.lastLine)) {
    if (line.flowNumb != flow.number) continue;
    // Keeps the first region number that is not negative; only that region is checked for
    // emptiness at the end.
    if (region < 0) region = line.regionNumb;
    AttachOneTextLineToFigure(page, figure, line.index, count);
    caption.Enclose(line.CombinedFrame());
    line.flowNumb = -1;
    line.isTextInFigure = true;
  }
  if (count == 0 || !caption.IsValid()) return count;

  // The fallback below reads the outline's bounds, so there must be one by then.
  if (!figure.outlineSet) CalcFigureOutline(page, figure);
  if (!JoinCaptionToPolygon(page, figure, caption, zqAxes{!IsSideways(flow.domOrientation)})) {
    // No polygon could be joined, so the outline becomes one rectangle around figure and caption.
    caption.Enclose(figure.outline.GetComplex().BoundRect());
    Succeeded(page, figure.outline.Set(caption));
  }
  figure.rect.Enclose(caption);
  if (region >= 0) DisableEmptyRegion(page, page.complexList.get(), region);
  return count;
}

bool IsNoCaption(const zqRegionPage& page, const zqTxtLnSelector& text) {
  std::vector<zqTextLine*> own, all;
  for (const zqTxtLn& line : page.lines) {
    if (!line.IsTxtLine()) continue;
    all.push_back(static_cast<zqTextLine*>(line.cso));
    if (line.SelectIt(text)) own.push_back(all.back());
  }
  return BeginsWhatFollows(own, all);
}

bool IsNoCaption(const zqRegionPage& page, const zqRegCandidate& flow) {
  zqTxtLnSelector text;
  text.flowNumb = flow.number;
  return IsNoCaption(page, text);
}

bool GraphicSeparatesTheseElements(const zqRegionPage& page, const zqRect& a, const zqRect& b,
                                   bool horizontal, const zqGraphicElem* ignore) {
  const zqAxes axes{horizontal};
  zqSegm width = axes.Column(a);
  width.Enclose(axes.Column(b));
  const zqRect gap = axes.Rect(width, segm::Between(axes.Flow(a), axes.Flow(b)));
  return std::ranges::any_of(Principals(page), [&](const zqGraphicElem& rule) {
    return &rule != ignore && rule.grType == (horizontal ? zqGrHorzLine : zqGrVertLine) &&
           RectsOverlap(rule.rect, gap) &&
           axes.Column(rule.rect).OverlapSize(width) >= segm::Length(width) / 4;
  });
}

bool DisableEmptyRegion(const zqRegionPage& page, zqRegCandidate& candidate) {
  if (candidate.IsDisabled()) return false;
  zqTxtLnSelector own;
  own.regionNumb = candidate.number;
  // A line count of zero settles it; otherwise the lines that still carry the region's number are
  // counted, as the stored count may lag behind them.
  if (candidate.lineCount != 0 && CountSelectedTxtLines(page, own) > 0) return false;
  candidate.state = zqRegDisabled;
  candidate.firstLine = candidate.lastLine = -1;
  return true;
}

bool DisableEmptyRegion(const zqRegionPage& page, zqList* list, int32_t number) {
  for (zqRegCandidate& candidate : zqCandidates(list)) {
    if (candidate.number == number) return DisableEmptyRegion(page, candidate);
  }
  return false;
}
