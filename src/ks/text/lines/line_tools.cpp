/*
 * Puts the parts of text lines in reading order, joins pieces to rows, gathers lines in paragraphs
 * and rewrites the signs of labels. Places along a line are mostly measured by its own edges, so
 * that its writing direction counts. Joining and gathering change the tree: a joined piece is
 * deleted, and bounds are calculated anew once the kids have moved. Labels are changed in the
 * narrow text of the runs, character for character, and zqTextEdits goes up with it.
 */
#include "ks/text/lines/line_tools.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "engine/mirrored_text.h"
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/directions.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/text_edits.h"

bool zqIsOneSign(std::wstring_view text) {
  return text.size() == 1 && !IsLetter(text[0]) && !IsPlainDigit(text[0]);
}

bool zqSortAlongLine(zqTextLine& line) {
  const zqEdges edges = line.Edges();
  return zqSortByStart(zqKids(line, zqAllTypes),
                       [&](const zqCSO& kid) { return edges.Start(kid.m_visRect); });
}

// Outside the tolerance the sign of below decides. Within one row, a must end before b starts, so
// of two that overlap neither is read before the other.
bool zqIsReadBefore(zqCSO& a, zqCSO& b, double below, double rowTolerance) {
  if (!(std::fabs(below) <= rowTolerance)) return below < 0;
  zqCSO& measure = a.WritingMode() != zqWriteLrTb ? a : b;
  return measure.End(&a.m_visRect) < measure.Start(&b.m_visRect);
}

std::vector<double> zqPlacesInRows(const std::vector<zqCSO*>& texts, double (*baselineOf)(zqCSO&)) {
  constexpr double kAbovePage = -1e8;  // units
  zqRect rows;
  double upright = 0, turned = 0;  // how much of the page they fill
  for (zqCSO* text : texts) {
    const bool isTurned = IsSideways(text->Orientation(false));
    if (!isTurned) rows.Enclose(text->m_visRect);
    (isTurned ? turned : upright) += static_cast<double>(text->m_visRect.Area());
  }
  std::vector<double> places;
  for (zqCSO* text : texts) {
    // Turned text in the left half counts as above all rows while upright text fills more of the
    // page: a baseline of 300 becomes -99999700. The middle is that of the upright texts alone.
    const bool isAtSide = turned < upright && IsSideways(text->Orientation(false)) &&
                          text->m_visRect.Center().x < rows.Center().x;
    places.push_back(baselineOf(*text) + (isAtSide ? kAbovePage : 0));
  }
  return places;
}

std::vector<zqTextRun*> zqBehindGaps(zqTextLine& line, int32_t heights) {
  const auto runs = zqCollect<zqTextRun>(line, zqTypeTextRun);
  std::vector<zqTextRun*> behind;
  bool hasWord = false;
  for (size_t i = 1; i < runs.size(); ++i) {
    const int64_t gap = line.Start(&runs[i]->m_visRect) - int64_t{line.End(&runs[i - 1]->m_visRect)};
    if (gap > int64_t{heights} * line.Block()) behind.push_back(runs[i]);
    // The run right behind the first gap is already in the list here, so its words count, but
    // those before the gap do not.
    hasWord |= !behind.empty() && HasLongWord(View(runs[i]->m_unicode));
  }
  return hasWord ? behind : std::vector<zqTextRun*>();
}

bool zqHangsAtGap(zqTextLine& above, const zqTextLine& line) {
  constexpr int32_t kSameEdge = 3;  // units
  return std::ranges::any_of(zqBehindGaps(above), [&](const zqTextRun* run) {
    return std::abs(int64_t{above.Start(&run->m_visRect)} - above.Start(&line.m_visRect)) <= kSameEdge;
  });
}

// Needs at least one line. Without after, the paragraph goes in before the first line while that
// still marks the place.
zqParagraph* zqMakeParagraph(const std::vector<zqTextLine*>& lines, zqCSO* after) {
  auto made = std::make_unique<zqParagraph>("P", true);
  if (!(after != nullptr ? after->InsertAfter(made.get()) : lines.front()->InsertBefore(made.get())))
    return nullptr;
  const bool moved = std::ranges::all_of(lines, [&](zqTextLine* line) { return made->Append(line); });
  // With a parent it belongs to the tree; without one it is freed here. When a line cannot be
  // moved, the paragraph stays with those moved before, and the caller gets null.
  zqParagraph* paragraph = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved || paragraph == nullptr) return nullptr;
  paragraph->CalculateBounds(false, zqDefaultShift);
  paragraph->m_baseline = lines.front()->BaseLine(false);
  return paragraph;
}

// After success the piece is gone, and no pointer to it may be used.
bool zqJoinPiece(zqTextLine& line, zqTextLine* piece) {
  if (!line.Combine(*piece, true) || !zqCSO::Delete(piece, false)) return false;
  line.CalculateBounds(false, zqDefaultShift);
  return true;
}

