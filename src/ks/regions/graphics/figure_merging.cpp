/*
 * Joins graphic elements pair by pair, starting from one figure and absorbing neighbours for as
 * long as they pass a chain of geometric tests. MergeFigures sets up one Merger and repeats its
 * three passes until a whole round changes nothing. In a pass each figure walks the element index
 * within its reach, and a partner that qualifies goes to DoFigureMerging, which also renews the
 * outline and collects text lines. The index is shared by the whole run, so it must hear of a
 * figure's new extent after each merge. Failures travel through the page status, which ends the
 * walk and the pass.
 */
#include "ks/regions/graphics/figure_merging.h"

#include <unordered_set>

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/figures/figure_columns.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/figure_lines.h"

namespace {

constexpr int32_t kTightGap = 4;
constexpr int32_t kLinesOfGap = 4;  ///< between figures that are one, from top to bottom
constexpr int32_t kMergesUnsimplified = 16;
constexpr int32_t kConfidentRegion = 90;

/// The passes, in order of growing freedom.
enum class Lying { kSideBySide, kStacked, kAnyhow };

// Until an outline has been computed, the extent comes from the element's location instead of its
// rect.
zqRect WorkingRect(zqGraphicElem& figure) {
  return figure.outline.GetComplex().IsEmpty() ? figure.GetLocationPtr()->BoundRect() : figure.rect;
}

template <class Test>
bool AnyRegion(const zqRegionPage& page, Test test) {
  for (const zqRegCandidate& region : zqCandidates(page.regionList.get())) {
    if (test(region)) return true;
  }
  return false;
}

/// Two figures that may become one.
struct Pair {
  Pair(zqGraphicElem& first, zqGraphicElem& second)
      : a(first), b(second), ra(WorkingRect(first)), rb(WorkingRect(second)) {}

  // A negative gap means that the projections overlap; Gap and AreAligned rely on that sign.
  int64_t HorizontalGap() const { return GapBetween(ra.XProj(), rb.XProj()); }
  int64_t VerticalGap() const { return GapBetween(ra.YProj(), rb.YProj()); }
  zqRect Whole() const { return Enclosing(ra, rb); }
  bool EitherOverlaps(const zqRect& rect) const { return RectsOverlap(ra, rect) || RectsOverlap(rb, rect); }

  /// The space between them, when they face each other; else unset.
  zqRect Gap() const {
    const int64_t dx = HorizontalGap(), dy = VerticalGap();
    // Exactly one direction must be apart and the other overlapping. Figures that touch, overlap
    // or stand corner to corner give an unset rectangle, which callers test with IsValid.
    if (!(dx > 0 && dy < 0) && !(dy > 0 && dx < 0)) return {};
    const auto middle = [](const zqSegm& s, const zqSegm& t) {
      // The later start and the earlier end bound the space in one direction, whichever way round
      // they come. With x extents 0-10 and 20-30 they are 20 and 10, sorted to 10-20; with y
      // extents 0-50 and 30-80 they are 30 and 50. The gap is then 10-20 by 30-50.
      const auto [low, high] = std::minmax({std::max(s.start, t.start), std::min(s.end, t.end)});
      return zqSegm(low, high);
    };
    return RectOfLine(middle(ra.XProj(), rb.XProj()), middle(ra.YProj(), rb.YProj()), true);
  }

