#include "ks/structure/headings/front_matter.h"

#include <algorithm>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

/// The headings at the top of the first page, up to the first that has text or a table below it.
struct FrontMatter {
  FrontMatter(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) {
    constexpr int32_t kMostLines = 2;
    const auto page = std::ranges::find_if(doc.index.Pages(), &zqParagraphIndex::Page::first);
    auto* heading = FirstEntry<zqDocStructure>(candidates.list);
    if (page == doc.index.Pages().end() || heading == nullptr || heading->m_slot > page->last) return;
    for (uint32_t slot = page->first; slot < heading->m_slot; ++slot) {
      const zqPGData* const record = doc.index.CurrPGData(slot);
      if (record != nullptr && (LineCount(*record) > kMostLines || IsStatement(*record))) return;
    }
    for (uint32_t slot = heading->m_slot; heading != nullptr && heading->m_slot == slot;) {
      headings.push_back(heading);
      const zqParagraph* const own = doc.index.ParagraphOf(slot);
      headsText = own != nullptr && own->Next() != nullptr && own->Next()->IsOfType(zqTypeTable);
      slot = doc.index.NextSlot(slot);
      if (headsText || slot == 0 || slot > page->last) return;
      heading = NextEntry(heading);
    }
    headsText = true;
  }

  std::vector<zqDocStructure*> headings;
  bool headsText = false;  ///< the last of them; on a cover there is none
};

bool Counts(const zqDocSurvey& doc, const zqDocStructure& heading) {
  return !heading.Id().empty() || doc.series.GoesOn(*heading.m_pgData);
}

/// Set apart by its size alone.
bool IsPlain(const zqDocStructure& heading) {
  const zqFontStatType type = GetFontType(heading.Font());
  return type == zqFontRegular || type == zqFontItalic;
}

}  // namespace

bool IsDay(std::wstring_view text) {
  constexpr std::wstring_view kBetween = L" \u00A0\u3000,./-()";
  constexpr size_t kLongestEnding = 2;  // "4th", "le 1er", "2 de mayo", "10\u6708"
  int32_t days = 0, years = 0, words = 0;
  bool joined = false;  // as in "Account 12/2014", which names a month
  for (size_t at = 0; at < text.size();) {
    const auto isPart = [digit = IsWideDigit(text[at])](wchar_t c) {
      return digit ? IsWideDigit(c) : IsLetter(c);
    };
    const auto end = static_cast<size_t>(
        std::find_if_not(text.begin() + static_cast<ptrdiff_t>(at), text.end(), isPart) - text.begin());
    if (end == at) {
      if (!IsOneOf(text[at++], kBetween)) return false;
      continue;
    }
    if (IsWideDigit(text[at])) {
      int32_t value = 0;
      for (size_t i = at; i < end && i < at + 5; ++i) value = 10 * value + (text[i] & 0xF);
      if (value > 1900 && value < 2100)
        ++years;
      else if (value >= 1 && value <= 31)
        ++days;
      else
        return false;
      joined |= end + 1 < text.size() && IsOneOf(text[end], L"/.-") && IsWideDigit(text[end + 1]);
    } else {
      words += end - at > kLongestEnding;
    }
    at = end;
  }
  return years == 1 && days + words == 2 && days > 0 && !(joined && words > 0);
}

void DropFrontMatter(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  constexpr float kAsTitle = 0.9f, kAboveTitle = 0.5f;  // of the size of the title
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
