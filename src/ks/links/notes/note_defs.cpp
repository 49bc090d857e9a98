#include "ks/links/notes/note_defs.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/rules_in_text.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/notes/note_refs.h"
#include "ks/links/page_rows.h"
#include "ks/links/words.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

constexpr uint32_t kMostLines = 15;  // of a paragraph of notes
constexpr float kLargestText = 20;   // points; beside larger text everything looks like a note
constexpr float kSameSize = 1.05f;   // up to which type looks as large

zqTextRun* OpeningRun(const zqCSO& line) {
  return static_cast<zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
}

bool IsRaisedOrSmall(zqTextLine& line, float textSize) {
  zqTextRun* const run = OpeningRun(line);
  return run != nullptr && (line.BaselineShiftOf(*run) < 0 || run->m_vSize < textSize);
}

bool IsFootNoteNum(zqTextLine& line, float textSize) {
  return textSize <= kLargestText && IsRaisedOrSmall(line, textSize);
}

/// Whether the number is raised, or the note ends with its first line, or goes on in small type, or with
/// another note.
bool IsTrueLine(zqTextLine& line, float textSize) {
  zqTextRun* const number = OpeningRun(line);
  zqCSO* const next = line.Next();
  return next == nullptr || (number != nullptr && line.BaselineShiftOf(*number) < 0) ||
         (next->IsOfType(zqTypeTextLine) && IsRaisedOrSmall(static_cast<zqTextLine&>(*next), textSize));
}

/// The first word; or the small raised signs before it, for they need no blank.
Text MarkOf(zqTextLine& line, bool farEast) {
  zqTextRun* const run = OpeningRun(line);
  const zqCSO* const rest = run != nullptr ? run->NextSiblingOfType(zqTypeTextRun) : nullptr;
  const bool isMark = rest != nullptr && line.BaselineShiftOf(*run) < 0 &&
                      run->m_vSize < static_cast<const zqTextRun*>(rest)->m_vSize;
  return GetTheFirstWord(isMark ? TextOf(*run, farEast) : TextOf(line, farEast));
}

/// A small page number is a mark without a note, and so are amounts.
bool HoldsWords(const zqCSO& paragraph) { return HasLetter(View(WideTextOf(paragraph))); }

/// The raised number between brackets that a line begins with, or below the rule of notes also the one that
/// clings to the first word, or stands behind another mark, as in "*1."; else nothing. Only a reference tells
/// them from "3D".
Text NumberAtHead(zqTextLine& line, bool belowRule) {
  const Text text = NarrowTextOf(line);
  const std::string_view words = View(text);
  const size_t begin = std::min(words.find_first_not_of("( *"), words.size());
  const size_t end = std::min(words.find_first_not_of(zqPageNumberUtil::kDigits, begin), words.size());
  if (end == begin || end == words.size()) return {};
  if (begin == 0 && !(belowRule && IsLetter(words[end]))) return {};
  if (begin > 0 && !(belowRule && words[0] == '*')) {
    zqCSO* const number = OpeningRun(line)->NextSiblingOfType(zqTypeTextRun);
    if (number == nullptr || line.BaselineShiftOf(static_cast<zqTextRun&>(*number)) >= 0) return {};
  }
  return Part(text, static_cast<int32_t>(begin), static_cast<int32_t>(end));
}

/// The numbers by which the text refers to notes, with the lines that do. Those in tables, where they stand
/// behind amounts as well, are found only everywhere: what a table refers to stands right below it.
using References = std::multimap<int, zqTextLine*>;

References FindReferences(zqCSO& page, bool everywhere) {
  References numbers;
  for (zqTextLine* line : zqLinesOf(page, everywhere ? uint32_t{0} : uint32_t{zqTypeTable})) {
    bool behindWord = everywhere;
    for (zqCSO* kid : zqKids(*line, zqTypeTextRun)) {
      auto& run = static_cast<zqTextRun&>(*kid);
      bool numeric = false;
      for (const zqMyString& mark : behindWord ? RaisedMarks(run, *line, numeric) : Words()) {
        if (numeric) numbers.emplace(static_cast<int>(mark.text), line);
      }
      behindWord = behindWord || HoldsWords(run);
    }
  }
  return numbers;
}

