#include "ks/regions/cuts/cut_candidates.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "ks/common/capitals.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/gap_graphics.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/table_rows.h"
#include "model/text_line.h"

namespace {

/// A row whose nearness to the head or foot of the page exceeds this may be a running head or foot.
constexpr int32_t kNearEdge = 8;

bool ReachesHeadOrFoot(const zqRegionPage& page, const zqRegCandidate& candidate) {
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  return !segm::Covers(BodyOf(axes.Flow(page.pageRect)), axes.Flow(candidate.complex.BoundRect()));
}

// --- Centred lines at the head

/// How far the head of the text reaches from the edge where its lines begin; 0 for slanted text.
int32_t EndOfHead(const zqRegionPage& page, int32_t orientation) {
  if (!IsQuarterTurn(orientation)) return 0;
  const zqSegm text = AxesOf(orientation).Flow(page.orientationRects[static_cast<size_t>(orientation)]);
  const int32_t depth = zqScaled(LengthOf(text), TOP_PRCNT, 100);
  return ReadsForwards(orientation) ? text.start + depth : text.end - depth;
}

bool IsFlushOnOneSide(const txtProjProp& row) {
  constexpr int32_t kNotAtAll = 5, kFlush = 94;  // percent
  return row.centerAlign <= kNotAtAll && ((row.startAlign > kFlush && row.endAlign <= kNotAtAll) ||
                                          (row.endAlign > kFlush && row.startAlign <= kNotAtAll));
}

/// Whether a row of a title is centred well enough for the title to go on.
bool ContinuesTitle(const txtProjProp& row, const zqRowMeasure& measure) {
  constexpr int32_t kNotCentred = 30;
  constexpr int32_t kCentred = 60;
  if (row.centerAlign < kNotCentred) return false;
  const int32_t disbalance = TextlineDisbalance(measure.extent, row), slight = measure.rowHeight / 4;
  const int32_t centring = measure.Centring(disbalance);
  return centring <= kCentred || disbalance >= slight ||
         zqRamp(disbalance, {0, centring}, {slight, row.centerAlign}) > kCentred;
}

/// A long candidate that begins with a few centred rows is cut where the first flush row follows them.
void MarkEndOfCentredTitle(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr size_t kLong = 17, kMostRows = 6;
  constexpr int32_t kWellCentred = 80;
  std::vector<txtProjProp>& rows = page.yGapProps;
  const int32_t limit = EndOfHead(page, candidate.commonOrientation);
  if (limit <= 0 || rows.size() < kLong) return;
  const bool backwards = candidate.commonOrientation >= zqOrient180;
  const auto nth = [&](size_t k) -> txtProjProp& { return rows[backwards ? rows.size() - 1 - k : k]; };
  if (nth(0).centerAlign <= kWellCentred) return;

  const zqRowMeasure measure = CalcDisbalanceEvalParams(page, candidate);
  for (size_t k = 1; k < kMostRows; ++k) {
    txtProjProp &previous = nth(k - 1), &row = nth(k);
    if (previous.centerAlign > kWellCentred && IsFlushOnOneSide(row)) {
      for (int32_t* evidence : {&row.topNearness, &(backwards ? previous : row).alignChange})
        *evidence = (*evidence + 300) / 4;
      return;
    }
    const int32_t middle = segm::Middle(row.Row());
    if ((backwards ? middle <= limit : middle >= limit) || !ContinuesTitle(row, measure)) return;
  }
}

// --- The order in which the lines were written

/// The records of a candidate's lines in a band.
struct Written {
  static constexpr int32_t kInBand = 90;  // percent

  Written(const zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& band) : page(page) {
    selector.regionNumb = candidate.number;
    selector.rectToCheck = band;
    selector.checkMode = kInBand;
    any = CountSelectedTxtLines(page, selector, &first, &last) > 0;
  }
  /// Whether some were written after all of one band and before all of another.
  bool Between(const Written& earlier, const Written& later) {
    if (!earlier.any || !later.any || earlier.last + 1 >= later.first) return false;
    selector.firstLine = earlier.last + 1;
    selector.lastLine = later.first - 1;
    return CountSelectedTxtLines(page, selector) > 0;
  }

