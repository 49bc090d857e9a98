/*
 * Describes the rows of a candidate and the gaps before them, and collects what speaks for a cut
 * in each gap. CalcYGapsProperties rebuilds page.yGapProps and then runs its steps over these
 * shared records, where later steps read what earlier ones wrote: blocked gaps and text extents
 * come before alignment, alignment before the irregularities, nearness and flow breaks before the
 * layout. Failures travel through page.status and end the sequence. The measures at the end of the
 * file also serve the scoring functions that work on the same records.
 */
#include "ks/regions/cuts/gap_rows.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/gap_graphics.h"
#include "ks/regions/cuts/gap_scores.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"

namespace {

/// From this nearness on a row counts as lying in the zone of running heads or feet.
constexpr int32_t kInZone = 32;

/// A graphic that takes room between rows: no rule, frame or background.
bool TakesRoom(const zqGraphicElem& element) {
  const int32_t type = element.grType;
  return element.IsGrFigure() || type == zqGrImage || type == zqGrOther || type == zqGrAnnotFrame ||
         type == zqGrFrame;
}

/// Where the candidate's graphics lie across its lines, and the stretch in which they do not count.
struct GapFillers {
  OneDSet across;
  // Left at its default unless the page still counts as two columns after all pictures have been
  // seen; the length test in PrepareYGapsPropertiesArray then switches the exception off.
  zqSegm columnSpan;
};

/// Between the two columns of a page, a picture in one of them does not fill the gap of the other. That holds
/// while the pictures leave the gutter open.
GapFillers FindGapFillers(const zqRegionPage& page, const zqRegCandidate& candidate, bool useColumns) {
  constexpr int32_t kInside = 50;  // percent
  constexpr int32_t kSureSeparator = 60;
  const zqAxes axes = AxesOf(candidate.commonOrientation);
  const zqRect bounds = candidate.complex.BoundRect();
  const bool oneRect = candidate.complex.GetNumberOfEntries() == 1;
  bool twoColumns =
      useColumns && page.pageSeparators.size() == 1 && page.pageSeparators[0].confidence >= kSureSeparator;
  OneDSet gutter = twoColumns ? page.pageSeparators[0].position : zqSegm();
  const int32_t gutterWidth = gutter.Size();

  GapFillers fillers;
  for (const zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    if (!TakesRoom(element) || !RectsOverlap(element.rect, bounds)) continue;
    if (!(oneRect ? bounds.Contains(element.rect, kInside)
                  : candidate.complex.Contains(element.rect, kInside)))
      continue;
    fillers.across += axes.Flow(element.rect);
    if (!twoColumns) continue;
    gutter -= axes.Column(element.rect);
    // What the pictures leave of the gutter must stay in one piece and keep a quarter of its
    // width: of 40 units, 12 are enough and 8 are not. Once this fails, it stays failed for the
    // remaining pictures.
    twoColumns = gutter.Count() == 1 && gutter.Size() >= gutterWidth / 4;
  }
  if (twoColumns) fillers.columnSpan = SpanOf(page.pageSeparators[0]);
  return fillers;
}

int16_t PrepareYGapsPropertiesArray(zqRegionPage& page, const zqRegCandidate& candidate, bool useColumns) {
  const GapFillers fillers = FindGapFillers(page, candidate, useColumns);
  std::vector<txtProjProp>& rows = page.yGapProps;
  rows.clear();
  for (const zqSegm& extent : candidate.crossProjs) {
    txtProjProp row;
    row.start = extent.start;
    row.end = extent.end;
    // The first row has no gap before it, so record 0 keeps a gap of length 0. Loops that judge
    // gaps can therefore start at record 1.
    if (!rows.empty()) {
      row.gapStart = rows.back().end;
      row.gapEnd = row.start;
      const bool betweenColumns =
          LengthOf(fillers.columnSpan) > 0 && segm::Overlap(row.Gap(), fillers.columnSpan);
      if ((fillers.across & row.Gap()) && !betweenColumns) {
        // Cut down a copy, because the full set is needed again for the next gap.
        OneDSet filled = fillers.across;
        filled &= row.Gap();
        row.gapGraphics = filled.SumLength();
      }
    }
    rows.push_back(row);
  }
  const bool crossIsY = !IsSideways(candidate.commonOrientation);
  int32_t lineCount = 0;
  return SetYPropTxtLinesInfo(page, SelectorFor(candidate), crossIsY, candidate.crossProjs.Count() - 1,
                              &lineCount);
}

void CalcGapArrayAlgnment(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kSlightly = 10;  // percent
  const zqRowMeasure measure = CalcDisbalanceEvalParams(page, candidate);
  const int32_t tolerance = measure.edgeTolerance;
  // A candidate narrower than 8 units has no tolerance, and flush would divide by zero.
  if (tolerance <= 0) return;
  // Falls evenly from 100 at the very edge to 0 at the tolerance: with a tolerance of 40, a margin
  // of 10 gives 75.
  const auto flush = [tolerance](int32_t margin) {
    return margin < tolerance ? zqScaled(tolerance - margin, 100, tolerance) : 0;
  };
  for (txtProjProp& row : page.yGapProps) {
    // Rows that received no line still have textStart above textEnd and are passed over. The cover
    // test keeps both margins from being negative.
    if (row.blocked || row.textStart >= row.textEnd ||
        !segm::Covers(measure.extent, {row.textStart, row.textEnd}))
      continue;
    const int32_t before = row.textStart - measure.extent.start, after = measure.extent.end - row.textEnd;
    row.startAlign = flush(before);
    row.endAlign = flush(after);
    const int32_t disbalance = TextlineDisbalance(measure.extent, row);
    const bool centred =
        std::max(before, after) < LengthOf(measure.extent) / 2 && disbalance < measure.centreTolerance;
    row.centerAlign = centred ? measure.Centring(disbalance) : 0;
    // A row that fills the width is justified rather than centred.
    const int32_t justified = std::min(row.startAlign, row.endAlign);
    // A row that is 60 flush on both sides and 80 centred keeps 80 * 40 / 100 = 32.
    if (justified > kSlightly && row.centerAlign > kSlightly)
      row.centerAlign = row.centerAlign * (100 - justified) / 100;
  }
}

/// Tells the rows of a candidate that reaches from the body into the head or foot of the page how far out
/// they lie. The zone is wider at the edge where the text begins, and takes six rows at most.
void WeighHeadAndFootRows(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr size_t kMostRowsInZone = 6;
  constexpr int32_t kAtTheEdge = 75;
  std::vector<txtProjProp>& rows = page.yGapProps;
  const zqSegm sheet = AxesOf(candidate.commonOrientation).Flow(page.pageRect);
  const zqSegm body = BodyOf(sheet);
  const auto straddles = [&](int32_t limit) { return rows.front().start < limit && rows.back().end > limit; };
  // One crossed limit is enough, and then the rows at both ends are weighed. A candidate that lies
  // wholly within the body or wholly within one zone gets no nearness here.
  if (!straddles(body.start) && !straddles(body.end)) return;

  const int32_t halfZone = zqScaled(LengthOf(sheet), TOP_PRCNT, 200);
  const int32_t orientation = candidate.commonOrientation;
  // On a sheet from 0 to 1000 the body begins at 150 and half a zone is 75, so the head ends at
  // 300 when reading forwards and at 225 otherwise.
  int32_t headEnd = body.start + (ReadsForwards(orientation) ? 2 : 1) * halfZone;
  int32_t footStart = body.end - (ReadsBackwards(orientation) ? 2 : 1) * halfZone;
  if (rows.size() > kMostRowsInZone + 1) {
    headEnd = std::min(headEnd, rows[kMostRowsInZone - 1].end);
    footStart = std::max(footStart, rows[rows.size() - kMostRowsInZone].start);
  }
  for (txtProjProp& row : rows) {
    // The head is tested first, so where the two zones overlap a row gets top nearness alone. With
    // a head ending at 300, a row that ends at 150 gets 50.
    if (row.end <= headEnd) {
      row.topNearness = zqRamp(row.end, {body.start - halfZone, kAtTheEdge}, {headEnd, 0});
    } else if (row.start >= footStart) {
      row.bottomNearness = zqRamp(row.start, {footStart, 0}, {body.end + halfZone, kAtTheEdge});
    }
  }
}

// A pair has a single gap and thus no other to compare it with, so the rows themselves are the
// measure: beside a taller row of 20, a gap must exceed 200.
void MarkFarApartPair(std::vector<txtProjProp>& rows) {
  constexpr int32_t kFarInRowHeights = 10;
  if (rows.size() != 2) return;
  const int32_t taller = std::max(LengthOf(rows[0].Row()), LengthOf(rows[1].Row()));
  if (LengthOf(rows[1].Gap()) > Times(taller, kFarInRowHeights)) rows[1].gapChange = 100;
}

bool BodyHasCutEvidence(const std::vector<txtProjProp>& rows) {
  constexpr int32_t kGapChanges = 31, kAlignmentChanges = 19;  // evidence
  return std::any_of(rows.begin() + 1, rows.end(), [](const txtProjProp& row) {
    return row.topNearness + row.bottomNearness < kInZone &&
           (row.gapChange > kGapChanges || row.alignChange > kAlignmentChanges);
  });
}

/// Where a clear gutter runs through the whole candidate, white gaps that its columns happen to share count
/// for less: the columns should be parted first.
int16_t WeakenGapsAcrossColumns(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kLostInBody = 50, kLostAtEdge = 20;  // percent
  constexpr int32_t kStrongSeparator = 33;
  // Replaces whatever page.regionSeparators held before.
  if (FindGutters(page, candidate, true) != zqStatusOK) return page.status;
  const bool columns =
      std::any_of(page.regionSeparators.begin(), page.regionSeparators.end(),
                  [](const zqColSepar& s) { return s.confidence >= kStrongSeparator && s.valley == 0; });
  if (!columns) return page.status;
  for (txtProjProp& row : std::span(page.yGapProps).subspan(1)) {
    // Evidence from graphics does not come from white space that columns share, so these gaps keep
    // their full values.
    if (row.graphSeparator + row.figureEdge > 0) continue;
    // Half is lost up to a nearness of 32, and a fifth at 100. A nearness of 66 lies midway and
    // costs 35 percent, so a gapChange of 80 becomes 52.
    const int32_t kept =
        100 - zqRamp(row.topNearness + row.bottomNearness, {kInZone, kLostInBody}, {100, kLostAtEdge});
    for (int32_t* evidence : {&row.gapChange, &row.alignChange, &row.sizeChange})
      *evidence = *evidence * kept / 100;
  }
  return page.status;
}

}  // namespace

