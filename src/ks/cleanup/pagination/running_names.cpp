// The running texts that do not recur: heads that change with the chapter, and numbers of single pages. And
// what of all running texts is heard once.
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

/// A head that changes with the chapter or entry, and the number of a page whose neighbours have none.
void zqRunningTexts::FindSingles() {
  FindCounts();
  std::vector<Single> singles;
  std::vector<zqSegm> bodies(m_pages.size(), {INT32_MAX, INT32_MIN});
  for (size_t number = 0; number < m_pages.size(); ++number) {
    Page& page = m_pages[number];
    std::vector<zqSegm> rows = RowsOf(page, [](const Text&) { return true; });
    for (const Side side : {kHead, kFoot}) {
      const Edge edge = EdgeOf(page, side, [&](const Text& text) {
        return LineCount(*text.record) <= kMostLines && !(side == kHead && MayNameSlide(page, text)) &&
               (!IsSetAsHeading(text) ||
                (!HasLargeType(text) && ((text.letters == 0 && HasNumberOfPage(text, number)) ||
                                         (side == kFoot && (HasNumberOfPage(text, number) ||
                                                            IsBesideNumber(page, text, number)))))) &&
               (KeepsAway(text, rows) || StandsForNumber(number, text, side) ||
                StandsForTitle(number, text, side)) &&
               !IsCaption(text) && !IsSourceOf(page, text);
      });
      std::ranges::reverse(rows);
      if (edge.body != nullptr && side == kHead) bodies[number].start = edge.body->place.start;
      if (edge.body != nullptr && side == kFoot) bodies[number].end = edge.body->place.end;
      for (Text* text : edge.running) {
        if (IsNumberOfPage(*text, number)) {
          text->side = side;
        } else if (text->letters > 0 && !zqIsNamedNumber(View(Trimmed(text->record->m_unicode.Get())))) {
          singles.push_back({number, side, text});
        }
      }
    }
  }
  FindNames(singles, bodies);
}

/// Slides have their titles where pages have heads, some of them set a little smaller than the text. What
/// else they name there, as their part, is small. Two wide sheets may be a plain document.
bool zqRunningTexts::MayNameSlide(const Page& page, const Text& text) const {
  constexpr float kSmall = 0.8f;  // of the size of the text
  return m_isWide && m_pages.size() > 2 && page.lettersWithin <= kMostOnSlide && text.letters > 0 &&
         text.record->m_font.vSize >= kSmall * m_bodySize;
}

/// Whether it says "Page 3", and is on the third.
bool zqRunningTexts::SaysPage(const Text& text, size_t number) {
  return std::ranges::find(text.numbers, static_cast<int64_t>(number) + 1) != text.numbers.end() &&
         zqNamesPage(View(Trimmed(text.record->m_unicode.Get())));
}

/// Whether the number of the page stands on its row: in bold type, too, that heads nothing at the foot.
bool zqRunningTexts::IsBesideNumber(const Page& page, const Text& text, size_t number) {
  return std::ranges::any_of(page.texts, [&](const Text& other) {
    return segm::Overlap(other.place, text.place) && SaysPage(other, number);
  });
}

/// Whether this is called the number of a page, or stands where the pages around have theirs, perhaps with
/// the chapter's name. The first number may be parted from the next, as over the columns of a patent.
bool zqRunningTexts::StandsForNumber(size_t around, const Text& text, Side side) const {
  if (zqIsNamedNumber(View(Trimmed(text.record->m_unicode.Get())))) return true;
  if (text.numbers.empty()) return false;
  for (size_t page = around - std::min(around, kReach); page < m_pages.size() && page <= around + kReach;
       ++page) {
    const int64_t distance = static_cast<int64_t>(page) - static_cast<int64_t>(around);
    const auto goesOn = [&](const Text& other) {
      return std::ranges::any_of(text.numbers, [&](int64_t number) {
        return std::ranges::find(other.numbers, number + distance) != other.numbers.end();
      });
    };
    const auto isLikeIt = [&](const Text& other) {
      return other.side == side && other.countsOn && AreClose(other.place, text.place) &&
             (text.letters == 0 ? other.letters == 0 : goesOn(other));
    };
    if (page != around && std::ranges::any_of(m_pages[page].texts, isLikeIt)) return true;
  }
  return false;
}

