/*
 * Turns gaps between columns, or drawn rules with text on both sides, into the page's
 * internalSeparators and then finishes them as a set. One of the two Make functions fills the
 * table, and CompleteSeparatorSet then takes it through cutting, joining, lengthening and
 * validating. The steps share that table and change it in place, so their order matters: the
 * margin test must come before the borders are added, the last validation after. Only a set that
 * still has an inner separator at the end is copied into completeSeparators.
 */
#include "ks/regions/columns/separators/internal_separators.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/separators/merge_separators.h"
#include "ks/regions/columns/separators/separator_evaluation.h"
#include "ks/regions/columns/separators/separator_evidence.h"
#include "ks/regions/columns/separators/trim_separators.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

using namespace segm;

namespace {

// Only an element of a single component can be ruled out, since one cso is all that is tested; one
// without a cso counts as visible.
bool IsInvisible(const zqRegionPage& page, const zqGraphicElem& element) {
  return page.lightPage && element.componentCount == 1 && element.cso != nullptr &&
         element.cso->IsWhite(static_cast<uint8_t>(page.lightThreshold), false);
}

/// The profile of the candidate's lines that lie in a rectangle by half.
zqHistogram ProfileIn(const zqRegionPage& page, const zqRegCandidate& candidate, zqAxes axes,
                      const zqRect& rect) {
  // LinesNear only narrows the search, and the selector decides. The profile at a position is thus
  // the number of chosen lines that cover it, and it stays empty if none is chosen.
  zqTxtLnSelector selector;
  selector.regionNumb = candidate.number;
  selector.rectToCheck = rect;
  selector.checkMode = 50;
  zqHistogram profile;
  for (const int32_t i : LinesNear(page, rect)) {
    if (SelectTextlineFromArray(page, i, selector))
      profile += axes.Column(page.lines[static_cast<size_t>(i)].CombinedFrame());
  }
  return profile;
}

/// The borders reach from the candidate out to the sides of the page.
void AddBorders(zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& text) {
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const zqRect& bounds = candidate.complex.BoundRect();
  zqSegm outer = axes.Column(page.pageRect);
  // Text from 0 to 1000 stretches this to at least -1 to 1001, so the borders begin outside the
  // text even where it touches the edge of the page.
  if (text.IsValid()) outer.Enclose(zqSegm(axes.Column(text).start - 1, axes.Column(text).end + 1));
  for (const int32_t side : {-1, 1}) {
    const zqSegm position = side < 0 ? zqSegm(outer.start, axes.Column(bounds).start)
                                     : zqSegm(axes.Column(bounds).end, outer.end);
    zqColSepar& border = page.internalSeparators.emplace_back(axes.horizontal, position, axes.Flow(bounds));
    border.borderSide = side;
    border.firstStrip = 0;
    border.lastStrip = candidate.stripCount - 1;
  }
}

/// Of two that overlap, the page keeps the earlier.
void NoteInPage(zqRegionPage& page) {
  // The table is capped, and what comes after kMostInTable entries is left out without notice.
  // Neighbours in the table clash only if both position and extent overlap, so two gutters one
  // above the other both stay.
  std::vector<zqColSepar>& all = page.completeSeparators;
  for (const zqColSepar& s : page.internalSeparators) {
    if (all.size() < zqColSepar::kMostInTable) all.push_back(s);
  }
  CountValidSeparators(all);
  for (size_t i = 1; i < all.size(); ++i)
    all[i].valid =
        !Overlap(all[i - 1].position, all[i].position) || !Overlap(all[i - 1].extent, all[i].extent);
  CountValidSeparators(all);
}

}  // namespace

// Appends without clearing, unlike MakeGraphicsBasedInternalSeparators, so what the table already
// holds stays in it.
void MakeInternalSeparatorsFromColSet(zqRegionPage& page, const columnSet& columns) {
  for (size_t gap = 0; gap < std::min(columns.GapCount(), zqColSepar::kMostInner); ++gap)
    page.internalSeparators.push_back(columns.SeparatorIn(gap));
}

