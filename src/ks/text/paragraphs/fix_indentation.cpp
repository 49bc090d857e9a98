#include "ks/text/paragraphs/fix_indentation.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <span>
#include <string_view>

#include "foundation/letter_case.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/numbering.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/paragraphs/hanging_items.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Such a letter reaches over several lines, which stand in beside it.
bool HasDropCap(zqParagraph& paragraph) {
  zqObjBag_It<zqCSO> lines(paragraph, zqTypeTextLine);
  auto* line = static_cast<zqTextLine*>(lines.current());
  if (line == nullptr) return false;
  zqObjBag_It<zqCSO> runs(*line, zqTypeTextRun);
  auto* run = static_cast<zqTextRun*>(runs.current());
  if (run == nullptr || run->EffectiveWritingMode() != line->EffectiveWritingMode()) return false;
  return int64_t{run->BaseLine(true)} - run->Before() >
         2 * (int64_t{zqClampCoord(double{line->BaseLine(true)})} - line->Before());
}

bool AreAlike(zqParagraph& a, zqParagraph& b) {
  return a.Parent() == b.Parent() && a.Orientation(false) == b.Orientation(false) &&
         a.WritingMode() == b.WritingMode();
}

bool IsListLike(zqParagraph* paragraph) {
  return paragraph != nullptr && (paragraph->Type() == zqTextTocItem || paragraph->Type() == zqTextListItem);
}

/// Whether the text of a line need not go on in the next.
bool Ends(zqTextLine& line, zqTextLine& next, int32_t flowEnd) {
  return EndsSentence(line) || EndsEarly(line, next, flowEnd);
}

int32_t EndOf(std::span<zqTextLine* const> lines) {
  int32_t end = std::numeric_limits<int32_t>::min();
  for (zqTextLine* line : lines) end = std::max(end, line->End());
  return end;
}

bool BeginsWithLabel(const zqTextLine& line) {
  const zqTmpStr<char> text = NarrowTextOf(line);
  const std::string_view word = GetFirstWord(text);
  return IsBullet(text) || CheckFigNum(word) || IsAlphabeticalID(word) || IsParenthesizedID(word);
}

/// Of two lines of one paragraph. Far-east letters are low, so that there is much room between full lines,
/// and there may be numbers or foreign names among them at both ends. Formulas and programs, of which each
/// line may stand for itself, have others.
bool GoesOn(zqTextLine& line, zqTextLine& next, int32_t textEnd) {
  constexpr std::wstring_view kStops = L".:;!?\u3002\uFF0E\uFF1A\uFF1B\uFF01\uFF1F";
  if (SentenceGoesOn(line, next)) return true;
  const auto isFarEast = [](wchar_t c) { return IsLetter(c) && CaseOf(c) == zqLetterCase::kWithoutCase; };
  const zqTmpStr<wchar_t> above = Trimmed(WideTextOf(line)), text = WideTextOf(next);
  const auto letter = std::ranges::find_if(View(text), IsLetter);
  return letter != View(text).end() && isFarEast(*letter) && std::ranges::any_of(View(above), isFarEast) &&
         !IsNameWithValue(View(text)) && !BeginsWithLabel(next) && !IsOneOf(*above.LastChar(), kStops) &&
         !EndsEarly(line, next, textEnd);
}

/// Whether a line stands far in and in the middle below an item, the text of which hangs behind its label.
bool StandsInMiddle(zqTextLine& item, zqTextLine& last, zqTextLine& line) {
  const int64_t before = int64_t{line.Start()} - line.Start(&last.m_visRect),
                behind = int64_t{line.End(&item.m_visRect)} - line.End();
  return before > 4 * int64_t{line.Block()} && std::abs(before - behind) < 2 * int64_t{line.Block()};
}

/// Whether a title stands above a text. Both may end at one edge by chance.
bool AreTitleAndText(zqTextLine& line, zqTextLine& next) {
  constexpr float kLarger = 1.1f;
  return line.AverageScaleY() > kLarger * next.AverageScaleY() && !SentenceGoesOn(line, next);
}

/// As running text does, which goes on from each line to the next. Program lines and formulas end where they
/// like, and the entries of a form or a list begin with labels.
bool FillsItsLines(zqParagraph& paragraph, const std::vector<zqTextLine*>& lines) {
  if (BeginsWithLabel(*lines[1])) return false;
  zqRect flow;
  paragraph.GetThreadRect(flow);
  const int32_t flowEnd = paragraph.End(&flow);
  for (size_t i = 1; i < lines.size(); ++i) {
    if (EndsEarly(*lines[i - 1], *lines[i], flowEnd)) return false;
  }
  return true;
}

