#include "ks/regions/cuts/gap_graphics.h"

#include <algorithm>
#include <cstdlib>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/table_rows.h"

namespace {

using Rows = std::vector<txtProjProp>;

void Block(txtProjProp& row) {
  row.blocked = true;
  row.priority = 0;
}

bool AllGapsBlocked(const Rows& rows) {
  return std::all_of(rows.begin() + 1, rows.end(), [](const txtProjProp& row) { return row.blocked; });
}

// --- Which ruling lines count

/// Not those that a table finder made up, nor those that decorate text.
bool MayPartRows(const zqBeam& beam) {
  return !beam.disabled && !beam.IsMadeUp() && beam.type != zqBeamUnderText && beam.type != zqBeamThroughText;
}

/// A rule in a gap that is half as long as the candidate is wide; nearly as long, if it may be an overline.
bool DividesRows(const zqBeam& beam, const zqRegCandidate& candidate, const zqSegm& width, zqAxes axes) {
  constexpr int32_t kNearlyAll = 90;  // percent
  if (!candidate.crossGaps.Contains(axes.Flow(beam.rect))) return false;
  const int32_t shared = LengthOf(segm::Common(axes.Column(beam.rect), width));
  const bool overline = beam.type == zqBeamOverText;
  return shared >= LengthOf(width) / 2 && (!overline || shared >= zqScaled(LengthOf(width), kNearlyAll, 100));
}

/// The places where a rule through the rows is a border or parts columns: the outer twentieths of the
/// candidate, and the page's gutters when one of them runs through all of it.
std::vector<zqRect> SidesAndGutters(const zqRegionPage& page, const zqRect& bounds, zqAxes axes) {
  const zqSegm width = axes.Column(bounds), height = axes.Flow(bounds);
  std::vector<zqRect> places;
  bool runsThrough = false;
  for (const zqColSepar& separator : page.pageSeparators) {
    if (separator.vertical != axes.horizontal) continue;
    const zqSegm &gutter = separator.position, &span = separator.extent;
    runsThrough = runsThrough || (segm::Covers(width, gutter) && segm::Covers(span, height));
    places.push_back(axes.Rect(Widened(gutter, LengthOf(gutter) / 10), span));
  }
  if (!runsThrough) places.clear();
  const int32_t side = LengthOf(width) / 20;
  places.push_back(axes.Rect({width.start, width.start + side}, height));
  places.push_back(axes.Rect({width.end - side, width.end}, height));
  return places;
}

// --- Figures

/// Whether only white space, and little of it, lies between a graphic and a side of the candidate.
bool IsNearSide(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  constexpr int32_t kNearInLineHeights = 4;
  const zqRect& bounds = candidate.complex.BoundRect();
  const zqSegm width = axes.Column(bounds), own = axes.Column(element.rect);
  const zqSegm room = axes.Column(element.FreeSpace());
  int64_t distance = LongerSide(bounds);
  if (room.start <= width.start) distance = std::min(distance, int64_t{own.start} - width.start);
  if (room.end >= width.end) distance = std::min(distance, int64_t{width.end} - own.end);
  return distance < Times(candidate.avgThickness, kNearInLineHeights);
}

/// Whether a graphic takes a third of the candidate's width, and begins and ends in gaps as high as a row.
bool IsWideBetweenGaps(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  const zqSegm width = axes.Column(candidate.complex.BoundRect());
  if (Times(LengthOf(segm::Common(axes.Column(element.rect), width)), 3) <= LengthOf(width)) return false;
  const int64_t twoRows = int64_t{candidate.crossGaps.MaxGapSize()} + candidate.crossGaps.MinGapSize();
  const auto inWideGap = [&](int32_t at) {
    zqSegm gap;
    return candidate.crossProjs.GetParentGap(at, &gap) && 2 * int64_t{LengthOf(gap)} > twoRows;
  };
  const zqSegm across = axes.Flow(element.rect);
  return inWideGap(across.start) && inWideGap(across.end);
}

/// A picture without a caption that has some of the candidate's rows beside it, but not all.
bool StandsBesideSomeRows(const zqGraphicElem& element, const zqRegCandidate& candidate, zqAxes axes) {
  constexpr int32_t kMostRows = 511;
  const int32_t rows = candidate.crossProjs.Count();
  if (rows > kMostRows || element.captionLineCount != 0) return false;
  if (element.grType != zqGrImage && element.grType != zqGrFigure) return false;
  const int32_t beside = candidate.crossProjs.EvaluateInsideSegm(axes.Flow(element.rect), nullptr, nullptr,
                                                                 nullptr, nullptr, nullptr, nullptr, nullptr);
  return beside > 0 && beside < rows;
}

void BlockBridgedGaps(Rows& rows, const OneDSet& graphics) {
  for (size_t i = 1; i < rows.size(); ++i) {
    // One extent overlaps both rows just when it has their nearest points.
    if (graphics.Contains(Widened(rows[i].Gap(), 1))) Block(rows[i]);
  }
}

/// The gaps in which a figure begins or ends.
void MarkFigureEdges(Rows& rows, const OneDSet& figures) {
  constexpr int32_t kEdgeEvidence = 60;
  auto figure = figures.begin();
  for (size_t i = 1; i < rows.size() && figure != figures.end();) {
    txtProjProp& row = rows[i];
    if (!row.blocked && (segm::Covers(row.Gap(), *figure) || row.gapStart >= figure->end)) {
      ++figure;
      continue;
    }
    const bool beginsHere = figure->start >= row.gapStart, endsHere = figure->end <= row.gapEnd;
    if (!row.blocked && row.gapEnd > figure->start && beginsHere != endsHere)
      row.figureEdge = zqRamp(kEdgeEvidence, {0, (row.figureEdge + 100) / 2}, {100, 100});
    ++i;
  }
}

/// Whether a few figures fill a band of the candidate nearly from side to side.
bool ConfirmBlockingGraphics(const zqRegionPage& page, const zqRegCandidate& candidate,
                             const zqSegm& across) {
  constexpr int32_t kMostFigures = 8;
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  const zqRect band = BandOf(candidate.complex.BoundRect(), across, axes);
  int32_t count = 0;
  int64_t area = 0;
  zqRect bounds;
  OneDSet along;
  for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (element.grType != zqGrFigure || element.inlineScore >= page.inlineThreshold) continue;
    if (!band.Contains(element.rect, 100)) continue;
    if (++count > kMostFigures) return false;
    bounds.Enclose(element.rect);
    area += element.rectArea;
    along += axes.Column(element.rect);
  }
  return count > 0 && static_cast<int64_t>(bounds.Area() / 2) <= area &&
         along.SumLength() > zqScaled(LengthOf(axes.Column(band)), 3, 4);
}

