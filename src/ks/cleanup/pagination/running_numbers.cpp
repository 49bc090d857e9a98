// The numbers of the pages. A text at the edge counts on with the pages only if it has the number of its own.
#include <algorithm>
#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "ks/cleanup/pagination/page_words.h"
#include "ks/cleanup/pagination/running_texts.h"
#include "ks/common/line_count.h"
#include "ks/common/texts.h"

namespace {

/// Whether a text without letters may be the number of a page, and of how many there are: no sum, time or
/// date.
bool MayBeNumber(std::wstring_view text) {
  constexpr std::wstring_view kSigns = L"+=%:,$\u20AC\u00A3\u00A5*\u2212\u00D7\u00F7<>#\u00A7";
  return text.find_first_of(kSigns) == text.npos;
}

}  // namespace

/// "7", "A-3", "3 / 12", "- Page IV -", and in any language "Page 3 of 12". A year above a budget is none,
/// nor is the number of a question where the page names its own.
bool zqRunningTexts::IsNumber(const Page& page, const Text& text) const {
  constexpr int64_t kYears = 1000, kTooLarge = 10'000;
  constexpr size_t kMostLetters = 12;
  const zqTmpStr<wchar_t> words = Trimmed(text.record->m_unicode.Get());
  const std::vector<int64_t>& numbers = text.numbers;
  if (zqIsNamedNumber(View(words)) ||
      (text.letters <= kMostLetters && zqEndsWithOneOf(View(words)) &&
       numbers == std::vector{int64_t{text.record->m_page} + 1, std::ssize(m_pages)}))
    return true;
  return text.letters <= 1 && (numbers.size() == 1 || (numbers.size() == 2 && numbers[0] <= numbers[1])) &&
         numbers[0] < kTooLarge && MayBeNumber(View(words)) &&
         !(IsSetAsHeading(text) &&
           (numbers[0] >= kYears || std::ranges::any_of(page.texts, [&](const Text& other) {
              return other.namesPage && SideOf(page, other) != kNoSide;
            })));
}

/// On how many pages around a text at the same place has the number that follows from this one. Amid other
/// words, as in "Sheet 3 of 7: Piers", that text has to say the same, on more than one. A title may count,
/// too, as "Day 3": what is set like one has its number apart, or on the other side of the next page. So have
/// left pages, while lines of text, too, begin with numbers.
size_t zqRunningTexts::CountFrom(const Text& text, int64_t number) const {
  if (text.isNote || LineCount(*text.record) > kMostLines || (text.letters == 0 && !text.isNumber)) return 0;
  const bool mayBeTitle =
      !text.isNumber && !text.namesPage && text.pieces.size() == 1 && IsSetAsHeading(text);
  const bool isNumber = text.isNumber || text.namesPage;
  const size_t page = PageOf(&text);
  const Side side = SideOf(m_pages[page], text);
  size_t atEnds = 0, amid = 0, first = 0;
  for (size_t next = page - std::min(page, kPagesAround);
       next < m_pages.size() && next <= page + kPagesAround; ++next) {
    if (next == page) continue;
    const auto distance = static_cast<int64_t>(next) - static_cast<int64_t>(page);
    const auto has = [&](const Text& other, const std::vector<int64_t>& numbers) {
      return (text.isNumber ? SideOf(m_pages[next], other) == side
                            : std::abs(other.before - text.before) <= kSamePlace) &&
             !other.isNote && other.numbers != text.numbers && other.namesPage == text.namesPage &&
             (text.namesPage || other.isNumber == text.isNumber) &&
             (!mayBeTitle || other.beginsWithNumber != text.beginsWithNumber) &&
             std::ranges::any_of(numbers, [&](int64_t own) {
               return own - number == distance || (text.isNumber && own - number == 2 * distance);
             });
    };
    const std::vector<Text>& texts = m_pages[next].texts;
    const auto beginsLikeIt = [&](const Text& other) {
      return !isNumber && other.words != text.words && text.beginsWithNumber && other.beginsWithNumber;
    };
    atEnds += std::ranges::any_of(texts, [&](const Text& other) {
      return !beginsLikeIt(other) && has(other, isNumber ? other.numbers : other.atEnds);
    });
    first += std::ranges::any_of(
        texts, [&](const Text& other) { return beginsLikeIt(other) && has(other, other.atEnds); });
    amid += std::ranges::any_of(
        texts, [&](const Text& other) { return other.words == text.words && has(other, other.numbers); });
  }
  const bool isAtEnd = isNumber || std::ranges::find(text.atEnds, number) != text.atEnds.end();
  return std::max({isAtEnd ? atEnds : 0, amid > 1 ? amid : 0, isAtEnd && first > 2 ? first : 0});
}

