#include "ks/regions/cuts/cut_choice.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/gap_rows.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/layout_memory/doc_environment.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

namespace {

using Rows = std::vector<txtProjProp>;

/// What is known when the gaps of one candidate are weighed.
struct Choice {
  zqRegionPage& page;
  const zqRegCandidate& candidate;
  int32_t asked;      ///< the caller's threshold
  int32_t threshold;  ///< the same, made meaningful
  bool farEast;

  /// Text in a column, and text of the Far East, is cut less readily.
  void Weigh(size_t i) const {
    page.yGapProps[i].CalcCutPriority(&page.yGapProps[i - 1], candidate.columnNumb >= 0, farEast);
  }
};

// --- Cuts that would go through columns

/// The page's separators that run through the middle of a candidate.
struct Conflict {
  bool found = false;
  zqSegm span;  ///< of the last of them
  zqSegm all;   ///< from 0 over all of them
};

Conflict FindColumnConflict(const Choice& choice) {
  constexpr int32_t kSlack = 10;  // confidence
  const zqAxes axes = AxesOf(choice.candidate.commonOrientation);
  const zqRect& bounds = choice.candidate.complex.BoundRect();
  const zqSegm height = axes.Flow(bounds), width = axes.Column(bounds);
  const zqSegm middleHalf = Widened(width, -(LengthOf(width) / 4));
  Conflict conflict;
  for (const zqColSepar& separator : choice.page.pageSeparators) {
    const zqSegm span = SpanOf(separator);
    if (separator.confidence < choice.asked - kSlack || !segm::Covers(middleHalf, separator.position))
      continue;
    if (LengthOf(segm::Common(span, height)) < LengthOf(height) / 4) continue;
    conflict.all.Enclose(span.start);
    conflict.all.Enclose(span.end);
    if (separator.confidence <= 0) continue;
    conflict.found = true;
    conflict.span = span;
  }
  return conflict;
}

/// Whether a gap may lie between a running head or foot and the columns, although a separator runs past it.
bool MayBorderHeadOrFoot(const txtProjProp& previous, const txtProjProp& row) {
  const auto oneLine = [](const txtProjProp& r) { return LengthOf(r.Row()) <= Times(r.lineSize, 2); };
  const bool wideGap = LengthOf(row.Gap()) > Times(std::min(row.lineSize, LengthOf(row.Row())), 2);
  return (previous.topNearness > 0 && oneLine(previous)) || (row.bottomNearness > 0 && oneLine(row)) ||
         (row.topNearness + row.bottomNearness > 0 && wideGap);
}

/// Whether a cut that a separator's end has made should go to the neighbouring gap, where the flows break.
bool BelongsAtFlowBreak(const txtProjProp& from, const txtProjProp& to, int32_t threshold) {
  return to.priority < threshold && threshold < from.priority && to.flowBreak != 0 && from.flowBreak == 0 &&
         to.headerFooter == 0 && from.headerFooter > 0;
}

bool SimilarSizes(const txtProjProp& a, const txtProjProp& b) {
  constexpr int32_t kOtherSize = 20;  // percent
  const auto [smaller, larger] = std::minmax(a.lineSize, b.lineSize);
  return larger > 1 && zqScaled(larger - smaller, 100, larger) < kOtherSize;
}

void AdjustGapConfidenceForColumns(const Choice& choice, const Conflict& conflict) {
  Rows& rows = choice.page.yGapProps;
  const auto raise = [](txtProjProp& row) { row.priority = (row.priority + 200) / 3; };
  const bool beginsLower = int64_t{conflict.span.start} - conflict.all.start > choice.page.avgLineSize;
  for (size_t i = 1; i < rows.size(); ++i) {
    txtProjProp &previous = rows[i - 1], &row = rows[i];
    choice.Weigh(i);
    if (row.priority <= choice.threshold / 2 || row.graphSeparator != 0 ||
        !segm::Covers(conflict.span, row.Gap()))
      continue;
    const bool nearHead = i >= 2 && previous.topNearness > 0 && beginsLower;
    const bool movesUp = nearHead && BelongsAtFlowBreak(row, previous, choice.asked);
    const bool movesDown = nearHead && BelongsAtFlowBreak(previous, row, choice.asked);
    if (movesUp || !MayBorderHeadOrFoot(previous, row)) {
      row.priority /= 3;
    } else if (movesDown) {
      raise(row);
    }
    if (movesUp) raise(previous);
    if (movesDown && SimilarSizes(rows[i - 2], previous)) previous.priority /= 3;
  }
}

// --- Running heads and feet that other pages have too

/// The inner edge of the document's running head or foot. It helps one gap at most.
struct KnownBand {
  bool open = false;
  int32_t edge = 0;
  int32_t confidence = 0;

