/*
 * Looks for an outsized letter at the head of a paragraph and ties it to the words it begins.
 * Process first tries capitals that share a line with smaller text, then those that are a line of
 * their own. After that it sorts the lines and joins the paragraphs, going by the marks that the
 * first two steps have left. Marks on lines last from one kind of capital to the next, so that
 * CheckTextLine passes over what is settled, while those on paragraphs are cleared at each start.
 * A step that fails to change the tree returns false, and the rest is not run.
 */
#include "ks/text/words/initial_capitals.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/hanging_number.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/paragraphs/wrapped_text.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Of a capital that is a line of its own: a quotation mark may go with it.
constexpr int32_t kMostLetters = 3;
// Still level at 19, so only a drop of 20 or more counts as lower.
constexpr int32_t kLevel = 19;  // a baseline this far below another is still level with it

bool IsMarked(const zqCSO& object) { return object.TempBool(0); }
void SetMark(zqCSO& object, bool on) { object.SetTempBool(on, 0); }

zqParagraph* ParagraphOf(const zqCSO& object) {
  return static_cast<zqParagraph*>(object.GetMy(zqTypeParagraph));
}
zqTextRun* NextRun(const zqTextRun& run) {
  return static_cast<zqTextRun*>(run.NextSiblingOfType(zqTypeTextRun));
}
/// Its lines, without a capital that has become a figure.
std::vector<zqTextLine*> TextOf(zqParagraph& paragraph) { return zqLinesOf(paragraph, zqBesideText); }
int32_t RoundedScale(zqTextLine& line) { return zqClampCoord(double{line.AverageScaleY()} + 0.5); }

/// A large number that counts the items of a list.
bool IsCountOfItem(zqTextLine& line) {
  // Only the number of a list item is spared; a large figure before plain text may still be taken
  // for a capital.
  const zqParagraph* const paragraph = ParagraphOf(line);
  return paragraph != nullptr && paragraph->Type() == zqTextListItem && zqHangingNumberOf(line).has_value();
}

/// Runs of one size that follow each other in a line.
struct Stretch {
  // Ends at the first run of another size, even if the first size comes back later in the line. A
  // null start gives an empty stretch.
  explicit Stretch(zqTextRun* first) {
    for (zqTextRun* run = first; run != nullptr && run->m_vSize == first->m_vSize; run = NextRun(*run)) {
      runs.push_back(run);
      rect.Enclose(run->m_visRect);
      letters += run->Length(false);
    }
  }
  std::vector<zqTextRun*> runs;
  zqRect rect;
  int32_t letters = 0;
};

/// Moves a capital into a figure at the paragraph's start, which is read as its letters.
bool MakeFigure(zqParagraph& paragraph, const std::vector<zqCSO*>& parts, int32_t baseline) {
  auto made = std::make_unique<zqFigure>();
  // The figure belongs to this method until Prepend has taken it: a failure here frees it, while a
  // later one leaves it in the tree.
  if (!paragraph.Prepend(made.get())) return false;
  zqFigure& figure = *made.release();
  for (zqCSO* part : parts) {
    if (!figure.Append(part)) return false;
  }
  // The text can be read only now that the parts are inside. In the same way the rectangle is
  // worked out before SetOutline takes it.
  zqTmpStr<wchar_t> text = WideTextOf(figure);
  if (text.length() > 0) figure.SetDirectKey(zqKeyActualText, text, true);
  figure.CalculateRect(false);
  figure.SetAfter(baseline, nullptr, false);
  figure.SetOutline(figure.m_visRect, zqPathVisible);
  figure.SetPlacement(zqPlaceStart, true);
  figure.m_initialCapital = true;
  return true;
}

/// After a line has got its capital, or given it to a figure. What looked like an indent was the capital's
/// room.
void Settle(zqTextLine& line, zqParagraph& paragraph) {
  line.CalculateBaseLine();
  line.CalculateBounds(false, zqDefaultShift);
  // The line's mark keeps CheckTextLine of the later kinds away from it; the paragraph's mark lets
  // CheckReorder and CheckWrap of this run take it up.
  SetMark(line, true);
  SetMark(paragraph, true);
  paragraph.CalculateBounds(false, zqDefaultShift);
  // Continues refuses a first paragraph with an indent, so this must be zero before CheckWrap
  // runs.
  paragraph.SetIndent(0, true);
}

}  // namespace

zqInitCapKS::zqInitCapKS(uint32_t onMask, uint32_t exceptMask, zqCapType capType)
    : zqKS(onMask, exceptMask), m_capType(capType) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeFigure;
}

