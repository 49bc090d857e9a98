/*
 * Turns the cuts noted for one candidate into new candidates, and keeps track of which line
 * belongs to which. The page holds a list of cuts for each direction; a step empties it, fills it
 * through AddCutPoint or SetNextCutPoint, and MakeAllCuts then sorts it and walks from gap to gap.
 * Ownership rests on the regionNumb of the lines: selectors pick lines that still carry the
 * candidate's number, so that number may be withdrawn only after the last slice is made.
 * SplitDisconnectedReg does the same for an outline in several pieces, without any cuts. The
 * functions at the end stamp, check and count the owners of lines.
 */
#include "ks/regions/cuts/cutting.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/gap_rows.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

namespace {

constexpr size_t kMaxCutPoints = 64;
constexpr int32_t kMaxPieces = 15;

std::vector<zqCutPoint>& CutsOf(zqRegionPage& page, bool isY) {
  return isY ? page.yCutPoints : page.xCutPoints;
}

// Invalid cuts go to the tail; cuts at equal positions keep the order in which they were recorded.
void SortByPosition(std::vector<zqCutPoint>& cuts) {
  std::stable_sort(cuts.begin(), cuts.end(),
                   [](const zqCutPoint& a, const zqCutPoint& b) { return CompareCutPts(a, b) < 0; });
}

bool DropInvalid(std::vector<zqCutPoint>& cuts) {
  return std::erase_if(cuts, [](const zqCutPoint& cut) { return !cut.valid; }) > 0;
}

// MakeAllCuts goes from gap to gap, so a gap used twice would give a slice that ends before it
// starts. After sorting, of neighbours with the same gapIndex the last survives. The loop may stop
// at the first invalid cut because only invalid ones follow.
void KeepOneCutPerGap(std::vector<zqCutPoint>& cuts) {
  if (cuts.size() < 2) return;
  SortByPosition(cuts);
  for (size_t k = 1; k < cuts.size() && cuts[k].valid; ++k) {
    if (cuts[k - 1].gapIndex == cuts[k].gapIndex) cuts[k - 1].valid = false;
  }
  DropInvalid(cuts);
}

/// A running foot far below the text of a column is no part of that column.
int32_t ColumnOfSlice(const zqRegCandidate& parent, const zqRegCandidate& slice, const zqSegm& gap) {
  // With maxThickness 20 and two line bands the gap must be longer than 640. The 64-bit constant
  // also widens the product.
  constexpr int64_t kFarInOwnHeights = 16;
  const bool farFoot =
      slice.headerFooter > 0 && LengthOf(gap) > kFarInOwnHeights * slice.maxThickness * slice.lineBands;
  return parent.columnNumb >= 0 && farFoot ? -1 : parent.columnNumb;
}

zqTxtLnSelector SelectorForPiece(const zqRegCandidate& candidate, const zqComplex& piece) {
  zqTxtLnSelector selector = SelectorFor(candidate);
  SetAreaToCheck(selector, piece, kHalfInside);
  return selector;
}

// Guards the indexing of page.lines. A range whose lastLine lies below firstLine can pass too; the
// loops over it then do nothing.
bool HasRange(const zqRegionPage& page, const zqRegCandidate& candidate) {
  return candidate.firstLine >= 0 && candidate.lastLine < page.LineCount();
}

}  // namespace

// --- Cut points

int CompareCutPts(const zqCutPoint& a, const zqCutPoint& b) {
  if (a.valid != b.valid) return a.valid ? -1 : 1;
  return a.position < b.position ? -1 : a.position > b.position;
}

void InitCutPoints(zqRegionPage& page, bool isY) { CutsOf(page, isY).clear(); }

bool SetNextCutPoint(zqRegionPage& page, bool isY, int32_t position, int32_t weight, int32_t gapIndex,
                     bool endsSlice, bool startsSlice) {
  std::vector<zqCutPoint>& cuts = CutsOf(page, isY);
  if (cuts.size() >= kMaxCutPoints) return false;
  cuts.push_back({position, weight, gapIndex, true, endsSlice, startsSlice});
  return true;
}