bool zqJoinRows(std::vector<zqTextLine*>& lines) {
  std::vector<zqTextLine*> rows;
  // Stable, so pieces on one baseline are joined in the order in which they were given.
  std::ranges::stable_sort(lines, {}, [](zqTextLine* line) { return line->BaseLine(true); });
  for (zqTextLine* line : lines) {
    const float size = line->AverageScaleY();
    // At size 12 a baseline 4 lower still joins the row, one 5 lower begins the next.
    if (rows.empty() || line->BaseLine(true) - rows.back()->BaseLine(true) > size / 3 ||
        !rows.back()->CanCombine(*line)) {
      rows.push_back(line);
      continue;
    }
    if (!zqJoinPiece(*rows.back(), line)) return false;
  }
  lines = std::move(rows);
  return true;
}

namespace {

/// A character of a line, in reading order, and where its run stores it.
struct Stored {
  wchar_t read;
  zqTextRun* run;
  // Index in m_text, counted from its other end in a reversed run: the first character read of
  // five is at 4.
  int32_t at;
};

/// The first characters that are no blanks.
std::vector<Stored> BeginningOf(zqTextLine& line, size_t most) {
  std::vector<Stored> beginning;
  for (zqTextRun* run : zqRunsOf(line)) {
    const zqTmpStr<wchar_t> text = WideTextOf(*run);
    const int32_t length = std::min(run->m_text.length(), text.length());
    for (int32_t i = 0; i < length; ++i) {
      if (beginning.size() == most) return beginning;
      if (!IsWideBlank(text[i]))
        beginning.push_back({text[i], run, run->m_reversedChars ? run->m_text.length() - 1 - i : i});
    }
  }
  return beginning;
}

/// In text from the right some makers store the brackets of a label as they are meant, others as they are
/// drawn, one by one: ")1(". They belong to the count, and are read from the left with it.
void NameBrackets(zqTextLine& line, const std::vector<Stored>& beginning) {
  const auto isBracket = [](const Stored& c) { return IsOneOf(c.read, L"()[]"); };
  const bool opened = !beginning.empty() && isBracket(beginning.front());
  // An opening bracket is skipped, so this finds the closing one: the third character in ")1(",
  // the second in "1(".
  const auto end = std::find_if(beginning.begin() + opened, beginning.end(), isBracket);
  if (end == beginning.end()) return;
  // "3 (words)" begins with no label.
  const bool apart = std::next(end) == beginning.end() || IsWideBlank(*WideTextOf(*end->run).LastChar());
  if (!opened && !apart) return;
  std::string label;
  for (auto c = beginning.begin() + opened; c != end; ++c) {
    const char letter = CountingLetter(c->read);
    label += letter != '\0' ? letter : c->run->m_text[c->at];
  }
  zqCSO* const page = line.GetMy(zqTypePage);
  // The whole label must be a count, and mirrored text must prevail on the page; otherwise the
  // brackets stay as stored.
  if (CountOfLabel(label + ')').size() != label.size() || page == nullptr || !zqMirrored::Prevails(*page))
    return;
  const auto name = [](const Stored& bracket, std::string_view pair) {
    // A bracket that shares its run with other text is left alone. In a run of one character the
    // stored index is 0 in either direction, so it holds when the flag is cleared.
    if (bracket.run->m_text.length() != 1) return;
    bracket.run->m_reversedChars = false;
    bracket.run->m_text.Replace(0, pair[IsOneOf(bracket.read, L"[]")]);
    ++zqTextEdits;
  };
  if (opened) name(beginning.front(), "([");
  name(*end, ")]");
}

}  // namespace

void zqNameLabel(zqTextLine& line) {
  constexpr size_t kLongestLabel = 8;  // "(xviii)"
  const std::vector<Stored> beginning = BeginningOf(line, kLongestLabel);
  NameBrackets(line, beginning);
  const zqTmpStr<wchar_t> text = WideTextOf(line);
  constexpr wchar_t kMinus = L'\u2212';
  // Only a minus with a blank behind it becomes a hyphen; in "−5" it belongs to the number.
  if (!beginning.empty() && beginning.front().read == kMinus && text.length() > 1 && IsWideBlank(text[1]))
    beginning.front().run->m_text.Replace(beginning.front().at, '-');
  ++zqTextEdits;
  const zqForeignCount count = FindForeignCount(View(text));
  if (count.label.empty()) return;
  // Only the first character of the count is written, over the first one that reads the same among
  // those collected. A count further along the line changes nothing.
  const auto letter = std::ranges::find(beginning, text[static_cast<int32_t>(count.place)], &Stored::read);
  if (letter != beginning.end()) letter->run->m_text.Replace(letter->at, CountOfLabel(count.label)[0]);
  ++zqTextEdits;
}