bool zqInitCapKS::ShouldProcess(zqCSO* region) {
  return region == nullptr || !region->HasGlyphType(zqGlyphsFarEast);
}

bool zqInitCapKS::Process(zqCSO* region) {
  // The order matters. CheckFontSizes gathers the lines anew, after capitals inside lines have
  // gone into figures, so it does not meet those again. CheckWrap compares the last line of one
  // paragraph with the first of the next, which needs the lines in order.
  SetFlags(region);
  for (zqTextLine* line : zqLinesOf(*region, zqBesideText)) {
    if (!CheckTextLine(line)) return false;
  }
  return CheckFontSizes(region) && CheckReorder(region) && CheckWrap(region);
}

void zqInitCapKS::SetFlags(zqCSO* region) const {
  for (zqParagraph* paragraph : zqParagraphKS::ParagraphsOf(*region)) SetMark(*paragraph, false);
  // Lines keep their marks from kind to kind, so the dropped kind has to run first: it alone
  // clears what earlier work has left in the bit.
  if (m_capType != zqCapDrop) return;
  for (zqTextLine* line : zqLinesOf(*region)) SetMark(*line, false);
}

// --- A capital inside a line

bool zqInitCapKS::CheckTextLine(zqTextLine* line) const {
  auto* first = static_cast<zqTextRun*>(line->FirstKidOfType(zqTypeTextRun));
  if (IsMarked(*line) || first == nullptr || IsCountOfItem(*line)) return true;
  // Goes past all runs of the capital's size. A line of one size leaves no text here, and so has
  // no capital inside.
  zqTextRun* text = NextRun(*first);
  while (text != nullptr && text->m_vSize == first->m_vSize) text = NextRun(*text);
  return text == nullptr || CheckAcrossLine(first, text);
}

bool zqInitCapKS::CheckAcrossLine(zqTextRun* first, zqTextRun* text) const {
  // Beside text of size 10 a raised capital must be larger than 15 and the other kinds larger than
  // 20; exactly 20 is not enough.
  if (!(first->m_vSize > (m_capType == zqCapRaised ? 1.5f : 2.0f) * text->m_vSize)) return true;
  const Stretch capital(first), words(text);
  if (text->End(&words.rect) <= text->Start(&capital.rect)) return true;

  // Positive where the capital reaches below the baseline of the text. For a capital 500 high the
  // tolerance is 100: a drop of 99 still stands on the baseline, one of 100 does not.
  const int64_t drop = int64_t{first->BaseLine(true)} - text->BaseLine(true);
  const int32_t tolerance = first->Block() / 5;
  const bool onBaseline = std::abs(drop) < tolerance;
  // The dropped kind matches neither value, so only the raised and mid kinds set this on their
  // runs. They do so even if a check below then turns the line away.
  if (m_capType == (onBaseline ? zqCapRaised : zqCapMid)) {
    for (zqTextRun* run : capital.runs) run->SetCheckLineHeight(true);
  }
  if (onBaseline || m_capType == zqCapRaised || capital.letters >= words.letters) return true;

  auto& line = *static_cast<zqTextLine*>(first->Parent());
  zqParagraph* paragraph = ParagraphOf(line);
  if (paragraph == nullptr) return true;
  // A mid capital that reaches lower stays in its line and gets no figure; the marks alone hand
  // its paragraph to CheckReorder and CheckWrap.
  if (drop > kLevel && m_capType == zqCapMid) {
    SetMark(line, true);
    SetMark(*paragraph, true);
    return true;
  }
  // A letter that hangs below the line is a dropped one only if the tops agree too: with a
  // tolerance of 100, tops at 1000 and 1080 pass, 1000 and 1101 do not.
  if (drop > kLevel && std::abs(int64_t{first->Before()} - text->Before()) > tolerance) return true;

  // An ornament drawn with the letter goes with it.
  std::vector<zqCSO*> parts;
  // The parts are gathered before any of them moves, since Next() would no longer lead along the
  // line from a kid that is in the figure. A drawing that reaches into the words stays behind.
  for (zqCSO* kid = first; kid != text; kid = kid->Next()) {
    if (kid->IsOfType(zqTypeTextRun) || kid->End() <= kid->Start(&words.rect)) parts.push_back(kid);
  }
  if (!MakeFigure(*paragraph, parts, first->BaseLine(false))) return false;
  Settle(line, *paragraph);
  return true;
}

// --- A capital that is a line of its own

