#include "ks/structure/headings/steps.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/common/contacts.h"
#include "ks/common/dates.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/document_title.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

/// Names and addresses may take as many lines, but most words of names have capitals.
bool IsRunningText(const zqPGData& record) {
  constexpr int32_t kMostLines = 2, kFewestWords = 5, kMostWordsOfAddress = 25;
  const zqTmpStr<wchar_t> text = record.m_unicode.Get();
  if (IsStatement(record)) return true;
  const auto isCapital = [](wchar_t c) { return CaseOf(c) == zqLetterCase::kCapital; };
  const int32_t words = CountWords(View(text));
  const bool isAddress =
      words <= kMostWordsOfAddress && (HoldsAddress(View(text)) || TellsContact(View(text)));
  return LineCount(record) > kMostLines && words >= kFewestWords && !isAddress &&
         2 * std::ranges::count_if(View(text), isCapital) < words;
}

/// Set apart by its size alone.
bool IsPlain(const zqDocStructure& heading) {
  const zqFontStatType type = GetFontType(heading.Font());
  return (type == zqFontRegular || type == zqFontItalic) && !IsInCapitals(*heading.m_pgData);
}

/// "Anna Lee", but no "November 17".
bool IsSomebody(const zqDocStructure& heading) {
  const zqTmpStr<wchar_t> text = heading.m_pgData->m_unicode.Get();
  const auto isNumber = [](wchar_t before, wchar_t c) { return IsWideBlank(before) && IsWideDigit(c); };
  return MayBeName(*heading.m_pgData) && std::ranges::adjacent_find(View(text), isNumber) == View(text).end();
}

/// Whether some text of the document has a word in small letters. Parts of addresses do not count.
bool IsWrittenSmall(const zqDocSurvey& doc, std::wstring_view word) {
  for (uint32_t slot = 1; slot < doc.index.NumSlots(); ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    if (record == nullptr) continue;
    const zqTmpStr<wchar_t> own = record->m_unicode.Get();
    const std::wstring_view text = View(own);
    for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
      const size_t end = at + word.size();
      if ((at == 0 || IsWideBlank(text[at - 1])) && (end == text.size() || IsWideBlank(text[end])))
        return true;
    }
  }
  return false;
}

/// "Tom Bell, Anna van Lee and Ben Hall": several with two names at least, where "Boats and Nets" have one.
/// Titles may have two as well, as "Health Insurance and Old Age", but the text says these in small letters.
bool NamesAuthors(const zqDocSurvey& doc, const zqDocStructure& heading) {
  constexpr std::array<std::wstring_view, 9> kAnd{L"and", L"e",  L"en",  L"et", L"i",
                                                  L"och", L"og", L"und", L"y"};
  constexpr size_t kLongestParticle = 3;
  std::wstring text(View(Trimmed(heading.m_pgData->m_unicode.Get())));
  std::ranges::replace_if(text, IsWideBlank, L' ');
  std::vector<std::vector<std::wstring>> people;
  std::vector<std::wstring> names;  // of the next one, in small letters
  for (size_t at = 0, end = 0; at < text.size(); at = end + 1) {
    end = std::min(text.find(L' ', at), text.size());
    const std::wstring_view word = std::wstring_view(text).substr(at, end - at);
    const bool isName = !word.empty() && CaseOf(word[0]) == zqLetterCase::kCapital;
    const bool isAnd = std::ranges::find(kAnd, word) != kAnd.end();
    if (!isName && (word.size() > kLongestParticle || !std::ranges::all_of(word, IsSmallLetter)))
      return false;
    if (isName) names.push_back(zqInSmallLetters(word.substr(0, word.find_last_not_of(L',') + 1)));
    if ((!isAnd && !word.ends_with(L',') && end < text.size()) || (isAnd && names.empty())) continue;
    if (names.size() < 2) return false;
    people.push_back(std::exchange(names, {}));
  }
  // All texts are looked through for a word, so this comes last.
  const auto isTitle = [&](const std::vector<std::wstring>& words) {
    return std::ranges::all_of(words, [&](const std::wstring& word) { return IsWrittenSmall(doc, word); });
  };
  return people.size() > 1 && std::ranges::none_of(people, isTitle);
}

/// "Anna Lee, Ben Hall".
bool NamesPeople(const zqDocSurvey& doc, const zqDocStructure& heading) {
  return NamesAuthors(doc, heading) ||
         (IsSomebody(heading) &&
          View(heading.m_pgData->m_unicode.Get()).find(L',') != std::wstring_view::npos);
}