  const zqRegionPage& page;
  zqTxtLnSelector selector;
  bool any = false;
  int32_t first = -1, last = -1;
};

/// Running heads and feet are not written together with the row next to them.
void CheckHeaderFooterFlows(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kBelowHead = 50, kAboveFoot = 100;  // evidence
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  const zqRect bounds = candidate.complex.BoundRect();
  const zqSegm whole = axes.Flow(bounds);
  std::vector<txtProjProp>& rows = page.yGapProps;
  for (size_t i = 1; i + 1 < rows.size(); ++i) {
    const bool belowHead = !rows[i].blocked && rows[i - 1].topNearness > kNearEdge;
    const bool aboveFoot = !rows[i + 1].blocked && rows[i + 1].bottomNearness > kNearEdge;
    if (!belowHead && !aboveFoot) continue;
    const zqRect upper = BandOf(bounds, {whole.start, rows[i - 1].end}, axes);
    const zqRect middle = BandOf(bounds, rows[i].Row(), axes);
    const zqRect lower = BandOf(bounds, {rows[i + 1].start, whole.end}, axes);
    if (!upper.IsValid() || !middle.IsValid() || !lower.IsValid()) continue;

    Written above(page, candidate, upper), row(page, candidate, middle), below(page, candidate, lower);
    if (belowHead) {
      if (below.Between(above, row)) rows[i].flowBreak = kBelowHead;
    } else if (above.Between(row, below) || above.Between(below, row)) {
      rows[i + 1].flowBreak = kAboveFoot;
    }
  }
}

/// How the text was written across the gap before a row.
struct Crossings {
  int32_t down = 0;
  int32_t up = 0;
  bool textGoesOn = false;  ///< down, in the next line of one size
};

std::vector<Crossings> CrossingsOf(const zqRegionPage& page, const zqRegCandidate& candidate) {
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  std::vector<Crossings> crossings(page.yGapProps.size());
  const zqTxtLn* previous = nullptr;
  for (int32_t i = candidate.firstLine; i >= 0 && i <= candidate.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.regionNumb != candidate.number || !line.IsTxtLine()) continue;
    const zqTxtLn* const before = std::exchange(previous, &line);
    if (before == nullptr) continue;
    const zqSegm from = axes.Flow(before->CombinedFrame()), to = axes.Flow(line.CombinedFrame());
    const zqSegm down(from.end, to.start), up(to.end, from.start);
    const bool goesOn = before->fontHeight == line.fontHeight && segm::Length(down) < line.fontHeight;
    for (size_t row = 1; row < crossings.size(); ++row) {
      const zqSegm gap = page.yGapProps[row].Gap();
      crossings[row].up += segm::Covers(up, gap);
      if (!segm::Covers(down, gap)) continue;
      ++crossings[row].down;
      crossings[row].textGoesOn |= goesOn;
    }
  }
  return crossings;
}

/// Whether the page has columns, and no picture that begins or ends in a gap lies across them.
bool HasPicturesInColumns(const zqRegionPage& page, const zqSegm& gap, zqAxes axes) {
  return !page.pageSeparators.empty() &&
         std::ranges::none_of(zqPrincipals(page.graphicList.get()), [&](const zqGraphicElem& element) {
           const zqSegm own = axes.Flow(element.rect);
           return (gap.IsValInside(own.start) || gap.IsValInside(own.end)) &&
                  RectObstructsSeparators(page, element.rect, page.pageSeparators) > 0;
         });
}

/// The text was written across the gap once for each column. When it goes on there in lines that follow each
/// other, the rows are no running heads and feet, and a picture in one column parts no lines of the others.
void KeepColumnsWhole(zqRegionPage& page, zqAxes axes, const std::vector<Crossings>& crossings) {
  std::vector<txtProjProp>& rows = page.yGapProps;
  for (size_t row = 1; row < rows.size(); ++row) {
    if (crossings[row].down > 1 && rows[row].graphSeparator == 0 &&
        (crossings[row].textGoesOn ||
         (rows[row].figureEdge > 0 && HasPicturesInColumns(page, rows[row].Gap(), axes))))
      rows[row].blocked = true;
  }
}