bool zqInitCapKS::CheckFontSizes(zqCSO* region) const {
  std::vector<zqTextLine*> lines = zqLinesOf(*region, zqBesideText);
  std::vector<int32_t> scales;
  for (zqTextLine* line : lines) scales.push_back(RoundedScale(*line));
  if (lines.empty()) return true;
  // Taken before any join, so one threshold holds for the whole region: with scales of 12, 12 and
  // 30 only the last reaches 24. This is a first sieve; FindLineOf compares with the lines beside
  // the capital.
  const int64_t smallest = *std::min_element(scales.begin(), scales.end());

  for (size_t i = 0; i < lines.size(); ++i) {
    if (scales[i] < 2 * smallest) continue;
    zqTmpStr<char> letters;
    lines[i]->GetTextString(letters);
    if (letters.length() > kMostLetters || IsCountOfItem(*lines[i])) continue;
    zqTextLine* text = FindLineOf(*lines[i], lines);
    if (text == nullptr || ParagraphOf(*lines[i]) == nullptr || ParagraphOf(*text) == nullptr) continue;
    if (!JoinCapital(*lines[i], *text)) return false;
    // The line is now deleted or inside a figure, and FindLineOf must not meet it when it looks
    // for the next capital's text.
    lines[i] = nullptr;
  }
  return true;
}

zqTextLine* zqInitCapKS::FindLineOf(zqTextLine& capital, const std::vector<zqTextLine*>& lines) const {
  const auto reference = [this](zqTextLine& line) -> double {
    if (m_capType == zqCapRaised) return line.BaseLine(true);
    return m_capType == zqCapDrop ? line.Before() : line.Middle();
  };
  const double top = capital.Before(), baseline = capital.BaseLine(true);
  for (zqTextLine* line : lines) {
    // Passes over lines that do not share the capital's height. With its top at 100 and its
    // baseline at 160, a line with its top at 150 counts, and one with its top at 160 does not.
    if (line == nullptr || line == &capital || !(top < line->BaseLine(true) && baseline > line->Before()))
      continue;
    // Every line at its height must stand after it, in small letters.
    if (capital.Center() >= line->Start() || RoundedScale(capital) < 2.0 * line->AverageScaleY())
      return nullptr;
    // A capital 400 high takes the first line whose reference is less than 80 away from its own. A
    // line without kids is refused, because JoinCapital inserts before the first of them.
    if (zqClampCoord(std::fabs(reference(capital) - reference(*line)) + 0.5) < capital.Block() / 5)
      return line->FirstKid() != nullptr ? line : nullptr;
  }
  return nullptr;
}

bool zqInitCapKS::JoinCapital(zqTextLine& capital, zqTextLine& text) const {
  zqParagraph &from = *ParagraphOf(capital), &to = *ParagraphOf(text);
  // The word goes on in the other line, so "T" and "he" must not be parted by a line feed or a
  // blank. The blank stays where the two runs need one.
  if (auto* last = static_cast<zqTextRun*>(capital.LastDescendentOfType(zqTypeTextRun))) {
    zqTextRun* next = FirstRunOf(text);
    if (last->m_appendSpace && next != nullptr && !last->ShouldNeedSpace(*next, 1)) last->AppendSpace(false);
    last->AppendLineFeed(false);
  }

  if (m_capType == zqCapDrop) {
    zqTextRun* letter = FirstRunOf(capital);
    const int32_t baseline =
        letter != nullptr ? letter->BaseLine(false) : zqClampCoord(text.BaseLine(false) + 0.5);
    if (!MakeFigure(to, {&capital}, baseline)) return false;
  } else {
    // This kid is the fixed point: what is put before it piece by piece keeps its order. Each
    // insertion takes a kid out of the capital's line, which ends the loop and leaves an empty
    // line to delete.
    zqCSO* word = text.FirstKid();
    while (zqCSO* kid = capital.FirstKid(true)) {
      if (kid->IsOfType(zqTypeTextRun)) static_cast<zqTextRun*>(kid)->SetCheckLineHeight(true);
      if (!word->InsertBefore(kid)) return false;
    }
    if (!zqCSO::Delete(&capital, false)) return false;
  }
  Settle(text, to);

  // If both lines were in one paragraph, it still holds the line of the text and stays.
  return from.HasDescendentsOfType(zqTypeTextLine) || zqDissolve(&from, false);
}

// --- What the capital has upset

