/*
 * Turns page numbers read on single pages into the numbering of a document. One step keeps the
 * numbers that advance with their pages, one copies them with shifted values to pages that have
 * none, and one folds numbers of successive pages into ranges. The steps share nothing but the
 * links passed in, whose resolved flag the first one overwrites. Each orders its input by page, so
 * the caller's order matters only between numbers of the same page.
 */
#include "ks/links/page_labels.h"

#include <map>
#include <set>
#include <tuple>

#include "ks/common/texts.h"
#include "ks/links/link_text.h"

namespace links {
namespace {

/// Numbers that run in step with their pages, by their places in the list of all.
using Group = std::set<size_t>;

/// The largest first; of equal ones the one that begins first.
struct Larger {
  // Reads the groups through their pointers, so a group must leave the ordered set before it
  // changes, and an empty one must not enter it. Two groups never tie, since an index belongs to
  // one group.
  bool operator()(const Group* a, const Group* b) const {
    return a->size() != b->size() ? a->size() > b->size() : *a->begin() < *b->begin();
  }
};

/// What stands before the part that counts: the "A-" of "A-3".
Text PrefixOf(const zqLink& number) {
  // Without a separator the search gives npos, and adding 1 wraps it to 0: "12" has an empty
  // prefix, "2.1-7" has "2.1-".
  return Part(number.label, 0, static_cast<int32_t>(View(number.label).find_last_of(".-") + 1));
}

/// Adds the number of the page that lies delta pages from this one, if it can be written.
void DuplicatePage(const zqLink& number, int32_t delta, std::vector<zqLink>& made) {
  const Text prefix = PrefixOf(number);
  const uint32_t value = number.PageNumber() + static_cast<uint32_t>(delta);
  const bool arabic = number.label.CharIsOfType(prefix.length(), zqCharDigit);
  Text digits;
  // Nothing is added to made unless the value can be written. A negative delta works through
  // unsigned wrapping: 3 and -1 give 2.
  if (!(arabic ? zqLink::WriteArabicValue(digits, value) : zqLink::WriteRomanValue(digits, value))) return;
  zqLink& copy = made.emplace_back(number);
  copy.pageValue += static_cast<uint32_t>(delta);
  copy.sourcePage += delta;
  copy.label = prefix;
  copy.label += digits;
}

zqPageLabel GetPageLabel(const zqLink& number) {
  zqPageLabel range;
  range.startPage = number.sourcePage;
  range.firstNumber = static_cast<int32_t>(number.PageNumber());
  range.prefix = PrefixOf(number);
  // The case is read from the first character behind the prefix, so "A-iv" is lower roman.
  range.style = number.pageFormat != zqPageFormatRoman                          ? zqPageLabel::kDecimal
                : number.label.CharIsOfType(range.prefix.length(), zqCharLower) ? zqPageLabel::kLowerRoman
                                                                                : zqPageLabel::kUpperRoman;
  return range;
}

bool Continues(const zqPageLabel& page, const zqPageLabel& previous) {
  return page.style == previous.style && page.startPage == previous.startPage + 1 &&
         page.firstNumber == previous.firstNumber + 1 && page.prefix == previous.prefix;
}

}  // namespace

std::vector<const zqLink*> RemoveBadPages(std::vector<zqLink*> numbers) {
  // From here on indexes rise with the page, so the first and last index of a group give its first
  // and last page.
  std::stable_sort(numbers.begin(), numbers.end(),
                   [](const zqLink* a, const zqLink* b) { return a->sourcePage < b->sourcePage; });
  std::map<std::string_view, int32_t> firstPages;  // by label
  std::set<std::string_view> repeated;             // on other pages
  std::map<std::tuple<uint32_t, zqPageFormat, int64_t>, Group> groups;
  std::multimap<int32_t, std::pair<size_t, Group*>> undecided;  // by page
  for (size_t i = 0; i < numbers.size(); ++i) {
    zqLink& number = *numbers[i];
    number.resolved = false;
    // emplace keeps the page where a label was first seen, so a label that stands twice on one
    // page is not a repeated one.
    if (firstPages.emplace(View(number.label), number.sourcePage).first->second != number.sourcePage)
      repeated.insert(View(number.label));
    const uint32_t count = number.PageNumber();
    // Page less number is constant along a row: 3 on page 5 and 4 on page 6 both give 2. The
    // difference is negative where the number exceeds its page, hence the signed 64 bits.
    Group& group = groups[{number.pageValue - count, number.pageFormat, int64_t{number.sourcePage} - count}];
    group.insert(i);
    undecided.emplace(number.sourcePage, std::pair(i, &group));
  }
  std::set<Group*, Larger> waiting;
  for (auto& [key, group] : groups) waiting.insert(&group);

  while (!waiting.empty()) {
    const Group* const best = waiting.extract(waiting.begin()).value();
    const int32_t first = numbers[*best->begin()]->sourcePage, last = numbers[*best->rbegin()]->sourcePage;
    // The number of an issue, in the head of every page, counts nothing.
    if (first == last && repeated.contains(View(numbers[*best->begin()]->label))) continue;
    auto within = undecided.lower_bound(first);
    // Settles all that is undecided in the span of the row: with 1 to 5 on pages 1 to 5, a 12 on
    // page 3 is dropped.
    for (; within != undecided.end() && within->first <= last; within = undecided.erase(within)) {
      const auto [i, group] = within->second;
      if (group == best) {
        numbers[i]->resolved = true;
        continue;
      }
      // The group is taken out before it shrinks, because its size and first index are its sort
      // key. What it has left outside the span competes again.
      waiting.erase(group);
      group->erase(i);
      if (!group->empty()) waiting.insert(group);
    }
  }
  std::erase_if(numbers, [](const zqLink* number) { return !number->resolved; });
  return {numbers.begin(), numbers.end()};
}

std::vector<zqLink> AddMissingPages(const std::vector<const zqLink*>& numbers, int32_t pageCount) {
  std::map<int32_t, const zqLink*> onPage;
  for (const zqLink* number : numbers) {
    if (number->sourcePage >= 1 && number->sourcePage <= pageCount)
      onPage.emplace(number->sourcePage, number);
  }
  std::vector<zqLink> made;
  for (auto it = onPage.rbegin(); it != onPage.rend(); ++it) {
    const auto [page, number] = *it;
    // Keeps both page and number at 1 or above: a 3 on page 5 reaches back to 2 on page 4 and 1 on
    // page 3.
    const int64_t reach = std::min<int64_t>(page, number->PageNumber());
    for (int32_t k = 1; k < reach && !onPage.contains(page - k); ++k) DuplicatePage(*number, -k, made);
  }
  for (const auto& [page, number] : onPage) {
    for (int32_t k = 1; page + k <= pageCount && !onPage.contains(page + k); ++k)
      DuplicatePage(*number, k, made);
  }
  return made;
}

std::vector<zqPageLabel> ProcessPageLabels(const std::vector<zqLink*>& numbers, int32_t pageCount) {
  std::map<int32_t, const zqLink*> onPage;  // of several the first in the order of their texts
  for (const zqLink* number : numbers) {
    if (number->sourcePage < 1 || number->sourcePage > pageCount) continue;
    const zqLink*& first = onPage[number->sourcePage];
    // Texts are compared by character, not by value, so "10" wins over "9".
    if (first == nullptr || View(number->label) < View(first->label)) first = number;
  }
  std::vector<zqPageLabel> ranges;
  zqPageLabel previous;
  for (const auto& [page, number] : onPage) {
    if (number->pageFormat == zqPageFormatNone) continue;
    // Pages before the first numbered one get a range of their own, without numbers.
    if (ranges.empty() && page > 1) {
      zqPageLabel& unnumbered = ranges.emplace_back();
      unnumbered.startPage = 1;
      unnumbered.style = zqPageLabel::kNoNumber;
    }
    const zqPageLabel label = GetPageLabel(*number);
    if (!Continues(label, previous)) ranges.push_back(label);
    // Moves on with each numbered page, not with each range, so a page is compared with its direct
    // predecessor and a gap opens a new range.
    previous = label;
  }
  return ranges;
}

}  // namespace links
