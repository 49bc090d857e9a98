// What of all running texts is heard once.
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <map>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/cleanup/pagination/running_texts.h"
#include "ks/cleanup/pagination/running_words.h"
#include "ks/common/contacts.h"
#include "ks/common/line_count.h"
#include "ks/common/sentences.h"
#include "ks/common/slides.h"
#include "ks/common/texts.h"

namespace {

/// The letters and digits of a text, to be found in others.
std::wstring SignsOf(std::wstring_view text) {
  std::wstring signs;
  std::ranges::copy_if(text, std::back_inserter(signs),
                       [](wchar_t c) { return IsLetter(c) || IsWideDigit(c); });
  std::ranges::transform(signs, signs.begin(), SmallLetterOf);
  return signs;
}

/// How many digits a number has that is written in groups, as "DE68 4005 0150 0034".
size_t LongestNumber(std::wstring_view text) {
  size_t digits = 0, most = 0;
  for (const wchar_t c : text) {
    digits = IsWideDigit(c) ? digits + 1 : IsWideBlank(c) || c == L'-' ? digits : 0;
    most = std::max(most, digits);
  }
  return most;
}

/// Whether it tells how somebody is reached or paid.
bool IsContact(std::wstring_view text) {
  constexpr size_t kDigitsOfAccount = 10;  // a date with its year has fewer
  return TellsContact(text) || LongestNumber(text) >= kDigitsOfAccount;
}

/// Without a number before and behind it that it does not need, as that of the page.
std::wstring_view WithoutNumbers(std::wstring_view contact) {
  constexpr std::wstring_view kDigitsAndBlanks = L"0123456789 \u00A0";
  const size_t first = std::min(contact.find_first_not_of(kDigitsAndBlanks), contact.size());
  if (IsContact(contact.substr(first))) contact.remove_prefix(first);
  const std::wstring_view before = contact.substr(0, contact.find_last_not_of(kDigitsAndBlanks) + 1);
  return IsContact(before) ? before : contact;
}

/// The parts of a foot that tell how somebody is reached or paid, beside the number of its page.
std::vector<std::wstring> ContactsIn(const zqPGData& record) {
  const zqTmpStr<wchar_t> words = record.m_unicode.Get();
  std::wstring_view foot = View(words);
  constexpr std::wstring_view kBetween = L",;|\u2013\u2014\u2022\u00B7\u3000";
  std::vector<std::wstring> contacts;
  for (size_t end = 0; !foot.empty(); foot.remove_prefix(std::min(end + 1, foot.size()))) {
    end = std::min(foot.find_first_of(kBetween), foot.size());
    const std::wstring_view part = foot.substr(0, end);
    if (IsContact(part)) contacts.push_back(SignsOf(WithoutNumbers(part)));
  }
  for (const zqKeptText& piece : record.m_pieces)
    if (HoldsAddress(View(piece.Get()))) contacts.push_back(SignsOf(View(piece.Get())));
  return contacts;
}

}  // namespace

size_t zqRunningTexts::KeyOf(size_t words, std::span<const int64_t> numbers) {
  size_t key = words;
  for (const int64_t number : numbers) key = key * 31 + static_cast<size_t>(number) + 1;
  return key;
}

std::vector<const zqPGData*> zqRunningTexts::HeardTexts(size_t first, size_t last) const {
  std::vector<const zqPGData*> open;
  for (size_t page = first; page < m_pages.size() && page <= last; ++page) {
    for (const Text& text : m_pages[page].texts) {
      if (text.IsHeard()) open.push_back(text.record);
    }
  }
  return open;
}

/// Whether a running text that is heard is set as the title of what follows. One that goes through most of
/// the document is no title where its page has larger type.
bool zqRunningTexts::MayHead(const Page& page, const Text& text) const {
  if (!IsSetAsHeading(text)) return false;
  return 3 * m_uses.at(text.words).pages < 2 * m_pages.size() ||
         (IsLarge(text) && std::ranges::none_of(page.texts, [&](const Text& other) {
            return other.letters > 0 && other.record->m_font.vSize > text.record->m_font.vSize;
          }));
}

/// Whether text on these pages says the same words and numbers, perhaps amid others.
bool zqRunningTexts::IsSaidWithNumbers(const Text& text, std::span<const Page> pages) {
  const std::wstring letters = zqRunningWords(*text.record).letters;
  return std::ranges::any_of(pages, [&](const Page& page) {
    return std::ranges::any_of(page.texts, [&](const Text& other) {
      return other.IsHeard() && other.letters >= text.letters &&
             std::search(other.numbers.begin(), other.numbers.end(), text.numbers.begin(),
                         text.numbers.end()) != other.numbers.end() &&
             zqRunningWords(*other.record).letters.find(letters) != letters.npos;
    });
  });
}