int16_t CalcYGapsProperties(zqRegionPage& page, const zqRegCandidate& candidate, const zqGapRules& rules,
                            bool useColumns) {
  // Returns OK without touching page.yGapProps, so the status alone does not tell whether the
  // records describe this candidate.
  if (!CanDescribeRows(candidate)) return zqStatusOK;
  page.status = PrepareYGapsPropertiesArray(page, candidate, useColumns);
  if (page.status != zqStatusOK) return page.status;
  // When every gap is blocked the other evidence is not needed, since CalcCutPriority gives a
  // blocked gap 0.
  if (ProcessBlockingFigures(page, candidate, useColumns) || SetGraphSeparatorsInYGaps(page, rules))
    return zqStatusOK;

  EvaluateBlockingGraphics(page, candidate);
  CalcGapArrayAlgnment(page, candidate);
  page.status = CalcGapArrayIrregularities(page, candidate);
  if (page.status != zqStatusOK) return page.status;
  WeighHeadAndFootRows(page, candidate);
  MarkFarApartPair(page.yGapProps);
  MarkFlowBreaks(page, candidate);
  // Asked before CatchTextLayoutChanges, which may set gapChange itself; those values should not
  // prompt the search for columns. The weakening comes last, so that it scales the finished
  // evidence.
  const bool worthALookForColumns = BodyHasCutEvidence(page.yGapProps);
  CatchTextLayoutChanges(page, candidate);
  return worthALookForColumns ? WeakenGapsAcrossColumns(page, candidate) : page.status;
}