void MakeGraphicsBasedInternalSeparators(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kFewestLines = 3, kConfidence = 70;
  const zqAxes axes{AreLinesHorizontal(page, candidate)};
  const zqRect& bounds = candidate.complex.BoundRect();
  page.internalSeparators.clear();
  for (const zqGraphicElem& rule : Principals(page)) {
    if (page.internalSeparators.size() == zqColSepar::kMostInner) break;
    if (rule.grType != (axes.horizontal ? zqGrVertLine : zqGrHorzLine) || !RectsOverlap(rule.rect, bounds) ||
        IsInvisible(page, rule))
      continue;
    const zqSegm whole = axes.Column(bounds), place = axes.Column(rule.rect);
    // Text is counted only along the stretch that rule and candidate share, so lines above or
    // below the rule do not speak against it.
    const zqSegm extent = Common(axes.Flow(bounds), axes.Flow(rule.rect));
    const zqHistogram profile = ProfileIn(page, candidate, axes, axes.Rect(whole, extent));
    const zqSegm before(whole.start, place.start), after(place.end, whole.end);
    const zqSegm white = profile.GetParentSegm(Middle(place));
    // The rule is widened by one on each side but not beyond the white around it: a rule at 100 to
    // 104 in white from 90 to 120 gives 99 to 105.
    zqColSepar separator(axes.horizontal, Common(white, {place.start - 1, place.end + 1}), extent);
    separator.peakBefore = profile.GetMax(&before);
    separator.peakAfter = profile.GetMax(&after);
    separator.rulingLine = true;
    separator.confidence = separator.baseConfidence = kConfidence;
    // The confidence is fixed here, not derived from the profile, so these tests carry the whole
    // decision: nothing printed over the rule, three lines deep on both sides, and no row running
    // across.
    if (profile.GetMax(&place) == 0 && std::min(separator.peakBefore, separator.peakAfter) >= kFewestLines &&
        Length(separator.position) > 0 && RowsWrittenAcross(page, separator, bounds) == 0)
      page.internalSeparators.push_back(separator);
  }
}

bool CompleteSeparatorSet(zqRegionPage& page, const zqRegCandidate& candidate) {
  std::vector<zqColSepar>& separators = page.internalSeparators;
  const zqUniformPart* part = GetPagePart(page, candidate);
  // Leaves before the table is touched. The validations in merge_separators.cpp use the same page
  // part without testing it, so they depend on this check.
  if (part == nullptr) return false;
  CheckVertLinesInsideSeparators(page, &candidate, separators);
  // Two columns whose rows are out of step are two, whatever the flows say.
  if (CutSeparatorsByGraphics(page, candidate) != 1 ||
      !LinesAtDifferentLevels(page, &candidate, separators[0]))
    ValidateSeparatorsAtMargins(page, candidate);
  const int32_t inner = CountValidSeparators(separators);
  if (inner == 0) return false;

  // Comes after the margin test, which takes the size of the table for the number of inner
  // separators and would count the borders too.
  AddBorders(page, candidate, part->frame);
  if (inner > 1) ConnectSeparatorChains(separators, candidate.avgFontHeight);
  ExtendWhiteSeparators(page, candidate);
  // Cut once more, because the separators have just been given new ends.
  CutSeparatorsByGraphics(page, candidate);
  for (zqColSepar& s : separators)
    if (s.IsInner()) s.MoveStart(EndOfTextAcross(page, candidate.complex.BoundRect(), s, s.extent.start));
  CountValidSeparators(separators);
  // Moved starts can change which extents meet, so joining is tried again before the last
  // validation, which expects a sorted table with its borders.
  if (MergeAdjacentSeparators(separators)) CountValidSeparators(separators);
  ValidateSeparators(page, candidate);
  // Leaving here keeps completeSeparators as it was, though internalSeparators has been changed.
  if (CountValidSeparators(separators) == 0) return false;
  NoteInPage(page);
  return true;
}
