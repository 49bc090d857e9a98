#include "ks/structure/headings/sister_headings.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"

namespace {

class Sisters {
 public:
  Sisters(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) : m_doc(doc) {
    for (auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr; c = NextEntry(c)) {
      const zqPGData& heading = *c->m_pgData;
      m_slots.insert(c->m_slot);
      if (const zqSeriesLabel label = CountingLabelOf(heading);
          !label.count.empty() && c->m_confidence != zqHeadingByPlace)
        m_counts[SeriesOf(label, heading)].insert(label.count + '.');
    }
  }

  /// Notes a line that has become a heading: the next may count on from it.
  bool Add(uint32_t slot) {
    const zqPGData& line = *m_doc.index.CurrPGData(slot);
    if (m_slots.contains(slot) || !CountsOn(slot)) return false;
    m_slots.insert(slot);
    if (const zqSeriesLabel label = CountingLabelOf(line); !label.count.empty())
      m_counts[SeriesOf(label, line)].insert(label.count + '.');
    return true;
  }

 private:
  /// The labels that count together.
  using Series = std::pair<std::wstring, zqFontKey>;
  static Series SeriesOf(const zqSeriesLabel& label, const zqPGData& line) {
    return {label.stem, label.FormOf() != zqSeriesLabel::kOfParts ? FontKey(line.m_font) : 0};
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
    const bool standsOut = below != nullptr && StandsOutFrom(line, *below);
    const auto isNeighbour = [&](const std::string& other) {
      return IsNextLabel(other, own) || ((!label.stem.empty() || standsOut) && IsNextLabel(own, other));
    };
    const auto counts = m_counts.find(SeriesOf(label, line));
    const bool isNext = HoldsNext(slot, label) || (!label.count.empty() && counts != m_counts.end() &&
                                                   std::ranges::any_of(counts->second, isNeighbour));
    const bool headsNext = below != nullptr && !m_doc.index.IsAboveDiagram(slot) &&
                           IsNextLabel(own, CountingLabelOf(*below).count + '.');
    return isNext && !headsNext && LineCount(line) <= kMostLines && !line.m_hasLead &&
           line.m_type != zqTextTocItem && HasLongWord(View(line.m_unicode.Get())) &&
           !StandsInBrackets(View(line.m_unicode.Get())) && !HasFiveDots(line.m_text) &&
           (standsOut || (label.FormOf() != zqSeriesLabel::kOfParts && !IsStatement(line)));
  }

  const zqDocSurvey& m_doc;
  std::set<uint32_t> m_slots;
  std::map<Series, std::set<std::string>> m_counts;
};

}  // namespace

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