int32_t FlowStart(zqParagraph& paragraph) {
  zqRect flow;
  paragraph.GetThreadRect(flow);
  return paragraph.Start(&flow);
}

/// The baseline that a line would have, counted from the paragraph's first one.
float LineAt(zqParagraph& paragraph, size_t line) {
  return paragraph.BaseLine(true) + static_cast<float>(line) * paragraph.m_leading;
}

/// By how much lines at one edge may differ.
int32_t EdgeTolerance(zqParagraph& paragraph, const zqTextLine& line) {
  return paragraph.Block(&line.m_visRect) / 8;
}

/// From where to where text goes.
struct Room {
  int32_t start, end;
  bool wide = false;  ///< further out than the paragraph itself begins
};

/// The room of a paragraph and of those beside it that begin a little further out, in letters of its size.
Room FindRoom(zqParagraph& paragraph, const zqTextLine& line) {
  Room room{paragraph.Start(), paragraph.End()};
  const int64_t reach = int64_t{3} * paragraph.Block(&line.m_visRect);
  zqFontData font, other;
  const bool hasFont = paragraph.GetDominantFont(&font);
  for (zqParagraph* sibling : zqParagraphKS::ParagraphsOf(*paragraph.Parent())) {
    const int64_t before = int64_t{paragraph.Start()} - sibling->Start();
    if (sibling->m_isListItem || before <= EdgeTolerance(paragraph, line) || before >= reach) continue;
    if (hasFont && sibling->GetDominantFont(&other) && std::fabs(other.vSize - font.vSize) > font.vSize / 10)
      continue;
    room.start = std::min(room.start, sibling->Start());
    room.end = std::max(room.end, sibling->End());
    room.wide = true;
  }
  return room;
}

}  // namespace