/// A page has one number, or one for each of two pages that its sheet shows: what most pages have alone at
/// one place, though it may begin anew with each part of the document, or else that with which most pages
/// around go on. Another is part of a name.
void zqRunningTexts::FindPageNumbers(const std::vector<Place>& places) {
  for (const Place& place : places) {
    constexpr int64_t kLargestStep = 3;  // from page to page
    std::vector<const Text*> alone;
    for (const Text* text : place.texts) {
      if (!text->isNumber || text->isNote || text->numbers.empty()) continue;
      const int64_t number = text->numbers.front();
      const auto follows = [&](const Text* last) {
        const int64_t step = number - last->numbers.front();
        return step > 0 && step <= kLargestStep * std::max(text->record->m_page - last->record->m_page, 1);
      };
      if (number <= std::ssize(m_pages) + 1 || alone.empty() || follows(alone.back())) alone.push_back(text);
    }
    if (alone.size() < 3 || !AreMost(alone.size())) continue;
    for (const Text* text : alone) m_pages[PageOf(text)].numbers.insert(text->numbers.front());
  }
  for (Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (!text.namesPage || SideOf(page, text) == kNoSide) continue;
      for (const int64_t number : text.numbers)
        if (CountFrom(text, number) > 0) page.numbers.insert(number);
    }
    if (!page.numbers.empty()) continue;
    size_t most = 0;
    for (const Text& text : page.texts) {
      if (SideOf(page, text) == kNoSide) continue;
      for (const int64_t number : text.numbers) {
        const size_t count = CountFrom(text, number);
        if (count > most) page.numbers.clear();
        most = std::max(most, count);
        if (count > 0 && count == most) page.numbers.insert(number);
      }
    }
  }
}

/// A title may have the same number by chance, which the page tells elsewhere.
bool zqRunningTexts::HasNumberOfPage(const Text& text) const {
  const Page& page = m_pages[PageOf(&text)];
  const auto isToldElsewhere = [&](int64_t number) {
    return std::ranges::any_of(page.texts, [&](const Text& other) {
      return other.isNumber && other.numbers == std::vector{number} && SideOf(page, other) != kNoSide;
    });
  };
  return !text.isNote && std::ranges::any_of(text.numbers, [&](int64_t number) {
    return page.numbers.contains(number) &&
           (text.isNumber || (CountFrom(text, number) > 0 &&
                              (text.namesPage || !IsSetAsHeading(text) || !isToldElsewhere(number))));
  });
}

/// The numbers that a text, or a part of it, has beside that of its page.
std::vector<int64_t> zqRunningTexts::OtherNumbers(const Text& text, const zqRunningWords& part) const {
  std::vector<int64_t> numbers = part.numbers;
  if (!text.countsOn || numbers.empty()) return numbers;
  if (text.namesPage) return {};
  const auto isOwn = [&](int64_t number) { return m_pages[PageOf(&text)].numbers.contains(number); };
  const auto own = part.endsWithNumber && isOwn(numbers.back())      ? numbers.end() - 1
                   : part.beginsWithNumber && isOwn(numbers.front()) ? numbers.begin()
                                                                     : numbers.end();
  if (own != numbers.end()) numbers.erase(own);
  return numbers;
}

