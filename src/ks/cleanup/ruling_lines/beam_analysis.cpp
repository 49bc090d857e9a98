/*
 * Judges the beams of a page against each other and against its text, to settle which may rule a
 * table. MakeBeamRefArrays has to run before ReclassifyBckgrBeams, IsHTMLType and
 * MergeDoubleBeams, which work through horzRefs and vertRefs and find nothing while these are
 * empty. MergeDoubleBeams takes the spacing that IsHTMLType measures, and that must be measured
 * before merging closes the gaps. Beams are disabled here and not removed, so the pointers in both
 * arrays stay good.
 */
#include "ks/cleanup/ruling_lines/beam_analysis.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/histogram.h"
#include "foundation/placed.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "model/cso.h"

namespace {

constexpr int32_t kLeastGap = 2;  // units; beams that are closer lie against each other
constexpr int32_t kCorner = 10;   // units, by which the sides of a box may miss each other

std::vector<zqBeam*>& RefsOf(zqRulingPage& page, bool horizontal) {
  return horizontal ? page.horzRefs : page.vertRefs;
}

std::vector<zqBeam*> TableBeams(const zqRulingPage& page) {
  std::vector<zqBeam*> beams;
  for (zqBeam& beam : BeamsOf(page.beams.get())) {
    if (beam.Matches(zqBeamsOfTables)) beams.push_back(&beam);
  }
  return beams;
}

int64_t GapAcross(const zqBeam& a, const zqBeam& b, bool horizontal) {
  // The overlap is negative where two extents lie apart: 10 to 12 and 20 to 22 overlap by -8,
  // which is a gap of 8. A result below 0 therefore means that the beams lie level with each
  // other.
  return -int64_t{OverlapAcross(a.rect, b.rect, horizontal)};
}

bool HoldsText(const zqObjectCache& texts, const zqRect& area) {
  return std::ranges::any_of(texts.Near(area),
                             [&](const zqCSO* text) { return AreaHolds(area, text->m_visRect); });
}

// --- The edges of shaded blocks

int32_t Reach(const zqBeam& beam) { return std::max(kTouchTolerance, ShorterSide(beam.rect)); }

// A side stays only when both of its ends meet crossing beams that are no block sides themselves.
// As block sides never vouch for each other, the order in which they are disabled makes no
// difference.
void DropLooseBlockSides(const std::vector<zqBeam*>& beams) {
  const zqLineIndex index(beams, Reach);
  for (zqBeam* side : beams) {
    if (side->type != zqBeamBlockSide) continue;
    const zqSegm along = ExtentAlong(side->rect, side->horizontal);
    bool startMet = false, endMet = false;
    for (const zqBeam* other : index.Near(side->rect)) {
      if (other->type == zqBeamBlockSide || other->horizontal == side->horizontal) continue;
      // Taken in the direction of the side, the extent of a crossing beam is its thickness, so the
      // middle is its centre line.
      const zqSegm its = ExtentAlong(other->rect, side->horizontal);
      const int64_t middle = segm::Middle(its);
      startMet = startMet || std::abs(along.start - middle) <= Reach(*other);
      endMet = endMet || std::abs(along.end - middle) <= Reach(*other);
    }
    side->disabled = !startMet || !endMet;
  }
}

// --- Double rules

/// Of the beams that run along each other.
std::vector<int64_t> GapsBetweenBeams(zqRulingPage& page, bool horizontal, int32_t maxGap) {
  const std::vector<zqBeam*>& beams = RefsOf(page, horizontal);
  const zqLineIndex index(beams);
  std::vector<int64_t> gaps;
  for (int32_t i = 0; i < std::ssize(beams) && !page.PingExit(); ++i) {
    const zqBeam& a = *beams[i];
    if (a.disabled) continue;
    // Looks only at beams sorted after this one, so that each pair gives one gap. The window is
    // widened across the beams and not along them.
    index.VisitLater(i, horizontal ? 0 : maxGap, horizontal ? maxGap : 0, [&](int32_t j) {
      const zqBeam& b = *beams[j];
      const int64_t gap = GapAcross(a, b, horizontal);
      const int32_t shorter = std::min(LengthAlong(a.rect, horizontal), LengthAlong(b.rect, horizontal));
      // Beams 80 and 200 long must run along each other for at least 10 to count. Less is a chance
      // meeting of lines from different places.
      if (gap >= kLeastGap && OverlapAlong(a.rect, b.rect, horizontal) >= shorter / 8) gaps.push_back(gap);
      return true;
    });
  }
  std::ranges::sort(gaps);
  return gaps;
}

int32_t CellSpacing(const std::vector<int64_t>& gaps) {
  if (gaps.size() < 2) return 0;
  const int64_t narrowest = gaps.front(), pairs = std::ssize(gaps);
  int64_t widest = gaps.back();
  const int64_t pairsAtWidest = std::ranges::count(gaps, widest);
  // Two pairs with different gaps show no usual gap; two equal ones do.
  if (pairs == 2 && pairsAtWidest == 1) return 0;
  // A few wide gaps among many narrow ones are not the spacing.
  if (widest >= 2 * narrowest && pairs / 2 >= pairsAtWidest) widest = (narrowest + widest + 1) / 2;
  // One more than the gap, so that rounding does not shut out the pairs it came from. Gaps of 3,
  // 3, 3 and 10 first bring the widest down to 7 and so give 8; gaps of 4 and 4 give 5.
  return zqClampCoord(widest + 1);
}

/// The search for double rules among the beams of a page.
class DoubleRules {
 public:
  // The rectangles are noted before Merge changes any beam. AreSidesOfCells can then still find
  // the corners of a box when the other direction has been merged already.
  DoubleRules(zqRulingPage& page, const zqRect& area, int32_t tolerance)
      : m_page(page), m_tolerance(tolerance), m_texts(LooseTexts(&page.cso)) {
    EvalTextElemsInsideRect(&page.cso, &area, &m_textY, &m_textX);
    for (const bool horizontal : {true, false})
      for (const zqBeam* beam : RefsOf(page, horizontal)) m_drawn[horizontal].Add(beam->rect);
  }

