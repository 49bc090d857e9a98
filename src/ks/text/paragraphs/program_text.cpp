/*
 * Joins neighbouring paragraphs of typed program text into the first of them, so that a listing
 * becomes one block whose lines stay as they stand. Process grows a run of monospaced paragraphs
 * that follow closely on each other, has HasProgramSigns judge the lines, and merges the run when
 * at least half of them pass. A run that fails is left alone as a whole.
 */
#include "ks/text/paragraphs/program_text.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

/// By signs that a typed letter or report does without.
bool HasProgramSigns(const zqTextLine& line) {
  constexpr std::wstring_view kSigns = L"{}\\<>=|", kFirst = L"$#%+[/", kLast = L";";
  const zqTmpStr<wchar_t> whole = Trimmed(WideTextOf(line));
  const std::wstring_view text = View(whole);
  if (text.empty()) return false;
  // "printf(" and "argv["
  const auto isCall = [](wchar_t a, wchar_t b) { return IsLetter(a) && (b == L'(' || b == L'['); };
  return text.find_first_of(kSigns) != text.npos || IsOneOf(text.front(), kFirst) ||
         IsOneOf(text.back(), kLast) || std::ranges::adjacent_find(text, isCall) != text.end();
}

bool IsTyped(zqParagraph& paragraph) {
  return !paragraph.HasGlyphType(zqGlyphsFarEast) && paragraph.IsMonospaced() &&
         !paragraph.HasDescendentsOfType(zqAnyDiagram | zqTypeArtifact);
}

/// Whether a line stands right below another, or a blank line further.
bool GoesOnBelow(zqTextLine& line, zqTextLine& next) {
  constexpr double kFarthest = 3;  // times the type size
  // With type size 10 the limit is 30: at a pitch of 12 one blank line fits, with a distance of
  // 24, but two do not, with 36.
  const double distance = double{next.BaseLine(true)} - line.BaseLine(true);
  return line.Orientation(false) == next.Orientation(false) && distance > 0 &&
         distance <= kFarthest * line.AverageScaleY();
}

}  // namespace

zqJoinProgramLines::zqJoinProgramLines(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqJoinProgramLines::Process(zqCSO* region) {
  const std::vector<zqParagraph*> paragraphs = ParagraphsOf(*region);
  // The inner loop moves i past what it takes in, so a paragraph deleted below is not visited
  // again; the one that ends a run may begin the next.
  for (size_t i = 0; i < paragraphs.size();) {
    zqParagraph& first = *paragraphs[i++];
    if (!IsTyped(first)) continue;
    std::vector<zqTextLine*> lines = LinesOf(first);
    if (lines.empty()) continue;
    std::vector<zqParagraph*> parts{&first};
    for (; i < paragraphs.size(); ++i) {
      zqParagraph& next = *paragraphs[i];
      const std::vector<zqTextLine*> below = LinesOf(next);
      // The paragraphs must also be direct neighbours in the tree, so that an object between them
      // ends the run.
      if (below.empty() || parts.back()->Next() != &next || !IsTyped(next) ||
          !GoesOnBelow(*lines.back(), *below.front()))
        break;
      lines.insert(lines.end(), below.begin(), below.end());
      parts.push_back(&next);
    }
    const auto hasSigns = [](const zqTextLine* line) { return HasProgramSigns(*line); };
    if (2 * std::ranges::count_if(lines, hasSigns) < std::ssize(lines)) continue;
    for (size_t part = 1; part < parts.size(); ++part) {
      if (!zqMoveKids(*parts[part], first) || !zqCSO::Delete(parts[part], false)) return false;
    }
    first.m_isListItem = false;
    first.SetType(kTextAsItStands, true);
    first.SetHorzAlign(zqAlignStart, true);
    first.SetIndent(0, true);
    // Measured last, when the lines of all parts are under the first.
    first.CalculateBounds(false, zqDefaultShift);
  }
  return true;
}