/// Of several reports in one document, the dates may tell them apart that stand above each. So may the number
/// of a form tell it from another that its text names.
zqRunningTexts::PartHeads zqRunningTexts::FindPartHeads() const {
  PartHeads heads;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (text.side == kHead && text.letters > 0 && text.recurs && !text.countsOn)
        heads[text.words].insert(KeyOf(text.words, text.numbers));
    }
  }
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      const auto alike = heads.find(text.words);
      if (alike != heads.end() && text.IsHeard() && !text.numbers.empty())
        alike->second.insert(KeyOf(text.words, text.numbers));
    }
  }
  return heads;
}

bool zqRunningTexts::TellsPart(const Text& text, const PartHeads& heads) {
  const auto alike = heads.find(text.words);
  return text.side == kHead && !text.countsOn && alike != heads.end() && alike->second.size() > 1;
}

/// Whether a sentence goes on from the page before. The sections of a law change with the pages, too, but in
/// the midst of one.
bool zqRunningTexts::IsAmidSentence(size_t page) const {
  const auto text = [](auto first, auto end) {
    const auto found = std::ranges::find_if(first, end, &Text::IsHeard);
    return found != end ? found->record->m_unicode.Get() : zqTmpStr<wchar_t>();
  };
  if (page == 0) return false;
  const std::vector<Text>&before = m_pages[page - 1].texts, &texts = m_pages[page].texts;
  return SentenceGoesOn(View(text(before.rbegin(), before.rend())), View(text(texts.begin(), texts.end())));
}

/// The same of a paragraph. A full line without a stop goes on on the next page, also with a name or a noun,
/// but not the title on a cover.
bool zqRunningTexts::IsAmidParagraph(size_t page) const {
  const std::vector<Text>& texts = m_pages[page - 1].texts;
  const auto last = std::ranges::find_if(texts.rbegin(), texts.rend(), &Text::IsHeard);
  return IsAmidSentence(page) || (last != texts.rend() && !IsSetAsHeading(*last) &&
                                  last->record->m_lastLineOpen && last->record->m_lastLineFull);
}

std::vector<zqRunningTexts::First> zqRunningTexts::FindFirstNames(const PartHeads& heads) {
  std::vector<First> firsts;
  std::unordered_map<size_t, size_t> lastPages;
  for (size_t number = 0; number < m_pages.size(); ++number) {
    for (Text& text : m_pages[number].texts) {
      if (text.side == kNoSide || text.letters == 0 || !text.recurs) continue;
      const bool tellsPart = TellsPart(text, heads);
      const size_t pages = m_uses[text.words].pages;
      // The title may stand on all pages. Where only the cover is without, that has the title.
      const bool isOnAllButCover =
          pages >= kFewPages && pages + 1 == m_pages.size() && m_pages.front().letters > 0;
      const bool isOfDocument = 3 * pages >= m_pages.size() && (text.side == kFoot || !IsSetAsHeading(text) ||
                                                                NamesPage(text) || isOnAllButCover);
      const bool isAll = NamesPage(text) && m_pages[number].letters == text.letters &&
                         m_pages[number].tables.empty() &&
                         !zqIsNamedNumber(View(Trimmed(text.record->m_unicode.Get())));
      // Above tables alone it is their title, also with the number of the page.
      const bool isTitle = !text.countsOn || (m_pages[number].lettersWithin == 0 && !NamesPage(text));
      const bool isName = !isAll && !tellsPart;  // of the document or a chapter
      const bool namesDocument = isName && isOfDocument;
      const bool isFirstHead =
          text.side == kHead && (number == 0 ? isTitle : !text.countsOn && !lastPages.contains(text.words));
      if (namesDocument && !isFirstHead) {
        // "Part 2" on the second page and the third: it began on the second, where it seems to count them.
        if (text.side == kHead && text.countsOn) lastPages.try_emplace(text.words, number);
        continue;
      }
      // Behind the text of its page the name would come too late.
      if (!isAll && text.side == kFoot && text.countsOn) continue;
      const auto [last, isFirst] =
          lastPages.try_emplace(tellsPart ? KeyOf(text.words, text.numbers) : text.words, number);
      if ((isFirst || number > last->second + kReach) && !(tellsPart && IsAmidSentence(number))) {
        Text* const end = namesDocument && number > 0 ? LastLike(text) : &text;
        const bool isOfAll = namesDocument && !NamesPart(text, *end);
        firsts.push_back({number, &text, isOfAll ? end : &text,
                          number > 0 && isName && (isOfAll || IsAmidParagraph(number))});
      }
      last->second = number;
    }
  }
  return firsts;
}

