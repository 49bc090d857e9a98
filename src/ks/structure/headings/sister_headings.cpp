#include "ks/structure/headings/steps.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"

namespace {

class Sisters {
 public:
  Sisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) : m_doc(doc) {
    for (auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr; c = NextEntry(c)) {
      m_slots.insert(c->m_slot);
      if (c->m_confidence != zqHeadingByPlace) NoteLabels(*c->m_pgData);
    }
  }

  /// Notes a line that has become a heading: the next may count on from it.
  bool Add(uint32_t slot) {
    const zqPGData& line = *m_doc.index.CurrPGData(slot);
    if (m_slots.contains(slot) || !CountsOn(slot)) return false;
    m_slots.insert(slot);
    NoteLabels(line);
    return true;
  }

 private:
  /// The labels that count together.
  using Series = std::pair<std::wstring, zqFontKey>;
  static Series SeriesOf(const zqSeriesLabel& label, const zqPGData& line) {
    return {label.stem, label.FormOf() != zqSeriesLabel::kOfParts ? FontKey(line.m_font) : 0};
  }

  /// "I. A. Call to Order" counts in two series.
  void NoteLabels(const zqPGData& heading) {
    const zqSeriesLabel label = CountingLabelOf(heading);
    if (!label.count.empty()) m_counts[SeriesOf(label, heading)].insert(label.count + '.');
    if (const std::string_view inner = GetNthWord(heading.m_text, 2);
        label.IsLetter() && IsLetteredNumber(inner))
      m_counts[SeriesOf({}, heading)].insert(std::string(inner));
  }

  /// "4. Fees", the last line above "4.1 Members" with that number, and no plainer than it.
  bool HoldsNext(uint32_t slot, const zqSeriesLabel& label) const {
    const auto next = m_slots.upper_bound(slot);
    if (label.count.empty() || next == m_slots.end()) return false;
    const zqPGData& part = *m_doc.index.CurrPGData(*next);
    return CountingLabelOf(part).stem ==
               label.stem + std::wstring(label.count.begin(), label.count.end()) + L'.' &&
           !StandsOutFrom(part, *m_doc.index.CurrPGData(slot));
  }

  /// From the heading before it, or to the one behind it. A plain "1." before "2." is more often an item or a
  /// line of contents, unless it is set to be seen.
  bool CountsOn(uint32_t slot) const {
    constexpr int32_t kMostLines = 5;
    const zqPGData &line = *m_doc.index.CurrPGData(slot), *const below = m_doc.index.NextPGData(slot);
    const zqSeriesLabel label = CountingLabelOf(line);
    const std::string own = label.count + '.';
    const bool standsOut =
        m_doc.index.StandsOutAboveTable(slot) || (below != nullptr && StandsOutFrom(line, *below));
    const auto isNeighbour = [&](const std::string& other) {
      return IsNextLabel(other, own) || ((!label.stem.empty() || standsOut) && IsNextLabel(own, other));
    };
    const auto counts = m_counts.find(SeriesOf(label, line));
    const bool isNext = HoldsNext(slot, label) || (!label.count.empty() && counts != m_counts.end() &&
                                                   std::ranges::any_of(counts->second, isNeighbour));
    const bool headsNext = below != nullptr && !m_doc.index.IsAboveDiagram(slot) &&
                           IsNextLabel(own, CountingLabelOf(*below).count + '.');
    return isNext && !headsNext && LineCount(line) <= kMostLines && !line.m_hasLead &&
           HasLongWord(View(line.m_unicode.Get())) && !StandsInBrackets(View(line.m_unicode.Get())) &&
           !HasFiveDots(line.m_text) &&
           (standsOut || (label.FormOf() != zqSeriesLabel::kOfParts && !IsStatement(line)));
  }

  const zqDocSurvey& m_doc;
  std::set<uint32_t> m_slots;
  std::map<Series, std::set<std::string>> m_counts;
};

