#include "ks/structure/headings/heading_filters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

zqDocStructure* First(const zqHeadingCandidates& candidates) {
  return FirstEntry<zqDocStructure>(candidates.list);
}

// --- Titles that recur

constexpr int32_t kSimilarTop = 200;

bool IsSimilarPos(const zqRect& a, const zqRect& b) {
  constexpr int32_t kSimilarHeight = 100, kSimilarWidth = 200;
  return RectsOverlap(a, b) && std::abs(a.Height() - b.Height()) < kSimilarHeight &&
         std::abs(a.top - b.top) < kSimilarTop && std::abs(a.Width() - b.Width()) < kSimilarWidth &&
         std::abs(a.left - b.left) < kSimilarWidth;
}

/// A first word and a title, and how often later candidates repeat them.
struct zqDocRepeatID {
  bool HasWordOf(const zqDocStructure& c) const {
    return std::abs(size - c.Font().vSize) < 0.5f && id == GetFirstWord(c.m_title);
  }

  size_t order;
  std::string id;
  zqTmpStr<char> title;
  zqRect rect;
  float size;
  int32_t count = 0;
  int32_t similarCount = 0;  ///< those with a similar title at a similar place
};

class RepeatTable {
 public:
  explicit RepeatTable(const zqHeadingCandidates& candidates) {
    for (const zqDocStructure* c = First(candidates); c != nullptr; c = NextEntry(c)) Add(*c);
  }

  /// The first entry with the candidate's first word in about its size.
  zqDocRepeatID* FindWord(const zqDocStructure& c) const {
    const auto entries = m_byWord.find(GetFirstWord(c.m_title));
    if (entries == m_byWord.end()) return nullptr;
    const auto found = std::find_if(entries->second.begin(), entries->second.end(),
                                    [&c](const zqDocRepeatID* entry) { return entry->HasWordOf(c); });
    return found != entries->second.end() ? *found : nullptr;
  }

  /// A running title: it stands on every third page, and often at one place.
  bool IsRepeatTitle(const zqDocStructure& c, int32_t numPages) const {
    if (GetFirstWord(c.m_title).empty()) return false;
    const auto [word, twin] = Find(c);
    if (word != nullptr && word->count == 0) return false;
    const zqDocRepeatID* const counted = twin != nullptr && !twin->HasWordOf(c) ? twin : word;
    const int32_t count = counted != nullptr ? counted->count : 0;
    return 3 * count > numPages - 2 && count <= 3 * (twin != nullptr ? twin->similarCount : 0);
  }

 private:
  struct Found {
    zqDocRepeatID* word;  ///< as FindWord, unless the twin is older
    zqDocRepeatID* twin;  ///< the first with a similar title at a similar place
  };

  Found Find(const zqDocStructure& c) const {
    zqDocRepeatID* twin = nullptr;
    const int32_t band = c.Rect().top / kSimilarTop;
    for (auto near = m_byTop.lower_bound(band - 1); near != m_byTop.end() && near->first <= band + 1;
         ++near) {
      for (zqDocRepeatID* entry : near->second) {
        if (twin != nullptr && twin->order < entry->order) break;
        if (IsSimilarPos(entry->rect, c.Rect()) && (entry->size == c.Font().vSize || entry->HasWordOf(c)) &&
            IsSimilarLabel(entry->title, c.m_title))
          twin = entry;
      }
    }
    zqDocRepeatID* const word = FindWord(c);
    return {word != nullptr && twin != nullptr && twin->order < word->order ? nullptr : word, twin};
  }

  void Add(const zqDocStructure& c) {
    const std::string_view id = GetFirstWord(c.m_title);
    if (id.empty() || (CheckSecNum(id) && IsAllUpperCase(c.m_title))) return;
    const auto [word, twin] = Find(c);
    if (word != nullptr) ++word->count;
    if (twin != nullptr) {
      ++twin->similarCount;
      if (!twin->HasWordOf(c)) ++twin->count;
      return;
    }
    m_entries.push_back({m_entries.size(), std::string(id), c.m_title, c.Rect(), c.Font().vSize});
    m_byWord[m_entries.back().id].push_back(&m_entries.back());
    m_byTop[c.Rect().top / kSimilarTop].push_back(&m_entries.back());
  }

  std::deque<zqDocRepeatID> m_entries;
  std::map<std::string_view, std::vector<zqDocRepeatID*>> m_byWord;
  std::map<int32_t, std::vector<zqDocRepeatID*>> m_byTop;
};

// --- Phrases in the text

/// Finds the paragraphs that hold two words after each other, in any case. The text is read once for each
/// first word; captions have few of those.
class PhraseFinder {
 public:
  explicit PhraseFinder(const zqParagraphIndex& index) : m_index(index) {}

  /// Their slots.
  std::set<uint32_t> Find(std::string_view first, std::string_view second) {
    const auto [place, isNew] = m_followers.try_emplace(Small(first) + ' ');
    if (isNew) Collect(place->first, place->second);
    const std::string start = Small(second);
    std::set<uint32_t> slots;
    for (auto at = place->second.lower_bound(start);
         at != place->second.end() && at->first.starts_with(start); ++at)
      slots.insert(at->second);
    return slots;
  }