// The steps that follow use the second record without checking, hence the minimum of two rows.
bool CanDescribeRows(const zqRegCandidate& candidate) {
  const int32_t rows = candidate.crossProjs.Count();
  return rows >= 2 && rows <= zqMaxDescribedRows;
}

// Walks lines and rows side by side in one pass, so the lines must come in the order of the rows.
// The count passed out covers all picked lines, including those skipped for not being free.
int16_t SetYPropTxtLinesInfo(zqRegionPage& page, const zqTxtLnSelector& selector, bool crossIsY,
                             int32_t lastRow, int32_t* lineCount) {
  const std::vector<tlRef> refs = MakeTextLineRefs(page, selector);
  *lineCount = static_cast<int32_t>(refs.size());
  // A lastRow of -1 gives an empty range, and one beyond the records is cut to their number.
  const auto rows =
      std::span(page.yGapProps)
          .first(std::min(page.yGapProps.size(), static_cast<size_t>(std::max(0, lastRow + 1))));
  auto row = rows.begin();
  if (row == rows.end()) return page.status;
  for (const tlRef& ref : refs) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(ref.index)];
    if (!line.IsFree()) continue;
    const zqRect frame = line.CombinedFrame();
    const zqSegm across = zqAxes{crossIsY}.Flow(frame), along = zqAxes{crossIsY}.Column(frame);
    // A line outside the current row may move on by one row only. If it misses that one too, the
    // walk ends and the remaining rows keep the extents they had.
    if (!segm::Overlap(across, row->Row()) && (++row == rows.end() || !segm::Overlap(across, row->Row())))
      break;
    row->lineSize = std::max(row->lineSize, line.fontHeight != 0 ? line.fontHeight : LengthOf(across));
    row->textStart = std::min(row->textStart, along.start);
    row->textEnd = std::max(row->textEnd, along.end);
  }
  return page.status;
}