/// A number tells that, or a colon.
bool NamesPart(const zqDocSurvey& doc, const zqDocStructure& heading) {
  return !heading.Id().empty() || doc.series.GoesOn(*heading.m_pgData) ||
         *Trimmed(heading.m_pgData->m_unicode.Get()).LastChar() == L':';
}

/// The first entry of a diary is a date as those below it are.
bool BeginsDiary(const zqDocStructure& heading) {
  const auto isDate = [](const zqDocStructure& title) {
    const zqTmpStr<wchar_t> text = title.m_pgData->m_unicode.Get();
    return IsDay(View(text)) || IsMonth(View(text));
  };
  const auto look = zqTitleLooks::LookOf(*heading.m_pgData);
  const auto* next = isDate(heading) ? NextEntry(&heading) : nullptr;
  while (next != nullptr && !(isDate(*next) && zqTitleLooks::LookOf(*next->m_pgData) == look))
    next = NextEntry(next);
  return next != nullptr;
}

/// "Volume 4, Issue 2" or "Lecture 3": words, each with its number.
bool HasNumberedWords(std::wstring_view text) {
  constexpr std::wstring_view kBetween = L" \u00A0,";
  bool isNumber = true;  // the last word
  for (size_t at = text.find_first_not_of(kBetween); at != text.npos;) {
    if (IsWideDigit(text[at]) == isNumber) return false;
    isNumber = !isNumber;
    at = text.find_first_not_of(kBetween, std::min(text.find_first_of(kBetween, at), text.size()));
  }
  return isNumber;
}

/// Also with its date: "Version 1.2, 2026-09-04".
bool IsIssue(std::wstring_view text) {
  const std::wstring_view day = DayIn(text);
  const size_t before = day.empty() ? 0 : static_cast<size_t>(day.data() - text.data());
  return HasNumberedWords(text) ||
         (!day.empty() && std::ranges::none_of(text.substr(before + day.size()), IsLetter) &&
          HasNumberedWords(text.substr(0, before)));
}

/// A cover may have the date in the largest type, on two lines.
bool IsDate(const zqDocSurvey& doc, const zqDocStructure& heading) {
  std::wstring text(View(heading.m_pgData->m_unicode.Get()));
  if (IsDay(text) || IsMonth(text)) return true;
  if (const zqPGData* const next = doc.index.NextPGData(heading.m_slot))
    text.append(L" ").append(View(next->m_unicode.Get()));
  return IsMonth(text);
}

bool EndsInAddress(const zqDocSurvey& doc, uint32_t slot) {
  const zqPGData* const end = doc.index.EndOfAddress(slot);
  const zqTmpStr<wchar_t> place = end != nullptr ? Trimmed(end->m_unicode.Get()) : zqTmpStr<wchar_t>();
  return NamesTown(View(place)) || HoldsAddress(View(place));
}

/// What the first page begins with, up to its text: the title, and who wrote it, when and for whom. A cover
/// has nothing else.
class FrontMatter {
 public:
  FrontMatter(const zqDocSurvey& doc, const zqHeadingCandidates& candidates)
      : m_doc(doc), m_next(FirstEntry<zqDocStructure>(candidates.list)) {
    constexpr int32_t kMostLines = 20;
    const auto page = std::ranges::find_if(doc.index.Pages(), &zqParagraphIndex::Page::first);
    if (page == doc.index.Pages().end()) return;
    int32_t lines = 0;
    const bool isCover = IsCover(*page);
    for (uint32_t slot = page->first; slot != 0 && slot <= page->last; slot = doc.index.NextSlot(slot)) {
      const bool isHeading = m_next != nullptr && m_next->m_slot == slot;
      if (!isHeading && !isCover && IsText(slot)) {
        m_text = slot;
        break;
      }
      if (++lines > kMostLines) break;
      if (!isHeading) continue;
      if (!isCover && BeginsParts(*m_next)) return;
      m_headings.push_back(std::exchange(m_next, NextEntry(m_next)));
      if (!isCover && IsAboveTable(slot)) {
        m_text = doc.index.NextSlot(slot);
        break;
      }
    }
    if (m_text == 0 && !isCover) m_headings.clear();
  }