/// Whether a number is what the page should have, as the pages around do. The cover may not count. On a
/// single page it stands in the margin, and no other does. Where few pages tell their number, as recognition
/// has missed the others, it must count as most of them do.
bool zqRunningTexts::IsDue(int64_t number, const Text& text, bool mayBeFirst) const {
  constexpr int64_t kLarge = 1000;
  constexpr int32_t kMargin = 10;  // part of the sheet
  const size_t page = PageOf(&text);
  if (m_pages.size() == 1 && mayBeFirst) {
    const zqRect& place = text.record->m_rect;
    const int32_t margin = m_sheet.Height() / kMargin;
    return number < kLarge && (place.bottom <= margin || place.top >= m_sheet.Height() - margin) &&
           std::ranges::count(m_pages[page].texts, true, &Text::isNumber) <= 1;
  }
  for (size_t near = page - std::min(page, kReach); near < m_pages.size() && near <= page + kReach; ++near) {
    const int64_t next = number + static_cast<int64_t>(near) - static_cast<int64_t>(page);
    if (near != page && CountsOnWith(m_pages[near], next)) return true;
  }
  if (!mayBeFirst) return false;
  const int64_t first = number - static_cast<int64_t>(page);
  return first == 1 || (number == 1 && page == 1) || first == m_firstNumber;
}

bool zqRunningTexts::CountsOnWith(const Page& page, int64_t number) {
  return page.numbers.contains(number) && std::ranges::any_of(page.texts, [&](const Text& text) {
           return text.side != kNoSide && text.countsOn &&
                  std::ranges::find(text.numbers, number) != text.numbers.end();
         });
}

/// The number of a page may stand elsewhere than those of the pages around, as below the beginning of a
/// chapter, and with its name or beside other words. "Sheet 2" below "Sheet 1" is a name on a form.
void zqRunningTexts::FindLoneNumbers(const zqSaidNames& names) {
  std::map<int64_t, int64_t> pagesFrom;  // by the number that the first would have
  for (size_t page = 0; page < m_pages.size(); ++page) {
    for (const int64_t number : m_pages[page].numbers)
      if (CountsOnWith(m_pages[page], number)) ++pagesFrom[number - static_cast<int64_t>(page)];
  }
  const int64_t known =
      std::ranges::count_if(m_pages, [](const Page& page) { return !page.numbers.empty(); });
  for (const auto& [first, pages] : pagesFrom)
    if (pages > 1 && 2 * pages > known) m_firstNumber = first;
  for (Page& page : m_pages) {
    for (Text& text : page.texts) {
      const Side side = SideOf(page, text);
      if (!text.IsHeard() || (side != kHead && side != kFoot) || text.isNote || LineCount(*text.record) > 1 ||
          text.record->m_type == zqTextListItem)
        continue;
      const auto isAnother = [&](const Text& other) {
        return other.words == text.words && other.numbers != text.numbers;
      };
      const bool isNamed = text.isNumber && text.letters > 1 && std::ranges::none_of(page.texts, isAnother);
      const bool isDue =
          (text.isNumber ? side == kFoot || !HasLargeType(text) : text.repeats && !IsSetAsHeading(text)) &&
          std::ranges::any_of(text.atEnds, [&](int64_t own) { return IsDue(own, text, true); });
      const auto isOfPage = [&](const zqRunningWords& piece) {
        return piece.letters.empty() && piece.numbers.size() == 1 &&
               IsDue(piece.numbers.front(), text, false);
      };
      const bool isBeside = text.pieces.size() > 1 &&
                            (std::ranges::any_of(text.pieces, isOfPage) || text.namesPage) &&
                            std::ranges::none_of(page.texts, &Text::countsOn);
      if (!isNamed && !((isDue || isBeside) && IsOutside(page, text, side))) continue;
      text.side = side;
      text.countsOn |= isBeside;
      std::erase_if(text.news, [&](size_t part) { return IsSaid(text, part, names); });
    }
  }
}