zqRowMeasure CalcDisbalanceEvalParams(const zqRegionPage& page, const zqRegCandidate& candidate) {
  zqRowMeasure measure;
  measure.extent = AxesOf(candidate.commonOrientation).Column(candidate.complex.BoundRect());
  // Caps the mean row at five thirds of the page's line size, so that rows of several interlocked
  // lines do not inflate the tolerances. With a line size of 12 the cap is 20; at a width of 800
  // both tolerances are then 100, at 200 they are 25 and 40.
  measure.rowHeight = std::min(candidate.crossProjs.SumLength() / std::max(1, candidate.crossProjs.Count()),
                               zqScaled(page.avgLineSize, 5, 3));
  measure.edgeTolerance = std::min(Times(measure.rowHeight, 8), LengthOf(measure.extent) / 8);
  measure.centreTolerance = std::max(measure.edgeTolerance, Times(measure.rowHeight, 2));
  return measure;
}

// With a tolerance of 100, a disbalance of 40 gives 15 * 4 = 60. A disbalance above the tolerance
// would come out negative, so CalcGapArrayAlgnment asks only below it.
int32_t zqRowMeasure::Centring(int32_t disbalance) const {
  return centreTolerance > 0 ? Times(zqScaled(centreTolerance - disbalance, 25, centreTolerance), 4) : 0;
}

int32_t TextlineDisbalance(const zqSegm& extent, const txtProjProp& row) {
  // Computed in 64 bits because a row without lines still has the extreme start values, whose
  // differences do not fit into 32.
  return zqClampCoord(
      std::abs((int64_t{row.textStart} - extent.start) - (int64_t{extent.end} - row.textEnd)));
}

zqSegm BodyOf(const zqSegm& sheet) {
  const int32_t length = LengthOf(sheet);
  return {sheet.start + zqScaled(length, TOP_PRCNT, 100), sheet.end - zqScaled(length, BOT_PRCNT, 100)};
}

zqSegm SpanOf(const zqColSepar& separator) {
  constexpr int32_t kShortest = 9;
  // Corrected ends less than 9 units apart are disregarded in favour of the plain extent.
  const bool corrected = separator.endsCorrected && LengthOf(separator.correctedEnds) >= kShortest;
  return corrected ? separator.correctedEnds : separator.extent;
}

int16_t FindGutters(zqRegionPage& page, const zqRegCandidate& candidate, bool smoothed) {
  page.regionSeparators.clear();
  zqHistogram profile;
  page.status = MakeRegXHistogram(page, candidate, profile);
  if (page.status != zqStatusOK) return page.status;
  // Without a low place in the smoothed profile there is no gutter to evaluate; the list stays
  // empty and the status is still good.
  if (smoothed && !SmoothHistogramMins(profile, false).AnyLow()) return page.status;
  EvaluateHistogramMins(ProfileSettingOf(page), profile, candidate.complex.BoundRect(),
                        AreLinesHorizontal(page, candidate), false, page.regionSeparators);
  return page.status;
}