/// Whether this says the title of a section, as others do at its place on the pages around.
bool zqRunningTexts::StandsForTitle(size_t around, const Text& text, Side side) const {
  if (text.letters == 0 || !RepeatsTitle(text)) return false;
  for (size_t page = around - std::min(around, kReach); page < m_pages.size() && page <= around + kReach;
       ++page) {
    const auto isLikeIt = [&](const Text& other) {
      return other.letters > 0 && AreClose(other.place, text.place) &&
             other.record->m_font.vSize == text.record->m_font.vSize &&
             IsInBand(m_pages[page], other, side) && RepeatsTitle(other);
    };
    if (page != around && std::ranges::any_of(m_pages[page].texts, isLikeIt)) return true;
  }
  return false;
}

/// Whether the pages before or after have numbers that are so much ahead of their places in the document. On
/// the first page of a chapter the number may stand elsewhere, and without the chapter's name.
bool zqRunningTexts::AreNumbered(size_t around, int64_t ahead) const {
  for (size_t page = around - std::min(around, kReach); page < m_pages.size() && page <= around + kReach;
       ++page) {
    const auto isNumber = [&](const Text& text) {
      const bool counts = text.countsOn || text.numbers.size() == 1;  // a date does not
      return !text.IsHeard() && counts &&
             std::ranges::find(text.numbers, static_cast<int64_t>(page) + ahead) != text.numbers.end();
    };
    if (page != around && std::ranges::any_of(m_pages[page].texts, isNumber)) return true;
  }
  return false;
}

/// A sheet that shows two pages may have a number for each.
void zqRunningTexts::FindCounts() {
  for (size_t number = 0; number < m_pages.size(); ++number) {
    const Page& page = m_pages[number];
    for (const Side side : {kHead, kFoot}) {
      std::vector<int64_t> numbers;
      for (const Text& text : page.texts) {
        if (text.letters == 0 && IsInBand(page, text, side))
          numbers.insert(numbers.end(), text.numbers.begin(), text.numbers.end());
      }
      std::ranges::sort(numbers);
      if (numbers.size() == 1 || (numbers.size() == 2 && numbers[1] - numbers[0] == 1))
        m_counts[side][number] = numbers[0];
    }
  }
}

/// Whether the numbers at this side of the pages around lead up to this one and on from it. A document may
/// hold but some pages of a book, or two on each sheet.
bool zqRunningTexts::GrowsWithPages(const Text& text, size_t page) const {
  constexpr std::ptrdiff_t kAround = 3;  // numbers before and after
  constexpr int64_t kLargestStep = 3;    // from page to page
  const auto jumps = [](const auto& one, const auto& next) {
    const int64_t step = next.second - one.second;
    return step <= 0 || step > kLargestStep * static_cast<int64_t>(next.first - one.first);
  };
  return std::ranges::any_of(m_counts, [&](const auto& side) {
    const auto& counts = side.second;
    const auto at = counts.find(page);
    if (at == counts.end() || !IsInBand(m_pages[page], text, side.first)) return false;
    const auto first = std::prev(at, std::min(std::distance(counts.begin(), at), kAround));
    const auto last = std::next(at, std::min(std::distance(at, counts.end()), kAround + 1));
    return std::distance(first, last) >= std::ptrdiff_t{kFewPages} &&
           std::adjacent_find(first, last, jumps) == last;
  });
}

/// "3", or "Page 3 of 12". The cover may not count. Where there is but one page, its number need not be 1,
/// but others beside it would make a scale. "Sheet 2" below "Sheet 1" is a name on a form.
bool zqRunningTexts::IsNumberOfPage(const Text& text, size_t page) const {
  constexpr size_t kMostLetters = 12;
  if (text.letters == 0 && !text.numbers.empty() && GrowsWithPages(text, page)) return true;
  const size_t pages = m_pages.size();
  const auto isNumber = [](const Text& other) { return other.letters == 0 && other.numbers.size() == 1; };
  if (isNumber(text)) {
    const int64_t ahead = text.numbers[0] - static_cast<int64_t>(page);
    return ahead == 1 || (page == 1 && ahead == 0) || AreNumbered(page, ahead) ||
           (pages == 1 && std::ranges::count_if(m_pages[page].texts, isNumber) == 1);
  }
  const auto isAnother = [&](const Text& other) {
    return other.words == text.words && other.numbers != text.numbers &&
           !segm::Overlap(other.place, text.place);
  };
  return (text.letters <= kMostLetters &&
          text.numbers == std::vector{static_cast<int64_t>(page) + 1, static_cast<int64_t>(pages)}) ||
         (zqIsNamedNumber(View(Trimmed(text.record->m_unicode.Get()))) &&
          std::ranges::none_of(m_pages[page].texts, isAnother));
}

