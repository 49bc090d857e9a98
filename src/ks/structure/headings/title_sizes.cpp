#include "ks/structure/headings/title_sizes.h"

#include <algorithm>
#include <map>
#include <set>

#include "foundation/list_labels.h"
#include "ks/structure/outline_entries.h"

namespace {

/// How often the most frequent size occurs, and that size; of two the larger.
template <class Title>
std::pair<int32_t, float> UsualSize(const std::vector<Title>& titles) {
  std::map<float, int32_t> counts;
  for (const Title& title : titles) ++counts[title.Size()];
  std::pair<int32_t, float> most;
  for (const auto& [size, count] : counts) most = std::max(most, {count, size});
  return most;
}

void SetSize(zqPGData& line, float size) {
  line.m_font.hSize *= size / line.m_font.vSize;
  line.m_font.vSize = size;
}

/// The smaller lacks less than a tenth.
bool AreLevel(float a, float b) { return 9 * std::max(a, b) < 10 * std::min(a, b); }

/// A heading that counts, with its further lines.
struct CountedTitle {
  float Size() const { return lines.front()->m_font.vSize; }

  std::vector<zqPGData*> lines;
  std::string label{};  ///< none for "4.2", to which any number of two parts is a sister
  size_t group = 0;   ///< of those that count on from each other
};

/// What a heading counts with: the stops of "4.2.1", the word of "Article 3", nothing for "3." and "IV.".
std::wstring ReadLabel(const zqPGData& heading, std::string& count) {
  zqSeriesLabel label = SeriesLabelOf(heading);
  if (label.FormOf() == zqSeriesLabel::kOfParts) {
    std::erase_if(label.stem, [](wchar_t c) { return c != L'.'; });
    return label.stem;
  }
  std::string_view word = GetFirstWord(heading.m_text);
  if (label.count.empty() && CheckSecNum(word)) label.count = word.substr(0, word.find('.'));
  if (!label.count.empty()) count = label.count + '.';
  return label.stem;
}

}  // namespace

void LevelContentsTitles(const zqDocSurvey& doc, const zqHeadingCandidates& headings) {
  for (const auto* c = FirstEntry<zqDocStructure>(headings.list); c != nullptr; c = NextEntry(c)) {
    if (const auto* const next = NextEntry(c);
        next != nullptr && doc.index.NamesContents(c->m_slot) && !doc.looks.AreTitles(*c->m_pgData))
      c->m_pgData->m_font = next->m_pgData->m_font;
  }
}

void LevelCountedTitles(const zqParagraphIndex& index, const zqHeadingCandidates& headings) {
  constexpr float kLeastSize = 0.75f;    // of the larger
  constexpr std::ptrdiff_t kReach = 50;  // titles of a series
  std::map<std::pair<uint32_t, std::wstring>, std::vector<CountedTitle>> faces;
  for (const auto* c = FirstEntry<zqDocStructure>(headings.list); c != nullptr; c = NextEntry(c)) {
    CountedTitle title{{c->m_pgData}};
    const std::wstring stem = ReadLabel(*c->m_pgData, title.label);
    if (stem.empty() && title.label.empty()) continue;
    for (const auto* next = NextEntry(c); next != nullptr && next->Id().empty() &&
                                          index.NextPGData(PrevEntry(next)->m_slot) == next->m_pgData &&
                                          FontKey(next->Font()) == FontKey(c->Font());
         next = NextEntry(next))
      title.lines.push_back(next->m_pgData);
    std::vector<CountedTitle>& series = faces[{c->Font().fontIndex, stem}];
    const CountedTitle* sister = nullptr;
    for (auto at = series.rbegin(); at != series.rend() && at - series.rbegin() < kReach; ++at) {
      const auto gap = [&title](const CountedTitle& other) { return std::abs(other.Size() - title.Size()); };
      if ((title.label.empty() || IsNextLabel(at->label, title.label)) &&
          std::min(at->Size(), title.Size()) >= kLeastSize * std::max(at->Size(), title.Size()) &&
          (sister == nullptr || gap(*at) < gap(*sister)))
        sister = &*at;
    }
    title.group = sister != nullptr ? sister->group : series.size();
    series.push_back(std::move(title));
  }
  for (auto& [face, series] : faces) {
    std::map<size_t, std::vector<CountedTitle>> groups;
    for (CountedTitle& title : series) groups[title.group].push_back(std::move(title));
    for (const auto& [first, titles] : groups) {
      const float size = UsualSize(titles).second;
      const zqFontData usual = std::ranges::find(titles, size, &CountedTitle::Size)->lines.front()->m_font;
      for (const CountedTitle& title : titles) {
        for (zqPGData* line : title.lines) {
          SetSize(*line, size);
          line->m_font.smallCapitals = usual.smallCapitals;  // else it would be in a type that no text has
        }
      }
    }
  }
}

void RaisePartNames(zqDocSurvey& doc, const zqHeadingCandidates& headings) {
  constexpr int32_t kSome = 2;
  constexpr float kLarger = 1.15f;
  using Look = zqTitleLooks::Look;
  struct Alike {
    float Size() const { return lines.front()->m_font.vSize; }

    std::vector<zqPGData*> lines{};
    std::map<Look, int32_t> above{};  ///< how many stand right above a title of that look
    bool headText = false;            ///< some do
  };
  std::map<Look, Alike> looks;
  std::set<float> sizes;
  // One writes between a smaller title and the next large one, or there is nothing to say.
  const auto isNearer = [&](const zqDocStructure& line, const zqDocStructure& title) {
    const zqPGData* const before = doc.index.PrevPGData(line.m_slot);
    const zqRect place = line.m_pgData->AsRead();
    const int32_t above =
        before != nullptr && before->m_page == line.m_page ? place.top - before->AsRead().bottom : -1;
    return above < 0 || title.m_pgData->AsRead().top - place.bottom <= above;
  };
  for (const auto* c = FirstEntry<zqDocStructure>(headings.list); c != nullptr; c = NextEntry(c)) {
    const auto* const next = NextEntry(c);
    const bool isAbove = next != nullptr && next->m_page == c->m_page &&
                         doc.index.NextPGData(c->m_slot) == next->m_pgData &&
                         !doc.index.IsAboveDiagram(c->m_slot) && isNearer(*c, *next);
    Alike& alike = looks[zqTitleLooks::LookOf(*c->m_pgData)];
    alike.lines.push_back(c->m_pgData);
    sizes.insert(c->Font().vSize);
    if (isAbove)
      ++alike.above[zqTitleLooks::LookOf(*next->m_pgData)];
    else
      alike.headText = true;
  }
  for (const auto& [look, parts] : looks) {
    // Some parts have several titles, of which only the first stands right below the name of the part.
    const auto isWithin = [&, &look = look, &parts = parts](const auto& inner) {
      const Alike& titles = looks.at(inner.first);
      return inner.second >= kSome && std::ssize(titles.lines) > inner.second &&
             !titles.above.contains(look) && parts.Size() < titles.Size() &&
             !AreLevel(parts.Size(), titles.Size());
    };
    const auto inner = std::ranges::find_if(parts.above, isWithin);
    if (!parts.headText || inner == parts.above.end()) continue;
    const float size = looks.at(inner->first).Size();
    const auto next = sizes.upper_bound(size);
    const float own = next != sizes.end() ? std::min(kLarger * size, (size + *next) / 2) : kLarger * size;
    for (zqPGData* const line : parts.lines) {
      SetSize(*line, own);
      doc.fonts.CollectFonts(*line);
    }
  }
}
