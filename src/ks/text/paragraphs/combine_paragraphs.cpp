/*
 * Walks the paragraphs of a region and lets each suitable one with two or more lines grow, first
 * over the siblings before it, then over those behind it, until a neighbour does not fit. Combine
 * judges each pair and settles the alignment; Absorb then moves the lines and deletes the later
 * paragraph, so the earlier object survives in both directions. Tolerances and the alignment asked
 * for come from the starting paragraph and stay fixed while its group grows.
 */
#include "ks/text/paragraphs/combine_paragraphs.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <vector>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"

/// A paragraph, and what its lines have in common. It grows with each join, so that no line is measured
/// twice.
class zqCombineParagraphs::Group {
 public:
  explicit Group(zqParagraph& p) : paragraph(&p) {
    for (zqTextLine* line : LinesOf(p)) {
      if (count++ == 0) first = line;
      last = line;
      ends.Add(p.End(&line->m_visRect));
      centres.Add(p.Center(&line->m_visRect));
    }
  }

  struct Range {
    int32_t low = std::numeric_limits<int32_t>::max(), high = std::numeric_limits<int32_t>::min();
    void Add(int32_t value) {
      low = std::min(low, value);
      high = std::max(high, value);
    }
    // The outermost positions speak for all the others. The 64-bit place keeps the differences
    // from overflowing.
    bool IsNear(int64_t place, int32_t tolerance) const {
      return place - low <= tolerance && high - place <= tolerance;
    }
  };

  bool Is(zqAlign align) const { return paragraph->m_horzAlign == align; }
  float Baseline() const { return paragraph->BaseLine(true); }

  /// Takes over the lines of the paragraph that follows, which is gone afterwards.
  bool Absorb(const Group& next) {
    if (next.paragraph->IsFormattedText(zqFormatLayout)) paragraph->MarkAsFormattedText(zqFormatLayout);
    if (!zqMoveKids(*next.paragraph, *paragraph)) return false;
    last = next.last;
    count += next.count;
    // Two extremes stand for all lines of next. It must have lines, as Combine ensures, or the
    // start values of an empty range would stretch this one to its limits.
    for (const int32_t end : {next.ends.low, next.ends.high}) ends.Add(end);
    for (const int32_t centre : {next.centres.low, next.centres.high}) centres.Add(centre);
    paragraph->CalculateBounds(false, zqDefaultShift);
    return zqCSO::Delete(next.paragraph, false);
  }

  zqParagraph* paragraph;
  zqTextLine* first = nullptr;
  zqTextLine* last = nullptr;
  int32_t count = 0;
  Range ends, centres;
};