/// Whether the short rule that parts notes from the text stands right above a paragraph.
bool IsBelowNoteRule(zqCSO& paragraph, const std::vector<zqCSO*>& rules) {
  const zqCSO* const region = paragraph.GetMy(zqTypeRegion);
  const zqCSO* const line = paragraph.FirstKidOfType(zqTypeTextLine);
  if (region == nullptr || line == nullptr) return false;
  const zqCSO* const before = paragraph.PrevSiblingOfType(zqTypeParagraph);
  return std::ranges::any_of(rules, [&](const zqCSO* rule) {
    const zqRect& place = rule->m_visRect;
    // An indented paragraph, such as a formula, may begin with a rule that stands above the one before it.
    return (before == nullptr ||
            !segm::Covers({place.bottom, line->m_visRect.top}, before->m_visRect.YProj())) &&
           MayPartNotes(place, line->m_visRect, region->m_visRect);
  });
}

/// Whether the next number begins a paragraph that nobody refers to: these are the items of a list, such as
/// the references of a paper, and not notes.
bool HasUnreferredNext(const zqCSO& paragraph, const Text& mark, const References& references) {
  const int next = static_cast<int>(mark) + 1;
  if (references.contains(next)) return false;
  for (const zqCSO* below = paragraph.NextSiblingOfType(zqTypeParagraph); below != nullptr;
       below = below->NextSiblingOfType(zqTypeParagraph)) {
    Text first = GetTheFirstWord(NarrowTextOf(*below));
    if (IsEmpty(first) || *first.LastChar() != L'.') continue;
    first.StripTrailingCharacters(Text("."));
    if (IsAllDigits(first) && static_cast<int>(first) == next) return true;
  }
  return false;
}

/// Whether a line goes on with the sentence above it in its paragraph, though it begins with a number.
bool GoesOnWithNumber(zqTextLine& line) {
  const zqCSO* const above = line.PrevSiblingOfType(zqTypeTextLine);
  zqTextRun* const number = OpeningRun(line);
  return above != nullptr && !EndsSentence(static_cast<const zqTextLine&>(*above)) && number != nullptr &&
         line.BaselineShiftOf(*number) >= 0;
}

/// Whether a line stands at the right of its text, as the points do that an answer is worth.
bool StandsAtEnd(const zqTextLine& line) {
  const zqCSO* const region = line.GetMy(zqTypeRegion);
  return region != nullptr && line.m_visRect.left > segm::Middle(region->m_visRect.XProj());
}

/// Whether the first words stand as far from the number as those of a running foot do from that of its page.
bool StandsApartFromWords(zqTextLine& line) {
  constexpr int32_t kDeepestIndent = 8;  // heights of the line, of notes that hang
  const std::vector<zqTextRun*> behind = zqBehindGaps(line, kDeepestIndent);
  return !behind.empty() && behind.front() == OpeningRun(line)->NextSiblingOfType(zqTypeTextRun);
}

/// The raised numbers that lines begin with, each as often as it does so.
std::multiset<int> NumbersAtHeads(zqCSO& page, bool farEast) {
  std::multiset<int> numbers;
  for (zqTextLine* line : zqLinesOf(page, zqTypeTable)) {
    zqTextRun* const number = OpeningRun(*line);
    if (number == nullptr || line->BaselineShiftOf(*number) >= 0 || IsNumerator(*number)) continue;
    if (const Text mark = MarkOf(*line, farEast); IsAllDigits(mark)) numbers.insert(static_cast<int>(mark));
  }
  return numbers;
}

/// The size that most text above y has; of any size when there is none.
float SizeOfTextAbove(zqCSO& page, int32_t y) {
  constexpr float kUnknown = 100;
  std::map<float, int64_t> lengths;
  for (const zqTextRun* run : zqAllRunsOf(page)) {
    if (run->m_visRect.bottom < y) lengths[run->m_vSize] += run->Length(false);
  }
  const auto most = std::ranges::max_element(lengths, {}, [](const auto& size) { return size.second; });
  return most == lengths.end() ? kUnknown : most->first;
}

float LargestSize(const zqTextLine& line) {
  float size = 0;
  for (const zqCSO* run : zqKids(line, zqTypeTextRun))
    size = std::max(size, static_cast<const zqTextRun*>(run)->m_vSize);
  return size;
}

