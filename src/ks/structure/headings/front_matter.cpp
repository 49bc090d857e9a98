#include "ks/structure/headings/front_matter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/common/contacts.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

/// The first page that has text; one without a number when there is none.
zqParagraphIndex::Page FirstPage(const zqDocSurvey& doc) {
  const auto page = std::ranges::find_if(doc.index.Pages(), &zqParagraphIndex::Page::first);
  return page != doc.index.Pages().end() ? *page : zqParagraphIndex::Page{};
}

/// Whether nothing but names, titles and the like stands above a heading on the first page.
bool StandsAboveText(const zqDocSurvey& doc, const zqDocStructure& heading) {
  constexpr int32_t kMostLines = 2;
  const zqParagraphIndex::Page page = FirstPage(doc);
  if (page.first == 0 || heading.m_slot > page.last) return false;
  for (uint32_t slot = page.first; slot < heading.m_slot; ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    if (record == nullptr) continue;
    const zqTmpStr<wchar_t> text = record->m_unicode.Get();
    const bool isContact = HoldsAddress(View(text)) || TellsContact(View(text));
    if (IsStatement(*record) || (LineCount(*record) > kMostLines && !isContact)) return false;
  }
  return true;
}

/// "© 2008 Harbour Trust", or "Harbour Trust, Pier Road 4, www.harbour.example", set to be seen before the
/// text.
bool NamesOwner(const zqDocSurvey& doc, uint32_t slot) {
  const zqPGData &line = *doc.index.CurrPGData(slot), *const below = doc.index.NextPGData(slot);
  const zqTmpStr<wchar_t> text = line.m_unicode.Get();
  return IsCopyrightNotice(View(text)) || (TellsContact(View(text)) && CountWords(line.m_text) > 1 &&
                                           below != nullptr && StandsOutFrom(line, *below));
}

/// Whether the first page says only what the document is, by whom and since when. It may have a motto.
bool IsCover(const zqDocSurvey& doc) {
  constexpr int32_t kMostTexts = 12, kMostWords = 14, kMostItems = 1;  // "A. Lee" looks like one
  constexpr std::wstring_view kQuotes = L"\"\u201C\u201E\u00AB";
  const zqParagraphIndex::Page page = FirstPage(doc);
  if (page.first == 0 || doc.index.NextSlot(page.last) == 0) return false;
  int32_t texts = 0, items = 0;
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    if (record == nullptr) continue;
    const zqParagraph* const own = doc.index.ParagraphOf(slot);
    const auto isTable = [](const zqCSO* object) {
      return object != nullptr && object->IsOfType(zqTypeTable);
    };
    const bool isText = record->m_font.vSize <= doc.fonts.UsualSize() + kHardlyLarger &&
                        (IsStatement(*record) || CountWords(record->m_text) > kMostWords) &&
                        !IsOneOf(Trimmed(record->m_unicode.Get())[0], kQuotes);
    items += record->m_type == zqTextListItem;
    if (++texts > kMostTexts || items > kMostItems || isText || record->m_type == zqTextTocItem ||
        (own != nullptr && (isTable(own->Prev()) || isTable(own->Next()))))
      return false;
  }
  return true;
}

/// Set apart by its size alone.
bool IsPlain(const zqDocStructure& heading) {
  const zqFontStatType type = GetFontType(heading.Font());
  return type == zqFontRegular || type == zqFontItalic;
}

/// "Anna Lee, Ben Hall".
bool NamesPeople(const zqDocStructure& heading) {
  return MayBeName(*heading.m_pgData) &&
         View(heading.m_pgData->m_unicode.Get()).find(L',') != std::wstring_view::npos;
}

/// "Anna Lee" above "4 September 2026".
bool IsNameOverDay(const zqDocSurvey& doc, const zqDocStructure& heading, uint32_t below) {
  return IsPlain(heading) && MayBeName(*heading.m_pgData) && !doc.looks.AreTitles(*heading.m_pgData) &&
         IsDay(View(doc.index.CurrPGData(below)->m_unicode.Get()));
}

/// The headings at the top of the first page, up to the first that has text or a table below it. On a cover
/// none has.
struct FrontMatter {
  FrontMatter(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) : isCover(IsCover(doc)) {
    auto* heading = FirstEntry<zqDocStructure>(candidates.list);
    const uint32_t last = FirstPage(doc).last;
    if (isCover) {
      for (; heading != nullptr && heading->m_slot <= last; heading = NextEntry(heading))
        headings.push_back(heading);
      return;
    }
    if (heading == nullptr || !StandsAboveText(doc, *heading)) return;
    uint32_t slot = heading->m_slot;
    while (heading != nullptr && heading->m_slot == slot) {
      headings.push_back(heading);
      const zqParagraph* const own = doc.index.ParagraphOf(slot);
      headsText = own != nullptr && own->Next() != nullptr && own->Next()->IsOfType(zqTypeTable);
      slot = doc.index.NextSlot(slot);
      while (slot != 0 && !HasLetter(View(doc.index.CurrPGData(slot)->m_unicode.Get())))
        slot = doc.index.NextSlot(slot);
      if (headsText || slot == 0 || slot > last) return;
      heading = NextEntry(heading);
    }
    headsText = !NamesOwner(doc, headings.back()->m_slot) && !NamesOwner(doc, slot) &&
                !IsNameOverDay(doc, *headings.back(), slot);
  }