/// "definition 1.4" of "Definition 1.4 (Sets)", and "9h30" of "9h30 Opening". Empty where a phrase goes on.
std::wstring WordWithNumber(std::wstring_view text) {
  constexpr std::wstring_view kBlanks = L" \u00A0";
  const size_t digit = std::min(text.find_first_of(L"0123456789"), text.size());
  const size_t end = text.find_first_of(kBlanks, digit), rest = text.find_first_not_of(kBlanks, end);
  if (rest == text.npos || (IsLetter(text[0]) && IsSmallLetter(text[rest]))) return {};
  std::wstring label(text.substr(0, end));
  std::ranges::transform(label, label.begin(), SmallLetterOf);
  return label;
}

/// What lines have in common that begin with a time, count on with one word or in one type, or say the same.
class Groups {
 public:
  using Group = std::pair<std::wstring, zqFontKey>;
  /// Of the next line of the document.
  Group GroupOf(const zqPGData& line) {
    constexpr std::wstring_view kDigits = L"0123456789";
    const zqTmpStr<wchar_t> text = Trimmed(line.m_unicode.Get());
    const zqSeriesLabel label = CountingLabelOf(line);
    Group series{label.stem, FontKey(line.m_font)};
    std::string count = label.count;
    std::wstring word = WordWithNumber(View(text));
    const size_t end = word.find_last_of(kDigits) + 1, begin = word.find_last_not_of(kDigits, end - 1) + 1;
    const std::string number(word.begin() + static_cast<ptrdiff_t>(begin),
                             word.begin() + static_cast<ptrdiff_t>(end));
    const bool isOfParts = begin > 1 && word[begin - 1] == L'.' && IsPlainDigit(word[begin - 2]);
    std::erase_if(word, [](wchar_t c) { return !IsLetter(c) && c != L':'; });
    if (!word.empty()) {
      if (!IsLetter(text[0]) || isOfParts) return {word, 0};
      series = {word, 0};
      count = number;
    } else if (count.empty() || label.FormOf() == zqSeriesLabel::kWithWord) {
      // Where most lines with a colon ask for a value, or lead on to a list, so do the others.
      if (count.empty() && *text.LastChar() == L':' && !IsInCapitals(line) && MayBeTitle(line))
        return {L":", line.m_font.fontIndex};
      return {std::wstring(View(text)), series.second};
    }
    auto& [last, first] = m_series[series];
    if (!IsNextLabel(last, count + '.')) first = std::to_wstring(++m_numSeries);
    last = count + '.';
    return {first, series.second};
  }

 private:
  std::map<Group, std::pair<std::string, std::wstring>> m_series;  ///< the last label, and its group
  int32_t m_numSeries = 0;
};

}  // namespace

void DropFromTexts(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  std::map<uint32_t, zqDocStructure*> lines;
  for (const uint32_t slot : candidates.others) lines[slot] = nullptr;
  for (auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr; c = NextEntry(c))
    lines[c->m_slot] = c;
  Groups groups;
  std::map<Groups::Group, std::vector<zqDocStructure*>> members;
  for (const auto& [slot, heading] : lines)
    members[groups.GroupOf(*doc.index.CurrPGData(slot))].push_back(heading);
  for (const auto& [group, headings] : members) {
    const auto texts = std::ranges::count(headings, nullptr);
    if (2 * texts <= std::ssize(headings)) continue;
    for (zqDocStructure* heading : headings)
      if (heading != nullptr) candidates.list.Delete(heading);
  }
}

std::vector<uint32_t> FindSisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) {
  Sisters sisters(doc, candidates);
  std::vector<uint32_t> found, others = candidates.others;
  std::ranges::sort(others, std::greater());  // the last "4." is the one above "4.1"
  for (bool isNew = true; isNew;) {
    isNew = false;
    for (const uint32_t slot : others) {
      if (!sisters.Add(slot)) continue;
      found.push_back(slot);
      isNew = true;
    }
  }
  return found;
}

void AddTitlesOfSeries(zqDocSurvey& doc, const std::vector<uint32_t>& slots,
                       zqHeadingCandidates& candidates) {
  for (const uint32_t slot : slots) {
    if (!candidates.entries.contains(slot) && MayBeTitle(*doc.index.CurrPGData(slot)) &&
        doc.headings.insert(slot).second)
      AddCandidate(doc, slot, candidates);
  }
}