  zqGraphicElem &a, &b;
  const zqRect ra, rb;
};

/// A caption would end up in the middle of the merged figure.
bool LiesBeyondCaption(const zqRegionPage& page, const zqGraphicElem& figure, const zqRect& own,
                       const zqRect& other) {
  if (!RealCaptionAttached(figure)) return false;
  // The caption is taken to stand at the foot of the figure as the page is read. A partner that
  // reaches past the centre towards that side is refused, even if most of it lies on the other
  // side: with the centre at y 100, a bottom at 120 is too far on an upright page.
  const zqPoint centre = own.Center();
  switch (page.pageOrientation) {
    case zqOrientUpright:
      return other.bottom > centre.y;
    case zqOrientCCW:
      return other.right > centre.x;
    case zqOrient180:
      return other.top < centre.y;
    case zqOrientCW:
      return other.left < centre.x;
    default:
      return false;
  }
}

bool AreAligned(const zqRegionPage& page, const Pair& pair, Lying lying) {
  if (lying == Lying::kAnyhow) return true;
  const bool inRow = lying == Lying::kSideBySide;
  const zqSegm a = ExtentAcross(pair.ra, inRow), b = ExtentAcross(pair.rb, inRow);
  // Partners must be apart along the row or stack and share some extent across it.
  if (segm::Overlap(ExtentAlong(pair.ra, inRow), ExtentAlong(pair.rb, inRow)) || !segm::Overlap(a, b))
    return false;
  // The sum is what the shorter figure sticks out beyond the shared extent, since the gap is
  // negative here. Lengths 100 and 60 with 55 in common give 60 - 55 = 5, which passes if the
  // smallest line size is at least 5.
  return std::min(segm::Length(a), segm::Length(b)) + GapBetween(a, b) <= page.minLineSize;
}

/// A block with text on it takes only a figure that lies on it.
bool MissesBlock(const zqGraphicElem& block, const zqRect& blockRect, const zqGraphicElem& figure) {
  const zqComplex& outline = figure.outline.GetComplex();
  // The outline is compared, not the rect: a figure whose bounding rectangle covers the block may
  // still pass round it.
  return block.grType == zqGrBackground && figure.IsGrFigure() && !outline.IsEmpty() &&
         !(outline & blockRect);
}

// Refuses a merge whose enclosing rectangle would newly take in at least a fifth of a region of
// high confidence. A region that one of the two already holds to 90 percent is no obstacle,
// because the merge changes nothing for it.
bool CutsConfidentRegion(const zqRegionPage& page, const Pair& pair) {
  constexpr int32_t kReachesIn = 20, kInside = 90;  // percent
  const zqRect whole = pair.Whole();
  return AnyRegion(page, [&](const zqRegCandidate& region) {
    const zqRect& bounds = region.complex.BoundRect();
    return region.confidence >= kConfidentRegion && whole.Contains(bounds, kReachesIn) &&
           !pair.ra.Contains(bounds, kInside) && !pair.rb.Contains(bounds, kInside);
  });
}

/// The cycles of merging over the elements of some kinds.
class Merger {
 public:
  Merger(zqRegionPage& page, int32_t grTypes, bool tight)
      : m_page(page), m_grTypes(grTypes), m_tight(tight), m_index(page), m_poll(page) {
    std::unordered_set<const zqCSO*> seen;
    for (zqGraphicElem& element : Principals(page)) {
      if (!TakesPart(element)) continue;
      // The index must know the same extent that the pair tests use, which can differ from the
      // element's rect.
      m_index.Grown(element, WorkingRect(element));
      // A second element with the same object shows that the object was split. Of three pieces the
      // first only enters the seen set, while the second and third both record the object, which a
      // set takes without harm.
      if (!seen.insert(element.cso).second) m_splitObjects.insert(element.cso);
    }
  }

  /// Answers whether anything was merged.
  bool Pass(Lying lying) {
    bool merged = false;
    for (zqGraphicElem& figure : Principals(m_page)) {
      if (m_page.status != zqStatusOK) break;
      if (TakesPart(figure) && GrowFigure(figure, lying)) merged = true;
    }
    return merged;
  }

  // Adds up over all passes, so it is read once, after the last round.
  int32_t lineCount = 0;

 private:
  bool TakesPart(const zqGraphicElem& element) const {
    return element.ContainsSubType(m_grTypes) && !element.IsAnnotFrame() && !element.IsCheckbox();
  }

  bool GrowFigure(zqGraphicElem& figure, Lying lying) {
    int32_t merges = 0;
    // The reach is handed over as a function that reads the figure's current rectangle, so a call
    // after a merge gives the enlarged area. The second function answers false to end the walk and
    // true to go on.
    m_index.WalkNear([&] { return Reach(figure, lying); },
                     [&](zqGraphicElem& other) {
                       if (m_poll.Cancelled()) return false;
                       if (!MergeTwoFiguresIfMergable(figure, other, lying)) return true;
                       // The increment comes first, so merges are counted on heavy pages too.
                       // Otherwise the location is simplified at the 17th, 34th and so on; on
                       // heavy pages after each merge. Lines are attached again because the
                       // location they were matched with has changed.
                       if (++merges % (kMergesUnsimplified + 1) == 0 || m_page.HasHeavyGraphics()) {
                         SimplifyElemLocation(m_page, figure);
                         lineCount += AttachTextLinesToThisFigure(m_page, figure, true);
                       }
                       // Both rectangles go into the index, as the figure's rect and its working
                       // extent need not agree.
                       m_index.Grown(figure, Enclosing(figure.rect, WorkingRect(figure)));
                       return m_page.status == zqStatusOK;
                     });
    // Done once after the growth has ended, not for each partner.
    if (merges > 0) GraphicsToTextRelation(m_page, &figure);
    return merges > 0;
  }