  bool Concerns(const txtProjProp& row, int32_t nearness) const {
    constexpr int32_t kLeastTogether = 116;
    return open && nearness > 0 && row.priority + confidence >= kLeastTogether;
  }
  void Support(txtProjProp& row) {
    if (!row.Gap().IsValInside(edge)) return;
    row.priority = std::max((row.priority + confidence) / 2, row.flowBreak);
    open = false;
  }
};

void WeighGapsWithKnownBands(const Choice& choice) {
  zqRegionPage& page = choice.page;
  KnownBand head, foot;
  if (choice.candidate.columnNumb < 0 && (page.headerZone.IsValid() || page.footerZone.IsValid())) {
    const pageEnvGroup& group = zqDocEnvironment::PageGrpArr(zqDocEnvironment::CyclicIndex(page.pageIndex));
    const zqAxes axes = AxesOf(page.pageOrientation);
    if (page.headerZone.IsValid()) head = {true, axes.Flow(page.headerZone).end + 2, group.headerScore};
    if (page.footerZone.IsValid()) foot = {true, axes.Flow(page.footerZone).start - 2, group.footerScore};
  }
  for (size_t i = 1; i < page.yGapProps.size(); ++i) {
    txtProjProp& row = page.yGapProps[i];
    choice.Weigh(i);
    if (row.blocked) continue;
    if (head.Concerns(row, row.topNearness)) {
      head.Support(row);
    } else if (foot.Concerns(row, row.bottomNearness)) {
      foot.Support(row);
    }
  }
}

// --- Thresholds

/// The priority that the gap before row i must exceed. atEdge: it lies near the head or foot of the page,
/// where less is needed, unless the candidate is itself a running head or foot.
int32_t ThresholdAt(const Choice& choice, size_t i, bool atEdge) {
  constexpr int32_t kMore = 20, kMost = 90;  // priority
  constexpr int32_t kReadily = 35;
  constexpr size_t kRowsOfAPage = 7;
  const Rows& rows = choice.page.yGapProps;
  const int32_t side = choice.candidate.headerFooter, usual = choice.threshold;
  const bool inHead = side < 0 || (side == 0 && rows.back().topNearness > 0);
  const bool inFoot = side > 0 || (side == 0 && rows.front().bottomNearness > 0);
  const int32_t lowered = std::max(usual / 2, kReadily);

  // A short page whose whole text lies at its head.
  if (inHead && choice.candidate.lineCount == choice.page.LineCount() && rows.size() >= kRowsOfAPage) {
    if (i == 1) return usual;
    if (i + 1 == rows.size()) return lowered;
  }
  if (!atEdge) return usual;
  if (rows.size() == 2 && LengthOf(rows[i].Gap()) > Times(choice.page.maxLineSize, 2)) return lowered;
  return inHead || inFoot ? std::min(usual + kMore, kMost) : std::min(usual, kReadily);
}

}  // namespace

int32_t SelectYSlicePtFromCandidates(zqRegionPage& page, const zqRegCandidate& candidate, int32_t threshold,
                                     bool useColumns) {
  constexpr int32_t kUsualThreshold = 50;
  constexpr int32_t kAtEdge = 30;
  InitCutPoints(page, true);
  const Choice choice{page, candidate, threshold,
                      threshold >= 1 && threshold <= 99 ? threshold : kUsualThreshold,
                      page.cso->HasGlyphType(zqGlyphsFarEast)};
  const Conflict conflict =
      useColumns && page.pageSeparators.size() > 1 ? FindColumnConflict(choice) : Conflict();
  if (conflict.found) {
    AdjustGapConfidenceForColumns(choice, conflict);
  } else {
    WeighGapsWithKnownBands(choice);
  }

  const Rows& rows = page.yGapProps;
  for (size_t i = 1; i < rows.size(); ++i) {
    const txtProjProp &previous = rows[i - 1], &row = rows[i];
    const bool atHead = std::max(previous.topNearness - row.topNearness, row.topNearness) >= kAtEdge;
    const bool atFoot = row.bottomNearness >= kAtEdge;
    if (row.priority <= ThresholdAt(choice, i, atHead || atFoot)) continue;
    const zqCutPlace place = atHead ? zqCutAtStart : atFoot ? zqCutAtEnd : zqCutInMiddle;
    AddCutPoint(page, true, candidate, static_cast<int32_t>(i) - 1, row.priority, place);
  }
  return ActualNumbOfCutPoints(page, true);
}