  /// Where cells have frames of their own, others stand level beside each two.
  void Merge(bool horizontal, int32_t spacing) {
    const std::vector<zqBeam*>& beams = RefsOf(m_page, horizontal);
    const zqLineIndex index(beams);
    const int32_t near = std::max(spacing, m_tolerance), along = zqClampCoord(2 * int64_t{m_tolerance});
    // The search reaches as far as the height of a text, even where near is less, because the
    // sides of two framed cells may be that far apart and still be merged.
    const int32_t across = std::max(near, m_page.minTextHeight);
    for (int32_t i = 0; i < std::ssize(beams) && !m_page.PingExit(); ++i) {
      zqBeam& a = *beams[i];
      // An underline has the ruling bit and so gets into the arrays, but it belongs to its text
      // and must not become half of a double rule.
      if (a.disabled || a.type == zqBeamUnderText) continue;
      index.VisitLater(i, horizontal ? along : across, horizontal ? across : along, [&](int32_t j) {
        zqBeam& b = *beams[j];
        if (b.type == zqBeamUnderText) return true;
        const int64_t gap = GapAcross(a, b, horizontal);
        const bool frames = gap >= kLeastGap && AreSidesOfCells(a.rect, b.rect, horizontal);
        // The sides of two framed cells need not pass the tests of distance and length. Any other
        // pair must be within near and be partners; if not, the search goes on with the next beam.
        if (!frames && (gap > near || !ArePartners(a.rect, b.rect, horizontal, spacing > 0))) return true;
        // Beams closer than this lie against each other. They have no room for text, and are
        // merged without the two tests below.
        if (gap >= kLeastGap) {
          if (!frames && OthersAreLevel(beams, i, j, horizontal)) return false;
          // Text between the two keeps them apart for good: both get their flag cleared, and the
          // false that is assigned also ends the search for this beam.
          if (TextParts(a.rect, b.rect, horizontal)) return a.mergeFirst = b.mergeSecond = false;
        }
        // The following beams are measured against the grown rectangle. Once 0 to 2 has taken in 5
        // to 7, a beam at 10 to 12 is 3 away and no longer 8, so a stack of lines can become one
        // rule.
        a.rect.Enclose(b.rect);
        a.type = zqBeamDouble;
        // The merged beam covers both places, so whatever touched the second now touches it.
        if (b.finderWord == zqBeamTouched) a.finderWord = zqBeamTouched;
        b.disabled = true;
        return true;
      });
    }
  }

 private:
  /// About as long as each other and side by side. The frame of a cell need only run along a longer one.
  bool ArePartners(const zqRect& a, const zqRect& b, bool horizontal, bool framedCells) const {
    const int64_t shorter = std::min(LengthAlong(a, horizontal), LengthAlong(b, horizontal));
    const int64_t longer = std::max(LengthAlong(a, horizontal), LengthAlong(b, horizontal));
    const int64_t overlap = OverlapAlong(a, b, horizontal);
    if (framedCells) return overlap >= shorter / 4;
    // With a tolerance of 10, beams of 400 and 440 that overlap by 400 are partners: 40 is left
    // over, and the larger of 20 and 50 is allowed.
    return longer - overlap <= std::max(2 * int64_t{m_tolerance}, shorter / 8);
  }

