/*
 * Rejoins paragraphs parted beside a figure, and notes for a paragraph whether its text ends with
 * its last line and whether it is set apart from the text above. Joining first compares margins,
 * fonts and line ends of neighbours, then asks whether a figure's place explains the break, and
 * only then merges their aspects and moves the content into the paragraph at hand, which outlives
 * its neighbour. Noting keeps the last line of the paragraph before from call to call, so it needs
 * a page's paragraphs in reading order, after Initialize has cleared that line.
 */
#include "ks/text/paragraphs/wrapped_text.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

constexpr float kClose = 37.5f;  // a sixteenth of an inch

bool AreClose(float a, float b) { return std::fabs(a - b) < kClose; }

bool BeginsAtMargin(const zqParagraph& paragraph) {
  return paragraph.m_horzAlign == zqAlignStart || paragraph.m_horzAlign == zqAlignJustify;
}

/// Whether each line says something by itself, as in an address: it has a few words beside its numbers, and
/// no sentence runs on in the next one. So none goes on elsewhere.
bool IsToldByLines(const std::vector<zqTextLine*>& lines) {
  constexpr int32_t kMostWords = 5;
  const auto goesOn = [](const zqTextLine* line, const zqTextLine* next) { return MayGoOn(*line, *next); };
  const auto isShort = [](const zqTextLine* line) {
    const zqTmpStr<wchar_t> text = WideTextOf(*line);
    int32_t words = 0;
    wchar_t before = L' ';
    // A word begins where a letter follows a space, or opens the line: "12 Main Street" has two,
    // as the number does not count.
    for (const wchar_t c : View(text)) words += std::exchange(before, c) == L' ' && IsLetter(c);
    return words <= kMostWords;
  };
  return lines.size() > 1 && std::ranges::all_of(lines, isShort) &&
         std::ranges::adjacent_find(lines, goesOn) == lines.end();
}

/// Of its text, not of what a figure in it says, as a dropped capital does.
size_t CountLines(zqParagraph& paragraph) { return zqLinesOf(paragraph, zqBesideText).size(); }

// A figure pushes the text beside it inwards, so the smaller margin on either side is the one that
// holds for the joined text.
void TakeSmallerMargins(zqParagraph& paragraph, const zqParagraph& other) {
  paragraph.SetLeftMargin(std::min(paragraph.m_leftMargin, other.m_leftMargin), true);
  paragraph.SetRightMargin(std::min(paragraph.m_rightMargin, other.m_rightMargin), true);
}

}  // namespace

