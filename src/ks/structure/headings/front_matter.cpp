#include "ks/structure/headings/front_matter.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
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
    if (record != nullptr && (LineCount(*record) > kMostLines || IsStatement(*record))) return false;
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

/// Whether the first page has nothing but titles, names and remarks in larger type than the text has.
bool IsCover(const zqDocSurvey& doc) {
  constexpr float kHardlyLarger = 0.4f;  // points
  const zqParagraphIndex::Page page = FirstPage(doc);
  if (page.first == 0 || doc.index.NextSlot(page.last) == 0) return false;
  for (uint32_t slot = page.first; slot <= page.last; ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    const zqParagraph* const own = doc.index.ParagraphOf(slot);
    const auto isTable = [](const zqCSO* object) {
      return object != nullptr && object->IsOfType(zqTypeTable);
    };
    if (record != nullptr && (record->m_type == zqTextListItem || record->m_type == zqTextTocItem ||
                              record->m_font.vSize <= doc.fonts.UsualSize() + kHardlyLarger ||
                              (own != nullptr && (isTable(own->Prev()) || isTable(own->Next())))))
      return false;
  }
  return true;
}

/// The headings at the top of the first page, up to the first that has text or a table below it. On a cover
/// none has.
struct FrontMatter {
  FrontMatter(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) {
    auto* heading = FirstEntry<zqDocStructure>(candidates.list);
    const uint32_t last = FirstPage(doc).last;
    if (IsCover(doc)) {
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
      if (headsText || slot == 0 || slot > last) return;
      heading = NextEntry(heading);
    }
    headsText = !NamesOwner(doc, headings.back()->m_slot) && !NamesOwner(doc, slot);
  }

  std::vector<zqDocStructure*> headings;
  bool headsText = false;  ///< the last of them, unless the owner is named below
};

bool Counts(const zqDocSurvey& doc, const zqDocStructure& heading) {
  return !heading.Id().empty() || doc.series.GoesOn(*heading.m_pgData);
}

/// Set apart by its size alone.
bool IsPlain(const zqDocStructure& heading) {
  const zqFontStatType type = GetFontType(heading.Font());
  return type == zqFontRegular || type == zqFontItalic;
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

/// "June 2020" or "Summer 2020", below a title in larger type: when that came out.
bool IsDateOfTitle(const zqDocSurvey& doc, const zqDocStructure& heading) {
  const std::optional<DateParts> date = DatePartsOf(View(heading.m_pgData->m_unicode.Get()));
  const auto* const above = PrevEntry(&heading);
  return date && date->years == 1 && date->days == 0 && date->words == 1 && above != nullptr &&
         heading.Font().vSize < above->Font().vSize && StandsAboveText(doc, heading);
}

/// Who sends or gets a letter: his address follows, and a larger title tells what that is. "Contact" among
/// titles that look like it names a part.
bool IsNameOverAddress(const zqDocSurvey& doc, const zqHeadingCandidates& candidates,
                       const zqDocStructure& heading) {
  const zqPGData* const end = doc.index.EndOfAddress(doc.index.NextSlot(heading.m_slot));
  const zqTmpStr<wchar_t> place = end != nullptr ? Trimmed(end->m_unicode.Get()) : zqTmpStr<wchar_t>();
  if (!(NamesTown(View(place)) || HoldsAddress(View(place))) || !StandsAboveText(doc, heading) ||
      (CountWords(heading.m_pgData->m_text) == 1 && doc.looks.AreTitles(*heading.m_pgData)))
    return false;
  const auto* other = FirstEntry<zqDocStructure>(candidates.list);
  while (other != nullptr && other->m_page == heading.m_page && other->Font().vSize <= heading.Font().vSize)
    other = NextEntry(other);
  return other != nullptr && other->m_page == heading.m_page;
}

}  // namespace

bool IsDay(std::wstring_view text) {
  const std::optional<DateParts> date = DatePartsOf(text);
  return date && date->years == 1 && date->days + date->words == 2 && date->days > 0 &&
         !(date->joined && date->words > 0);
}

void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  constexpr float kAsTitle = 0.9f, kAboveTitle = 0.5f;  // of the size of the title
  for (auto* next = FirstEntry<zqDocStructure>(candidates.list); next != nullptr;) {
    zqDocStructure* const heading = std::exchange(next, NextEntry(next));
    if (IsDateOfTitle(doc, *heading) || IsNameOverAddress(doc, candidates, *heading))
      candidates.list.Delete(heading);
  }
  const FrontMatter front(doc, candidates);
  const auto isDay = [](const zqDocStructure* heading) {
    return IsDay(View(heading->m_pgData->m_unicode.Get()));
  };
  float size = 0;
  size_t title = 0;
  for (size_t i = 0; i < front.headings.size(); ++i) {
    if (isDay(front.headings[i]) || front.headings[i]->Font().vSize <= size) continue;
    size = front.headings[i]->Font().vSize;
    title = i;
  }
  if (size == 0) return;
  const zqDocStructure* below = nullptr;
  for (size_t i = front.headings.size(); i-- > 0;) {
    zqDocStructure* const heading = front.headings[i];
    const float own = heading->Font().vSize;
    const bool isTitle = own > (i < title ? kAboveTitle : kAsTitle) * size;
    const bool headsSome =
        below == nullptr ? front.headsText : own > below->Font().vSize && !IsPlain(*heading);
    if (isDay(heading) || !(isTitle || headsSome || Counts(doc, *heading)))
      candidates.list.Delete(heading);
    else
      below = heading;
  }
}