  /// Where a partner must reach into.
  zqRect Reach(zqGraphicElem& figure, Lying lying) const {
    const zqRect own = WorkingRect(figure);
    if (m_tight) return Inflated(own, kTightGap);
    // Starts unbounded in all directions, and the kind of pass then narrows it. An invalid own
    // rectangle offers nothing to narrow by and leaves the whole plane.
    zqRect reach(INT32_MIN, INT32_MAX, INT32_MIN, INT32_MAX);
    if (!own.IsValid()) return reach;
    // Stacked partners must reach into the figure's own width; the height is limited further down.
    if (lying == Lying::kStacked) reach.left = own.left, reach.right = own.right;
    if (lying == Lying::kSideBySide) {
      reach.top = own.top, reach.bottom = own.bottom;
    } else if (m_page.avgLineSize >= 1 && !m_splitObjects.contains(figure.cso)) {
      // Computed in 64 bits and clamped, so that a figure near the end of the coordinate range
      // cannot wrap round. With an average line size of 12 the reach extends 48 above and below.
      // Pieces of a split object skip this limit, matching the exemption in FiguresAreMergable.
      reach.top = zqClampCoord(own.top - int64_t{kLinesOfGap} * m_page.avgLineSize);
      reach.bottom = zqClampCoord(own.bottom + int64_t{kLinesOfGap} * m_page.avgLineSize);
    }
    return reach;
  }

  // Answers true only if the second element was absorbed. The first survives, which GrowFigure
  // depends on as it goes on growing that same element.
  bool MergeTwoFiguresIfMergable(zqGraphicElem& first, zqGraphicElem& second, Lying lying) {
    if (&first == &second || !TakesPart(second) || first.parentRegion != second.parentRegion) return false;
    // The pair keeps copies of both rectangles as they were before the merge.
    const Pair pair(first, second);
    if (!AreAligned(m_page, pair, lying) || LiesBeyondCaption(m_page, first, pair.ra, pair.rb) ||
        LiesBeyondCaption(m_page, second, pair.rb, pair.ra))
      return false;
    if (m_page.regionList->GetCount() > 0 &&
        (MissesBlock(first, pair.ra, second) || MissesBlock(second, pair.rb, first)))
      return false;
    const zqAxes axes = AxesOf(m_page.pageOrientation);
    const zqSegm room = segm::Between(axes.Column(pair.ra), axes.Column(pair.rb));
    // Columns at 0-100 and 120-220 leave room 100-120, which is searched over the full flow extent
    // of both. When start lies beyond end there is no room for a gutter and the test is skipped.
    if (room.start <= room.end && RunsGutterThrough(m_page, axes.Rect(room, axes.Flow(pair.Whole()))))
      return false;
    // Overlapping figures need no look at what lies between them. In tight mode both gaps must be
    // within the limit: 3 across and 2 down pass, 6 across fails even if the heights overlap.
    const bool close = RectsOverlap(pair.ra, pair.rb) ||
                       (m_tight ? std::max(pair.HorizontalGap(), pair.VerticalGap()) <= kTightGap
                                : FiguresAreMergable(pair));
    if (!close || CutsConfidentRegion(m_page, pair)) return false;
    int32_t attached;
    DoFigureMerging(m_page, second, first, attached);
    lineCount += attached;
    // A merge can be declined without an error, so the element itself is asked.
    return !second.IsPrincipal();
  }