/// The same for texts that differ in signs only, as "1.2. BUILDING" and "1.2 Building".
size_t zqRunningTexts::KeyOf(const Text& text, std::span<const int64_t> numbers) {
  size_t key = text.words;
  for (const int64_t number : numbers) key = key * 31 + static_cast<size_t>(number) + 1;
  return key;
}

/// A changing head stands farther out than the text of nearly all pages, and says what is read elsewhere.
void zqRunningTexts::FindNames(std::vector<Single>& singles, const std::vector<zqSegm>& bodies) {
  constexpr int64_t kNearlyAll = 5;  // all but one of so many
  std::vector<int32_t> starts, ends;
  for (const zqSegm& body : bodies) {
    starts.push_back(body.start);
    ends.push_back(body.end);
  }
  std::ranges::sort(starts);
  std::ranges::sort(ends);
  std::erase_if(singles, [&](const Single& single) {
    const zqSegm& place = single.text->place;
    const auto reachIt = single.side == kHead ? std::ranges::lower_bound(starts, place.end) - starts.begin()
                                              : ends.end() - std::ranges::upper_bound(ends, place.start);
    return kNearlyAll * reachIt > std::ssize(bodies);
  });
  for (const Single& single : singles) single.text->side = single.side;  // it is no witness for itself
  if (singles.empty()) return;
  const std::set<const Text*> running = FindRunningPieces(singles);
  const zqSaidNames names(HeardTexts(0, m_pages.size()));
  zqSaidNames withHeads = names;
  std::map<std::wstring, size_t> headsWith;  // a piece
  size_t parted = 0;                         // heads that have pieces
  for (const Single& single : singles) {
    if (single.text->record->m_pieces.empty()) continue;
    ++parted;
    for (const zqRunningWords& piece : zqRunningPieces(*single.text->record)) ++headsWith[piece.letters];
  }
  // The name of the document is in nearly all of them, that of an author in some.
  const auto isCommon = [&](const zqRunningWords& piece) {
    return 4 * headsWith[piece.letters] > 3 * parted;
  };
  std::vector<size_t> said;
  std::set<std::wstring> sections;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (!text.IsHeard()) continue;
      said.push_back(KeyOf(text, text.numbers));
      sections.insert(zqSectionNumber(*text.record));
    }
  }
  sections.erase(L"");
  std::ranges::sort(said);
  const auto isSaid = [&](const Text& text, std::span<const int64_t> numbers) {
    return !numbers.empty() && std::ranges::binary_search(said, KeyOf(text, numbers));
  };
  std::set<size_t> heard;
  std::vector<Text*> texts;  // which bear witness until all have been asked
  for (const Single& single : singles) {
    const Text& text = *single.text;
    // The number of the page may stand before or after the section that the text names.
    const std::span<const int64_t> numbers(text.numbers);
    const size_t others = numbers.size() - std::min<size_t>(numbers.size(), 1);
    const bool isSection =
        isSaid(text, numbers) || isSaid(text, numbers.first(others)) || isSaid(text, numbers.last(others));
    const Use& use = m_uses[text.words];
    // One head alone may repeat the title, on the second of two pages for instance. What stands within the
    // text more than once is a label, but for sections that each chapter has. What heads have in common
    // beside the chapter's name is said by the first; alone it may name the author of another recipe.
    const auto isNamed = [&](const zqPGData& head) {
      return names.Hold(head) || (withHeads.Hold(head) && names.HoldPieceOf(head));
    };
    const bool repeats = IsAlone(single) ? m_pages.size() <= 2 && RepeatsTitle(text)
                                         : isSection || (TimesWithin(text) < 2 && isNamed(*text.record));
    const bool runsFartherOff = use.running > 0 && AreClose(use.place, text.place);
    // Where headings have numbers, one that none of them has is that of a heading, not of a head that repeats
    // it.
    const std::wstring section = zqSectionNumber(*text.record);
    const bool isHeading = !section.empty() && !sections.empty() && !sections.contains(section);
    const bool isText = !isSection && (isHeading || HasSum(single));
    if ((repeats && !isText) || runsFartherOff) continue;
    texts.push_back(single.text);
    // Of two that say the same the second would be silent.
    single.text->record->m_runs = !isText && running.contains(single.text) && heard.insert(text.words).second;
    if (!single.text->record->m_runs || text.record->m_pieces.empty()) continue;
    const std::vector<zqRunningWords> pieces = zqRunningPieces(*text.record);
    for (size_t i = 0; i < pieces.size(); ++i)
      if (isCommon(pieces[i])) withHeads.Add(text.record->m_pieces[i]);
  }
  for (Text* text : texts) text->side = kNoSide;
}

