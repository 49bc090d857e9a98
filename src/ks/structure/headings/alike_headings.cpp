#include "ks/structure/headings/alike_headings.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <string>

#include "ks/structure/outline_entries.h"

namespace {

/// What the lines of one look have become.
struct Alike {
  bool AreHeadings() const { return headings > 1 && headings >= 3 * others; }
  /// Then the words of one say nothing, not even that it is a sentence.
  bool AreHeadingsOnly(bool inCapitals) const { return others == 0 && (inCapitals || headings >= kMany); }
  /// Then one may be a sentence, but no formula.
  bool AreNearlyAllHeadings() const { return headings >= kMany && headings >= kMany * others; }

  static constexpr int32_t kMany = 10;
  int32_t headings = 0, others = 0;
};

/// It begins a block: a picture or plainer text stands right below it.
bool HeadsSomething(const zqDocSurvey& doc, uint32_t slot) {
  const zqPGData &line = *doc.index.CurrPGData(slot), *const below = doc.index.NextPGData(slot);
  if (doc.index.IsAboveDiagram(slot)) return true;
  return below != nullptr && below->m_page == line.m_page &&
         2 * below->AsRead().top > line.AsRead().top + line.AsRead().bottom &&
         below->AsRead().left < line.AsRead().right && line.AsRead().left < below->AsRead().right &&
         StandsOutFrom(line, *below);
}

}  // namespace

std::vector<uint32_t> FindAlike(const zqDocSurvey& doc, const zqHeadingCandidates& candidates) {
  constexpr int32_t kMostLines = 3;
  std::map<zqTitleLooks::Look, Alike> looks;
  std::set<uint32_t> headings;
  std::set<std::wstring> titles;  // what says the same as one of them is a running head, or a label
  for (auto* c = FirstEntry<zqDocStructure>(candidates.list); c != nullptr; c = NextEntry(c)) {
    ++looks[zqTitleLooks::LookOf(*c->m_pgData)].headings;
    headings.insert(c->m_slot);
    titles.emplace(View(c->m_pgData->m_unicode.Get()));
  }
  std::vector<uint32_t> others;  // some have become headings since
  std::ranges::copy_if(candidates.others, std::back_inserter(others),
                       [&](uint32_t slot) { return !headings.contains(slot); });
  for (const uint32_t slot : others) ++looks[zqTitleLooks::LookOf(*doc.index.CurrPGData(slot))].others;

  std::vector<uint32_t> found;
  for (const uint32_t slot : others) {
    const zqPGData& line = *doc.index.CurrPGData(slot);
    const auto look = zqTitleLooks::LookOf(line), plain = zqTitleLooks::WithoutCapitals(look);
    Alike alike = looks[look];
    if (plain != look) {
      alike.headings += looks[plain].headings;
      alike.others += looks[plain].others;
    }
    --alike.others;
    const bool isPlain = line.m_type == zqTextBody && LineCount(line) <= kMostLines &&
                         !titles.contains(std::wstring(View(line.m_unicode.Get())));
    const bool mayBeHeading = MayBeTitle(line) || alike.AreHeadingsOnly(look != plain) ||
                              (alike.AreNearlyAllHeadings() && IsStatement(line));
    if (isPlain && alike.AreHeadings() && mayBeHeading && !IsNoTitle(doc, slot, candidates) &&
        HeadsSomething(doc, slot))
      found.push_back(slot);
  }
  return found;
}