/// With its capital a line had the baseline of a later one, and was sorted by that.
bool zqInitCapKS::CheckReorder(zqCSO* region) {
  for (zqParagraph* paragraph : zqParagraphKS::ParagraphsOf(*region)) {
    if (!IsMarked(*paragraph)) continue;
    // A selection sort that moves tree and list together. Where c is read first among a, b and c,
    // InsertBefore puts it before a, and the rotation makes the list c, a, b as well. Only lines
    // of one parent change places.
    std::vector<zqTextLine*> lines = zqLinesOf(*paragraph);
    for (auto place = lines.begin(); place != lines.end(); ++place) {
      auto best = place;
      for (auto other = place + 1; other != lines.end(); ++other) {
        if ((*other)->Parent() != (*place)->Parent()) continue;
        const float below = (*other)->BaseLine(true) - (*best)->BaseLine(true);
        if (zqIsReadBefore(**other, **best, below, zqDistTolerance)) best = other;
      }
      if (!(*place)->InsertBefore(*best)) return false;
      std::rotate(place, best, best + 1);
    }
  }
  return true;
}

bool zqInitCapKS::CheckWrap(zqCSO* region) {
  zqParagraph* first = nullptr;
  // After a merge the first paragraph stays the same, so it can take in several others in turn.
  // One that does not fit becomes the new start.
  for (zqParagraph* second : zqParagraphKS::ParagraphsOf(*region)) {
    if (first == nullptr || !IsMarked(*first) || !Continues(*first, *second)) {
      first = second;
      continue;
    }
    // All values are set before SimpleMerge, while each paragraph still has its own lines. The
    // space behind comes from the second, with which the joined paragraph ends.
    first->m_aspectsFixed = true;
    first->SetLeading(CalculateLeading(*first, *second), true);
    first->SetHorzAlign(zqWrapText::CalculateAlign(*first, *second), true);
    first->SetSpaceAfter(second->m_spaceAfter, true);
    first->SetLeftMargin(std::min(first->m_leftMargin, second->m_leftMargin), true);
    first->SetRightMargin(std::min(first->m_rightMargin, second->m_rightMargin), true);
    if (!first->SimpleMerge(second)) return false;
  }
  return true;
}

bool zqInitCapKS::Continues(zqParagraph& first, zqParagraph& second) const {
  // CheckSpacing also refuses a paragraph without lines, so back() and front() below have one to
  // give.
  if (first.Orientation(false) != second.Orientation(false) || first.WritingMode() != second.WritingMode() ||
      first.m_indent != 0 || second.m_indent < 0 || !CheckSpacing(first, second))
    return false;
  const std::vector<zqTextLine*> lines = TextOf(first), following = TextOf(second);
  if (EndsEarly(*lines.back(), *following.front()) || lines.back()->ColorDiffersFrom(following.front()))
    return false;
  if (lines.size() > 1 && following.size() > 1 &&
      std::fabs(first.m_leading - second.m_leading) > zqDistTolerance)
    return false;

  const auto startTogether = [](zqCSO& a, zqCSO& b, zqCSO* measure) {
    // Starts may differ by two thirds of the measure's length, where the third is cut to a whole
    // number first: a length of 100 allows 66.
    return measure != nullptr &&
           std::abs(int64_t{a.Start()} - b.Start()) <= 2 * int64_t{measure->Inline() / 3};
  };
  if (m_capType == zqCapMid) return startTogether(*lines.front(), *following.front(), lines.front());
  // Beside the capital text goes on where the line above begins, and below it where the capital stands.
  if (second.Before() <= first.After()) return startTogether(*lines.back(), *following.front(), lines.back());
  return second.m_indent == 0 && startTogether(first, second, FirstRunOf(first));
}

/// Both have lines.
float zqInitCapKS::CalculateLeading(zqParagraph& a, zqParagraph& b) {
  const float leading = zqWrapText::CalculateLeading(a, b);
  const std::vector<zqTextLine*> lines = TextOf(a), following = TextOf(b);
  // Two single lines without a usable leading take the distance between them instead. CheckSpacing
  // then finds no difference: baselines at 100 and 114 give 14 on both sides.
  if (leading > 0 || lines.size() > 1 || following.size() > 1) return leading;
  return following.front()->BaseLine(true) - lines.front()->BaseLine(true);
}

bool zqInitCapKS::CheckSpacing(zqParagraph& a, zqParagraph& b) {
  const std::vector<zqTextLine*> lines = TextOf(a), following = TextOf(b);
  if (lines.empty() || following.empty()) return false;
  const float distance = following.front()->BaseLine(true) - lines.back()->BaseLine(true);
  return std::fabs(distance - CalculateLeading(a, b)) < zqDistTolerance;
}