  /// The headings that only say something of the title.
  std::vector<zqDocStructure*> FindFalse() const {
    std::vector<zqDocStructure*> none;
    const std::vector<const zqDocStructure*> titles = FindTitles();
    if (titles.empty()) return none;
    const zqDocStructure* below = nullptr;  // what heads the text, or another heading
    for (size_t i = m_headings.size(); i-- > 0;) {
      zqDocStructure* const c = m_headings[i];
      const auto namesAll = [&](const zqDocStructure* title) {
        return std::ranges::find(titles, title) != titles.end();
      };
      const bool isTitle =
          namesAll(c) || (m_text != 0 && IsDisplay(*c) && !NamesPeople(m_doc, *c)) || ComesAgain(*c);
      const bool beginsParts = StandSoLater(c, below);
      const bool isFirstSection =
          i > 0 && !namesAll(m_headings[i - 1]) && !IsSomebody(*c) && StandSoLater(m_headings[i - 1], c);
      if ((TellsWhoOrWhen(*c) && !BeginsDiary(*c)) ||
          !(isTitle || IsTitleOfPart(*c, below) || beginsParts || isFirstSection || HeadsText(*c)))
        none.push_back(c);
      else
        below = beginsParts ? nullptr : c;  // what stands above the first part is said of the title
    }
    return none;
  }

 private:
  /// What the document may be called: the largest headings that tell neither who nor when.
  std::vector<const zqDocStructure*> FindTitles() const {
    constexpr float kAsLarge = 0.9f;
    const auto sizeOf = [](const zqDocStructure* c) { return c->Font().vSize; };
    std::vector<const zqDocStructure*> titles;
    std::ranges::copy_if(m_headings, std::back_inserter(titles),
                         [&](const zqDocStructure* c) { return !TellsWhoOrWhen(*c); });
    if (titles.empty()) return titles;
    const float size = sizeOf(*std::ranges::max_element(titles, {}, sizeOf));
    std::erase_if(titles, [&](const zqDocStructure* c) { return sizeOf(c) <= kAsLarge * size; });
    // A cover has one, though who published it may be named in letters as large.
    if (m_text == 0) {
      std::erase_if(titles, [&, all = titles](const zqDocStructure* c) {
        return std::ranges::any_of(all, [&](const zqDocStructure* other) { return Outshines(*other, *c); });
      });
    }
    return titles;
  }

  /// Not where a title goes on below a name in capitals.
  bool Outshines(const zqDocStructure& title, const zqDocStructure& other) const {
    const zqPGData &own = *title.m_pgData, &line = *other.m_pgData;
    const bool goesOn = m_doc.index.NextPGData(title.m_slot) == &line &&
                        line.AsRead().top - own.AsRead().bottom < LineHeight(line) &&
                        zqTitleLooks::AreAlike(own, line);
    return !goesOn && !StandsInBrackets(View(own.m_unicode.Get())) && IsMoreProminent(own, line);
  }

  /// Only in a letter is who sends it no title, though it may be set largest.
  bool TellsWhoOrWhen(const zqDocStructure& heading) const {
    const auto isLarger = [&](const zqDocStructure* other) {
      return other->Font().vSize > heading.Font().vSize && !IsDate(m_doc, *other);
    };
    return IsDate(m_doc, heading) || TellsIssue(heading) ||
           (IsPlain(heading) && !IsNearerToText(heading) && std::ranges::any_of(m_headings, isLarger) &&
            NamesAuthors(m_doc, heading)) ||
           (IsOverAddress(heading) && (GreetsSomebody() || std::ranges::any_of(m_headings, isLarger)));
  }

  /// Whether a line stands far nearer to the text below than to what is above, as a title does. So do authors
  /// to the place where they work.
  bool IsNearerToText(const zqDocStructure& heading) const {
    const zqPGData* const above = m_doc.index.PrevPGData(heading.m_slot);
    const zqPGData* const below = m_doc.index.NextPGData(heading.m_slot);
    if (above == nullptr || below == nullptr || above->m_page != heading.m_page ||
        below->m_page != heading.m_page || !IsRunningText(*below))
      return false;
    const zqRect place = heading.Rect();
    return 2 * (below->AsRead().top - place.bottom) < place.top - above->AsRead().bottom;
  }

  /// Whether a number tells so, or it stands right above a smaller heading. "1 Harbour College" says where
  /// the authors are.
  bool IsTitleOfPart(const zqDocStructure& heading, const zqDocStructure* below) const {
    const float size = heading.Font().vSize;
    if (NamesPart(m_doc, heading) &&
        (below == nullptr || size >= below->Font().vSize || m_doc.looks.MayHeadText(*heading.m_pgData, 1)))
      return true;
    return below != nullptr && size > below->Font().vSize && !IsPlain(heading) &&
           StandsOver(heading, *below) && !NamesPeople(m_doc, heading);
  }