/// No cut runs through a sentence: its last word may stand alone in the line above a table. Small letters
/// tell that it goes on, which far-east text has only in addresses. Nor does one run through a title in
/// capitals.
void KeepSentencesWhole(zqRegionPage& page, const zqRegCandidate& candidate) {
  if (page.cso->HasGlyphType(zqGlyphsFarEast)) return;
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  std::vector<txtProjProp>& rows = page.yGapProps;
  std::vector<std::vector<zqTextLine*>> lines(rows.size());
  for (int32_t i = candidate.firstLine; i >= 0 && i <= candidate.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.regionNumb != candidate.number || !line.IsTxtLine()) continue;
    const int32_t middle = segm::Middle(axes.Flow(line.CombinedFrame()));
    const auto row = std::ranges::lower_bound(rows, middle, {}, &txtProjProp::end);
    if (row != rows.end())
      lines[static_cast<size_t>(row - rows.begin())].push_back(static_cast<zqTextLine*>(line.cso));
  }
  for (size_t row = 1; row < rows.size(); ++row) {
    if (lines[row - 1].size() == 1 && lines[row].size() == 1 &&
        (GoesOnWithSmallLetter(*lines[row - 1].front(), *lines[row].front()) ||
         CapitalsGoOn(*lines[row - 1].front(), *lines[row].front())))
      rows[row].blocked = true;
  }
}

/// A table may begin or end with the page. Its first and last rows are no running head or foot: they stand in
/// the columns of the next row, and no farther off than that from others. Columns of text were written in
/// turn.
void KeepTablesWhole(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr size_t kReach = 6;  // rows
  const std::span rows(page.yGapProps);
  if (rows.front().topNearness + rows.back().bottomNearness == 0) return;
  const std::vector<Crossings> crossings = CrossingsOf(page, candidate);
  for (size_t row = 1; row < rows.size(); ++row) {
    const bool atFoot = rows[row].bottomNearness > 0;
    if (!atFoot && rows[row - 1].topNearness == 0) continue;
    const auto partsRows = [&](size_t other) {
      return crossings[other].down == 1 && LengthOf(rows[other].Gap()) >= LengthOf(rows[row].Gap());
    };
    bool isRow = false;
    for (size_t i = 1; i <= kReach && !isRow; ++i)
      isRow = atFoot ? row > i && partsRows(row - i) : row + i < rows.size() && partsRows(row + i);
    if (isRow && ColumnsGoOnAcross(page, candidate.complex.BoundRect(), rows[row].Gap()))
      rows[row].blocked = true;
  }
}

/// Whether a row has text on both sides of a gutter of the page, and none in it.
bool LeavesGutterOpen(const zqRegionPage& page, const zqRegCandidate& candidate, const txtProjProp& row) {
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  zqTxtLnSelector selector;
  selector.regionNumb = candidate.number;
  selector.rectToCheck = BandOf(candidate.complex.BoundRect(), row.Row(), axes);
  selector.checkMode = Written::kInBand;
  OneDSet text;
  for (int32_t i = candidate.firstLine; i >= 0 && i <= candidate.lastLine; ++i) {
    if (SelectTextlineFromArray(page, i, selector))
      text += axes.Column(page.lines[static_cast<size_t>(i)].CombinedFrame());
  }
  return std::ranges::any_of(page.pageSeparators, [&](const zqColSepar& gutter) {
    return text.Start() < gutter.position.start && text.End() > gutter.position.end &&
           !(text & gutter.position);
  });
}

/// The authors below a title may stand over the columns of the page as if they belonged to them, but they
/// were written in one go.
void MarkStartOfColumns(zqRegionPage& page, const zqRegCandidate& candidate,
                        const std::vector<Crossings>& crossings) {
  std::vector<txtProjProp>& rows = page.yGapProps;
  const int32_t third = zqScaled(int64_t{rows.back().end} - rows.front().start, 1, 3);
  for (size_t row = 1; row + 1 < rows.size() && rows[row].start < rows.front().start + third; ++row) {
    const bool inOneGo = crossings[row].down <= 1 && crossings[row].up <= 1;
    if (!inOneGo || crossings[row + 1].down < 2 || rows[row].blocked ||
        LengthOf(rows[row].Gap()) < rows[row].lineSize || !LeavesGutterOpen(page, candidate, rows[row - 1]))
      continue;
    rows[row].headerFooter = rows[row].flowBreak = 100;
    return;
  }
}

