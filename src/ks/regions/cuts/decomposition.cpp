#include "ks/regions/cuts/decomposition.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/region_columns.h"
#include "ks/regions/cuts/blocks_beside.h"
#include "ks/regions/cuts/cut_candidates.h"
#include "ks/regions/cuts/cut_choice.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/framed_regions.h"
#include "ks/regions/cuts/gap_rows.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

namespace {

/// Whether a piece of a page column has columns of its own: it stands across gutters of the page, and its
/// rows have a line for each of these columns, or one clear gutter runs down its middle.
bool TrySecondLevelColumns(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kRowsToCountOn = 9;
  constexpr int32_t kLeastConfidence = 32;
  if (candidate.origin != zqRegCutAcross && candidate.origin != zqRegColumnPart) return false;
  const zqRect bounds = candidate.complex.BoundRect();
  const int32_t gutters = RectObstructsSeparators(page, bounds, page.pageSeparators);
  if (gutters == 0) return false;

  const int32_t rows = candidate.crossProjs.Count(), cells = Times(rows, gutters + 1);
  if (rows >= kRowsToCountOn && zqScaled(candidate.lineCount, 3, 4) <= cells &&
      cells <= zqScaled(candidate.lineCount, 4, 3))
    return true;

  if (FindGutters(page, candidate, false) != zqStatusOK || page.regionSeparators.size() != 1) return false;
  const zqColSepar& gutter = page.regionSeparators.front();
  const zqSegm width = zqAxes{AreLinesHorizontal(page, candidate)}.Column(bounds);
  const int32_t middle = width.start + LengthOf(width) / 2;
  return gutter.valley <= 0 && gutter.position.DistFrom(middle) == 0 && gutter.confidence >= kLeastConfidence;
}

bool MayHaveColumns(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr size_t kLinesPerSeparator = 10;
  if (candidate.columnNumb >= 0 && candidate.origin != zqRegSeparated)
    return TrySecondLevelColumns(page, candidate);
  if (candidate.origin == zqRegColumnPart || (candidate.state & zqRegTryColumns) == 0) return false;
  const size_t separators = page.pageSeparators.size();
  if (separators == 0 || static_cast<size_t>(candidate.lineCount) < kLinesPerSeparator * separators)
    return false;
  // A box has columns only when it is all that the page has.
  return candidate.origin != zqRegFramed || CountValidRegions(page.complexList.get(), true) <= 1;
}

/// The priority that a gap needs: a little less in long text, much more in a short box of one type size.
int32_t CutThreshold(const zqRegCandidate& candidate, int32_t gaps) {
  constexpr int32_t kLong = 20, kShort = 10;              // gaps
  constexpr int32_t kInLongText = 45, kInShortText = 55;  // priority
  constexpr int32_t kShortBox = 24;                       // rows
  const int32_t threshold = zqRamp(gaps, {kLong, kInLongText}, {kShort, kInShortText});
  const bool plainBox = candidate.origin == zqRegFramed && candidate.lineBands <= kShortBox &&
                        candidate.minFontHeight > zqScaled(candidate.maxFontHeight, 7, 8);
  return plainBox ? (threshold + 100) / 2 : threshold;
}

/// Records the cuts between the candidate's rows; tells whether there are any.
bool ClassifyRegion(zqRegionPage& page, zqRegCandidate& candidate) {
  InitCutPoints(page, true);
  InitCutPoints(page, false);
  int32_t cuts = 0;
  if ((candidate.state & zqRegTryCuts) != 0) {
    const int32_t gaps = FindYSlicePtCandidates(page, candidate, zqHistogram(), false, nullptr, false);
    if (gaps > 0) cuts = SelectYSlicePtFromCandidates(page, candidate, CutThreshold(candidate, gaps), false);
    if (page.status != zqStatusOK) return false;
    if (cuts == 0) candidate.state &= ~zqRegTryCuts;
  }
  candidate.state &= ~zqRegClassifyAgain;
  return cuts > 0;
}

int16_t DecomposeRegion(zqRegionPage& page, zqRegCandidate& candidate) {
  if (candidate.lineCount <= 1) {
    candidate.state = zqRegFinal;
    return zqStatusOK;
  }
  bool done = false;
  const auto ends = [&](int16_t status) { return (page.status = status) != zqStatusOK || done; };
  if (ends(SplitRegIntoSetOfFramedRegs(page, candidate, &done)) ||
      ends(SeparateRegionByRegSizeFrames(page, candidate, &done)))
    return page.status;
  if ((candidate.state & (zqRegTryCuts | zqRegClassifyAgain)) == 0) return zqStatusOK;
  if (MayHaveColumns(page, candidate) && ends(SeparateRegionColumns(page, candidate, false, &done))) {
    if (done) RetireCandidate(page, candidate);
    return page.status;
  }

  // A cut between rows would run through both blocks.
  if (ends(SeparateBlocksSideBySide(page, candidate, &done))) return page.status;

  // Slices are not cut between rows again, but may still have columns and frames.
  const int32_t sliceState = candidate.state & ~zqRegTryCuts;
  const bool cut = ClassifyRegion(page, candidate);
  if (page.status != zqStatusOK) return page.status;
  if (!cut) {
    candidate.state = zqRegFinal;
    return zqStatusOK;
  }
  if (!ends(MakeAllCuts(page, true, candidate, sliceState, &done))) candidate.state = sliceState;
  return page.status;
}

}  // namespace

int16_t ProcessComplexList(zqRegionPage& page) {
  // Steps that divide make fewer than two candidates for each line. Should they hand the same lines round
  // instead, the walk ends with what it has.
  int64_t stepsLeft = int64_t{page.complexList->GetCount()} + 4 * int64_t{page.LineCount()};
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if ((candidate.state & zqRegFinal) != 0) continue;
    if (candidate.lineBands == 0) {
      RetireCandidate(page, candidate);
    } else if (--stepsLeft < 0) {
      candidate.state = zqRegFinal;
    } else if ((page.status = DecomposeRegion(page, candidate)) != zqStatusOK) {
      return page.status;
    }
  }
  return zqStatusOK;
}
