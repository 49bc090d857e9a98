#include "ks/regions/cuts/gap_scores.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/edge_rows.h"
#include "ks/common/geometry.h"
#include "ks/regions/cuts/gap_rows.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

namespace {

using Rows = std::vector<txtProjProp>;

/// Evidence that is too weak to cut by itself, but tips the scale for a running head.
constexpr int32_t kHint = 10;
/// With fewer rows a candidate has no rhythm to compare a gap with.
constexpr size_t kRowsForRhythm = 5;

int32_t FreeLength(const txtProjProp& row) { return LengthOf(row.Gap()) - row.gapGraphics; }
bool IsSingleLine(const txtProjProp& row) { return row.lineSize > LengthOf(row.Row()) / 2; }

// --- Alignment and size

int32_t SamenessOf(const txtProjProp& a, const txtProjProp& b) {
  int32_t same = 0, differ = 0;
  a.CompareAlignment(b, same, differ);
  return same;
}

void MarkAlignmentChanges(Rows& rows) {
  constexpr int32_t kBlockLines = 20;
  constexpr int32_t kPlain = 50, kSure = 90, kSlight = 25;  // evidence
  constexpr int32_t kCentred = 80, kNotCentred = 20;        // percent
  // Lines of neighbouring columns that interlock make one row, whose alignment says little.
  const auto isBlock = [](const txtProjProp& row) {
    return LengthOf(row.Row()) > Times(row.lineSize, kBlockLines);
  };
  for (size_t i = 1; i < rows.size(); ++i) {
    txtProjProp& row = rows[i];
    if (row.blocked) continue;
    int32_t same = 0;
    row.CompareAlignment(rows[i - 1], same, row.alignChange);
    if (isBlock(row) || isBlock(rows[i - 1])) row.alignChange /= 2;
    if (row.alignChange <= kPlain || row.alignChange >= kSure) continue;
    // A change is surer when the rows on either side agree among themselves.
    const int32_t ceiling = (row.alignChange + 100) / 2;
    if (i > 1) txtProjProp::EnforceConf(row.alignChange, SamenessOf(rows[i - 1], rows[i - 2]), ceiling);
    if (i + 1 < rows.size()) txtProjProp::EnforceConf(row.alignChange, SamenessOf(row, rows[i + 1]), ceiling);
  }

  int32_t& belowFirst = rows[1].alignChange;
  if (!IsSingleLine(rows[0])) {
    belowFirst = belowFirst < kSlight ? 0 : belowFirst / 2;
  } else if (rows.size() >= kRowsForRhythm && rows[0].centerAlign > kCentred &&
             rows[1].centerAlign < kNotCentred) {
    belowFirst = std::max(belowFirst, kHint);
  }
}

int32_t SizeDifference(int32_t a, int32_t b) {
  constexpr int32_t kSame = 20, kOther = 75;  // percent
  return txtProjProp::SizeDifferRate(a, b, kSame, kOther);
}

/// Type of twice the usual row's height, beside smaller type.
void MarkSizeChanges(Rows& rows, int32_t rowHeight) {
  constexpr int32_t kSameLeading = 20;  // percent
  const auto sameSize = [&rows](size_t a, size_t b) {
    return SizeDifference(rows[a].lineSize, rows[b].lineSize) == 0;
  };
  for (size_t i = 1; i < rows.size(); ++i) {
    txtProjProp& row = rows[i];
    const auto [smaller, larger] = std::minmax({row.lineSize, rows[i - 1].lineSize});
    if (row.blocked || larger < Times(rowHeight, 2)) continue;
    row.sizeChange = SizeDifference(larger, std::max(rowHeight, smaller));
    if (i < 3 || row.ProjPlusGapDiffPercent(rows[i - 1]) <= kSameLeading) continue;
    // The leading changes too; each side that keeps its size makes it surer.
    if (sameSize(i - 1, i - 2)) txtProjProp::EnforceConf(row.sizeChange, row.sizeChange, 100);
    if (i + 1 < rows.size() && sameSize(i, i + 1))
      txtProjProp::EnforceConf(row.sizeChange, row.sizeChange, 100);
  }
}

// --- Large gaps

/// Whether a few gaps are far longer than the rest. longerThan tells for each length how many gaps exceed it.
bool FewGapsStandOut(const zqHistogram& longerThan, int32_t longest) {
  zqSegm weightiest;
  longerThan.GetArea(&weightiest);
  return weightiest.IsValInside(longest / 2) &&
         longerThan.GetHistValue(longest / 2) < longerThan.GetHistValue(0);
}

/// One or two single lines at the edge of the page where the text begins, which keep away from it.
void HintAtRunningHead(zqRegionPage& page, const zqRegCandidate& candidate) {
  const int32_t orientation = candidate.commonOrientation;
  if (!IsQuarterTurn(orientation)) return;
  const bool backwards = ReadsBackwards(orientation);
  const zqSegm sheet = AxesOf(orientation).Flow(page.pageRect);
  const int32_t depth = zqScaled(LengthOf(sheet), TOP_PRCNT, 100);
  const zqSegm zone =
      backwards ? zqSegm(sheet.end - depth, sheet.end) : zqSegm(sheet.start, sheet.start + depth);

  Rows& rows = page.yGapProps;
  const auto row = [&](size_t k) -> txtProjProp& { return rows[backwards ? rows.size() - 1 - k : k]; };
  const auto gapAfter = [&](size_t k) -> txtProjProp& { return row(backwards ? k : k + 1); };
  if (!segm::Covers(zone, row(0).Row()) || !IsSingleLine(row(0)) || !IsSingleLine(row(1))) return;
  const int32_t size = row(0).lineSize;
  std::vector<zqEdgeRow> fromEdge;
  for (size_t k = 0; k < rows.size(); ++k)
    fromEdge.push_back({LengthOf(row(k).Row()), k + 1 < rows.size() ? FreeLength(gapAfter(k)) : 0});
  const std::span<const zqEdgeRow> all(fromEdge);
  if (zqKeepsAway(all, size)) gapAfter(0).gapChange = kHint;
  if (segm::Covers(zone, row(1).Row()) && row(1).lineSize == size && row(2).lineSize != size &&
      zqKeepsAway(all.subspan(1), size))
    gapAfter(1).gapChange = kHint;
}

void MarkLargeGaps(zqRegionPage& page, const zqRegCandidate& candidate, const zqHistogram& longerThan,
                   int32_t rowHeight) {
  constexpr int32_t kSureInTypeSizes = 8;
  constexpr int32_t kLongInRowHeights = 4;
  Rows& rows = page.yGapProps;
  const bool rhythm = rows.size() >= kRowsForRhythm;
  const int32_t longest = longerThan.TotalRange().end;
  const int32_t size =
      candidate.maxFontHeight != 0 ? candidate.maxFontHeight : candidate.crossProjs.MaxSegmSize();
  const int32_t sure = Times(size, kSureInTypeSizes);
  const bool standOut =
      rhythm && longest > Times(rowHeight, kLongInRowHeights) && FewGapsStandOut(longerThan, longest);
  const int32_t large = standOut ? longest / 2 : sure;
  if (large >= longest) {
    if (rhythm) HintAtRunningHead(page, candidate);
    return;
  }
  for (txtProjProp& row : rows) {
    const int32_t length = FreeLength(row);
    if (row.blocked || length <= large) continue;
    row.gapChange = length < sure ? zqRamp(length, {large / 2, 50}, {sure, 100}) : 100;
  }
  if (rhythm) rows[1].gapChange = std::max(rows[1].gapChange, kHint);
}

// --- Layout

/// In a long candidate of uneven rows or gaps, a wide gap at which both flow and alignment change.
void MarkChangesOfLayout(Rows& rows, const zqRegCandidate& candidate) {
  constexpr int32_t kLeastWidest = 16, kLeastMean = 4;         // units
  constexpr int32_t kFlowBreaks = 64, kAlignmentChanges = 29;  // evidence
  const OneDSet &bands = candidate.crossProjs, &gaps = candidate.crossGaps;
  const int32_t meanGap = gaps.SumLength() / std::max(1, gaps.Count());
  const int32_t unevenness =
      gaps.MaxSegmSize() > kLeastWidest && meanGap > kLeastMean ? gaps.MaxSegmSize() / meanGap : 1;
  if (unevenness <= 4 && bands.MaxSegmSize() < Times(bands.SumLength() / bands.Count(), 2)) return;
  for (txtProjProp& row : rows) {
    if (row.blocked || FreeLength(row) < Times(meanGap, 4) || row.flowBreak <= kFlowBreaks ||
        row.alignChange <= kAlignmentChanges)
      continue;
    if (unevenness > 3 && row.gapChange == 0) row.gapChange = zqRamp(unevenness, {4, 20}, {8, 80});
    if (row.layoutChange == 0) row.layoutChange = (row.flowBreak + row.alignChange) / 2;
  }
}

/// A line at the head or foot of the page, next to a body that graphics hold together, from which it differs
/// in size or distance.
void MarkLoneEdgeLine(Rows& rows) {
  constexpr int32_t kAlike = 50;  // percent
  constexpr int32_t kNearEdge = 32;
  const size_t n = rows.size();
  if (n <= 3 || rows.front().topNearness + rows.back().bottomNearness < kNearEdge) return;
  const bool foot = rows.front().topNearness < kNearEdge;
  const txtProjProp &line = rows[foot ? n - 1 : 0], &neighbour = rows[foot ? n - 2 : 1];
  txtProjProp &edge = rows[foot ? n - 1 : 1], &inner = rows[foot ? n - 2 : 2];
  const auto isOneLine = [](const txtProjProp& row) { return row.lineSize >= LengthOf(row.Row()); };
  if (edge.blocked || !inner.blocked || !isOneLine(line) || !isOneLine(neighbour)) return;

  // Rows and gaps are never empty, and so neither are the sizes of rows of one line.
  const auto likeness = [](int32_t a, int32_t b) {
    return zqScaled(std::min(a, b), 100, std::max({a, b, 1}));
  };
  const auto [least, most] = std::minmax(
      {likeness(line.lineSize, neighbour.lineSize), likeness(LengthOf(edge.Gap()), LengthOf(inner.Gap()))});
  if (least > kAlike) return;
  const int32_t difference = (300 - most - 2 * least) / 3;
  edge.gapChange = (foot ? line.bottomNearness : line.topNearness) * difference / 100;
}

}  // namespace