/// Those with pieces at both sides of the page one of which is the number of the page, or stands at the same
/// edge of others. They run, whatever else they say.
std::set<const zqRunningTexts::Text*> zqRunningTexts::FindRunningPieces(
    const std::vector<Single>& singles) const {
  std::map<std::pair<Side, std::wstring>, std::set<size_t>> pagesOf;
  for (size_t number = 0; number < m_pages.size(); ++number) {
    for (const Text& text : m_pages[number].texts) {
      if (text.side == kNoSide) continue;
      for (const zqRunningWords& piece : zqRunningPieces(*text.record))
        pagesOf[{text.side, piece.letters}].insert(number);
    }
  }
  std::set<const Text*> found;
  for (const Single& single : singles) {
    const bool hasNumber = HasNumberOfPage(*single.text, single.page);
    const auto runs = [&](const zqRunningWords& piece) {
      return piece.letters.empty() ? hasNumber && piece.numbers.size() == 1
                                   : pagesOf[{single.side, piece.letters}].size() > 1;
    };
    if (!single.text->record->m_pieces.empty() &&
        std::ranges::any_of(zqRunningPieces(*single.text->record), runs))
      found.insert(single.text);
  }
  return found;
}

/// Whether a number stands apart at its side that is not the page's, as a sum does below a bill. On the pages
/// around, the year of a report is the same, and "3.2" counts on where chapters have pages of their own.
bool zqRunningTexts::HasSum(const Single& single) const {
  const auto runs = [&](const std::vector<int64_t>& numbers) {
    for (size_t page = single.page - std::min(single.page, kReach);
         page < m_pages.size() && page <= single.page + kReach; ++page) {
      const int64_t distance = static_cast<int64_t>(page) - static_cast<int64_t>(single.page);
      // The same at the other side is a sum that is carried forward.
      const auto isLikeIt = [&](const Text& other) {
        const bool isBeside = IsInBand(m_pages[page], other, single.side);
        return !IsWithin(m_pages[page], other) &&
               std::ranges::any_of(zqRunningPieces(*other.record), [&](const zqRunningWords& piece) {
                 bool countsOn = false;
                 return piece.letters.empty() && zqNumbersAgree(numbers, piece.numbers, distance, countsOn) &&
                        (countsOn || isBeside);
               });
      };
      if (page != single.page && std::ranges::any_of(m_pages[page].texts, isLikeIt)) return true;
    }
    return false;
  };
  const auto isOfPage = [&](int64_t number) {
    const int64_t ahead = number - static_cast<int64_t>(single.page);
    return ahead == 1 || AreNumbered(single.page, ahead);
  };
  const auto isSum = [&](const zqRunningWords& piece) {
    return piece.letters.empty() && !piece.numbers.empty() && std::ranges::none_of(piece.numbers, isOfPage) &&
           !runs(piece.numbers);
  };
  return !single.text->record->m_pieces.empty() &&
         std::ranges::any_of(zqRunningPieces(*single.text->record), isSum);
}