void AddCutPoint(zqRegionPage& page, bool isY, const zqRegCandidate& candidate, int32_t gapIndex,
                 int32_t weight, zqCutPlace place) {
  std::vector<zqCutPoint>& cuts = CutsOf(page, isY);
  const OneDSet& projections = isY ? candidate.crossProjs : candidate.alongProjs;
  // Gap i lies between projections i and i + 1, so the last projection has no gap of its own.
  if (gapIndex < 0 || gapIndex > zqMaxDescribedRows || gapIndex + 1 >= projections.Count()) return;
  // Stops at 63, one short of the limit, so that SetNextCutPoint can still record one more
  // directly.
  if (cuts.size() >= kMaxCutPoints - 1) return;

  const auto known = std::find_if(cuts.begin(), cuts.end(),
                                  [gapIndex](const zqCutPoint& cut) { return cut.gapIndex == gapIndex; });
  if (known != cuts.end()) {
    known->weight += weight;
    return;
  }
  const int32_t from = projections.GetSegm(gapIndex).end, to = projections.GetSegm(gapIndex + 1).start;
  const int32_t middle = segm::LowMiddle({from, to});
  // For a gap from 100 to 120 the start is noted at 101 and the end at 118. MakeAllCuts uses the
  // position only for sorting and takes the extent from the gap itself.
  const int32_t position = place == zqCutAtStart ? from + 1 : place == zqCutAtEnd ? to - 2 : middle;
  SetNextCutPoint(page, isY, position, weight, gapIndex, true, true);
}

bool CleanCutPoint(zqRegionPage& page, bool isY) {
  std::vector<zqCutPoint>& cuts = CutsOf(page, isY);
  if (cuts.size() < 2) return false;
  SortByPosition(cuts);
  const auto onlyStarts = [](const zqCutPoint& cut) { return cut.startsSlice && !cut.endsSlice; };
  const auto onlyEnds = [](const zqCutPoint& cut) { return cut.endsSlice && !cut.startsSlice; };
  // Of several starts in a row the last stays, of several ends the first, so the widest stretch is
  // left out: ends at 10 and 20 followed by starts at 30 and 40 leave 10 and 40. Dropped cuts are
  // still compared with their successor, which makes longer runs work.
  for (size_t k = 1; k < cuts.size(); ++k) {
    zqCutPoint &previous = cuts[k - 1], &current = cuts[k];
    if (onlyStarts(previous) && onlyStarts(current)) {
      previous.valid = false;
    } else if (onlyEnds(previous) && onlyEnds(current)) {
      current.valid = false;
    } else if (previous.position == current.position) {
      previous.valid = current.valid = false;
      // Both are used up, so the second must not be compared with the cut after it.
      ++k;
    }
  }
  return DropInvalid(cuts);
}

int32_t ActualNumbOfCutPoints(const zqRegionPage& page, bool isY) {
  return static_cast<int32_t>((isY ? page.yCutPoints : page.xCutPoints).size());
}

// --- Cutting