int16_t CalcGapArrayIrregularities(zqRegionPage& page, const zqRegCandidate& candidate) {
  Rows& rows = page.yGapProps;
  MarkAlignmentChanges(rows);

  zqHistogram longerThan;
  bool someOpen = false;
  for (const txtProjProp& row : rows) {
    if (FreeLength(row) <= 0) continue;
    page.status = longerThan += zqSegm(0, FreeLength(row));
    if (page.status != zqStatusOK) return page.status;
    someOpen = someOpen || !row.blocked;
  }
  if (!someOpen) return page.status;

  const int32_t rowHeight = CalcDisbalanceEvalParams(page, candidate).rowHeight;
  if (!page.cso->HasGlyphType(zqGlyphsFarEast)) MarkSizeChanges(rows, rowHeight);
  MarkLargeGaps(page, candidate, longerThan, rowHeight);
  return page.status;
}

void MarkFlowBreaks(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kWithRunningHead = 60, kWithout = 50;  // evidence
  constexpr int32_t kManyFlows = 5;
  constexpr int32_t kBoxedCountsAs = 3;  // flows
  if (page.flowList == nullptr || page.flowList->GetCount() < 2) return;
  const zqRect bounds = candidate.complex.BoundRect();
  zqHistogram flows;  // how many run at each place across the lines
  int32_t lineCount = 0;
  for (const zqRegCandidate& flow : zqEnabledCandidates(page.flowList.get())) {
    if (flow.lastLine < candidate.firstLine || flow.firstLine > candidate.lastLine) continue;
    if (!bounds.Contains(flow.complex.BoundRect(), 100)) continue;
    if (flow.commonOrientation != candidate.commonOrientation ||
        flow.commonWritingMode != candidate.commonWritingMode)
      continue;
    const zqSegm extent = Widened({flow.crossProjs.Start(), flow.crossProjs.End()}, -2);
    if (flows.AddSegm(extent, flow.boxed ? kBoxedCountsAs : 1) != zqStatusOK) return;
    lineCount += flow.lineCount;
  }
  OneDSet covered, breaks;
  flows.GetSegments(&covered);
  if (covered.Count() < 2 || lineCount != candidate.lineCount) return;
  covered.GetAllGaps(&breaks);

  const zqRegCandidate& lastFlow = CandidateOf(page.flowList->Tail());
  const int32_t least = lastFlow.headerFooter != 0 ? kWithRunningHead : kWithout;
  Rows& rows = page.yGapProps;
  for (size_t i = 1; i < rows.size(); ++i) {
    txtProjProp& row = rows[i];
    if (row.blocked || row.flowBreak > 0 || !(breaks & row.Gap())) continue;
    // The more flows end and begin here, the surer.
    const zqSegm before = rows[i - 1].Row(), after = row.Row();
    const int32_t meeting = flows.GetMax(&before) + flows.GetMax(&after);
    txtProjProp::EnforceConf(row.flowBreak, zqRamp(meeting, {2, least}, {kManyFlows, 100}), 100);
  }
}

void CatchTextLayoutChanges(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr size_t kLong = 32;  // rows
  if (page.yGapProps.size() >= kLong && candidate.commonOrientation == page.pageOrientation &&
      candidate.commonWritingMode == page.pageWritingMode)
    MarkChangesOfLayout(page.yGapProps, candidate);
  MarkLoneEdgeLine(page.yGapProps);
}