  /// With at most the day between, which may tell when something is, but also when somebody wrote it.
  bool StandsOver(const zqDocStructure& heading, const zqDocStructure& below) const {
    uint32_t next = m_doc.index.NextSlot(heading.m_slot);
    if (next != below.m_slot && next != 0 && !IsSomebody(heading) &&
        IsDay(View(m_doc.index.CurrPGData(next)->m_unicode.Get())))
      next = m_doc.index.NextSlot(next);
    return next == below.m_slot;
  }

  /// Whether titles that look like these two stand over each other later on, too: "Aims" above "§ 1", and
  /// "Members" above "§ 4".
  bool StandSoLater(const zqDocStructure* heading, const zqDocStructure* below) const {
    const auto look = [](const zqDocStructure& c) { return zqTitleLooks::LookOf(*c.m_pgData); };
    const auto areOver = [&](const zqDocStructure& c, const zqDocStructure& next) {
      return m_doc.index.NextPGData(c.m_slot) == next.m_pgData;
    };
    if (m_text == 0 || below == nullptr || !areOver(*heading, *below)) return false;
    const auto *c = m_next, *next = c != nullptr ? NextEntry(c) : nullptr;
    while (next != nullptr &&
           !(look(*c) == look(*heading) && look(*next) == look(*below) && areOver(*c, *next)))
      c = std::exchange(next, NextEntry(next));
    return next != nullptr;
  }

  /// Of a magazine or a course that is named beside it, in another type.
  bool TellsIssue(const zqDocStructure& heading) const {
    constexpr float kHardlySmaller = 0.8f;
    const auto isIssue = [](const zqDocStructure& c) { return IsIssue(View(c.m_pgData->m_unicode.Get())); };
    return isIssue(heading) && !m_doc.series.GoesOn(*heading.m_pgData) && !ComesAgain(heading) &&
           std::ranges::any_of(m_headings, [&](const zqDocStructure* other) {
             return other->Font().vSize > kHardlySmaller * heading.Font().vSize && !isIssue(*other) &&
                    zqTitleLooks::LookOf(*other->m_pgData) != zqTitleLooks::LookOf(*heading.m_pgData);
           });
  }

  bool IsCover(const zqParagraphIndex::Page& page) const {
    constexpr int32_t kMostTexts = 12, kMostItems = 2;  // "A. Lee" looks like one
    constexpr int32_t kMostWords = 10;                  // of a remark
    if (m_doc.index.NextSlot(page.last) == 0) return false;
    int32_t texts = 0, items = 0;
    for (uint32_t slot = page.first; slot != 0 && slot <= page.last; slot = m_doc.index.NextSlot(slot)) {
      const zqPGData& record = *m_doc.index.CurrPGData(slot);
      if (record.m_headsNothing) continue;
      const zqTmpStr<wchar_t> text = Trimmed(record.m_unicode.Get());
      const bool isMotto =
          IsOneOf(text[0], L"\"\u201C\u201E\u00AB") && IsOneOf(*text.LastChar(), L"\"\u201C\u201D\u00BB");
      // Where tables hold most of what is said, the text may be larger than usual.
      const bool isText =
          (record.m_font.vSize <= m_doc.fonts.UsualSize() + kHardlyLarger || m_doc.looks.AreText(record)) &&
          CountWords(View(record.m_unicode.Get())) > kMostWords && IsRunningText(record) && !isMotto;
      items += record.m_type == zqTextListItem;
      if (++texts > kMostTexts || items > kMostItems || isText || record.m_type == zqTextTocItem ||
          IsAboveTable(slot) || m_doc.index.IsBelowTable(slot))
        return false;
    }
    return true;
  }

  /// Notes at the side, in small type, may be read before the title.
  bool IsText(uint32_t slot) const {
    constexpr float kSmall = 0.9f;  // times the size of the text
    const zqPGData& record = *m_doc.index.CurrPGData(slot);
    const bool isNote = m_headings.empty() && record.m_font.vSize < kSmall * m_doc.fonts.UsualSize();
    return !record.m_headsNothing &&
           (record.m_runsIn || record.m_type == zqTextListItem || record.m_type == zqTextTocItem ||
            (IsRunningText(record) && !isNote) || m_doc.index.IsBelowTable(slot));
  }
  bool IsAboveTable(uint32_t slot) const {
    const zqParagraph* const own = m_doc.index.ParagraphOf(slot);
    return own != nullptr && own->Next() != nullptr && own->Next()->IsOfType(zqTypeTable);
  }