int16_t MakeAllCuts(zqRegionPage& page, bool isY, zqRegCandidate& candidate, int32_t kidState, bool* made) {
  *made = false;
  std::vector<zqCutPoint>& cuts = CutsOf(page, isY);
  KeepOneCutPerGap(cuts);
  if (cuts.empty()) return zqStatusOK;

  zqTxtLnSelector selector = SelectorFor(candidate);
  // Cuts between columns are cuts between rows with the axes exchanged.
  const zqAxes axes{isY == AreLinesHorizontal(page, candidate)};
  // The gapIndex that AddCutPoint checked against the projections is used here on the gaps, so
  // both must be numbered alike. A cut recorded without a gapIndex cannot be used here.
  const OneDSet& gaps = isY ? candidate.crossGaps : candidate.alongGaps;
  const zqRect bounds = candidate.complex.BoundRect();
  const bool oneRect = candidate.complex.GetNumberOfEntries() <= 1;

  // Slices reach from gap to gap, wherever in the gap a cut was noted.
  zqSegm rest = axes.Flow(bounds);
  // There is one slice more than cuts. Bounds from 0 to 300 with gaps 100 to 120 and 200 to 210
  // give the bands 0 to 101, 119 to 201 and 209 to 300.
  for (size_t k = 0; k <= cuts.size(); ++k) {
    const bool last = k == cuts.size();
    // This is the gap after the slice; the last slice has none and takes the one before it, from
    // which ColumnOfSlice judges how far a foot lies from the text.
    const zqSegm gap = gaps.GetSegm(cuts[last ? k - 1 : k].gapIndex);
    selector.rectToCheck = BandOf(bounds, {rest.start, last ? rest.end : gap.start + 1}, axes);
    selector.checkMode = kHalfInside;
    if (!oneRect && !candidate.complex.Contains(selector.rectToCheck, 100))
      selector.SetComplexToCheck(&candidate.complex, 0);
    rest.start = gap.end - 1;
    *made = true;

    zqRegCandidate* slice = nullptr;
    page.status = MakeRegAndPutInList(page, page.complexList.get(), selector, &slice, true);
    // The slices made so far stay in the list, and the candidate is not retired.
    if (page.status != zqStatusOK) return page.status;
    if (slice == nullptr || slice->IsDisabled()) continue;
    slice->origin = isY ? zqRegCutAcross : zqRegCutAlong;
    slice->state = kidState;
    // Only cuts between rows put text above or below a slice. The outermost slices inherit what
    // the candidate had on that side.
    slice->textAbove = (isY && k > 0) || candidate.textAbove;
    slice->textBelow = (isY && !last) || candidate.textBelow;
    slice->graphicsAbove = candidate.graphicsAbove;
    slice->graphicsBelow = candidate.graphicsBelow;
    slice->parentNumb = candidate.number;
    // ColumnOfSlice reads headerFooter, so the slice is marked first.
    MarkHeaderFooter(page, *slice);
    slice->columnNumb = ColumnOfSlice(candidate, *slice, gap);
  }
  // Must follow the loop: the selector looks for the candidate's number, which this takes from the
  // remaining lines.
  RetireCandidate(page, candidate);
  return zqStatusOK;
}

std::vector<zqComplex> FewPiecesOf(const zqComplex& area) {
  std::vector<zqComplex> pieces;
  const int32_t count = area.NumberConnectedComplexs(false);
  if (count < 2 || count > kMaxPieces) return pieces;
  zqComplex rest = area;
  // Each call takes one piece out of the copy; when none comes off, what remains is itself the
  // last piece.
  while (const std::unique_ptr<zqComplex> piece = rest.RemoveDisconnectedComplex(false))
    pieces.push_back(std::move(*piece));
  pieces.push_back(std::move(rest));
  return pieces;
}

int16_t SplitDisconnectedReg(zqRegionPage& page, zqList* list, zqRegCandidate& candidate) {
  const std::vector<zqComplex> pieces = FewPiecesOf(candidate.complex);
  const auto hasLines = [&](const zqComplex& piece) {
    return CountSelectedTxtLines(page, SelectorForPiece(candidate, piece)) > 0;
  };
  // Pieces without lines do not count: of three pieces with text in only one, nothing is split and
  // the candidate stays as it was.
  if (std::count_if(pieces.begin(), pieces.end(), hasLines) < 2) return zqStatusOK;

  for (const zqComplex& piece : pieces) {
    zqTxtLnSelector selector = SelectorForPiece(candidate, piece);
    zqRegCandidate* kid = nullptr;
    page.status = MakeRegAndPutInList(page, list, selector, &kid, true);
    if (page.status != zqStatusOK) return page.status;
    if (kid == nullptr) continue;
    // The lines go back to the candidate, where a later piece can still pick them. This comes
    // before the deletion because it reads the kid, which is the tail of the list as the entry
    // just appended.
    if (kid->lineBands == 0) {
      HandOverLines(page, *kid, candidate.number);
      list->Delete(list->Tail());
      continue;
    }
    kid->state |= zqRegSplitOff;
    kid->columnNumb = candidate.columnNumb;
    kid->parentNumb = candidate.number;
  }
  // Once the final list stands nobody looks for free lines, and the clean-up of the page takes what is left.
  if (list == page.complexList.get()) HandOverLines(page, candidate, -1);
  // With any other list, lines that no kid took keep the number of the disabled candidate.
  candidate.state = zqRegDisabled;
  return zqStatusOK;
}

