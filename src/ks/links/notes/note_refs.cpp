#include "ks/links/notes/note_refs.h"

#include <algorithm>
#include <string>

#include "foundation/letter_case.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/words.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

Words SplitWords(const Text& text, bool strip) {
  Words words = Tokens(text, " ,");
  if (!strip) return words;
  for (auto& [word, position] : words) {
    const int32_t end = position + word.length();
    word.StripLeadingCharacters(Text(",.()"));
    position = end - word.length();
    word.StripTrailingCharacters(Text(",.()"));
  }
  std::erase_if(words, [](const zqMyString& word) { return IsEmpty(word.text); });
  return words;
}

/// Whether the text ends like a mark: in a digit, or in an asterisk, a dagger or a blank.
bool CheckWordRight(const Text& text, bool& numeric) {
  if (IsEmpty(text)) return false;
  numeric = IsOneOf(View(text).back(), zqPageNumberUtil::kDigits);
  return numeric || IsOneOf(View(text).back(), "*\x86\x87 ");
}

/// Marks as large as the text around them are no references.
bool IsRaised(zqTextRun& run, zqTextLine& line) {
  if (line.BaselineShiftOf(run) >= 0) return false;
  return std::ranges::any_of(zqKids(line, zqTypeTextRun), [&](const zqCSO* other) {
    return static_cast<const zqTextRun*>(other)->m_vSize > run.m_vSize;
  });
}

/// "−3" and "n−1" are reckoned with. "1–3" are the marks of three notes.
bool HasSignOfNumber(std::wstring_view text) {
  const size_t sign = text.find_first_of(L"-+\u2212");
  return sign != text.npos && (sign == 0 || !IsPlainDigit(text[sign - 1]));
}

/// Whether a raised number is an exponent by its sign, or in a line with an equation: it stands behind no
/// word and no stop.
bool IsExponent(const zqTextRun& run, const zqTextLine& line) {
  constexpr size_t kShortestWord = 4;  // "sin" and "max" are signs
  const zqCSO* const before = run.PrevSiblingOfType(zqTypeTextRun);
  const zqTmpStr<wchar_t> text = before != nullptr ? Trimmed(WideTextOf(*before)) : zqTmpStr<wchar_t>();
  const std::wstring_view all = View(text),
                          end = all.substr(std::max(all.size(), kShortestWord) - kShortestWord);
  if (HasSignOfNumber(View(run.m_unicode))) return true;
  return HasEquation(WideTextOf(line)) && !all.ends_with(L'.') &&
         (end.size() < kShortestWord || !std::ranges::all_of(end, IsLetter));
}

/// Whether a raised number is the power of a unit, as that of "12 m²" is.
bool IsPowerOfUnit(const zqTextRun& run) {
  constexpr std::wstring_view kUnits[] = {L"m", L"mm", L"cm", L"dm", L"km", L"м", L"мм", L"см", L"дм", L"км"};
  const zqCSO* const before = run.PrevSiblingOfType(zqTypeTextRun);
  const zqTmpStr<wchar_t> text = before != nullptr ? Trimmed(WideTextOf(*before)) : zqTmpStr<wchar_t>();
  const auto word = std::find_if_not(View(text).rbegin(), View(text).rend(), IsLetter);
  return Trimmed(run.m_unicode).length() == 1 && IsOneOf(Trimmed(run.m_unicode)[0], L"23") &&
         std::ranges::count(kUnits, std::wstring_view(word.base(), View(text).end())) > 0;
}

/// Whether a raised number begins what follows, as those of paragraphs, sentences and verses do. The mark of
/// a note clings to the word before it.
bool BeginsText(const zqTextRun& run, zqTextLine& line) {
  const auto* const before = static_cast<const zqTextRun*>(run.PrevSiblingOfType(zqTypeTextRun));
  const auto* const next = static_cast<const zqTextRun*>(run.NextSiblingOfType(zqTypeTextRun));
  if (next == nullptr) return false;
  // Where words are not parted, a line may begin with the mark of the one above.
  if (before == nullptr)
    return !line.HasGlyphType(zqGlyphsFarEast) || line.PrevSiblingOfType(zqTypeTextLine) == nullptr;
  const std::wstring_view text = View(next->m_unicode);
  return (before->m_appendSpace || View(before->m_unicode).ends_with(L' ')) && !run.m_appendSpace &&
         !View(run.m_unicode).ends_with(L' ') && !text.empty() && IsLetter(text.front());
}

bool IsFootNoteDef(const std::vector<zqLink*>& defs, const zqRect& rect) {
  return std::any_of(defs.begin(), defs.end(),
                     [&](const zqLink* def) { return RectsOverlap(def->rect, rect); });
}