  const bool isCover;
  std::vector<zqDocStructure*> headings;
  bool headsText = false;  ///< the last of them, unless the owner or a day is named below
};

/// A number tells that, or a colon.
bool NamesPart(const zqDocSurvey& doc, const zqDocStructure& heading) {
  return !heading.Id().empty() || doc.series.GoesOn(*heading.m_pgData) ||
         *Trimmed(heading.m_pgData->m_unicode.Get()).LastChar() == L':';
}

/// What a date is made of.
struct DateParts {
  int32_t days = 0, years = 0, words = 0;
  bool joined = false;  ///< as in "Account 12/2014", which names a month
};

/// Nothing where anything else is said.
std::optional<DateParts> DatePartsOf(std::wstring_view text) {
  constexpr std::wstring_view kBetween = L" \u00A0\u3000,./-()";
  constexpr size_t kLongestEnding = 2;  // "4th", "le 1er", "2 de mayo", "10\u6708"
  DateParts date;
  for (size_t at = 0; at < text.size();) {
    const auto isPart = [digit = IsWideDigit(text[at])](wchar_t c) {
      return digit ? IsWideDigit(c) : IsLetter(c);
    };
    const auto end = static_cast<size_t>(
        std::find_if_not(text.begin() + static_cast<ptrdiff_t>(at), text.end(), isPart) - text.begin());
    if (end == at) {
      if (!IsOneOf(text[at++], kBetween)) return std::nullopt;
      continue;
    }
    if (IsWideDigit(text[at])) {
      int32_t value = 0;
      for (size_t i = at; i < end && i < at + 5; ++i) value = 10 * value + (text[i] & 0xF);
      if (value > 1900 && value < 2100)
        ++date.years;
      else if (value >= 1 && value <= 31)
        ++date.days;
      else
        return std::nullopt;
      date.joined |= end + 1 < text.size() && IsOneOf(text[end], L"/.-") && IsWideDigit(text[end + 1]);
    } else {
      date.words += end - at > kLongestEnding;
    }
    at = end;
  }
  return date;
}

/// "June 2020" or "Summer 2020".
bool IsMonth(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days == 0 && date->words == 1;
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

/// Below a title in larger type: when that came out.
bool IsDateOfTitle(const zqDocSurvey& doc, const zqDocStructure& heading) {
  const auto* const above = PrevEntry(&heading);
  return IsMonth(View(heading.m_pgData->m_unicode.Get())) && above != nullptr &&
         heading.Font().vSize < above->Font().vSize && StandsAboveText(doc, heading) && !BeginsDiary(heading);
}

/// The line that a letter begins with below its subject, such as "Dear Ms Miller,"; 0 where nobody is
/// greeted.
uint32_t FindGreeting(const zqDocSurvey& doc) {
  constexpr int32_t kMostWords = 8, kFewestWordsOfText = 8, kLongText = 30;
  const zqParagraphIndex::Page page = FirstPage(doc);
  for (uint32_t slot = std::max(page.first, 1u); slot < page.last; ++slot) {
    const zqPGData *const line = doc.index.CurrPGData(slot), *const text = doc.index.NextPGData(slot);
    const zqTmpStr<wchar_t> words = line != nullptr ? Trimmed(line->m_unicode.Get()) : zqTmpStr<wchar_t>();
    if (words.length() == 0) continue;
    if (CountWords(View(words)) > kLongText) return 0;
    if (LineCount(*line) == 1 && IsOneOf(*words.LastChar(), L",!\u060C") &&
        CountWords(View(words)) <= kMostWords && !HasPlaceNumber(View(words)) &&
        CountWords(View(text->m_unicode.Get())) >= kFewestWordsOfText)
      return slot;
  }
  return 0;
}

bool EndsInAddress(const zqDocSurvey& doc, uint32_t slot) {
  const zqPGData* const end = doc.index.EndOfAddress(slot);
  const zqTmpStr<wchar_t> place = end != nullptr ? Trimmed(end->m_unicode.Get()) : zqTmpStr<wchar_t>();
  return NamesTown(View(place)) || HoldsAddress(View(place));
}

/// Who sends or gets a letter: his address follows, and the title tells what that is, in larger type or
/// below, where the letter begins. "Contact" among titles that look like it names a part.
bool IsNameOverAddress(const zqDocSurvey& doc, const zqHeadingCandidates& candidates,
                       const zqDocStructure& heading, uint32_t greeting) {
  const auto* const subject = NextEntry(&heading);
  if (subject != nullptr && subject->m_slot < greeting &&
      !EndsInAddress(doc, doc.index.NextSlot(subject->m_slot))) {
    for (uint32_t slot = doc.index.NextSlot(heading.m_slot); slot < subject->m_slot;
         slot = doc.index.NextSlot(slot)) {
      if (EndsInAddress(doc, slot)) return true;
    }
  }
  if (!EndsInAddress(doc, doc.index.NextSlot(heading.m_slot)) || !StandsAboveText(doc, heading) ||
      (CountWords(heading.m_pgData->m_text) == 1 && doc.looks.AreTitles(*heading.m_pgData)))
    return false;
  const auto* other = FirstEntry<zqDocStructure>(candidates.list);
  while (other != nullptr && other->m_page == heading.m_page && other->Font().vSize <= heading.Font().vSize)
    other = NextEntry(other);
  return other != nullptr && other->m_page == heading.m_page;
}

/// A cover may have the date in the largest type, on two lines.
bool IsDate(const zqDocSurvey& doc, const zqDocStructure& heading) {
  std::wstring text(View(heading.m_pgData->m_unicode.Get()));
  if (IsDay(text) || IsMonth(text)) return true;
  if (const zqPGData* const next = doc.index.NextPGData(heading.m_slot))
    text.append(L" ").append(View(next->m_unicode.Get()));
  return IsMonth(text);
}

/// The largest heading above the text of the first page.
const zqDocStructure* FindTitle(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) {
  const zqDocStructure* title = nullptr;
  for (const auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr && StandsAboveText(doc, *c);
       c = NextEntry(c)) {
    if ((title == nullptr || c->Font().vSize > title->Font().vSize) && !IsDate(doc, *c)) title = c;
  }
  return title;
}

/// A letterhead, or what kind of notice it is. A line nearly as large belongs to the title.
bool StandsOverTitle(const zqDocSurvey& doc, const zqDocStructure& heading, const zqDocStructure* title) {
  constexpr float kAsTitle = 0.8f;  // of its size
  return title != nullptr && heading.m_slot < title->m_slot && heading.Rect().bottom <= title->Rect().top &&
         heading.Font().vSize <= kAsTitle * title->Font().vSize && !NamesPart(doc, heading) &&
         !doc.looks.AreTitles(*heading.m_pgData);
}

}  // namespace