/// Whether it has the number that its page is known by, and nothing else there does.
bool zqRunningTexts::HasNumberOfPage(const Text& text, size_t page) const {
  return std::ranges::any_of(text.numbers, [&](int64_t number) {
    const int64_t ahead = number - static_cast<int64_t>(page);
    return (AreNumbered(page, ahead) || (ahead == 1 && SaysPage(text, page))) &&
           std::ranges::none_of(m_pages[page].texts, [&](const Text& other) {
             return &other != &text && !other.IsHeard() &&
                    std::ranges::find(other.numbers, number) != other.numbers.end();
           });
  });
}

/// Whether the pages around have nothing in its place, nor a number that it carries on.
bool zqRunningTexts::IsAlone(const Single& single) const {
  if (HasNumberOfPage(*single.text, single.page)) return false;
  const auto isLikeIt = [&](const Text& other) {
    return other.side == single.side && other.letters > 0 && AreClose(other.place, single.text->place);
  };
  for (size_t page = single.page - std::min(single.page, kReach);
       page < m_pages.size() && page <= single.page + kReach; ++page) {
    if (page != single.page && std::ranges::any_of(m_pages[page].texts, isLikeIt)) return false;
  }
  return true;
}

bool zqRunningTexts::RepeatsTitle(const Text& text) const {
  return std::ranges::any_of(m_pages, [&](const Page& page) {
    return std::ranges::any_of(page.texts, [&](const Text& other) {
      return other.IsHeard() && other.words == text.words && other.numbers == text.numbers &&
             other.record->m_font.vSize > text.record->m_font.vSize;
    });
  });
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

/// A drawing may have the number under which its makers keep it, in type that is too small to be read.
void zqRunningTexts::FindMarksOfDrawings() {
  constexpr float kTooSmall = 0.6f;  // times the size of the text
  constexpr int64_t kLeastNumber = 1000;
  std::vector<Text*> marks;
  size_t pages = 0;
  for (Page& page : m_pages) {
    const size_t before = marks.size();
    for (Text& text : page.texts) {
      if (page.hasFigures && text.IsHeard() && text.letters == 0 && !text.numbers.empty() &&
          std::ranges::min(text.numbers) >= kLeastNumber &&
          text.record->m_font.vSize <= kTooSmall * m_bodySize)
        marks.push_back(&text);
    }
    if (marks.size() > before) ++pages;
  }
  if (pages < kFewPages) return;
  for (Text* text : marks) text->side = kFoot;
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
        heads[text.words].insert(KeyOf(text, text.numbers));
    }
  }
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      const auto alike = heads.find(text.words);
      if (alike != heads.end() && text.IsHeard() && !text.numbers.empty())
        alike->second.insert(KeyOf(text, text.numbers));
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
          lastPages.try_emplace(tellsPart ? KeyOf(text, text.numbers) : text.words, number);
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
  const auto isFoot = [](const Text& text) {
    return (text.side == kFoot || text.side == kAtSide) && text.recurs;
  };
  const auto hasFoot = [&](const Page& page) { return std::ranges::any_of(page.texts, isFoot); };
  if (std::ranges::none_of(m_pages, hasFoot)) return;  // all that is said takes long to gather
  std::wstring heard;
  for (const zqPGData* record : HeardTexts(0, m_pages.size()))
    heard += SignsOf(View(record->m_unicode.Get())) + L' ';
  const auto isNews = [&](const std::wstring& signs) { return heard.find(signs) == heard.npos; };
  std::wstring said;  // by feet
  for (auto page = m_pages.rbegin(); page != m_pages.rend(); ++page) {
    std::vector<Text*> feet;
    bool isNew = false;
    for (Text& text : page->texts) {
      if (!isFoot(text)) continue;
      const zqTmpStr<wchar_t> words = text.record->m_unicode.Get();
      const std::wstring signs = SignsOf(View(words));
      const std::vector<std::wstring> sayings = text.countsOn ? ContactsIn(*text.record) : std::vector{signs};
      // But for their numbers, those that count on are the same on all pages.
      const std::wstring key = text.countsOn ? std::to_wstring(text.words) : signs;
      if (signs.empty() || sayings.empty() || said.find(key) != said.npos) continue;
      said += key + L' ';
      feet.push_back(&text);
      isNew |= std::ranges::any_of(sayings, isNews);
    }
    if (!isNew) continue;
    for (Text* text : feet) {
      text->side = kNoSide;
      text->record->m_runs = true;
    }
  }
}