  /// Whether nothing lies between two figures that stand apart. Side by side they may be any distance apart.
  bool FiguresAreMergable(const Pair& pair) const {
    const zqGraphicElem &a = pair.a, &b = pair.b;
    const int64_t widestGap =
        m_page.avgLineSize >= 1
            ? int64_t{kLinesOfGap} * m_page.avgLineSize
            : (int64_t{pair.ra.Height()} + pair.ra.Width() + pair.rb.Height() + pair.rb.Width()) / 4;
    // Two pieces of one object may be any distance apart vertically.
    if ((pair.VerticalGap() > widestGap && a.cso != b.cso) || (IsWhole(m_page, a) && IsWhole(m_page, b)))
      return false;
    // A negative column number means none is assigned, and then raises no objection.
    if (a.columnNumber >= 0 && b.columnNumber >= 0 && a.columnNumber != b.columnNumber) return false;
    // What stands in a line of text, such as a formula, is no part of what lies above it or below.
    if (std::max(a.inlineScore, b.inlineScore) >= m_page.inlineThreshold && pair.VerticalGap() >= 0)
      return false;

    const zqRect whole = pair.Whole(), gap = pair.Gap();
    const bool labelled = a.overlappedLineCount != 0 || b.overlappedLineCount != 0;
    const auto isSwallowed = [&](const zqTxtLn& line) {
      const zqRect& place = line.cso->m_visRect;
      // Counts a line that neither figure owns but the merged rectangle would cover. If either
      // figure already has lines over it, lines touching one of the two are taken as labels and
      // tolerated; those lying wholly between them still block.
      return (line.IsFree() || line.tableNumb >= 0) && line.figureNumb != a.id && line.figureNumb != b.id &&
             RectsOverlap(place, whole) && !(labelled && pair.EitherOverlaps(place));
    };
    if (AnyLineNear(m_page, whole, isSwallowed)) return false;
    const auto isBetween = [&](const zqGraphicElem& x) {
      return !x.IsArtifact() && RectsOverlap(x.rect, gap);
    };
    if (gap.IsValid() && m_index.AnyNear(gap, isBetween)) return false;

    const auto standsInTheWay = [&](const zqRegCandidate& region) {
      const zqComplex& area = region.complex;
      // A region is in the way if it enters the gap, or lies in the merged rectangle without
      // touching either figure.
      return (gap.IsValid() && (area & gap)) || ((area & whole) && !(area & pair.ra) && !(area & pair.rb));
    };
    // Without a gap to look into, any line of the page counts.
    return !AnyRegion(m_page, standsInTheWay) || CountLinesInRect(m_page, gap, 0) == 0;
  }

  zqRegionPage& m_page;
  const int32_t m_grTypes;
  const bool m_tight;
  zqElemIndex m_index;
  zqCancelPoll m_poll;
  std::unordered_set<const zqCSO*> m_splitObjects;  ///< whose pieces may join over any distance
};

}  // namespace

bool RealCaptionAttached(const zqGraphicElem& figure) {
  constexpr int32_t kMostRects = 64;
  if (figure.grType != zqGrFigure || figure.captionLineCount <= 0) return false;
  const int32_t rects = figure.location.GetNumberOfEntries();
  // Scattered pieces give a caption no clear side. Five pieces must fill a third of their bounding
  // box, so 300 of 900 is enough; a single piece passes at once, and more than 64 fail.
  return rects < 2 || (rects <= kMostRects && figure.location.Area() >= figure.location.BoundArea() / 3);
}

int16_t DoFigureMerging(zqRegionPage& page, zqGraphicElem& from, zqGraphicElem& into, int32_t& lineCount) {
  lineCount = 0;
  // An OK status does not prove a merge, so the link to the target is checked as well. On this way
  // out lineCount stays 0.
  if (MergeGrElems(page, from, into) != zqStatusOK || from.mergedInto != into.id) return page.status;
  // The new outline comes before the lines are attached, as they are to be matched with the
  // enlarged figure.
  CalcFigureOutline(page, into);
  if (page.status != zqStatusOK) return page.status;
  if (into.grType != zqGrBackground) into.grType = zqGrFigure;
  TakeOverLines(page, from, into);
  lineCount = AttachTextLinesToThisFigure(page, into, true);
  return page.status;
}

int16_t MergeFigures(zqRegionPage& page, int32_t grTypes, bool tight, bool& merged, int32_t& lineCount) {
  Merger merger(page, grTypes, tight);
  merged = false;
  // The flag is cleared on entering a round and set again by any pass that merges, so the loop
  // ends after the first round without a merge. Strictly aligned partners go first; a loose merge
  // may bring new aligned ones within reach, hence another full round.
  for (bool again = true; std::exchange(again, false);) {
    for (Lying lying : {Lying::kSideBySide, Lying::kStacked, Lying::kAnyhow}) {
      if (merger.Pass(lying)) again = merged = true;
    }
  }
  lineCount = merger.lineCount;
  return page.status;
}