zqCombineParagraphs::zqCombineParagraphs(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqCombineParagraphs::Process(zqCSO* region) {
  constexpr int64_t kLineSlack = 15, kAlignSlack = 35;  // percent of a line's height
  zqObjBag_It<zqCSO> walk(*region, zqTypeParagraph);
  const auto paragraphAt = [](zqCSO* object) {
    return object != nullptr && object->IsOfType(zqTypeParagraph) ? static_cast<zqParagraph*>(object)
                                                                  : nullptr;
  };
  for (zqCSO* object = walk.current(); object != nullptr; object = ++walk) {
    auto* const start = static_cast<zqParagraph*>(object);
    const zqAlign align = start->m_horzAlign;
    if (align == zqAlignNone || start->IsFormattedText(zqFormatFixed)) continue;
    Group group(*start);
    // A single line has no distance at which others could follow.
    if (group.count < 2 || start->m_leading == 0) continue;
    // A height of 200 allows a deviation of 30 in the line distance and of 70 in ends or centres.
    const int64_t height = start->Block(&group.first->m_visRect);
    const auto lineTolerance = static_cast<int32_t>(height * kLineSlack / 100);
    const auto alignTolerance = static_cast<int32_t>(height * kAlignSlack / 100);

    bool joined = false;
    while (zqParagraph* previous = paragraphAt(group.paragraph->Prev())) {
      Group other(*previous);
      if (!Combine(other, group, false, align, lineTolerance, alignTolerance)) break;
      // The earlier paragraph survives, so it must take the leading and alignment of the searching
      // one before that is deleted.
      previous->SetLeading(group.paragraph->m_leading, true);
      previous->SetHorzAlign(group.paragraph->m_horzAlign, true);
      previous->SetIndent(0, true);
      if (!other.Absorb(group)) return false;
      group = other;
      joined = true;
    }
    while (zqParagraph* next = paragraphAt(group.paragraph->Next())) {
      Group other(*next);
      if (!Combine(group, other, true, align, lineTolerance, alignTolerance)) break;
      if (!group.Absorb(other)) return false;
      joined = true;
    }
    // Absorb renews only the bounds. The aspects are worked out once, after the last join.
    if (joined && !group.paragraph->CalculateAspects(true)) return false;
    // An upward join deletes start, so the walk has to go on from the surviving paragraph.
    walk.reset(group.paragraph);
  }
  return true;
}

// A refusal leaves both paragraphs as they were; success changes only the alignment of the
// searching one.
bool zqCombineParagraphs::Combine(Group& first, Group& second, bool forward, zqAlign align,
                                  int32_t lineTolerance, int32_t alignTolerance) {
  zqParagraph &a = *first.paragraph, &b = *second.paragraph;
  // The counts are tested first, because second.first is null in a paragraph without lines.
  if (first.count == 0 || second.count == 0 || a.Orientation(false) != b.Orientation(false) ||
      a.WritingMode() != b.WritingMode() || (b.m_isListItem && !second.Is(zqAlignCenter)) ||
      IsNameWithValue(View(WideTextOf(*second.first))))
    return false;

  const Group &own = forward ? first : second, &other = forward ? second : first;
  const float leading = own.paragraph->m_leading;
  // Forward, the group's leading predicts the next baseline: 1000 with three lines at 240 gives
  // 1720, and a paragraph at 1735 is off by 15. Backward, the place one leading above second must
  // meet the last line of first, which is found by first's own leading.
  const float gap = forward ? first.Baseline() + static_cast<float>(first.count) * leading - second.Baseline()
                            : second.Baseline() - leading - first.Baseline() -
                                  static_cast<float>(first.count - 1) * a.m_leading;
  if (std::fabs(gap) > static_cast<float>(lineTolerance)) return false;

  const auto near = [alignTolerance](int64_t x, int64_t y) { return std::abs(x - y) <= alignTolerance; };
  const bool centresMeet = near(a.Center(), b.Center()), endsMeet = near(a.End(), b.End());
  // Justified text passes as centred if the centres meet, and is otherwise held to its ends.
  // Start-aligned text has to share a centre.
  bool toEnd = align == zqAlignEnd;
  if (align == zqAlignJustify && !centresMeet) {
    // An indented paragraph whose first line reaches as far as the other's is one of its own.
    if (own.paragraph->m_indent != 0 && near(a.End(&first.first->m_visRect), b.End(&second.first->m_visRect)))
      return false;
    toEnd = true;
  }
  if (!(toEnd ? endsMeet : centresMeet)) return false;
  const zqAlign common = toEnd ? zqAlignEnd : zqAlignCenter;
  if (!other.Is(zqAlignStart) && !other.Is(zqAlignJustify) && !other.Is(zqAlignNone) && !other.Is(common))
    return false;

  const int64_t place = toEnd ? (int64_t{a.End()} + b.End()) / 2 : (int64_t{a.Center()} + b.Center()) / 2;
  // Bounds of paragraphs may meet where single lines do not, so the lines of both are held against
  // the mean. Ends at 5000 and 5060 give 5030; with a tolerance of 70, each line must end between
  // 4960 and 5100.
  for (const Group* group : {&first, &second}) {
    if (!(toEnd ? group->ends : group->centres).IsNear(place, alignTolerance)) return false;
  }
  if (second.first->FontDiffersFrom(first.last, true) || second.first->ColorDiffersFrom(first.last))
    return false;
  own.paragraph->SetHorzAlign(common, true);
  return true;
}
