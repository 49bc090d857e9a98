/*
 * Adds virtual beams that part rows and columns, and answers where the page has rules. Most
 * questions go through an index of beams sorted by where their thickness starts, which is brought
 * up to date at each question, so beams added in between are seen. Touching and Within pick beams
 * from it in page order, and the other methods judge their kind, length or number. The free
 * functions at the end use it to tell whether an object stands between a rule above and one below.
 */
#include "ks/tables/white_space/page_rules.h"

#include <set>

#include "ks/cleanup/ruling_lines/orthogonal_lines.h"
#include "ks/common/directions.h"
#include "ks/tables/white_space/table_page.h"
#include "model/cso.h"

namespace wst {
namespace {

constexpr int32_t kRuleReach = 100;  // units; a rule farther from a text is not its own

// For a horizontal beam its extent from top to bottom, for an upright one from left to right.
zqSegm Thickness(const zqBeam& beam) { return ExtentAcross(PlaceOf(beam), beam.horizontal); }

/// The nearest rules that begin above one height and end below another.
struct NearestRules {
  std::optional<zqRect> above, below;

  // With 100 and 120 as heights, rules with tops at 60 and 90 leave the one at 90 above. A rule
  // that passes both heights counts as above only, and one that lies between them is dropped.
  void Offer(const zqRect& rule, int32_t upper, int32_t lower) {
    if (rule.top < upper) {
      if (!above || rule.top > above->top) above = rule;
    } else if (lower < rule.bottom) {
      if (!below || rule.bottom < below->bottom) below = rule;
    }
  }
};

}  // namespace

void zqPageRules::Add(const zqRect& rect) {
  if (rect.IsValid() && zqOrthogonalLines::AddBeam(rect, zqBeamVirtual) == zqStatusNoMemory)
    m_outOfMemory = true;
}

// Each separator runs through the middle of its gap: one from 40 to 60 gets it at 50.
void zqPageRules::AddFormTableBeams(const zqRect& area, const OneDSet& gaps, bool horizontal) {
  for (const zqSegm& gap : gaps)
    Add(horizontal ? RowSeparator(Middle(gap), area) : ColumnSeparator(Middle(gap), area));
}

// A cell that spans this height interrupts the separator: in a table from 0 to 300, a cell from
// 100 to 200 leaves a part on either side. A cell that merely ends or begins at this height cuts
// nothing.
void zqPageRules::AddBetweenRows(int32_t y, const zqRect& table, const std::vector<zqRect>& spanning) {
  OneDSet across(table.XProj());
  for (const zqRect& cell : spanning)
    if (cell.top < y && y < cell.bottom) across -= cell.XProj();
  for (const zqSegm& part : across) Add(RowSeparator(y, RectOver(table.YProj(), part)));
}

void zqPageRules::AddBetweenColumns(int32_t x, const zqRect& table, const std::vector<zqRect>& spanning) {
  OneDSet down(table.YProj());
  for (const zqRect& cell : spanning)
    if (cell.left < x && x < cell.right) down -= cell.YProj();
  for (const zqSegm& part : down) Add(ColumnSeparator(x, RectOver(part, table.XProj())));
}

// Reads on behind the last list element seen, so new beams must be linked in at the end. One pass
// fills both directions, whichever is asked for. The index holds bare pointers, so the beams must
// outlive its use; disabled ones are kept in it, as the queries check that flag themselves.
const zqPageRules::Direction& zqPageRules::Current(bool horizontal) {
  const zqList* list = m_lastSeen ? nullptr : PageBeams();
  for (const zqListElement* e = m_lastSeen ? m_lastSeen->Next()
                                : list     ? list->Head()
                                           : nullptr;
       e; e = e->Next()) {
    // Noted before the check below, so that beams of neither direction are not visited again.
    m_lastSeen = e;
    auto* beam = static_cast<zqBeam*>(e->Private());
    if (!beam->horizontal && !beam->vertical) continue;
    Direction& direction = m_directions[beam->horizontal];
    direction.byStart.emplace(Thickness(*beam).start, Entry{m_seen++, beam});
    direction.thickest = std::max(direction.thickest, Length(Thickness(*beam)));
  }
  return m_directions[horizontal];
}

std::vector<zqBeam*> zqPageRules::All(bool horizontal) {
  std::vector<zqBeam*> found;
  for (zqBeam& beam : BeamsOf(PageBeams()))
    if (!beam.disabled && beam.Runs(horizontal)) found.push_back(&beam);
  return found;
}

std::vector<zqRect> zqPageRules::WholeRules() {
  constexpr int32_t kJoint = 5, kThick = 20;  // units
  std::vector<zqRect> pieces, whole;
  for (const zqBeam* beam : All(true))
    if (!IsSeparator(*beam) && (beam->type == zqBeamDouble || PlaceOf(*beam).Height() <= kThick))
      pieces.push_back(PlaceOf(*beam));
  // Pieces at one height now come from left to right, so each can lengthen the rule begun by those
  // before it.
  std::ranges::sort(pieces, {}, [](const zqRect& rule) { return std::pair(rule.top, rule.left); });
  for (const zqRect& piece : pieces) {
    const auto before = std::ranges::find_if(whole, [&](const zqRect& rule) {
      // Either the next piece of a broken line, where a rule ending at 100 takes one that begins
      // at up to 105, or a parallel line of the same length at most 20 units further down, as in a
      // double rule.
      return (Apart(rule.top, piece.top) <= kJoint && piece.left <= rule.right + kJoint) ||
             (piece.top - rule.bottom <= kThick && AreOfOneLength(rule, piece));
    });
    before == whole.end() ? whole.push_back(piece) : before->Enclose(piece);
  }
  return whole;
}

std::vector<zqBeam*> zqPageRules::Touching(const zqSegm& range, bool horizontal) {
  const Direction& lines = Current(horizontal);
  std::vector<Entry> entries;
  // Beams are sorted by start, but one that starts before the range may still reach into it. With
  // a range from 100 and a thickest beam of 8, the search begins at 92: a beam from 95 to 103 is
  // found, and none that starts earlier can reach 100.
  for (auto at = lines.byStart.lower_bound(range.start - lines.thickest);
       at != lines.byStart.end() && at->first <= range.end; ++at) {
    const zqBeam& beam = *at->second.beam;
    if (!beam.disabled && Thickness(beam).end >= range.start) entries.push_back(at->second);
  }
  // Back to page order, on which callers that take the first beam depend.
  std::ranges::sort(entries, {}, &Entry::order);
  std::vector<zqBeam*> found;
  for (const Entry& entry : entries) found.push_back(entry.beam);
  return found;
}

std::vector<zqBeam*> zqPageRules::Within(const zqRect& area, const zqSegm& range, bool horizontal) {
  std::vector<zqBeam*> found = Touching(range, horizontal);
  std::erase_if(found, [&](const zqBeam* beam) {
    return !Holds(range, Thickness(*beam)) || !Overlap(PlaceOf(*beam), area);
  });
  return found;
}

// Asks for beams that start and end within the range, wherever they stand along it, and stops at
// the wanted one. That number must be at least 1, as from 0 the countdown never meets zero.
bool zqPageRules::Count(const zqSegm& range, bool horizontal, int32_t wanted) {
  const auto& lines = Current(horizontal).byStart;
  for (auto at = lines.lower_bound(range.start); at != lines.end() && at->first < range.end; ++at) {
    const zqBeam& beam = *at->second.beam;
    if (!beam.disabled && Thickness(beam).end < range.end && --wanted == 0) return true;
  }
  return false;
}

bool zqPageRules::RuleRowGap(const zqSegm& gap, int32_t lines) {
  constexpr int32_t kIntoText = 5;  // units
  // A rule may touch the text beside the gap: for a gap from 40 to 52, one from 36 to 38 still
  // counts.
  return Count({gap.start - kIntoText, gap.end + kIntoText}, true, lines);
}

// Stays at kUnmeasured when no gap within the table is ruled.
int32_t zqPageRules::ShortestRuledGap(const OneDSet& rows, const zqRect& table) {
  int32_t shortest = kUnmeasured;
  for (const zqSegm& gap : Gaps(rows))
    if (Holds(table.YProj(), gap) && RuleRowGap(gap)) shortest = std::min(shortest, Length(gap));
  return shortest;
}

bool zqPageRules::ExistingBeam(const zqRect& area, const zqSegm& range, bool horizontal) {
  constexpr int32_t kNoStub = 120;  // units
  for (const zqBeam* beam : Within(area, range, horizontal)) {
    if (!IsSeparator(*beam) && beam->type != zqBeamRuling) continue;
    const int32_t height = PlaceOf(*beam).Height();
    // The first beam of a fitting kind settles the answer. An upright one of 30 units is no stub
    // in an area up to 300 high.
    return horizontal || height >= kNoStub || area.Height() <= 10 * height;
  }
  return false;
}

// The first in page order, which need not be the leftmost.
std::optional<zqRect> zqPageRules::FirstUprightLine(const zqRect& area, const zqSegm& range) {
  const std::vector<zqBeam*> found = Within(area, range, false);
  if (found.empty()) return std::nullopt;
  return PlaceOf(*found.front());
}

int32_t zqPageRules::GetNumExistingBeams(const zqRect& table, bool horizontal, zqTableBeamType which,
                                         bool withDrawn) {
  constexpr int32_t kOnBorder = 10;  // units
  const zqSegm sides = ExtentAcross(table, horizontal);
  // A set, so that several pieces of a rule at one place count once.
  std::set<std::pair<int32_t, int32_t>> places;
  for (const zqBeam* beam : Touching(sides, horizontal)) {
    if (!Overlap(PlaceOf(*beam), table)) continue;
    if (!IsSeparator(*beam) && !(withDrawn && beam->type == zqBeamRuling)) continue;
    const zqSegm own = Thickness(*beam);
    const bool atStart = Apart(own.start, sides.start) <= kOnBorder,
               atEnd = Apart(own.end, sides.end) <= kOnBorder;
    if (which == zqInnerTableBeams && (atStart || atEnd)) continue;
    if (which == zqBorderTableBeams && !(atStart && atEnd)) continue;
    places.emplace(own.start, own.end);
  }
  return static_cast<int32_t>(places.size());
}

bool BetweenHorzOthogonalLines(zqPageRules& rules, zqCSO& object) {
  const zqRect own = PlaceOf(object);
  NearestRules nearest;
  for (const zqBeam* beam : rules.Touching({own.top - kRuleReach, own.bottom + kRuleReach}, true))
    if (Overlap(PlaceOf(*beam).XProj(), own.XProj())) nearest.Offer(PlaceOf(*beam), own.top, own.bottom);
  if (!nearest.above || !nearest.below) return false;
  const zqRect band(nearest.above->top, nearest.below->bottom, own.left, own.right);
  // Touching also gives rules that merely reach into its range: for a top at 500, one from 395 to
  // 402 is found but begins 105 away.
  if (own.top - band.top > kRuleReach || band.bottom - own.bottom > kRuleReach) return false;

  // Any sibling in the band but an artifact spoils it. The object must have a parent.
  for (zqCSO* other = object.Parent()->FirstKid(); other; other = other->Next())
    if (other != &object && !other->IsOfType(zqTypeArtifact) && Overlap(PlaceOf(*other), band)) return false;
  return true;
}

bool ReachesRightOfMiddle(const zqRect& rule, const zqRect& object, const zqRect& page) {
  // For an object from 100 to 200 the strip begins at 152, so a rule that ends at the middle is
  // left out.
  return Overlap(rule, {page.top, page.bottom, (object.left + object.right) / 2 + 2, page.right});
}

std::optional<zqRulePair> FindAboveBelowHorzBeams(zqPageRules& rules, zqCSO& object, bool lineMode) {
  constexpr int32_t kReachBelow = 50, kSameEnd = 100;  // units
  zqCSO* page = object.GetMy(zqTypePage);
  if (!page) return std::nullopt;
  const zqRect own = PlaceOf(object);
  const int32_t middle = own.top + own.Height() / 2;
  NearestRules nearest;
  for (const zqBeam* beam : rules.Touching({own.top - kRuleReach, own.bottom + kReachBelow}, true)) {
    const zqRect rule = PlaceOf(*beam);
    // Outside line mode, a rule through the object rules out a pair at once. In line mode it is
    // sorted by the object's middle: for a line from 100 to 120, one at 104 is above and one
    // ending at 118 below.
    if (!lineMode && Overlap(rule, own)) return std::nullopt;
    if (ReachesRightOfMiddle(rule, own, PlaceOf(*page)))
      nearest.Offer(rule, lineMode ? middle : own.top, lineMode ? middle : own.bottom);
  }
  if (!nearest.above || !nearest.below) return std::nullopt;
  const zqRect &above = *nearest.above, &below = *nearest.below;
  const bool close = own.top - above.top <= kRuleReach && below.bottom - own.bottom <= kReachBelow;
  const bool alike = Apart(above.left, below.left) <= kSameEnd && Apart(above.right, below.right) <= kSameEnd;
  // The object may stick out of the upper rule by up to 100 units on either side.
  if (!close || !alike || !Holds({above.left - kSameEnd, above.right + kSameEnd}, own.XProj()))
    return std::nullopt;
  return zqRulePair{above, below};
}

}  // namespace wst