// --- Ruling lines in the records

/// A rule that misses the gaps and lies in a row speaks for the gap that it is nearer to.
void MarkRuleInRow(Rows& rows, size_t i, const zqSegm& rule) {
  const int32_t offset = segm::Middle(rule) - segm::Middle(rows[i].Row());
  const size_t gap = offset < 0 ? i : i + 1;
  if (offset == 0 || gap >= rows.size()) return;
  rows[gap].graphSeparator =
      std::max(rows[gap].graphSeparator, zqScaled(std::abs(offset), 200, LengthOf(rows[i].Row())));
}

void MarkRulesInGaps(Rows& rows, const OneDSet& rules) {
  size_t i = 1;
  for (const zqSegm& rule : rules) {
    for (; i < rows.size() && !segm::Overlap(rule, rows[i].Gap()); ++i) {
      if (LengthOf(rows[i].Row()) > 0 && segm::Overlap(rule, rows[i].Row())) MarkRuleInRow(rows, i, rule);
    }
    if (i < rows.size()) rows[i].graphSeparator = 100;
  }
}

/// A rule beside three rows or more holds them together, and its ends are places to cut.
void BlockGapsAlongRules(Rows& rows, const zqGapRules& rules) {
  const auto quarterIn = [](int32_t from, int32_t to) { return (3 * int64_t{from} + to) / 4; };
  const int64_t inFirstRow = quarterIn(rows.front().end, rows.front().start);
  const int64_t inLastRow = quarterIn(rows.back().start, rows.back().end);
  size_t first = 0;
  for (const zqSegm& rule : rules.perpendicular) {
    if (rule.start < inFirstRow && rule.end > inLastRow) {
      std::for_each(rows.begin(), rows.end(), Block);
      return;
    }
    while (first < rows.size() && rows[first].end < rule.start) ++first;
    size_t last = first;
    while (last + 1 < rows.size() && rows[last + 1].gapStart <= rule.end) ++last;
    if (last - first >= 2) {
      if (!rules.atSide)
        rows[first].graphicSpanFrom = rows[last].graphicSpanTo = static_cast<int32_t>(last - first);
      for (size_t i = first; i <= last; ++i) {
        if (LengthOf(rows[i].Gap()) > 0 && segm::Covers(rule, rows[i].Gap())) Block(rows[i]);
      }
    }
    first = last;
  }
}

}  // namespace

