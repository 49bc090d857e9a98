/*
 * Cuts running heads and feet off the candidates of a page, using the ends of the column
 * separators as evidence where they can be relied on. Candidates that straddle a band's edge are
 * sliced and replaced by their slices; afterwards, whatever is still unmarked is offered for
 * marking. A sheet that looks like two facing pages gives its separator ends no say. Errors travel
 * through the page's status and stop the work.
 */
#include "ks/regions/columns/page_bands.h"

#include <algorithm>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cut_candidates.h"
#include "ks/regions/cuts/cut_choice.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

namespace {

/// Whether a candidate begins in the band at the head of the page's text or ends in that at its foot, and
/// reaches out of both.
bool ReachesIntoBand(const zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& allText) {
  // With text from 100 to 3000 and a margin of 300, a candidate from 150 to 900 begins in the head
  // band and leaves it, so it qualifies. One from 150 to 350 lies wholly inside and needs no cut.
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const zqSegm own = axes.Flow(candidate.complex.BoundRect()), text = axes.Flow(allText);
  const auto within = [&](int32_t from, int32_t to) { return int64_t{to} - from < page.headerFooterMargin; };
  return !within(text.start, own.end) && !within(own.start, text.end) &&
         (within(text.start, own.start) || within(own.end, text.end));
}

}  // namespace

int16_t SeparatePageHeaderFooter(zqRegionPage& page) {
  constexpr int32_t kCutPriority = 64;
  const zqUniformPart& allText = *GetPagePart(page, -1, -1);
  if (allText.count < 2) return page.status;
  zqRect separatorBounds;
  zqHistogram lowConfidence;
  zqSegm ends;
  const bool spread = PossibleDoublePage(page, true);
  // CalcSeparatorsEnds stands first so that it runs for a spread as well: lowConfidence is used
  // for the cuts below in either case.
  const bool endsCount = CalcSeparatorsEnds(page, separatorBounds, lowConfidence, ends) && !spread;

  std::vector<zqRegCandidate*> candidates;  // without the slices that are about to be made
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get()))
    candidates.push_back(&candidate);
  for (zqRegCandidate* candidate : candidates) {
    // Passes over candidates that are settled, already in a column or already marked. A framed one
    // is considered only when it is alone.
    if (candidate->state == zqRegFinal || candidate->origin == zqRegSeparated || candidate->columnNumb >= 0 ||
        candidate->headerFooter != 0 || (candidate->origin == zqRegFramed && candidates.size() > 1) ||
        !ReachesIntoBand(page, *candidate, allText.frame))
      continue;
    // The ends are positions on the page's flow axis, so they mean something only to a candidate
    // whose lines run the same way and which shares ground with the separators.
    const bool alongSeparators =
        endsCount &&
        AxesOf(page.pageOrientation).horizontal == AxesOf(candidate->commonOrientation).horizontal &&
        RectsOverlap(candidate->complex.BoundRect(), separatorBounds);
    int32_t cuts = FindYSlicePtCandidates(page, *candidate, lowConfidence, spread,
                                          alongSeparators ? &ends : nullptr, true);
    if (cuts > 0) cuts = SelectYSlicePtFromCandidates(page, *candidate, kCutPriority, true);
    bool made = false;
    if (cuts != 0 && page.status == zqStatusOK)
      page.status = MakeAllCuts(page, true, *candidate, candidate->state, &made);
    if (page.status != zqStatusOK) return page.status;
    // The slices take its place; left enabled, its lines would be in two candidates.
    if (made) candidate->state = zqRegDisabled;
  }
  // The list is walked anew, so the slices just made are included, as are candidates that needed
  // no cut.
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.headerFooter == 0) MarkHeaderFooter(page, candidate);
  }
  return page.status;
}

bool PossibleDoublePage(const zqRegionPage& page, bool withSeparators) {
  const bool horizontal = AreLinesHorizontal(page.pageOrientation, page.pageWritingMode);
  const int64_t along = LengthAlong(page.pageRect, horizontal);
  const int64_t across = LengthAcross(page.pageRect, horizontal);
  // At 3400 by 2200 both products are 37400 and the sheet passes; at 3300 by 2200 it does not.
  if (11 * along < 17 * across) return false;  // two sheets of letter paper side by side
  if (!withSeparators) return true;
  const zqPoint centre = page.pageRect.Center();
  const int32_t middle = horizontal ? centre.x : centre.y;
  return std::any_of(page.pageSeparators.begin(), page.pageSeparators.end(), [middle](const zqColSepar& s) {
    return s.position.start < middle && middle < s.position.end && s.valley == 0;
  });
}

bool CalcSeparatorsEnds(const zqRegionPage& page, zqRect& bounds, zqHistogram& lowConfidence, zqSegm& ends) {
  constexpr int32_t kBacked = 50;  // percent
  constexpr int32_t kFewSeparators = 7;
  lowConfidence.Clear();
  const auto unsure = [](const zqColSepar& s) { return s.positionAdjust < kBacked; };
  const auto cutShort = [](const zqColSepar& s) { return s.correctedEnds != s.extent; };
  const auto count = std::ssize(page.pageSeparators);
  const auto most = [&](auto test) {
    return std::count_if(page.pageSeparators.begin(), page.pageSeparators.end(), test) > count / 2;
  };
  // Both majorities are needed: of nine separators, at least five unsure and at least five cut
  // short.
  if (count > kFewSeparators && most(unsure) && most(cutShort)) {
    for (const zqColSepar& s : page.pageSeparators) {
      if (!unsure(s) || (lowConfidence += s.correctedEnds) == zqStatusOK) continue;
      // A profile that could not be completed is dropped whole, so callers get all of the unsure
      // separators or none.
      lowConfidence.Clear();
      break;
    }
  }
  if (count == 0) {
    const bool upright = IsLevel(page.pageOrientation);
    ends = ExtentAcross(page.pageRect, upright);
    return false;
  }
  // The columns end where the farthest of the separators that were cut short does.
  const zqSegm first = ends = page.pageSeparators[0].extent;
  bounds = zqRect();
  bool corrected = false;
  // An end still equal to the first separator's counts as not yet set. With extents from 100,
  // corrected starts of 400, 350 and 500 give 400, then 350, then 350. Separators that were not
  // cut short leave the ends alone.
  for (const zqColSepar& s : page.pageSeparators) {
    bounds.Enclose(s.Rect());
    const auto [start, end] = s.correctedEnds;
    if (start > s.extent.start) ends.start = ends.start == first.start ? start : std::min(ends.start, start);
    if (end < s.extent.end) ends.end = ends.end == first.end ? end : std::max(ends.end, end);
    corrected = corrected || cutShort(s);
  }
  return corrected;
}