/// The last running text that says the same, without the number of a page.
zqRunningTexts::Text* zqRunningTexts::LastLike(Text& text) {
  Text* last = &text;
  for (Page& page : m_pages) {
    for (Text& other : page.texts) {
      if (other.side == text.side && other.words == text.words && other.recurs && !other.countsOn)
        last = &other;
    }
  }
  return last;
}

/// Whether other heads stand in the place of this one before the first page that has it, or behind the last:
/// it names one of a few chapters. The page opposite may have heads of its own.
bool zqRunningTexts::NamesPart(const Text& first, const Text& last) const {
  const auto hasOther = [&](int64_t number) {
    return number >= 0 && number < std::ssize(m_pages) &&
           std::ranges::any_of(m_pages[static_cast<size_t>(number)].texts, [&](const Text& other) {
             return other.side == first.side && other.letters > 0 && other.recurs &&
                    other.words != first.words && AreClose(other.place, first.place);
           });
  };
  return hasOther(int64_t{first.record->m_page} - 2) || hasOther(int64_t{last.record->m_page} + 2);
}

/// What only a running head says is heard where it stands first if a part begins there, or the document. So
/// is the name on a sheet that says nothing else. A head that begins later, as behind a cover, would be read
/// amid the text, its tables and lists: it is heard at the end, as feet are.
void zqRunningTexts::KeepFirstNames() {
  const PartHeads heads = FindPartHeads();
  const std::vector<First> firsts = FindFirstNames(heads);
  if (firsts.empty()) return;
  const std::vector<const zqPGData*> texts = HeardTexts(0, m_pages.size());
  zqSaidNames all(texts);
  for (const zqPGData* text : texts) {
    if (text->m_runs) all.Add(*text);
  }
  for (const auto& [page, text, heard, isAside] : firsts) {
    // Far from where the heads of a part begin, another title may begin with the same words.
    const size_t first = page - std::min(page, kReach), last = std::min(page + kReach, m_pages.size() - 1);
    const bool isSaid = TellsPart(*text, heads)
                            ? IsSaidWithNumbers(*text, std::span(m_pages).subspan(first, last + 1 - first))
                            : zqSaidNames(HeardTexts(first, last)).Hold(*text->record, all);
    all.Add(*text->record);
    if (isSaid) continue;
    heard->side = kNoSide;
    heard->record->m_runs = isAside;
    heard->record->m_headsNothing = isAside || !MayHead(m_pages[page], *text);
  }
}

/// What only the feet of the whole document say, such as the telephones of a letter's sender, is heard behind
/// the text of the last page that has it, where no sentence goes on: all of that foot, as names and numbers
/// stand apart there. So is what runs up the side, such as the publisher of a form. A foot with the number of
/// the page is heard for how somebody is reached or paid, not for a title.
void zqRunningTexts::KeepFeetOnce() {
  struct Feet {
    std::vector<Text*> texts;
    std::vector<std::wstring> sayings;
  };
  std::vector<Feet> last;
  std::wstring said;  // by feet
  for (auto page = m_pages.rbegin(); page != m_pages.rend(); ++page) {
    Feet feet;
    for (Text& text : page->texts) {
      if ((text.side != kFoot && text.side != kAtSide) || !text.recurs || text.repeats) continue;
      const zqTmpStr<wchar_t> words = text.record->m_unicode.Get();
      const std::wstring signs = SignsOf(View(words));
      const std::vector<std::wstring> sayings = text.countsOn ? ContactsIn(*text.record) : std::vector{signs};
      // But for their numbers, those that count on are the same on all pages.
      const std::wstring key = text.countsOn ? std::to_wstring(text.words) : signs;
      if (signs.empty() || sayings.empty() || said.find(key) != said.npos) continue;
      said += key + L' ';
      feet.texts.push_back(&text);
      feet.sayings.insert(feet.sayings.end(), sayings.begin(), sayings.end());
    }
    if (!feet.texts.empty()) last.push_back(std::move(feet));
  }
  std::set<std::wstring> news;
  for (const Feet& feet : last) news.insert(feet.sayings.begin(), feet.sayings.end());
  if (news.empty()) return;
  // One text after the other, as those of a long document take much room.
  for (const zqPGData* record : HeardTexts(0, m_pages.size())) {
    const std::wstring heard = SignsOf(View(record->m_unicode.Get()));
    std::erase_if(news, [&](const std::wstring& signs) { return heard.find(signs) != heard.npos; });
  }
  for (const Feet& feet : last) {
    if (std::ranges::none_of(feet.sayings, [&](const std::wstring& signs) { return news.contains(signs); }))
      continue;
    for (Text* text : feet.texts) {
      text->side = kNoSide;
      text->record->m_runs = true;
    }
  }
}