// --- Who has which line

zqTxtLnSelector SelectorFor(const zqRegCandidate& candidate) {
  zqTxtLnSelector selector;
  selector.firstLine = candidate.firstLine;
  selector.lastLine = candidate.lastLine;
  selector.regionNumb = candidate.number;
  return selector;
}

// Looks through the whole page, not just the candidate's range, so lines outside firstLine to
// lastLine change hands too.
void HandOverLines(zqRegionPage& page, const zqRegCandidate& candidate, int32_t number) {
  for (zqTxtLn& line : page.lines) {
    if (line.regionNumb == candidate.number) line.regionNumb = number;
  }
}

void RetireCandidate(zqRegionPage& page, zqRegCandidate& candidate) {
  HandOverLines(page, candidate, -1);
  candidate.state = zqRegDisabled;
}

// Records the owners before kids are made, for AllLinesReassignedToKids to compare afterwards;
// both need the same kind of selector. Lines of others lose any older stamp. When flows are
// selected, flowNumb is reset so that a value of 0 or more later shows that a line was taken.
void StampRegTextlines(zqRegionPage& page, const zqRegCandidate& candidate, const zqTxtLnSelector& selector) {
  if (!HasRange(page, candidate)) return;
  for (int32_t i = candidate.firstLine; i <= candidate.lastLine; ++i) {
    zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree()) continue;
    const bool own = line.regionNumb == candidate.number;
    line.stampedRegion = own ? candidate.number : -1;
    if (own && selector.flowNumb >= 0) line.flowNumb = -1;
  }
}

bool AllLinesReassignedToKids(const zqRegionPage& page, const zqRegCandidate& candidate,
                              const zqTxtLnSelector& selector) {
  if (!HasRange(page, candidate)) return false;
  for (int32_t i = candidate.firstLine; i <= candidate.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsFree() || line.stampedRegion != candidate.number) continue;
    // Without a flow, a line counts as taken once its number differs from the stamp: if lines
    // stamped 7 now carry 8, 9 and 7, the third gives false.
    if (selector.flowNumb < 0 ? line.regionNumb == line.stampedRegion : line.flowNumb < 0) return false;
  }
  return true;
}

// A claim is a kid's number in savedRegion. Claimed lines change hands even when others stay
// behind and the answer is false.
bool ValidateKidLinesAssignment(zqRegionPage& page, const zqRegCandidate& candidate) {
  bool all = true;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || line.regionNumb != candidate.number) continue;
    if (line.savedRegion < 0) {
      all = false;
    } else {
      // Clearing the claim keeps it from being applied a second time.
      line.regionNumb = std::exchange(line.savedRegion, -1);
    }
  }
  return all;
}

// Each line is counted once, under the first test that fits, so a line with both a candidate and a
// figure counts for the candidate. The bounds of the free lines are values of line.index and stay
// -1 when there are none.
zqLineCensus CheckAllLinesAssignments(const zqRegionPage& page) {
  zqLineCensus census;
  for (const zqTxtLn& line : page.lines) {
    if (!line.IsFree()) {
      ++census.elsewhere;
    } else if (line.regionNumb >= 0) {
      ++census.inCandidates;
    } else if (line.figureNumb >= 0) {
      ++census.inFigures;
    } else {
      if (census.free++ == 0) census.firstFree = line.index;
      census.lastFree = line.index;
    }
  }
  return census;
}