bool IsDay(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days + date->words == 2 && date->days > 0 &&
         !(date->joined && date->words > 0);
}

void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  // From the last on: whoever gets a letter is no subject that its sender could stand over.
  const auto drop = [&candidates](const auto& isNone) {
    for (auto* next = LastEntry<zqDocStructure>(candidates.list); next != nullptr;) {
      zqDocStructure* const heading = std::exchange(next, PrevEntry(next));
      if (isNone(*heading)) candidates.list.Delete(heading);
    }
  };
  const uint32_t greeting = FindGreeting(doc);
  drop([&](const zqDocStructure& heading) {
    return IsDateOfTitle(doc, heading) || IsNameOverAddress(doc, candidates, heading, greeting);
  });
  const zqDocStructure* const title = FindTitle(doc, candidates);
  drop([&](const zqDocStructure& heading) { return StandsOverTitle(doc, heading, title); });

  constexpr float kAsTitle = 0.9f;  // of its size
  const uint32_t titleSlot = title != nullptr ? title->m_slot : 0;
  const FrontMatter front(doc, candidates);
  const auto isDay = [](const zqDocStructure* heading) {
    return IsDay(View(heading->m_pgData->m_unicode.Get()));
  };
  float size = 0;
  for (const zqDocStructure* heading : front.headings) {
    if (!IsDate(doc, *heading)) size = std::max(size, heading->Font().vSize);
  }
  if (size == 0) return;
  const auto* const part = NextEntry(front.headings.back());
  float smallest = INFINITY;  // of the plain titles behind them
  for (const auto* c = part; c != nullptr; c = NextEntry(c)) {
    if (IsPlain(*c)) smallest = std::min(smallest, c->Font().vSize);
  }
  // Where all titles of parts are heavier or larger, a plain line is none. Above a day it may be an
  // article's.
  const auto isSubtitle = [&](const zqDocStructure& heading) {
    const zqPGData* const next = doc.index.NextPGData(heading.m_slot);
    return part != nullptr && IsPlain(heading) && heading.Font().vSize + kHardlyLarger < smallest &&
           !IsInCapitals(*heading.m_pgData) && CountingLabelOf(*heading.m_pgData).count.empty() &&
           (next == nullptr || !IsDay(View(next->m_unicode.Get())));
  };
  const zqDocStructure* below = nullptr;
  for (size_t i = front.headings.size(); i-- > 0;) {
    zqDocStructure* const heading = front.headings[i];
    const float own = heading->Font().vSize;
    const bool isTitle = own > kAsTitle * size || heading->m_slot < titleSlot;
    const bool headsSome =
        (!front.isCover && doc.index.IsAboveDiagram(heading->m_slot)) ||
        (below == nullptr ? front.headsText && !isSubtitle(*heading)
                          : own > below->Font().vSize && !IsPlain(*heading) && !NamesPeople(*heading));
    // "1 Harbour College" says where the authors are.
    const bool isPart =
        NamesPart(doc, *heading) && (below == nullptr || doc.looks.MayHeadText(*heading->m_pgData, 1));
    if ((isDay(heading) && !BeginsDiary(*heading)) || !(isTitle || headsSome || isPart))
      candidates.list.Delete(heading);
    else
      below = heading;
  }
}