zqWrapText::zqWrapText(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqWrapText::Process(zqCSO* region) {
  std::vector<zqParagraph*> paragraphs = zqCollect<zqParagraph>(*region, zqTypeParagraph, zqBesideText);
  const std::vector<const zqCSO*> figures = zqCollect<const zqCSO>(*region, zqAnyDiagram);

  zqParagraph* previous = nullptr;
  for (size_t i = 0; i < paragraphs.size();) {
    zqParagraph& paragraph = *paragraphs[i++];
    zqParagraph* const next = i < paragraphs.size() ? paragraphs[i] : nullptr;
    // A list item takes no neighbour into itself, though a neighbour may still take it.
    const Joins joins = paragraph.m_isListItem ? Joins() : FindJoins(figures, previous, paragraph, next);
    if (joins.previous) {
      paragraph.m_aspectsFixed = true;
      // The first line will be that of the paragraph above, so what concerns the beginning comes
      // from there. All of it must be read, and the leading and alignment reckoned from the
      // separate line counts, before MoveKids deletes that paragraph.
      paragraph.m_baseline = previous->m_baseline;
      paragraph.SetIndent(previous->m_indent, true);
      paragraph.SetSpaceBefore(previous->m_spaceBefore, true);
      paragraph.SetLeading(CalculateLeading(*previous, paragraph), true);
      paragraph.SetHorzAlign(CalculateAlign(*previous, paragraph), true);
      TakeSmallerMargins(paragraph, *previous);
      if (!MoveKids(*previous, paragraph, false)) return false;
      // It has just been deleted and must not be compared with what follows.
      previous = nullptr;
    }
    if (joins.next) {
      paragraph.m_aspectsFixed = true;
      paragraph.SetSpaceAfter(next->m_spaceAfter, true);
      paragraph.SetLeading(CalculateLeading(paragraph, *next), true);
      paragraph.SetHorzAlign(CalculateAlign(paragraph, *next), true);
      TakeSmallerMargins(paragraph, *next);
      if (!MoveKids(*next, paragraph, true)) return false;
      // The slot held the paragraph now deleted. With the joined one in its place, the next round
      // tests it against the paragraph after that, so a text in several pieces grows together step
      // by step.
      paragraphs[i] = &paragraph;  // it may go on with what follows now
    }
    if (!joins.previous && !joins.next) previous = &paragraph;
  }
  return true;
}

zqWrapText::Joins zqWrapText::FindContinued(zqParagraph* previous, zqParagraph& paragraph,
                                            zqParagraph* next) {
  const size_t lines = LinesOf(paragraph).size();
  if (lines == 0 || !BeginsAtMargin(paragraph)) return {};
  // A single line starts at its margin plus its indent; with more lines, the margin shows where
  // the later ones start.
  const float left = paragraph.m_leftMargin + (lines == 1 ? paragraph.m_indent : 0);
  // Leading is compared only where both have two lines or more, since one line has no distance to
  // another. The tests for null and for no lines must hold before isFull asks for the neighbour's
  // first or last line.
  const auto continues = [&](zqParagraph* other) {
    return other != nullptr && other->Orientation(false) == paragraph.Orientation(false) &&
           other->WritingMode() == paragraph.WritingMode() && BeginsAtMargin(*other) &&
           !LinesOf(*other).empty() &&
           (lines < 2 || CountLines(*other) < 2 || AreClose(other->m_leading, paragraph.m_leading)) &&
           HaveSameFont(*other, paragraph);
  };
  const auto isFull = [](zqParagraph& first, zqParagraph& second) {
    return !EndsEarly(*LinesOf(first).back(), *LinesOf(second).front());
  };
  Joins joins;
  joins.previous =
      continues(previous) && AreClose(paragraph.m_spaceBefore, 0) && isFull(*previous, paragraph) &&
      (AreClose(left, previous->m_leftMargin - previous->m_indent) || AreClose(paragraph.m_indent, 0));
  joins.next = continues(next) && AreClose(paragraph.m_spaceAfter, 0) && isFull(paragraph, *next) &&
               (AreClose(left, next->m_leftMargin + next->m_indent) || AreClose(next->m_indent, 0));
  return joins;
}

zqWrapText::Joins zqWrapText::FindJoins(const std::vector<const zqCSO*>& figures, zqParagraph* previous,
                                        zqParagraph& paragraph, zqParagraph* next) {
  Joins joins = FindContinued(previous, paragraph, next);
  if (!joins.previous && !joins.next) return {};

  // The distance from line to line to expect here: the first leading that does not round to 0,
  // from the paragraph, then the neighbour, then the other one, or else the paragraph's own
  // height.
  const auto reach = [&](const zqParagraph* neighbour, const zqParagraph* other) {
    for (const zqParagraph* p : {static_cast<const zqParagraph*>(&paragraph), neighbour, other}) {
      const auto leading = p != nullptr ? static_cast<int32_t>(p->m_leading + 0.5f) : 0;
      if (leading != 0) return leading;
    }
    return paragraph.Block();
  };

  // The figure must reach over all of the paragraph but a line at its ends, and stand in the neighbour's way.
  const zqRect& first = LinesOf(paragraph).front()->m_visRect;
  // A line's height with a fifth added: 50 gives 60. FindContinued has answered no joins for a
  // paragraph without lines, so there is a first one.
  const auto line = static_cast<int32_t>(static_cast<float>(paragraph.Block(&first)) * 1.2f + 0.5f);
  const int64_t top = int64_t{paragraph.Before()} + line, bottom = int64_t{paragraph.After()} - line;
  bool wrapped = false;
  for (const zqCSO* figure : figures) {
    const zqRect& r = figure->m_visRect;
    if (figure->IsOfType(zqTypeFigure) && static_cast<const zqFigure*>(figure)->m_initialCapital)
      joins.previous = false;
    const int32_t before = paragraph.Before(&r), after = paragraph.After(&r);
    // For a single line top lies beyond bottom: from 100 to 150 with 60 allowed they are 160 and
    // 90. The figure must then begin before 90 and end after 160.
    if (before >= bottom || top >= after) continue;
    wrapped = true;
    const auto isInTheWayOf = [&](const zqParagraph& other) {
      return paragraph.End(&other.m_visRect) >= paragraph.Start(&r) &&
             paragraph.End(&r) >= paragraph.Start(&other.m_visRect);
    };
    // Where another line would have stood beside the figure, the text has ended, or another one begins.
    joins.previous = joins.previous && before <= top && before >= paragraph.After(&previous->m_visRect) &&
                     isInTheWayOf(*previous) && int64_t{paragraph.Before()} - before < reach(previous, next);
    // The figure must end no more than a line short of the paragraph's end and less than one
    // leading beyond it, and before the next paragraph begins. Each figure level with the
    // paragraph has to agree; one that does not ends the join for good. Testing joins.next first
    // also keeps a null next from being read.
    joins.next = joins.next && after >= bottom && after <= paragraph.Before(&next->m_visRect) &&
                 isInTheWayOf(*next) && int64_t{after} - paragraph.After() < reach(next, previous);
  }
  // Likeness alone joins nothing; some figure has to be level with the paragraph.
  if (!wrapped) return {};

  // Of two neighbours the paragraph belongs to the nearer one, unless both are about as near.
  const int64_t gapAbove = previous != nullptr ? top - paragraph.After(&previous->m_visRect) : 0;
  const int64_t gapBelow = next != nullptr ? paragraph.Before(&next->m_visRect) - bottom : 0;
  // A neighbour may be farther away than the other one by up to one leading. With a leading of 60
  // and gaps of 130 above and 50 below, the one above is refused (130 > 60 + 50) and the one below
  // kept (50 <= 60 + 130). The other neighbour's gap counts even if it is not to be joined; where
  // there is none, a second leading stands in for it.
  if (joins.previous) {
    const int64_t distance = reach(previous, next);
    joins.previous = gapAbove <= distance + (next != nullptr ? gapBelow : distance);
  }
  if (joins.next) {
    const int64_t distance = reach(next, previous);
    joins.next = gapBelow <= distance + (previous != nullptr ? gapAbove : distance);
  }
  return joins;
}

float zqWrapText::CalculateLeading(zqParagraph& a, zqParagraph& b) {
  const auto linesOfA = static_cast<float>(CountLines(a)), linesOfB = static_cast<float>(CountLines(b));
  // Weighted by lines: 10 lines at 60 and 5 at 66 give 62.
  if (linesOfA > 1 && linesOfB > 1)
    return (a.m_leading * linesOfA + b.m_leading * linesOfB) / (linesOfA + linesOfB);
  if (linesOfA > 1) return a.m_leading;
  return linesOfB > 1 ? b.m_leading : std::max(a.m_leading, b.m_leading);
}

zqAlign zqWrapText::CalculateAlign(zqParagraph& a, zqParagraph& b) {
  if (a.m_horzAlign == zqAlignJustify && b.m_horzAlign == zqAlignJustify) return zqAlignJustify;
  // Three lines are needed for an alignment to count. If both have them and are not both
  // justified, or neither has, the start is taken; five justified lines joined with two others
  // stay justified.
  const bool trustA = CountLines(a) > 2, trustB = CountLines(b) > 2;
  if (trustA == trustB) return zqAlignStart;
  return trustA ? a.m_horzAlign : b.m_horzAlign;
}

bool zqWrapText::MoveKids(zqParagraph& from, zqParagraph& to, bool append) {
  // Taking kids from the front to append, or from the back to prepend, keeps their order: A B put
  // before C D is moved as B, then A. The loop ends because each kid leaves its old parent. On
  // success from is deleted, so callers must not use it afterwards.
  while (zqCSO* kid = append ? from.FirstKid(true) : from.LastKid(true)) {
    if (!(append ? to.Append(kid) : to.Prepend(kid))) return false;
  }
  to.CalculateBounds(false, zqDefaultShift);
  return zqCSO::Delete(&from, false);
}

zqLastLineDone::zqLastLineDone(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoPageData);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqLastLineDone::Initialize(zqCSO* page) {
  m_leading.Measure(*page);
  m_counted.Collect(*page);
  m_rules = zqCollect(*page, zqTypeHorizontalLine);
  m_chart = zqChartTexts(*page);
  // Otherwise the first paragraph would be compared with a line of the page before.
  m_above = nullptr;
  return true;
}

bool zqLastLineDone::Process(zqCSO* object) {
  auto& paragraph = *static_cast<zqParagraph*>(object);
  const std::vector<zqTextLine*> lines = LinesOf(paragraph);
  if (lines.empty()) return true;

  const bool terminated = EndsWithStop(View(WideTextOf(paragraph))) || EndsEquation(*lines.back(), nullptr);
  paragraph.m_lastLineFull = IsFull(*lines.back());
  zqTextLine& first = *lines.front();
  // This needs the line above as the last call left it, so m_above may move on only afterwards.
  // The first paragraph with lines on a page has none above and is not set apart.
  paragraph.m_isSetApart =
      m_above != nullptr && ((m_leading.IsExceeded(*m_above, first) && !MayGoOn(*m_above, first)) ||
                             m_counted.BeginsWith(*m_above, first) || IsRuledOff(m_rules, *m_above, first));
  m_above = lines.back();

  const zqRect& last = lines.back()->m_visRect;
  switch (paragraph.m_horzAlign) {
    case zqAlignNone:
      paragraph.m_lastLineDone = true;
      break;
    case zqAlignJustify:
      // A justified line that stops short by more than its own height ends the text even without a
      // stop: with the paragraph's end at 1000, the line's at 940 and a height of 50, 60 > 50.
      paragraph.m_lastLineDone =
          terminated || int64_t{paragraph.End()} - paragraph.End(&last) > paragraph.Block(&last);
      break;
    // Centred lines end anywhere, so neither a stop nor the room behind the last one settles it.
    case zqAlignCenter:
      paragraph.m_lastLineDone = false;
      break;
    default:
      paragraph.m_lastLineDone = terminated;
  }
  // Comes after the switch because it overrules each alignment, centred text included.
  if (m_chart.IsStep(paragraph.m_visRect) || IsToldByLines(lines)) paragraph.m_lastLineDone = true;
  return true;
}