/// Whether a note stands in the margin, in smaller type beside a line of the text that refers to it. Authors
/// are set larger than the text, and where they work is no note.
bool IsBesideReference(const zqCSO& paragraph, const References& references, float textSize) {
  constexpr int32_t kFarthest = 3;  // lines by which it may give way to another
  auto* const line = static_cast<zqTextLine*>(paragraph.FirstKidOfType(zqTypeTextLine));
  zqTextRun* const number = line != nullptr ? OpeningRun(*line) : nullptr;
  if (number == nullptr || line->BaselineShiftOf(*number) >= 0) return false;
  const Text mark = MarkOf(*line, false);
  if (!IsAllDigits(mark)) return false;
  const auto [first, last] = references.equal_range(static_cast<int>(mark));
  return std::any_of(first, last, [&](const auto& reference) {
    const zqRect& place = reference.second->m_visRect;
    const float size = LargestSize(*reference.second);
    return !segm::Overlap(place.XProj(), paragraph.m_visRect.XProj()) &&
           GapBetween(place.YProj(), line->m_visRect.YProj()) <= kFarthest * place.Height() &&
           LargestSize(*line) < size && size <= kSameSize * textSize;
  });
}

/// Whether the numbers that lines begin with are those of a program, or of an entry of the contents.
bool IsNumberedOtherwise(const zqCSO& paragraph) {
  const zqTextType type = static_cast<const zqParagraph&>(paragraph).Type();
  return type == zqTextAsItStands || type == zqTextTocItem;
}

bool SetFootnoteNdx(const zqTextLine& line, int32_t number) {
  auto* const paragraph = static_cast<zqParagraph*>(line.GetMy(zqTypeParagraph));
  if (paragraph != nullptr) paragraph->m_footnoteIndex = number;
  return paragraph != nullptr;
}

}  // namespace

/// "12" may as well be the number of a house or a line. It is that of a note when it follows the last one.
bool zqfindNoteDefKS::IsNumberOfNote(const Text& mark) {
  if (mark.length() == 1) return true;
  if (mark.length() > kMostDigits) return false;
  const zqLink* last = !m_links.empty() ? &m_links.back() : nullptr;
  const zqList* const earlier = FindKeeperList(*this, zqKeeperDoc, kFootNoteDefDataKeeper);
  if (last == nullptr && earlier != nullptr && earlier->Tail() != nullptr)
    last = static_cast<const zqMyLink*>(earlier->Tail()->Private());
  return last != nullptr && static_cast<int>(last->label) + 1 == static_cast<int>(mark);
}

bool zqfindNoteDefKS::SearchPage(zqCSO& page) {
  m_farEastPage = IsFarEastPage(page);
  m_lineCount = CountRows(page);
  CheckFootNotes(page, IsContentsPage());
  if (!m_links.empty()) {
    return AddLinkData(zqKeeperDoc, kFootNoteDefDataKeeper, m_links) &&
           AddLinkData(zqKeeperPage, kFootNoteDefsOnThisPageKeeper, m_links);
  }
  if (!IsContentsPage()) CheckEndNotes(page);
  return IsEndNotePage() ? AddLinkData(zqKeeperDoc, kEndNoteDefDataKeeper, m_links)
                         : SetError(zqStatusNothingToDo);
}

/// A page with a table has no record of its columns.
int32_t zqfindNoteDefKS::CountRows(zqCSO& page) const {
  if (const zqColumnInfo* info = GetColumnInfo()) return info->lineCount;
  zqPageRows rows(page);
  if (rows.pageRect.IsValid()) rows.AlignTLines();
  return rows.LineCount();
}