  /// Whether the next heading looks like one before it, which something else stands below: so do the parts of
  /// a notice. What is larger than the text alone may be said of the title.
  bool BeginsParts(const zqDocStructure& next) {
    const auto look = zqTitleLooks::LookOf(*next.m_pgData);
    const auto isAlike = [&](const zqDocStructure* c) {
      return zqTitleLooks::LookOf(*c->m_pgData) == look && !IsOverAddress(*c) && !NamesPeople(m_doc, *c);
    };
    const auto first = std::ranges::find_if(m_headings, isAlike);
    if (first == m_headings.end() || IsPlain(next) ||
        m_doc.index.PrevPGData(next.m_slot) == m_headings.back()->m_pgData)
      return false;
    m_text = (*first)->m_slot;
    m_next = *first;
    m_headings.erase(first, m_headings.end());
    return true;
  }

  bool IsDisplay(const zqDocStructure& heading) const {
    return heading.Font().vSize >= 2 * m_doc.fonts.UsualSize();
  }

  /// In display type, behind the cover, as what names a document does on its title page.
  bool ComesAgain(const zqDocStructure& heading) const {
    if (m_text != 0 || !IsDisplay(heading)) return false;
    const auto* next = m_next;
    while (next != nullptr && WordsOf(*next) != WordsOf(heading)) next = NextEntry(next);
    return next != nullptr;
  }

  /// Who sends or gets a letter. "Contact" is a title among others.
  bool IsOverAddress(const zqDocStructure& heading) const {
    if (CountWords(heading.m_pgData->m_text) == 1 && m_doc.looks.AreTitles(*heading.m_pgData)) return false;
    constexpr int32_t kReach = 2;  // lines, the first of which may tell where he works
    uint32_t slot = heading.m_slot;
    for (int32_t i = 0; i < kReach; ++i) {
      slot = m_doc.index.NextSlot(slot);
      const zqPGData* const line = m_doc.index.CurrPGData(slot);
      if (line == nullptr || line->m_page != heading.m_page || IsRunningText(*line)) return false;
      if (EndsInAddress(m_doc, slot)) return true;
    }
    return false;
  }

  /// With "Dear Ms Miller,", right before the text.
  bool GreetsSomebody() const {
    const zqPGData* const line = m_text != 0 ? m_doc.index.PrevPGData(m_text) : nullptr;
    const zqTmpStr<wchar_t> words = line != nullptr ? Trimmed(line->m_unicode.Get()) : zqTmpStr<wchar_t>();
    return words.length() > 0 && LineCount(*line) == 1 && IsOneOf(*words.LastChar(), L",!\u060C");
  }

  /// Right below it, or below one more line, which may tell the day. It may be a few short lines where the
  /// heading is set to be seen and no name. Where all titles of parts are heavier or larger, a plain line is
  /// none.
  bool HeadsText(const zqDocStructure& heading) const {
    const uint32_t next = m_doc.index.NextSlot(heading.m_slot);
    const auto* const behind = NextEntry(&heading);
    if (m_text == 0 || (next != m_text && behind != nullptr && behind->m_slot == next)) return false;
    if (NamesPeople(m_doc, heading) && &heading != m_headings.front() && !IsNearerToText(heading))
      return false;
    const bool isSet = !IsPlain(heading);
    const bool isAlike = m_doc.looks.AreTitles(*heading.m_pgData);
    const bool isName = IsSomebody(heading) && !IsColoured(*heading.m_pgData);
    const bool isOverLine = next != 0 && m_doc.index.NextSlot(next) == m_text;
    // One line of several alike may end an address.
    const zqPGData* const above = m_doc.index.PrevPGData(heading.m_slot);
    if (next != m_text && above != nullptr &&
        zqTitleLooks::LookOf(*above) == zqTitleLooks::LookOf(*heading.m_pgData))
      return false;
    if (next != m_text) return isName ? isOverLine && isAlike : isOverLine || isSet;
    if (isSet || isAlike) return true;
    for (const zqDocStructure* c = m_next; c != nullptr; c = NextEntry(c)) {
      if (IsPlain(*c) && c->Font().vSize <= heading.Font().vSize + kHardlyLarger) return true;
    }
    return m_next == nullptr;
  }

  const zqDocSurvey& m_doc;
  std::vector<zqDocStructure*> m_headings;
  zqDocStructure* m_next;  ///< the first heading behind them
  uint32_t m_text = 0;     ///< its slot; 0 on a cover
};

}  // namespace

void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  for (zqDocStructure* heading : FrontMatter(doc, candidates).FindFalse()) candidates.list.Delete(heading);
}