zqFixIndentation::zqFixIndentation(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqFixIndentation::FindStyle(zqCSO& region, Style& style) const {
  int64_t breaks = 0, sum = 0;
  for (zqParagraph* paragraph : ParagraphsOf(region)) {
    if (paragraph->m_isListItem || paragraph->m_horzAlign == zqAlignEnd ||
        paragraph->m_horzAlign == zqAlignCenter)
      continue;
    const size_t lines = LinesOf(*paragraph).size();
    if (lines < 2) continue;
    int32_t matches = 0, mismatches = 0;
    paragraph->IsFixedFormat(nullptr, nullptr, false, &matches, &mismatches);
    breaks += static_cast<int64_t>(lines) - 1;
    sum += matches - mismatches;
  }
  if (9 * std::abs(sum) <= 4 * breaks) return false;
  style.hanging = sum < 0;
  style.confidence =
      static_cast<uint16_t>(static_cast<double>(std::abs(sum)) * 40 / static_cast<double>(breaks) + 60);
  return true;
}

bool zqFixIndentation::Process(zqCSO* region) {
  m_farEastPage = region->HasGlyphType(zqGlyphsFarEast);
  Style style;
  if (!FindStyle(*region, style)) return true;

  for (zqParagraph* paragraph : ParagraphsOf(*region)) {
    if (paragraph->Parent() != region || paragraph->m_isListItem || HasDropCap(*paragraph)) continue;
    if (!FixSubordinateParagraphs(*paragraph, style)) return false;
  }

  std::vector<zqParagraph*> paragraphs = ParagraphsOf(*region);
  zqParagraph* previous = nullptr;
  for (size_t i = 0; i < paragraphs.size();) {
    zqParagraph* paragraph = paragraphs[i++];
    while (i < paragraphs.size() && paragraphs[i]->m_isListItem) ++i;
    zqParagraph* next = i < paragraphs.size() ? paragraphs[i] : nullptr;
    if (!HasDropCap(*paragraph) && !FixOneLineParagraphs(previous, *paragraph, next, style)) return false;
    if (paragraph->NumKids(true) == 0) {
      if (!zqCSO::Delete(paragraph, true)) return false;
    } else {
      previous = paragraph;
    }
  }

  previous = nullptr;
  for (zqParagraph* paragraph : ParagraphsOf(*region)) {
    if (previous != nullptr && !paragraph->m_isListItem && !HasDropCap(*paragraph) &&
        !FixCombineParagraphs(*previous, *paragraph, style))
      return false;
    previous = paragraph;
  }
  return true;
}

bool zqFixIndentation::Measure(zqParagraph& paragraph) {
  const std::vector<zqTextLine*> lines = LinesOf(paragraph);
  if (!lines.empty()) paragraph.m_baseline = lines.front()->BaseLine(false);
  paragraph.CalculateBounds(false, zqDefaultShift);
  return paragraph.CalculateAspects(AllowRightJust());
}

bool zqFixIndentation::Measure(zqParagraph& paragraph, float leading) {
  if (!Measure(paragraph)) return false;
  paragraph.SetLeading(leading, true);
  return true;
}

bool zqFixIndentation::FixSubordinateParagraphs(zqParagraph& paragraph, const Style& style) {
  const std::vector<zqTextLine*> lines = LinesOf(paragraph);
  if (paragraph.Type() != zqTextBody || lines.size() < 2) return true;
  // So many lines that reach from side to side are one text.
  if (lines.size() >= 4 && paragraph.m_horzAlign == zqAlignJustify) return true;

  // Where all lines are first lines, only other paragraphs show that these stand in.
  const Room room = InCompoundArea(&paragraph) ? FindRoom(paragraph, *lines.front())
                                               : Room{paragraph.Start(), paragraph.End()};
  constexpr int32_t kSameEnd = 18;  // about a thirty-second of an inch
  if (room.wide ? int64_t{room.end} - paragraph.End() < kSameEnd : lines.size() < 3) return true;
  if (!IsSingleIndent(&paragraph, room.start)) return true;

  const auto atStart = [&](const zqTextLine* line) {
    return std::abs(int64_t{paragraph.Start(&line->m_visRect)} - room.start) <=
           EdgeTolerance(paragraph, *line);
  };
  // Where all lines stand in, or all but the first, it is a quotation or a note that hangs rather than lines
  // of which each begins a paragraph, unless all of them end sentences.
  if (std::none_of(lines.begin() + 1, lines.end(), atStart)) {
    for (size_t i = 1; i < lines.size(); ++i) {
      if (!Ends(*lines[i - 1], *lines[i], paragraph.End())) return true;
    }
  }
  // Lines that hang begin with one at the edge. Where the first ones stand in and all others do not, they run
  // round a picture, and may end elsewhere there.
  const size_t out = std::ranges::find_if(lines, atStart) - lines.begin();
  const std::span<zqTextLine* const> all(lines);
  const bool runsRound = style.hanging && out > 1 && std::ranges::all_of(all.subspan(out), atStart);
  const int32_t endAbove = EndOf(all.first(out)), endBelow = EndOf(all.subspan(out));
  std::vector<size_t> cuts;
  const bool pair = room.wide && lines.size() == 2;
  if (pair) {
    if (!atStart(lines[0]) && !atStart(lines[1])) cuts.push_back(1);
  } else {
    for (size_t i = 1; i < lines.size(); ++i) {
      if (atStart(lines[i]) == style.hanging && !GoesOn(*lines[i - 1], *lines[i], paragraph.End()) &&
          (!runsRound || Ends(*lines[i - 1], *lines[i], i == out ? endAbove : endBelow)))
        cuts.push_back(i);
    }
  }
  if (cuts.empty()) return true;

  const float leading = paragraph.m_leading;
  const int32_t linesBefore = paragraph.m_firstLine;
  size_t done = 0;
  for (const size_t cut : cuts) {
    zqParagraph* piece =
        CreateNewParagraph(&paragraph, static_cast<int32_t>(cut - done), style.confidence, false);
    if (piece == nullptr) return SetError(zqStatusNoMemory);
    piece->m_firstLine = linesBefore + static_cast<int32_t>(pair ? 0 : cut);
    if (!Measure(*piece, leading)) return false;
    done = cut;
  }
  if (pair) ++paragraph.m_firstLine;
  return Measure(paragraph, leading);
}

bool zqFixIndentation::FindStrays(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next,
                                  const Style& style, Strays& strays) const {
  const std::vector<zqTextLine*> lines = LinesOf(paragraph);
  if (paragraph.Type() != zqTextBody || lines.size() < 2 || !InCompoundArea(&paragraph)) return false;
  if (m_farEastPage && IsListLike(next)) return false;
  if ((previous != nullptr && !AreAlike(*previous, paragraph)) ||
      (next != nullptr && !AreAlike(*next, paragraph)))
    return false;

  const float tolerance = 0.25f * static_cast<float>(paragraph.Block(&lines.front()->m_visRect));
  const auto meet = [tolerance](float a, float b) { return std::fabs(a - b) < tolerance; };
  const std::vector<zqTextLine*> linesBefore =
      previous != nullptr ? LinesOf(*previous) : std::vector<zqTextLine*>();
  const size_t linesOfPrevious = linesBefore.size();
  strays.first =
      linesOfPrevious > 0 && HaveSameFont(*previous, paragraph) &&
      !IsLastLine(*linesBefore.back(), *lines.front(), std::max(previous->End(), paragraph.End())) &&
      meet(paragraph.BaseLine(true) - paragraph.m_leading, LineAt(*previous, linesOfPrevious - 1));
  strays.last = next != nullptr && HaveSameFont(*next, paragraph) &&
                meet(LineAt(paragraph, lines.size()), next->BaseLine(true));
  if (!strays.first && !strays.last) return false;

  // Beside a figure the lines stand in for another reason.
  zqCSO* area = paragraph.GetMy(zqTypeRegion | zqTypeSection);
  bool beside = false, above = false, below = false;
  if (area != nullptr) {
    zqObjBag_It<zqCSO> figures(*area, zqAnyDiagram);
    while (const zqCSO* figure = figures++) {
      const zqRect& r = figure->m_visRect;
      if (paragraph.Before(&r) >= paragraph.After() || paragraph.After(&r) <= paragraph.Before()) continue;
      beside = true;
      above |= previous != nullptr && paragraph.Before(&r) < paragraph.After(&previous->m_visRect);
      below |= next != nullptr && paragraph.After(&r) > paragraph.Before(&next->m_visRect);
    }
  }
  const int32_t flow = FlowStart(paragraph);
  const auto standsIn = [&](const zqTextLine* line) {
    return static_cast<float>(int64_t{paragraph.Start(&line->m_visRect)} - flow) > tolerance;
  };
  strays.first &= (!beside || above) && standsIn(lines.front()) == style.hanging;
  if (strays.last) {
    const std::vector<zqTextLine*> linesOfNext = LinesOf(*next);
    // The first line of a paragraph that goes on is full.
    strays.last = (!beside || below) && !linesOfNext.empty() &&
                  standsIn(linesOfNext.front()) == style.hanging &&
                  !EndsEarly(*lines.back(), *linesOfNext.front(), std::max(paragraph.End(), next->End()));
  }
  // Where only the first line of running text stands in, the others go on with it, however far out other text
  // begins.
  const auto start = [&](const zqTextLine* line) {
    return static_cast<float>(paragraph.Start(&line->m_visRect));
  };
  const float edge = start(lines[1]), first = start(lines.front());
  const bool restAtOneEdge = std::all_of(lines.begin() + 2, lines.end(),
                                         [&](const zqTextLine* line) { return meet(start(line), edge); });
  if (!style.hanging && restAtOneEdge && first - edge > tolerance && FillsItsLines(paragraph, lines))
    return false;
  // A footnote whose number stands out is one paragraph. Where the number is not raised, the note fills its
  // first line, as a numbered statement of a program need not.
  const auto isNote = [&] {
    return BeginsNote(*lines.front()) ||
           (BeginsWithLabel(*lines.front()) && FillsItsLines(paragraph, {lines[0], lines[1]}));
  };
  if (!style.hanging && restAtOneEdge && edge - first > tolerance && isNote()) return false;
  for (size_t i = 1; i < lines.size(); ++i) {
    const auto in = static_cast<float>(int64_t{paragraph.Start(&lines[i]->m_visRect)} - flow);
    if ((in < tolerance) != style.hanging || GoesOn(*lines[i - 1], *lines[i], paragraph.End()) ||
        // It goes on behind a tab.
        (zqHangsAtGap(*lines[i - 1], *lines[i]) && !EndsEarly(*lines[i - 1], *lines[i], paragraph.End())))
      return false;
  }
  return true;
}

bool zqFixIndentation::FixOneLineParagraphs(zqParagraph* previous, zqParagraph& paragraph, zqParagraph* next,
                                            const Style& style) {
  Strays strays;
  if (!FindStrays(previous, paragraph, next, style, strays)) return true;

  const std::vector<zqTextLine*> lines = LinesOf(paragraph);
  const float leading = paragraph.m_leading;
  const int32_t linesBefore = paragraph.m_firstLine;
  // A text with room for the first word of the next line is over, unless its sentence goes on there; that
  // line is a paragraph then, as the others are.
  if (strays.first) {
    zqTextLine& last = *LinesOf(*previous).back();
    strays.first = MayGoOn(last, *lines.front()) ||
                   !EndsEarly(last, *lines.front(), std::max(previous->End(), paragraph.End()));
  }
  size_t left = lines.size();
  if (strays.first) {
    if (!previous->Append(lines.front())) return false;
    --left;
    previous->SetHorzAlign(zqAlignNone, true);
    if (!Measure(*previous, leading) || !FixSubordinateParagraphs(*previous, style)) return false;
  }
  if (strays.last) {
    if (!next->Prepend(lines.back())) return false;
    --left;
    next->SetHorzAlign(zqAlignNone, true);
    if (!Measure(*next, leading) || !FixSubordinateParagraphs(*next, style)) return false;
  }

  float indent = paragraph.m_leftMargin;
  for (const zqParagraph* neighbour : {previous, next}) {
    if (neighbour != nullptr && std::fabs(neighbour->m_indent) > std::fabs(indent))
      indent = neighbour->m_indent;
  }
  const zqAlign align = paragraph.m_horzAlign;
  const float rightMargin = paragraph.m_rightMargin;
  for (size_t i = 0; i < left; ++i) {
    zqParagraph* piece = CreateNewParagraph(&paragraph, 1, style.confidence);
    if (piece == nullptr) return false;
    piece->m_firstLine = linesBefore + static_cast<int32_t>(i);
    piece->SetHorzAlign(align, true);
    piece->SetIndent(indent, true);
    piece->SetLeftMargin(0, true);
    piece->SetRightMargin(rightMargin, true);
    piece->SetLeading(leading, true);
  }
  return true;
}

bool zqFixIndentation::FixCombineParagraphs(zqParagraph& first, zqParagraph& paragraph, const Style& style) {
  if (paragraph.Type() != zqTextBody || !InCompoundArea(&paragraph)) return true;
  if ((m_farEastPage && IsListLike(&first)) || !AreAlike(first, paragraph)) return true;
  const std::vector<zqTextLine*> linesBefore = LinesOf(first), lines = LinesOf(paragraph);
  if (linesBefore.empty() || lines.empty()) return true;

  // An item that ends early is over. Its label stands in, as the first line of a paragraph may; where that
  // hangs, one of a line is a title. So is a line in another font, and a caption is over, too.
  const bool mayBeOver = (first.Type() == zqTextListItem && (!style.hanging || linesBefore.size() == 1)) ||
                         BeginsCaption(*linesBefore.front()) || !HaveSameFont(first, paragraph);
  const int32_t end = std::max(first.End(), paragraph.End());
  // Above a few short lines, all text around tells how much room a bold title had.
  zqRect flow;
  paragraph.GetThreadRect(flow);
  const bool isBoldTitle =
      IsBoldRun(FirstRunOf(*linesBefore.back())) && !IsBoldRun(FirstRunOf(*lines.front()));
  const int32_t room = isBoldTitle ? std::max(end, paragraph.End(&flow)) : end;
  if (AreTitleAndText(*linesBefore.back(), *lines.front()) ||
      (mayBeOver && EndsEarly(*linesBefore.back(), *lines.front(), room)) ||
      IsLastLine(*linesBefore.back(), *lines.front(), end) ||
      zqIsBelowHangingItem(*linesBefore.front(), *linesBefore.back(), *lines.front()))
    return true;
  // The lines that hang begin at one edge. In the middle stands the title of the next text.
  if (style.hanging && linesBefore.size() > 1 && EndsSentence(*linesBefore.back()) &&
      StandsInMiddle(*linesBefore.front(), *linesBefore.back(), *lines.front()))
    return true;
  // The first line of a text that goes on is full.
  if (!style.hanging && linesBefore.size() == 1 && EndsEarly(*linesBefore.front(), *lines.front()) &&
      !MayGoOn(*linesBefore.front(), *lines.front()))
    return true;

  const int32_t start = paragraph.Start(&flow);
  const float tolerance = static_cast<float>(paragraph.Block(&linesBefore.front()->m_visRect)) / 12;
  const auto distance = [&](const zqTextLine* line) {
    return static_cast<float>(int64_t{paragraph.Start(&line->m_visRect)} - start);
  };
  const auto continues = [&](const zqTextLine* line) {
    return (distance(line) > tolerance) == style.hanging;
  };
  if ((distance(linesBefore.front()) < tolerance) != style.hanging ||
      !std::all_of(linesBefore.begin() + 1, linesBefore.end(), continues) ||
      !std::all_of(lines.begin(), lines.end(), continues))
    return true;

  const size_t count = linesBefore.size();
  if (std::fabs(LineAt(first, count) - paragraph.BaseLine(true)) > tolerance &&
      std::fabs(paragraph.BaseLine(true) - paragraph.m_leading - LineAt(first, count - 1)) > tolerance)
    return true;

  // The paragraph now begins with the item's label, and is that item.
  if (first.Type() == zqTextListItem) {
    paragraph.m_isListItem = true;
    paragraph.SetType(zqTextListItem, true);
  }
  while (zqCSO* kid = first.LastKid(true)) {
    if (!paragraph.Prepend(kid)) return false;
  }
  return Measure(paragraph) && zqCSO::Delete(&first, true);
}