 private:
  using Followers = std::multimap<std::string, uint32_t>;

  static std::string Small(std::string_view text) {
    std::string small(text);
    for (char& c : small) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    return small;
  }

  void Collect(const std::string& word, Followers& followers) {
    for (auto slot = static_cast<uint32_t>(m_texts.size()); slot < m_index.NumSlots(); ++slot) {
      const zqPGData* const record = m_index.CurrPGData(slot);
      m_texts.push_back(record != nullptr ? Small(View(ReadableText(*record))) : "");
    }
    for (uint32_t slot = 1; slot < m_texts.size(); ++slot) {
      const std::string& text = m_texts[slot];
      for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
        const size_t next = at + word.size();
        followers.emplace(text.substr(next, text.find(' ', next) - next), slot);
      }
    }
  }

  const zqParagraphIndex& m_index;
  std::vector<std::string> m_texts;
  std::map<std::string, Followers> m_followers;
};

// --- Left edges

/// How many candidates begin in each quarter of the text's width.
struct LeftEdges {
  explicit LeftEdges(const zqHeadingCandidates& candidates)
      : minLeft(candidates.minLeft), width(std::max((candidates.maxRight - minLeft) / 4, 0)) {
    int64_t sum = 0;
    for (const zqDocStructure* c = First(candidates); c != nullptr; c = NextEntry(c)) {
      const size_t bin = BinOf(c->Rect().left);
      if (bin < counts.size()) ++counts[bin];
      if (bin == 0) sum += c->Rect().left;
    }
    if (counts[0] != 0) firstAverage = sum / counts[0];
  }
  size_t BinOf(int32_t left) const {
    return width > 0 && left >= minLeft ? static_cast<size_t>((left - minLeft) / width) : counts.size();
  }

  const int32_t minLeft;
  const int32_t width;
  std::array<uint32_t, 4> counts{};
  int64_t firstAverage = 0;
};

// --- Numbers

/// Numbers compare by their values: 10 follows 9.
bool InOrder(std::string_view a, std::string_view b) {
  return IsNumberOnly(a) && IsNumberOnly(b) ? NumberOf(a) <= NumberOf(b) : TextOf(a) <= TextOf(b);
}

/// False when the candidate does not fit between two numbered neighbours of one font.
bool CheckIdOrder(const zqDocStructure& c) {
  const zqDocStructure *const before = PrevEntry(&c), *const after = NextEntry(&c);
  if (before == nullptr || after == nullptr || FontKey(before->Font()) != FontKey(after->Font())) return true;
  // Letters begin anew in each section, and Roman numbers look like letters.
  if (IsLetteredNumber(c.Id())) return true;
  const std::string_view low = GetFirstPartID(before->Id()), high = GetFirstPartID(after->Id());
  if (low.empty() || high.empty()) return true;
  if (c.Id().empty()) return c.Font().vSize > after->Font().vSize + 0.2f;
  const std::string_view own = GetFirstPartID(c.Id());
  if (own.empty()) return true;
  if (!InOrder(low, own) || !InOrder(own, high)) return false;
  // 2.1.1 may stand between 2.1 and 2.2; 2.10 may not.
  return low != high || before->Id().size() != after->Id().size() || c.Id().size() != before->Id().size() + 1;
}

// --- The filter

/// Each deletion changes the neighbours and the number that later tests see; the statistics stay as they
/// were.
class Filter {
 public:
  Filter(const zqDocSurvey& doc, zqHeadingCandidates& candidates)
      : m_doc(doc),
        m_candidates(candidates),
        m_repeats(candidates),
        m_edges(candidates),
        m_phrases(doc.index),
        m_quarter(candidates.list.GetCount() / 4) {}

  bool IsFalse(const zqDocStructure& c) {
    return IsPlainText(c) || !CheckIdOrder(c) || HasStrayIndent(c) ||
           (c.Id().empty() && (IsChapter(c) || IsRepeatID(c))) ||
           (AtMost(c, 1.0f) && m_repeats.IsRepeatTitle(c, m_numPages));
  }

 private:
  bool AtMost(const zqDocStructure& c, float points) const {
    return m_doc.fonts.SimilarToBodyFont(c.Font(), points);
  }

  /// Where few headings have numbers, a number does not make one of what looks like body text.
  bool IsPlainText(const zqDocStructure& c) const {
    return 5 * int64_t{m_candidates.numberedCount} < m_candidates.list.GetCount() && AtMost(c, 0) &&
           !IsBoldFont(c.Font()) && !IsBlackFont(c.Font()) && !IsDemiFont(c.Font()) &&
           !IsAllUpperCase(c.m_title);
  }

  /// Small, and begins where few others do, or far left of them.
  bool HasStrayIndent(const zqDocStructure& c) const {
    const size_t bin = m_edges.BinOf(c.Rect().left);
    if (m_quarter <= 3 || bin >= m_edges.counts.size()) return false;
    return (3 * m_edges.counts[bin] < m_quarter && AtMost(c, 1.0f)) ||
           (m_edges.firstAverage > 0 && m_edges.firstAverage - c.Rect().left > m_edges.width / 2 &&
            AtMost(c, -0.001f));
  }