int16_t GrLineDefinedCutPoints(zqRegionPage& page, const zqRegCandidate& candidate, zqGapRules& rules) {
  rules.along.Clear();
  rules.perpendicular.Clear();
  if (page.rulingLines == nullptr) return zqStatusOK;
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  const zqRect bounds = candidate.complex.BoundRect();
  const std::vector<zqRect> sides = SidesAndGutters(page, bounds, axes);
  for (const zqBeam& beam : PayloadsOf<zqBeam>(page.rulingLines.get())) {
    if (page.status != zqStatusOK) break;
    if (!MayPartRows(beam) || !RectsOverlap(beam.rect, bounds)) continue;
    if (beam.Runs(axes.horizontal)) {
      if (DividesRows(beam, candidate, axes.Column(bounds), axes) &&
          !IsBelowHead(page, bounds, axes.Flow(beam.rect)))
        page.status = rules.along += axes.Flow(beam.rect);
    } else if (beam.Runs(!axes.horizontal)) {
      rules.atSide = rules.atSide || std::any_of(sides.begin(), sides.end(), [&](const zqRect& side) {
                       return RectsOverlap(side, beam.rect);
                     });
      page.status = rules.perpendicular += axes.Flow(beam.rect);
    }
  }
  return page.status;
}

bool ProcessBlockingFigures(zqRegionPage& page, const zqRegCandidate& candidate, bool useColumns) {
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  const zqRect bounds = candidate.complex.BoundRect();
  const bool oneColumn =
      page.pageSeparators.empty() || (!useColumns && candidate.columnNumb < 0 &&
                                      RectObstructsSeparators(page, bounds, page.pageSeparators) == 0);
  // What stands at the side of a small box is its decoration.
  const bool smallBox = candidate.origin == zqRegFramed &&
                        3.0 * static_cast<double>(bounds.Area()) < static_cast<double>(page.pageRect.Area());
  OneDSet blocking, besideRows;
  for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (element.IsArtifact() || element.inlineScore >= page.inlineThreshold) continue;
    if (!RectsOverlap(element.rect, bounds) || (smallBox && IsNearSide(element, candidate, axes))) continue;
    const zqSegm across = axes.Flow(element.rect);
    if ((oneColumn || (useColumns && IsWideBetweenGaps(element, candidate, axes))) &&
        StandsBesideSomeRows(element, candidate, axes))
      besideRows += across;
    if (!element.IsLine()) blocking += across;
  }
  BlockBridgedGaps(page.yGapProps, blocking);
  MarkFigureEdges(page.yGapProps, besideRows);
  return AllGapsBlocked(page.yGapProps);
}

bool SetGraphSeparatorsInYGaps(zqRegionPage& page, const zqGapRules& rules) {
  Rows& rows = page.yGapProps;
  MarkRulesInGaps(rows, rules.along);
  BlockGapsAlongRules(rows, rules);
  const int32_t line = page.maxLineSize;
  for (txtProjProp& row : rows) {
    if (row.blocked || line <= 0 || row.gapGraphics <= line) continue;
    row.figureEdge = zqRamp(row.gapGraphics, {line, (row.figureEdge + 100) / 2}, {Times(line, 4), 100});
  }
  return AllGapsBlocked(rows);
}

void EvaluateBlockingGraphics(zqRegionPage& page, const zqRegCandidate& candidate) {
  Rows& rows = page.yGapProps;
  for (size_t first = 0, after = 0; first < rows.size(); first = after + 1) {
    for (after = first; after < rows.size() && rows[after].blocked;) ++after;
    const bool toTheEnd = after == rows.size();
    if (after == first || (toTheEnd && first == 0)) continue;
    const zqSegm across =
        toTheEnd ? zqSegm(rows[first - 1].end, rows.back().end)
                 : zqSegm(first == 0 ? rows.front().start : segm::Middle(rows[first - 1].Row()) - 1,
                          segm::Middle(rows[after].Row()) + 1);
    if (!ConfirmBlockingGraphics(page, candidate, across)) continue;
    const auto length = static_cast<int32_t>(after - first);
    if (first > 0) rows[first - 1].graphicSpanFrom = length;
    if (!toTheEnd) rows[after].graphicSpanTo = length;
  }
}