  /// Whether they part two cells that each have a frame of their own: they end together, and either closes a
  /// box on its far side and has another beside it.
  bool AreSidesOfCells(const zqRect& first, const zqRect& second, bool horizontal) const {
    const auto isNear = [](int32_t a, int32_t b) { return std::abs(a - b) <= kCorner; };
    const int32_t room = m_page.minTextHeight;  // less holds no text
    // Measured over both lines and the gap between them. Where minTextHeight is 0 no pair passes,
    // since the caller has made sure of a gap.
    if (LengthAcross(Enclosing(first, second), horizontal) > room) return false;
    const zqSegm along = ExtentAlong(first, horizontal), other = ExtentAlong(second, horizontal);
    // For the first line the cell lies before it, so the uprights must end there; for the second
    // the cell lies after it, and they must start there.
    const auto isOfCell = [&](const zqRect& side, bool before) {
      const zqSegm across = ExtentAcross(side, horizontal);
      const auto isCorner = [&](int32_t end) {
        // Looks among the beams of the other direction, within kCorner of this end of the side.
        return m_drawn[!horizontal].Any(
            RectOfLine({end - kCorner, end + kCorner}, across, horizontal), [&](const zqRect& upright) {
              const zqSegm its = ExtentAcross(upright, horizontal);
              return before ? isNear(its.end, across.end) : isNear(its.start, across.start);
            });
      };
      // A neighbour has no stretch in common with the side, which also keeps the side from being
      // found as its own neighbour.
      const auto isBeside = [&](const zqRect& other) {
        return OverlapAlong(other, side, horizontal) <= 0 &&
               isNear(ExtentAcross(other, horizontal).start, across.start);
      };
      return isCorner(along.start) && isCorner(along.end) &&
             m_drawn[horizontal].Any(RectOfLine({along.start - room, along.end + room}, across, horizontal),
                                     isBeside);
    };
    return isNear(along.start, other.start) && isNear(along.end, other.end) && isOfCell(first, true) &&
           isOfCell(second, false);
  }

  /// Whether a beam that is sorted between two others lies level with one of them.
  static bool OthersAreLevel(const std::vector<zqBeam*>& beams, int32_t first, int32_t second,
                             bool horizontal) {
    // Searching the places between the two is enough because the beams are sorted by where they
    // start across the direction.
    return std::any_of(beams.begin() + first + 1, beams.begin() + second, [&](const zqBeam* other) {
      return !other->disabled && (GapAcross(*other, *beams[first], horizontal) < 0 ||
                                  GapAcross(*other, *beams[second], horizontal) < 0);
    });
  }

  bool TextParts(const zqRect& first, const zqRect& second, bool horizontal) const {
    constexpr int64_t kHalfCovered = 500;  // thousandths
    // Needs the first beam to lie wholly before the second. Merge asks only after it has found a
    // gap, so the segment is not turned round.
    const zqSegm gap(ExtentAcross(first, horizontal).end, ExtentAcross(second, horizontal).start);
    const int64_t textHeight = m_page.minTextHeight;
    // A gap under three quarters of the smallest text height is too narrow for text. With a height
    // of 12, a gap of 8 ends here and one of 9 is looked at.
    if (textHeight == 0 || 4 * segm::WideLength(gap) < 3 * textHeight) return false;
    const zqHistogram& text = horizontal ? m_textY : m_textX;
    // The histogram covers the whole area, so text far to the side counts too. It only rules gaps
    // out cheaply; the search below asks for a text in the stretch that both beams share.
    if (text.Count() == 0 || text.GetAverage1000(gap) < kHalfCovered) return false;
    const zqSegm a = ExtentAlong(first, horizontal), b = ExtentAlong(second, horizontal);
    return HoldsText(m_texts, RectOfLine(segm::Common(a, b), gap, horizontal));
  }

  zqRulingPage& m_page;
  const int32_t m_tolerance;
  zqPlaced<zqRect> m_drawn[2];  ///< vertical beams and horizontal ones, before any were merged
  const zqObjectCache m_texts;
  zqHistogram m_textY, m_textX;  // of the text among the beams
};

}  // namespace

void MakeBeamRefArrays(zqRulingPage& page) {
  const std::vector<zqBeam*> beams = TableBeams(page);
  // Comes before the arrays are filled, so that the loose sides never enter them.
  if (page.mode == zqModeTable || page.mode == zqModeTableCells) DropLooseBlockSides(beams);
  for (zqBeam* beam : beams) {
    // A beam with neither direction, or with both, goes into no array.
    if (!beam->disabled && beam->horizontal != beam->vertical) RefsOf(page, beam->horizontal).push_back(beam);
  }
  for (const bool horizontal : {true, false}) {
    // By the start across the direction, then along it. The search for later beams and
    // OthersAreLevel depend on this order; beams with equal starts keep the order of the list.
    std::ranges::stable_sort(RefsOf(page, horizontal), {}, [horizontal](const zqBeam* beam) {
      return std::pair(ExtentAcross(beam->rect, horizontal).start, ExtentAlong(beam->rect, horizontal).start);
    });
  }
}