void zqfindNoteDefKS::CheckFootNotes(zqCSO& page, bool contentsPage) {
  const int32_t lowestThird = page.m_visRect.bottom - page.m_visRect.Height() / 3;
  const float sizeAbove = SizeOfTextAbove(page, lowestThird);
  const float usualSize = SizeOfTextAbove(page, INT32_MAX), textAbove = std::max(sizeAbove, usualSize);
  float textSize = 100;  // the smallest of the ordinary lines before the first note
  bool begun = false;    // the notes of the lowest third
  int32_t number = 1;
  const References references = FindReferences(page, false), all = FindReferences(page, true);
  const std::multiset<int> atHeads = NumbersAtHeads(page, m_farEastPage);
  const auto isReferredTo = [&](const Text& mark) {
    return !IsEmpty(mark) && mark.length() <= kMostDigits && IsAllDigits(mark) &&
           references.contains(static_cast<int>(mark));
  };
  std::vector<zqCSO*> rules = zqCollect(page, zqTypeHorizontalLine);
  const zqRulesInText text(page);
  std::erase_if(rules, [&](const zqCSO* rule) {
    return rule->GetMy(zqTypeTable) != nullptr ||
           text.WhatIs(rule->m_visRect).rule == zqRuleInText::kUnderline;
  });
  const zqCSO* notes = nullptr;  // the region with notes below a rule
  for (zqCSO* paragraph : zqCollect(page, zqTypeParagraph)) {
    if (IsBelowNoteRule(*paragraph, rules)) notes = paragraph->GetMy(zqTypeRegion);
    const bool belowRule = notes != nullptr && paragraph->GetMy(zqTypeRegion) == notes;
    const bool isLow = paragraph->m_visRect.bottom >= lowestThird;
    const bool isBeside = !belowRule && IsBesideReference(*paragraph, references, usualSize);
    if ((!belowRule && !isLow && !isBeside) || IsNumberedOtherwise(*paragraph)) continue;
    const std::vector<zqTextLine*> lines = zqLinesOf(*paragraph);
    if (lines.size() > kMostLines) continue;
    for (zqTextLine* line : lines) {
      Text mark = MarkOf(*line, m_farEastPage);
      if (const Text own = NumberAtHead(*line, belowRule); isReferredTo(own)) mark = own;
      if (IsEmpty(mark) || !IsUpright(*line)) continue;
      const bool isSure = (belowRule || isBeside) && isReferredTo(mark);
      if (!isLow && !isSure) continue;
      bool numeric = IsAllDigits(mark) && (isReferredTo(mark) || IsNumberOfNote(mark));
      if (!numeric && !IsFootNoteSymbol(mark, numeric)) {
        zqFontData font;
        if (isLow && !begun && !(m_farEastPage && IsAllBulletDotsUnicode(mark)) &&
            line->GetDominantFont(&font))
          textSize = std::min(textSize, font.vSize);
        continue;
      }
      if (numeric &&
          (contentsPage || (!isReferredTo(mark) && StandsAtEnd(*line)) || StandsApartFromWords(*line)))
        continue;
      // A number with a full stop may begin an item as well, and only notes are referred to.
      const bool mayBeItem = *mark.LastChar() == L'.';
      mark.StripTrailingCharacters(Text("."));
      if (mayBeItem && !belowRule && (!isReferredTo(mark) || HasUnreferredNext(*paragraph, mark, references)))
        continue;
      // Paragraphs of the text may be counted as notes are. Nothing refers to them, or others have the same
      // number.
      const bool isText = !belowRule && !isBeside && LargestSize(*line) * kSameSize >= textAbove;
      if (numeric && isText &&
          (!all.contains(static_cast<int>(mark)) || atHeads.count(static_cast<int>(mark)) > 1))
        continue;
      // Few lines stand so low, and one may be a large page number.
      const float size = textSize > kLargestText ? std::min(textSize, sizeAbove) : textSize;
      if (!isSure && (!IsFootNoteNum(*line, size) || !IsTrueLine(*line, size))) continue;
      const zqTextRun* const first = OpeningRun(*line);
      if (GoesOnWithNumber(*line) || (first != nullptr && IsNumerator(*first))) continue;
      if (IsEmpty(mark) || !HoldsWords(*paragraph)) continue;
      if (SetFootnoteNdx(*line, number)) ++number;
      begun |= isLow;
      AddLink(NewLink(zqLinkFootnoteDef, mark, line->m_visRect));
    }
  }
}

void zqfindNoteDefKS::CheckEndNotes(zqCSO& page) {
  for (const zqTextLine* line : ParagraphLines(page)) {
    if (const zqCSO* paragraph = line->GetMy(zqTypeParagraph);
        paragraph != nullptr && IsNumberedOtherwise(*paragraph))
      continue;
    Text mark = GetTheFirstWord(TextOf(*line, m_farEastPage));
    if (IsEndNoteSymbol(mark, false) && StripBrackets(mark))
      AddLink(NewLink(zqLinkEndnoteDef, mark, line->m_visRect));
  }
}

// Every other row opens with a mark that follows the one before it.
bool zqfindNoteDefKS::IsEndNotePage() const {
  int32_t ordered = 0;
  for (size_t i = 1; i < m_links.size(); ++i) ordered += m_links[i - 1].label <= m_links[i].label;
  return !m_links.empty() && 2 * ordered >= m_lineCount;
}