// --- The ends of the page's separators

/// Evidence for the gap in which a separator ends, and less of it when the end lies in the nearer half of a
/// row beside the gap.
void MarkSeparatorEnd(const txtProjProp& previous, txtProjProp& row, int32_t end) {
  constexpr int32_t kInMidRow = 30;  // evidence
  const int32_t from = segm::Middle(previous.Row()), to = segm::Middle(row.Row());
  if (end < from || end > to) return;
  row.headerFooter = end < row.gapStart ? zqRamp(end, {from, kInMidRow}, {row.gapStart, 100})
                     : end > row.gapEnd ? zqRamp(end, {to, kInMidRow}, {row.gapEnd, 100})
                                        : 100;
}

void TestHeaderFooterAtSeparEnds(zqRegionPage& page, const zqHistogram& separators, const zqSegm& ends,
                                 const zqRegCandidate& candidate) {
  const zqSegm inside = Widened(ends, -(page.minLineSize / 4));
  const bool byProfile =
      separators.Count() > 0 && candidate.columnNumb < 0 && !page.cso->HasGlyphType(zqGlyphsFarEast);
  std::vector<txtProjProp>& rows = page.yGapProps;
  for (size_t i = 1; i < rows.size(); ++i) {
    const txtProjProp& previous = rows[i - 1];
    txtProjProp& row = rows[i];
    row.headerFooter = 0;
    const bool head = previous.topNearness > kNearEdge;
    if (row.blocked || (!head && row.bottomNearness <= kNearEdge)) continue;
    if (byProfile) {
      // Separators begin below a running head and end above a running foot.
      const int32_t before = separators.GetHistValue(previous.end - 2);
      const int32_t after = separators.GetHistValue(row.start + 2);
      if (head ? after <= before : before <= after) continue;
      row.headerFooter = row.CalcCutPriority(&previous, false, false);
    }
    MarkSeparatorEnd(previous, row, head ? inside.start : inside.end);
  }
}

}  // namespace

int32_t FindYSlicePtCandidates(zqRegionPage& page, const zqRegCandidate& candidate,
                               const zqHistogram& separatorHistogram, bool possibleDoublePage,
                               const zqSegm* separator, bool headerFooterMode) {
  InitCutPoints(page, true);
  if (!CanDescribeRows(candidate) || !IsModeOfRows(candidate.commonWritingMode)) return 0;

  zqGapRules rules;
  rules.atSide = headerFooterMode && !page.pageSeparators.empty();
  page.status = GrLineDefinedCutPoints(page, candidate, rules);
  if (page.status != zqStatusOK) return 0;
  if (rules.along.Count() == 0 && rules.perpendicular.Count() == 0 && !ReachesHeadOrFoot(page, candidate))
    return 0;
  page.status = CalcYGapsProperties(page, candidate, rules, headerFooterMode);
  if (page.status != zqStatusOK) return 0;

  KeepSentencesWhole(page, candidate);
  KeepTablesWhole(page, candidate);

  const int32_t gaps = candidate.crossProjs.Count() - 1;
  if (!headerFooterMode) return gaps;
  if (!possibleDoublePage && separatorHistogram.Count() == 0) MarkEndOfCentredTitle(page, candidate);
  if (gaps > 1) {
    const std::vector<Crossings> crossings = CrossingsOf(page, candidate);
    KeepColumnsWhole(page, AxesOf(candidate.commonOrientation), crossings);
    CheckHeaderFooterFlows(page, candidate);
    if (separator != nullptr) TestHeaderFooterAtSeparEnds(page, separatorHistogram, *separator, candidate);
    MarkStartOfColumns(page, candidate, crossings);
  }
  return gaps;
}