void ReclassifyBckgrBeams(zqRulingPage& page, bool horizontal) {
  if (page.textCount <= 0 || page.minTextHeight <= 0 || RefsOf(page, horizontal).size() <= 2) return;
  std::optional<zqObjectCache> texts;
  for (zqBeam* beam : RefsOf(page, horizontal)) {
    // Compares the whole value, so block sides, underlines and double rules are left alone. A beam
    // thinner than the smallest text cannot hold any.
    if (beam->type != zqBeamRuling || LengthAcross(beam->rect, horizontal) < page.minTextHeight) continue;
    // The texts are gathered once, and only when a beam is thick enough to need them.
    if (!texts) texts.emplace(LooseTexts(&page.cso));
    if (HoldsText(*texts, beam->rect)) beam->disabled = true;
  }
}

zqCellSpacing IsHTMLType(zqRulingPage& page, int32_t maxGap) {
  // Counts disabled beams as well. Below four there are not enough for the frame of even one cell.
  if (page.beams->GetCount() < 4) return {};
  return {CellSpacing(GapsBetweenBeams(page, true, maxGap)),
          CellSpacing(GapsBetweenBeams(page, false, maxGap))};
}

void MergeDoubleBeams(zqRulingPage& page, const zqRect& area, const zqCellSpacing& spacing) {
  // On a form, close rules along the text are lines to write on.
  const std::vector<bool> directions =
      page.forForms ? std::vector{!page.mostlyHorizontalText} : std::vector{true, false};
  zqHeights thickness;
  for (const bool horizontal : directions) {
    for (const zqBeam* beam : RefsOf(page, horizontal)) {
      if (!beam->disabled) thickness.Add(LengthAcross(beam->rect, horizontal));
    }
  }
  // Without an enabled beam there is nothing to merge.
  if (thickness.largest == 0) return;

  const int32_t least = DoubleLinesMergeDist(page.minTextHeight);
  // Halfway between the thinnest and the thickest beam: 2 and 9 give 5.
  const int32_t middling = zqClampCoord((int64_t{thickness.smallest} + thickness.largest) / 2);
  const int32_t tolerance = std::max(
      least,
      CalcParallelBeamsToleranceForTheArea(&page.cso, page.beams.get(), std::max(least, middling), nullptr));
  // One object serves both directions, so the second pass works with the same noted rectangles as
  // the first.
  DoubleRules rules(page, area, tolerance);
  for (const bool horizontal : directions)
    rules.Merge(horizontal, horizontal ? spacing.horizontal : spacing.vertical);
}

void MarkIsolatedBeams(zqRulingPage& page) {
  for (zqBeam& beam : BeamsOf(page.beams.get())) {
    // Every enabled beam starts as isolated. Only those that may rule a table are compared below,
    // so the others keep this value whatever lies near them.
    if (!beam.disabled) beam.finderWord = zqBeamIsolated;
  }
  const std::vector<zqBeam*> beams = TableBeams(page);
  const zqLineIndex index(beams);
  for (zqBeam* beam : beams) {
    if (page.PingExit()) return;
    // The beam is in the index itself and would always be found, so it is left out by its address.
    if (index.AnyNear(Inflated(beam->rect, kTouchTolerance, kTouchTolerance),
                      [beam](const zqBeam& other) { return &other != beam; }))
      beam->finderWord = zqBeamTouched;
  }
}

void CheckUsabilityForTables(zqRulingPage& page) {
  // Shrunk by 1, so that a beam just inside the edge counts as lying on it. On a page from 0 to
  // 1000, one that starts at 1 is ruled out and one that starts at 2 is not.
  const zqRect inside = Inflated(page.pageRect, -1, -1);
  for (zqBeam& beam : BeamsOf(page.beams.get())) {
    if (beam.disabled || !(beam.horizontal || beam.vertical)) continue;
    const zqSegm across = ExtentAcross(beam.rect, beam.horizontal),
                 room = ExtentAcross(inside, beam.horizontal);
    // The flag is only ever cleared here. A beam that was inactive before stays so.
    if (across.start <= room.start || across.end >= room.end ||
        LengthAlong(beam.rect, beam.horizontal) >= LengthAlong(page.pageRect, beam.horizontal))
      beam.active = false;
  }
}