/// The box of the word that holds a mark of this run: the mark alone is too small to hit. The first mark of a
/// run that stands by itself takes in the word before it. Unset when there is no such word.
zqRect GetTheWord(zqTextLine& line, const zqTextRun& run, const Text& mark, bool numeric, bool firstMark) {
  const Words words = SplitWords(NarrowTextOf(line), true);
  for (size_t i = 0; i < words.size(); ++i) {
    Text word = words[i].text;
    if (!Contains(word, mark)) continue;
    int32_t end = words[i].position + word.length();
    if (numeric) word.StripLeadingPuncs();
    int32_t start = end - word.length();
    if (numeric) word.StripTrailingPuncs();
    end = start + word.length();
    if (!RectsOverlap(TextBox(line, start, end - start), run.m_visRect))
      continue;  // the same digits elsewhere
    if (firstMark && word == mark && i > 0 && words[i - 1].position + words[i - 1].text.length() + 1 == start)
      start = words[i - 1].position;
    return TextBox(line, start, end - start);
  }
  return {};
}

}  // namespace

bool IsNumerator(const zqTextRun& run) {
  const auto* const bar = static_cast<const zqTextRun*>(run.NextSiblingOfType(zqTypeTextRun));
  if (bar != nullptr && bar->m_formula.IsValid() && View(bar->m_unicode).starts_with(kFractionBar))
    return true;
  std::wstring behind;
  for (const zqCSO* next = run.NextSiblingOfType(zqTypeTextRun); next != nullptr && behind.size() < 2;
       next = next->NextSiblingOfType(zqTypeTextRun))
    behind += View(static_cast<const zqTextRun*>(next)->m_unicode);
  return behind.size() > 1 && IsOneOf(behind[0], L"/\u2044") && IsPlainDigit(behind[1]);
}

Words RaisedMarks(zqTextRun& run, zqTextLine& line, bool& numeric) {
  if (!IsRaised(run, line) || IsNumerator(run) || IsExponent(run, line) || IsPowerOfUnit(run) ||
      BeginsText(run, line))
    return {};
  Text text = NarrowTextOf(run);
  if (run.m_appendSpace) text.StripTrailingSpaces();
  return CheckWordRight(text, numeric) ? SplitWords(text, numeric) : Words();
}

bool zqfindNoteRefKS::SearchPage(zqCSO& page) {
  if (IsContentsPage()) return SetError(zqStatusNothingToDo);
  m_farEastPage = IsFarEastPage(page);
  const std::vector<zqLink*> defs = zqLinksOf(GetKeeper(zqKeeperPage, kFootNoteDefsOnThisPageKeeper));
  for (zqTextLine* line : zqLinesOf(page)) {
    if (!line->Parent()->IsOfType(zqTypeParagraph | zqTypeTableCell) || !IsUpright(*line)) continue;
    CheckFootNotes(*line, defs);
    if (IsInParagraph(*line)) CheckEndNotes(*line);
  }
  return AddNoteRefData(kFootNoteRefDataKeeper, zqLinkFootnoteRef) &&
         AddNoteRefData(kEndNoteRefDataKeeper, zqLinkEndnoteRef);
}

bool zqfindNoteRefKS::AddNoteRefData(const char* keeper, zqLinkType type) {
  std::vector<zqLink> own = m_links;
  std::erase_if(own, [type](const zqLink& link) { return link.linkType != type; });
  return own.empty() || AddLinkData(zqKeeperDoc, keeper, own);
}

void zqfindNoteRefKS::CheckFootNotes(zqTextLine& line, const std::vector<zqLink*>& defs) {
  zqCSO* const first = line.FirstKidOfType(zqTypeTextRun);
  for (zqCSO* kid = first; kid != nullptr; kid = kid->NextSiblingOfType(zqTypeTextRun)) {
    auto& run = static_cast<zqTextRun&>(*kid);
    if (kid == first && IsFootNoteDef(defs, run.m_visRect)) continue;
    bool numeric = false;
    const Words marks = RaisedMarks(run, line, numeric);
    if (marks.empty()) continue;

    const zqLinkType type = numeric && defs.empty() ? zqLinkEndnoteRef : zqLinkFootnoteRef;
    bool firstMark = true;
    for (const zqMyString& mark : marks) {
      if (mark.text.length() > kMostDigits || static_cast<int>(mark.text) == 0) continue;
      // Far-east text has no blanks: the word would be the whole line.
      const zqRect box = m_farEastPage ? zqRect() : GetTheWord(line, run, mark.text, numeric, firstMark);
      AddLink(NewLink(type, mark.text, box.IsValid() ? box : run.m_visRect));
      firstMark = false;
    }
  }
}

void zqfindNoteRefKS::CheckEndNotes(zqTextLine& line) {
  const Text text = NarrowTextOf(line);
  if (!Contains(text, "]") || HasEquation(WideTextOf(line))) return;
  Words words = SplitWords(text, true);
  for (size_t i = 1; i < words.size(); ++i) {  // the first word would open the note itself
    Text& mark = words[i].text;
    if (!IsEndNoteSymbol(mark, true) || !StripBrackets(mark)) continue;
    const zqRect box = TextBox(line, Find(text, mark, words[i].position), mark.length());
    AddLink(NewLink(zqLinkEndnoteRef, mark, box.IsValid() ? box : line.m_visRect));
  }
}