  /// "Chapter 4", "Part II", "7". A title above its subtitle says more.
  static bool IsNumberAlone(const zqTmpStr<char>& title) {
    const int32_t words = CountWords(title);
    const std::string_view number = GetNthWord(title, words);
    return words <= 2 && (CheckSecNum(number) || ConsistsOf(number, "IVXLC"));
  }

  /// A line such as "Chapter 4" just above a heading. Its words go to the front of that one's title.
  bool IsChapter(const zqDocStructure& c) const {
    constexpr float kSmallLabel = 11;  // points
    constexpr int32_t kFarRight = 2000, kReachInLines = 5;
    zqDocStructure* const next = NextEntry(&c);
    if (!IsNumberAlone(c.m_title) || next == nullptr || next->m_page != c.m_page ||
        next->Font().vSize < c.Font().vSize)
      return false;
    const zqPGData* const following = m_doc.index.NextPGData(c.m_slot);
    if (following == nullptr || following->AsRead() != next->Rect()) return false;
    if (next->Rect().left == m_candidates.minLeft) {
      const int32_t indent = c.Rect().left - m_candidates.minLeft;
      if (indent > kFarRight || (indent == 0 && c.Font().vSize < kSmallLabel)) return false;
    }
    zqRect reach = c.Rect();
    reach.bottom += kReachInLines * LineHeight(*c.m_pgData);
    if (!RectsOverlap(reach, next->Rect()) || GetFontType(c.Font()) != GetFontType(next->Font()))
      return false;
    zqTmpStr<char> title = c.m_title;
    title += ' ';
    title += next->m_title;
    next->m_title = title;
    return true;
  }

  /// It recurs on every third page at this place, or its first word does before the number of a caption.
  bool IsRepeatID(const zqDocStructure& c) {
    const zqDocRepeatID* const entry = m_repeats.FindWord(c);
    if (entry == nullptr || entry->count == 0) return false;
    if (3 * entry->similarCount > m_numPages) return RectsOverlap(entry->rect, c.Rect());
    const std::string_view number = GetNthWord(c.m_title, 2);
    return CheckFigNum(number) && AtMost(c, 10.0f) && StandsBesideFigure(c) && IsLeftAligned(c) &&
           !IsJargon(c, number);
  }

  /// As captions do. "Lesson 3" may be the heading of anything.
  bool StandsBesideFigure(const zqDocStructure& c) const {
    const zqParagraph* const own = m_doc.index.ParagraphOf(c.m_slot);
    if (own == nullptr) return true;
    const zqCSO *const before = own->Prev(), *const after = own->Next();
    return (before != nullptr && before->IsOfType(zqAnyDiagram)) ||
           (after != nullptr && after->IsOfType(zqAnyDiagram));
  }

  /// Many candidates with other first words begin where this one does.
  bool IsLeftAligned(const zqDocStructure& c) const {
    constexpr int32_t kAligned = 5, kFew = 5;
    const std::string_view own = GetFirstWord(c.m_title);
    int32_t count = 0;
    for (const zqDocStructure* other = First(m_candidates); other != nullptr; other = NextEntry(other)) {
      const std::string_view word = GetFirstWord(other->m_title);
      if (word.empty()) return false;
      if (std::abs(other->Rect().left - c.Rect().left) < kAligned && word != own && ++count > kFew)
        return true;
    }
    return false;
  }

  /// Word and number are a term of the document, and no caption's label, when the text uses them often.
  bool IsJargon(const zqDocStructure& c, std::string_view number) {
    constexpr size_t kFewMatches = 6;
    constexpr int32_t kFewPages = 4;
    constexpr float kSpaceGap = 10;
    const std::set<uint32_t> slots = m_phrases.Find(GetFirstWord(c.m_title), number);
    int32_t pages = 0, page = 0;
    for (const uint32_t slot : slots) {
      const int32_t at = m_doc.index.CurrPGData(slot)->m_page;
      pages += std::exchange(page, at) != at;
    }
    return slots.size() > kFewMatches || pages > kFewPages ||
           (slots.size() > 1 && !(c.m_pgData->m_placement.m_spaceAfter > kSpaceGap));
  }

  const zqDocSurvey& m_doc;
  const zqHeadingCandidates& m_candidates;
  const RepeatTable m_repeats;
  const LeftEdges m_edges;
  PhraseFinder m_phrases;
  const uint32_t m_quarter;  // of the candidates
  const int32_t m_numPages = zqKS::PageIndex();
};

}  // namespace

void FilterOutFalseItems(const zqDocSurvey& doc, zqHeadingCandidates& candidates) {
  Filter filter(doc, candidates);
  uint32_t sequence = 0;
  for (zqDocStructure* next = First(candidates); next != nullptr;) {
    zqDocStructure* const c = std::exchange(next, NextEntry(next));
    if (filter.IsFalse(*c)) {
      candidates.list.Delete(c);
    } else {
      c->m_sequence = sequence++;
    }
  }
}
