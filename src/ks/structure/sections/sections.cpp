#include "ks/structure/sections/sections.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/ks.h"
#include "foundation/list_labels.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/document_title.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/headings/slide_titles.h"
#include "ks/structure/headings/title_looks.h"
#include "ks/structure/outline_entries.h"
#include "model/paragraph.h"

namespace {

bool IsRunningHeadOrFoot(const zqCSO* object) {
  return object->m_type == zqTypeParagraph && static_cast<const zqParagraph*>(object)->IsRunning();
}

bool IsHeading(const zqCSO* object) {
  if (object == nullptr || object->m_type != zqTypeParagraph) return false;
  const zqTextType type = static_cast<const zqParagraph*>(object)->Type();
  return zqTextHeading <= type && type <= zqTextHeading6;
}

constexpr float kTitleSize = 21;  // points

/// By the size alone. CloseLevelGaps makes levels of this that a document may have.
zqTextType HeadingType(float points) {
  constexpr float kLeastSizes[] = {kTitleSize, 16, 13, 11, 9};
  int32_t type = zqTextHeading1;
  for (const float least : kLeastSizes) {
    if (points >= least) break;
    ++type;
  }
  return static_cast<zqTextType>(type);
}

struct RankedHeading {
  zqParagraph* paragraph;
  zqTextType type;
  const zqPGData* record;
  int32_t depth;
  bool followsHeading;  ///< directly
  bool isRoman = false;
};

/// Notes which headings have Roman numbers. "I." behind "H." is a letter.
void FindRomanNumbers(std::vector<RankedHeading>& headings) {
  std::map<zqTextType, char> letters;  // the last of each type
  for (RankedHeading& heading : headings) {
    const std::string_view word = heading.record != nullptr ? GetFirstWord(heading.record->m_text) : "";
    const bool isLetter = word.size() == 2 && IsLetteredNumber(word);
    char& before = letters[heading.type];
    heading.isRoman = IsRomanIdNumber(word) && !(isLetter && word[0] == before + 1);
    if (isLetter) before = word[0];
  }
}

/// "C-7.", and not a span of days or years.
bool IsDashedNumber(std::string_view word) {
  return word.ends_with('.') && word.find('-') != word.npos && CheckSecNum(word.substr(0, 1)) &&
         ConsistsOf(word.substr(1), "0123456789-.");
}

/// How many numbers the label of a heading has: 2 for "4.2" and "C-7."; 0 without a label. Of headings of one
/// size, those with letters stand below those with Roman numbers.
int32_t DepthOf(const RankedHeading& heading, bool belowRoman) {
  if (heading.record == nullptr) return 0;
  const std::string_view word = GetFirstWord(heading.record->m_text);
  if (heading.isRoman) return 1;
  if (IsLetteredNumber(word)) return belowRoman ? 2 : 1;
  if (!CheckSecNum(word) && !IsDashedNumber(word)) return 0;
  constexpr std::string_view kBetween = ".-";
  int32_t depth = 0;
  for (size_t i = 0; i < word.size(); ++i)
    depth += !IsOneOf(word[i], kBetween) && (i == 0 || IsOneOf(word[i - 1], kBetween));
  return depth;
}

/// Below numbers of more parts in larger letters, "1." counts steps. Where "2.4" is a little smaller than
/// "2.3" the two are level all the same.
void RankBySize(std::vector<RankedHeading>& headings) {
  constexpr float kSameSize = 0.5f;  // points
  const auto sizeOf = [](const RankedHeading& heading) {
    return heading.record != nullptr ? heading.record->m_font.vSize : 0;
  };
  std::map<std::pair<zqTextType, float>, int32_t> deepest;
  for (const RankedHeading& heading : headings) {
    int32_t& depth = deepest[{heading.type, sizeOf(heading)}];
    depth = std::max(depth, heading.depth);
  }
  for (RankedHeading& heading : headings) {
    const int32_t parts = heading.depth > 1 ? heading.depth : 0;
    auto larger = deepest.upper_bound({heading.type, sizeOf(heading) + kSameSize});
    for (; larger != deepest.end() && larger->first.first == heading.type; ++larger) {
      if (larger->second > parts) heading.depth = std::max(heading.depth, larger->second + 1);
    }
  }
}

/// Looks without numbers, and of one type by their size. One is above another when it comes first and is
/// larger or, above italics, bold, or stands directly above it and never below: a chapter above its
/// sections, which have text between them. A small line above a title is not. The first articles of a law
/// may stand before its first chapter. "Chapter 3" and "Article 12" may look alike, and are ranked apart.
void RankByPlace(std::vector<RankedHeading>& headings, const std::vector<bool>& unnumbered) {
  using Kind = std::pair<zqTitleLooks::Look, std::wstring>;  // with the word that counts
  struct Look {
    Kind look;
    zqTextType type;
    float size;
    zqFontStatType face;
    int32_t depth;
    std::map<size_t, int32_t> below{};  ///< how often a look follows it directly
    bool isNumbered = true;             ///< then the numbers tell its depth
  };
  constexpr float kClearlyLarger = 1;  // point
  constexpr int32_t kOften = 3;
  std::vector<Look> looks;             // in the order in which they come
  std::vector<size_t> places;          // of the headings
  const auto lookOf = [](const RankedHeading& heading) -> Kind {
    if (heading.record == nullptr) return {};
    const zqSeriesLabel label = SeriesLabelOf(*heading.record);
    return {zqTitleLooks::LookOf(*heading.record),
            label.FormOf() == zqSeriesLabel::kWithWord ? label.stem : L""};
  };
  std::map<Kind, int32_t> counts;
  for (const RankedHeading& heading : headings) ++counts[lookOf(heading)];
  for (const RankedHeading& heading : headings) {
    const zqPGData* const record = heading.record;
    const auto find = [&](const Kind& look) {
      return std::ranges::find_if(
          looks, [&](const Look& other) { return other.look == look && other.type == heading.type; });
    };
    Kind look = lookOf(heading);
    if (counts[look] == 1) look.second.clear();
    auto known = find(look);
    if (known == looks.end() && counts[look] <= 1)
      known = find({zqTitleLooks::WithoutCapitals(look.first), L""});
    const auto place = static_cast<size_t>(known - looks.begin());
    if (known == looks.end())
      looks.push_back({look, heading.type, record != nullptr ? record->m_font.vSize : 0,
                       record != nullptr ? GetFontType(record->m_font) : zqFontRegular, heading.depth});
    else
      known->depth = std::max(known->depth, heading.depth);
    if (heading.followsHeading && !places.empty()) ++looks[places.back()].below[place];
    looks[place].isNumbered &= !unnumbered[places.size()];
    places.push_back(place);
  }
  const auto standsAbove = [&looks](size_t above, size_t below, int32_t times) {
    const auto count = [&looks](size_t a, size_t b) {
      const auto found = looks[a].below.find(b);
      return found != looks[a].below.end() ? found->second : 0;
    };
    return count(above, below) >= std::max(times, kOften * count(below, above)) &&
           looks[above].size >= looks[below].size - kClearlyLarger;
  };
  constexpr int32_t kSome = 3;
  std::vector<size_t> order;  // of the looks
  for (size_t look = 0; look < looks.size(); ++look)
    order.insert(std::ranges::find_if(order, [&](size_t other) { return standsAbove(look, other, kSome); }),
                 look);
  for (auto look = order.begin(); look != order.end(); ++look) {
    Look& own = looks[*look];
    if (own.isNumbered) continue;
    for (auto other = order.begin(); other != look; ++other) {
      const Look& above = looks[*other];
      const bool isHeavier = above.face == zqFontBold && own.face == zqFontItalic && above.size >= own.size;
      if (above.type == own.type &&
          (above.size > own.size + kClearlyLarger || isHeavier || standsAbove(*other, *look, 1)))
        own.depth = std::max(own.depth, above.depth + 1);
    }
  }
  for (size_t i = 0; i < headings.size(); ++i) {
    if (unnumbered[i] && headings[i].record != nullptr) headings[i].depth = looks[places[i]].depth;
  }
}

/// Whether the second number is the next after the first.
bool CountsOn(const RankedHeading& heading, const RankedHeading& next) {
  const std::string_view a = GetFirstWord(heading.record->m_text), b = GetFirstWord(next.record->m_text);
  return a != b && (CompareNumberedIds(a, b) || IsNextLabel(a, b));
}

/// A heading without a number stands level with the numbered one before it that looks the same, and the first
/// with the one after it. Where some stand between numbers that count on, as between "5." and "6.", they are
/// parts of those chapters; a single one may be a chapter. What follows the last number, such as the
/// references, is one as well.
void RankUnnumbered(std::vector<RankedHeading>& headings) {
  constexpr int32_t kSome = 3;
  struct Look {
    std::vector<size_t> numbered{};
    int32_t chapter = INT32_MAX;
    int32_t between = 0;  ///< headings without a number
  };
  std::map<zqFontKey, Look> looks;
  const auto lookOf = [](const RankedHeading& heading) {
    return heading.record != nullptr ? FontKey(heading.record->m_font) : 0;
  };
  for (size_t i = 0; i < headings.size(); ++i) {
    if (headings[i].depth == 0) continue;
    Look& look = looks[lookOf(headings[i])];
    look.numbered.push_back(i);
    look.chapter = std::min(look.chapter, headings[i].depth);
  }
  for (auto& [font, look] : looks) {
    for (size_t i = 1; i < look.numbered.size(); ++i) {
      const size_t before = look.numbered[i - 1], after = look.numbered[i];
      if (!CountsOn(headings[before], headings[after])) continue;
      for (size_t at = before + 1; at < after; ++at) look.between += lookOf(headings[at]) == font;
    }
  }
  std::vector<bool> unnumbered(headings.size());
  for (size_t i = 0; i < headings.size(); ++i) {
    if (headings[i].depth != 0) continue;
    const auto look = looks.find(lookOf(headings[i]));
    if (look == looks.end()) {
      headings[i].depth = 1;
      unnumbered[i] = true;
      continue;
    }
    const auto& [numbered, chapter, between] = look->second;
    const auto after = std::ranges::upper_bound(numbered, i);
    if (after == numbered.end()) {
      headings[i].depth = chapter;
    } else if (after == numbered.begin()) {
      headings[i].depth = headings[*after].depth;
    } else {
      const RankedHeading& before = headings[*std::prev(after)];
      headings[i].depth = before.depth + (between >= kSome && CountsOn(before, headings[*after]));
    }
  }
  RankByPlace(headings, unnumbered);
}

/// Titles that run into their text stand below all that have lines of their own, unless they count with
/// those.
void RankHeadings(std::vector<RankedHeading>& headings) {
  std::set<zqFontKey> numbered;
  for (const RankedHeading& heading : headings) {
    if (heading.depth > 0 && !heading.record->m_runsIn) numbered.insert(FontKey(heading.record->m_font));
  }
  const auto isLowest = [&numbered](const RankedHeading& heading) {
    return heading.record != nullptr && heading.record->m_runsIn &&
           !numbered.contains(FontKey(heading.record->m_font));
  };
  std::vector<RankedHeading> others;
  std::ranges::remove_copy_if(headings, std::back_inserter(others), isLowest);
  RankBySize(others);
  RankUnnumbered(others);
  auto next = others.begin();
  for (RankedHeading& heading : headings) {
    if (isLowest(heading))
      heading.depth = INT32_MAX;
    else
      heading = *next++;
  }
}

/// What the document begins with names all of it when it is alone of its kind, none is larger, and titles
/// that look alike would be level with it, however little they lack. A single one may be the title below a
/// letterhead.
bool NamesDocument(const RankedHeading& first, const zqParagraphIndex& index,
                   const std::vector<RankedHeading>& headings) {
  const zqPGData* const title = index.RecordOf(*first.paragraph);
  if (title == nullptr || first.depth != 1 || HeadsPart(*title)) return false;
  std::set<zqTitleLooks::Look> level;
  bool hasParts = false;
  for (const RankedHeading& heading : headings) {
    const zqPGData* const other = index.RecordOf(*heading.paragraph);
    if (other == nullptr || other == title) continue;
    const zqTitleLooks::Look look = zqTitleLooks::LookOf(*other);
    if (other->m_font.vSize > title->m_font.vSize || look == zqTitleLooks::LookOf(*title)) return false;
    if (heading.type == first.type && heading.depth == first.depth) hasParts |= !level.insert(look).second;
  }
  return hasParts;
}

/// Who finds the way by headings takes a missing level for a missed heading. So the levels that occur are
/// numbered from 1: a heading stands one below the nearest before it that ranks higher, and headings of one
/// rank below the same one have the same level. The look of a title that was known by its place says nothing
/// of other headings.
void CloseLevelGaps(const zqParagraphIndex& index, const zqPGData* title, zqCSO& document) {
  std::vector<RankedHeading> headings;
  bool followsHeading = false, beginsWithText = false;
  for (zqCSO* object : zqCollect(document, zqTypeParagraph | zqAnyDiagram)) {
    if (object->IsOfType(zqAnyDiagram)) {
      const zqCSO* const holder = object->GetMy(zqTypeParagraph);
      followsHeading = followsHeading && holder != nullptr;  // a logo that runs, or one in the heading
      continue;
    }
    auto* const paragraph = static_cast<zqParagraph*>(object);
    const zqTextType type = paragraph->Type();
    if (IsRunningHeadOrFoot(paragraph)) continue;
    const bool isHeading = type >= zqTextHeading1 && type <= zqTextHeading6;
    const bool follows = std::exchange(followsHeading, isHeading);
    const zqPGData* record = index.RecordOf(*paragraph);
    // A letterhead may have a motto.
    beginsWithText |=
        headings.empty() && !isHeading && record != nullptr && LineCount(*record) > 1 && IsStatement(*record);
    if (!isHeading) continue;
    if (record == title) record = nullptr;
    headings.push_back({paragraph, type, record, 0, follows});
  }
  FindRomanNumbers(headings);
  std::set<zqTextType> roman;
  for (const RankedHeading& heading : headings) {
    if (heading.isRoman) roman.insert(heading.type);
  }
  for (RankedHeading& heading : headings) heading.depth = DepthOf(heading, roman.contains(heading.type));
  RankHeadings(headings);
  std::vector<zqHeadingInPlace> places;
  for (const RankedHeading& heading : headings) {
    if (const zqPGData* const record = index.RecordOf(*heading.paragraph))
      places.push_back({record, heading.followsHeading});
  }
  const auto slideTitles = FindSlideTitles(index, *document.GetRect(zqPathOwn), places);
  using Rank = std::pair<zqTextType, int32_t>;
  std::vector<Rank> open;  // the heading and those that it stands below, highest first
  for (const RankedHeading& heading : headings) {
    const bool isHighest =
        slideTitles.contains(index.RecordOf(*heading.paragraph)) ||
        (!beginsWithText && &heading == &headings.front() && NamesDocument(heading, index, headings));
    const Rank rank = isHighest ? Rank{} : Rank{heading.type, heading.depth};
    while (!open.empty() && open.back() >= rank) open.pop_back();
    open.push_back(rank);
    const auto level = static_cast<int32_t>(open.size());
    heading.paragraph->SetType(
        static_cast<zqTextType>(std::min<int32_t>(zqTextHeading + level, zqTextHeading6)), true);
  }
}

/// Whether two lines of one size may belong to one heading. A title may name a book in italics; among smaller
/// headings another face is another rank, unless the faces change within a line.
bool MayShareHeading(const zqFontData& a, const zqFontData& b) {
  constexpr int32_t kWholeLine = 100;  // percent of the characters
  return a.fontIndex == b.fontIndex || std::min(a.count, b.count) < kWholeLine ||
         (a.vSize >= kTitleSize && GetFontType(a) == GetFontType(b));
}

/// "Appendix C. Charts" and "Appendix D. Forms".
bool AreOfOneSeries(const zqPGData& a, const zqPGData& b) {
  const zqSeriesLabel label = SeriesLabelOf(a), next = SeriesLabelOf(b);
  return !label.count.empty() && !next.count.empty() && label.stem == next.stem;
}

/// "Ferries" below "4 Rules for Boats and", a full line, begins where that text does behind its number.
/// However far apart the lines of such a title stand, nothing else begins there.
bool HangsBelow(const zqPGData& above, const zqPGData& line) {
  constexpr int32_t kReachInLines = 3;
  const zqRect number = above.AsRead(), rest = line.AsRead();
  const int32_t indent = rest.left - number.left, height = LineHeight(above), gap = rest.top - number.bottom;
  return above.m_lastLineFull && !CountingLabelOf(above).count.empty() && 2 * indent > height &&
         indent < kReachInLines * height && gap > 0 && gap < kReachInLines * height;
}

/// "Rules &" or "Standard 7-": no title ends there.
bool EndsOpen(const zqPGData& title) {
  constexpr std::wstring_view kDashes = L"-\u2010\u2013\u2014", kBlanks = L" \u00A0";
  const zqTmpStr<wchar_t> text = Trimmed(title.m_unicode.Get());
  const std::wstring_view words = View(text);
  return words.ends_with(L'&') ||
         (words.size() > 1 && IsOneOf(words.back(), kDashes) && !IsOneOf(words[words.size() - 2], kBlanks));
}

/// Whether a line goes on with the heading above it. A title and its subtitle are two headings, and so are
/// those of columns side by side, and two questions.
bool GoesOnWith(const zqPGData& above, const zqPGData& line, bool isLabelled) {
  constexpr float kRounding = 0.05f;  // points
  if (IsNameBelowNumber(above, line)) return true;
  if (isLabelled || above.m_page != line.m_page || above.m_writingMode != line.m_writingMode ||
      AreOfOneSeries(above, line))
    return false;
  const bool vertical = line.m_writingMode == zqWriteTbRl;
  const zqRect &a = above.m_rect, &b = line.m_rect;
  const int32_t gap = vertical ? a.left - b.right : b.top - a.bottom;
  const int32_t aside = vertical ? std::max(a.top, b.top) - std::min(a.bottom, b.bottom)
                                 : std::max(a.left, b.left) - std::min(a.right, b.right);
  const auto isWithin = [&](int32_t lines) {
    return std::max(std::abs(gap), aside) * zqPointsPerInch < lines * line.m_font.vSize * zqUnitsPerInch;
  };
  if (aside < 0 && gap > 0 && EndsOpen(above) && isWithin(2)) return true;
  if (std::abs(above.m_font.vSize - line.m_font.vSize) > kRounding ||
      !MayShareHeading(above.m_font, line.m_font))
    return false;
  return HangsBelow(above, line) || (!line.m_isSetApart && isWithin(1) &&
                                     !IsOneOf(*Trimmed(above.m_unicode.Get()).LastChar(), L"?\uFF1F\u061F"));
}

/// Makes the paragraphs that the outline names headings, in the order of the document, each with its further
/// lines.
class HeadingMaker {
 public:
  HeadingMaker(const zqParagraphIndex& index, zqCSO& document)
      : m_index(index), m_objects(zqAllKids(document)) {
    for (size_t i = 0; i < m_objects.size(); ++i) {
      if (const zqPGData* record = index.RecordOf(*m_objects[i])) m_places.emplace(record, i);
    }
  }

  int16_t Make(const zqDblList& headings) {
    std::vector<Heading> found;
    Collect(headings, found);
    std::ranges::stable_sort(found, {}, &Heading::place);
    return MakeAll(found) ? zqStatusOK : zqStatusNoMemory;
  }
  const std::unordered_set<const zqCSO*>& Made() const { return m_made; }

 private:
  struct Heading {
    const zqDocStructData* entry;
    size_t place;
  };

  /// The contents may put a heading below one that does not stand before it: the document's order counts.
  /// What stands in a list, say, has no place.
  void Collect(const zqDblList& headings, std::vector<Heading>& found) {
    for (const zqDocStructData* entry = FirstEntry(headings); entry != nullptr; entry = NextEntry(entry)) {
      if (const auto place = m_places.find(entry->m_pgData); place != m_places.end())
        found.push_back({entry, place->second});
      m_headings.insert({entry->m_pgData, entry->m_number});
      Collect(*entry, found);
    }
  }

  bool MakeAll(const std::vector<Heading>& headings) {
    for (const auto& [heading, place] : headings) {
      if (place < m_next) continue;
      const auto number = m_places.find(heading->m_number);
      const bool numbered =
          number != m_places.end() && number->second + 1 == place && number->second >= m_next;
      m_next = numbered ? number->second : place;
      if (numbered && !PutInFront()) return false;
      const zqPGData& record = *heading->m_pgData;
      if (m_lastLine != nullptr && m_next == m_afterHeading &&
          GoesOnWith(*m_lastLine, record, heading->m_label.length() != 0)) {
        if (!AddLine()) return false;
      } else {
        m_heading = static_cast<zqParagraph*>(m_objects[m_next++]);
        m_heading->SetType(HeadingType(record.m_font.vSize), true);
        m_made.insert(m_heading);
      }
      m_lastLine = &record;
      if (!AddWordlessLine()) return false;
      m_afterHeading = m_next;
    }
    return true;
  }

  /// The next object's text goes in front of that behind it.
  bool PutInFront() {
    zqCSO *const number = m_objects[m_next++], &name = *m_objects[m_next];
    return zqMoveKids(name, *number) && zqMoveKids(*number, name) && zqCSO::Delete(number, false);
  }

  bool AddLine() {
    auto& line = static_cast<zqParagraph&>(*m_objects[m_next++]);
    if (!zqMoveKids(line, *m_heading)) return false;
    m_heading->SetSpaceAfter(line.m_spaceAfter, true);
    m_heading->m_lineCount += line.m_lineCount;
    return zqCSO::Delete(&line, false);
  }

  /// A number or an "&" that goes on with the line above it; null when there is none.
  const zqPGData* WordlessLineAt(size_t place, const zqPGData& above) const {
    const zqPGData* const line = place < m_objects.size() ? m_index.RecordOf(*m_objects[place]) : nullptr;
    if (line == nullptr || m_headings.contains(line) || !GoesOnWith(above, *line, false)) return nullptr;
    const zqTmpStr<wchar_t> text = line->m_unicode.Get();
    const auto isSaid = [](wchar_t c) { return IsPlainDigit(c) || c == L'&'; };
    return !HasLongWord(View(text)) && std::ranges::any_of(View(text), isSaid) ? line : nullptr;
  }

  /// "&" between two lines of a title, or the year below them. Alone it would be no heading. Several are
  /// values, such as the dates of a life.
  bool AddWordlessLine() {
    const zqPGData* const line = WordlessLineAt(m_next, *m_lastLine);
    if (line == nullptr || WordlessLineAt(m_next + 1, *line) != nullptr) return true;
    m_lastLine = line;
    return AddLine();
  }

  const zqParagraphIndex& m_index;
  const std::vector<zqCSO*> m_objects;
  std::unordered_map<const zqPGData*, size_t> m_places;
  std::unordered_set<const zqPGData*> m_headings;  ///< with their numbers, which may stand alone
  std::unordered_set<const zqCSO*> m_made;
  size_t m_next = 0;
  zqParagraph* m_heading = nullptr;      // the last
  const zqPGData* m_lastLine = nullptr;  // of it
  size_t m_afterHeading = 0;
};

/// Each heading opens a section, which reaches up to the next one of its level or above.
int16_t MakeSections(const std::unordered_set<const zqCSO*>& headings, zqCSO& document) {
  constexpr size_t kObjectsPerPing = 200;
  std::vector<std::pair<zqTextType, zqCSO*>> open;  // with the levels of their headings
  size_t count = 0;
  for (zqCSO* const object : zqAllKids(document)) {
    if (++count % kObjectsPerPing == 0 && !zqKS::Ping()) return zqStatusCancelled;
    if (headings.contains(object)) {
      const zqTextType level = static_cast<const zqParagraph*>(object)->Type();
      while (!open.empty() && open.back().first >= level) open.pop_back();
      zqCSO& parent = open.empty() ? document : *open.back().second;
      zqCSO* const section = zqPlace(zqNewContainer(open.empty() ? "Part" : "Sect"), parent, &zqCSO::Append);
      if (section == nullptr) return zqStatusNoMemory;
      open.emplace_back(level, section);
    }
    if (!open.empty() && !open.back().second->Append(object)) return zqStatusNoMemory;
  }
  return zqStatusOK;
}

bool IsField(zqCSO* object) { return zqIsTagged(*object, "Form"); }

/// Below 0 for a field above the title in which it is read, above 0 for one below it, and 0 for one in its
/// lines.
int32_t SideOf(const zqCSO& field, zqCSO& title) {
  const zqCSO* const widget = field.FirstKid(true);
  const zqRect& words = title.m_visRect;
  if (widget == nullptr || !widget->m_visRect.IsValid() || !words.IsValid()) return 0;
  const zqEdges edges = title.Edges();
  const int32_t middle = edges.Middle(widget->m_visRect);
  return (middle > edges.After(words)) - (middle < edges.Before(words));
}

}  // namespace

bool HoldsOnlyItems(zqCSO& object) {
  return zqIsTagged(object, "L") || zqIsTagged(object, "TOC") || zqIsTagged(object, "TOCI");
}

void DropEmptyContainers(zqCSO& document) {
  std::vector<zqCSO*> containers = zqCollect(document, zqTypeContainer);
  std::reverse(containers.begin(), containers.end());  // inner ones first
  for (zqCSO* container : containers) {
    const bool isNewSection = zqIsTagged(*container, "Sect") && (container->m_flags & VylNodeLoaded) == 0;
    if (!isNewSection && !zqIsTagged(*container, "Caption")) continue;
    const std::vector<zqCSO*> kids = zqAllKids(*container);
    if (std::all_of(kids.begin(), kids.end(), IsRunningHeadOrFoot)) zqDissolve(container, false);
  }
}

void PartFieldsFromTitles(const zqParagraphIndex& index, zqCSO& document) {
  for (zqCSO* title : zqCollect(document, zqTypeParagraph)) {
    const std::vector<zqCSO*> kids = zqAllKids(*title);
    const auto words = std::ranges::find_if_not(kids, IsField);
    if (!IsHeading(title) || words == kids.end()) continue;
    const auto end = std::find_if_not(kids.rbegin(), kids.rend(), IsField).base();
    std::vector<zqCSO*> before(kids.begin(), words), after;
    // Between the number and the words stands what is above or below both.
    const zqPGData* const record = index.RecordOf(*title);
    const std::string_view number = record != nullptr ? GetFirstWord(record->m_text) : "";
    if (!number.empty() && IsPlainDigit(static_cast<uint8_t>(number[0]))) {
      for (auto kid = words + 1; kid < end && IsField(*kid); ++kid)
        if (const int32_t side = SideOf(**kid, *title); side != 0)
          (side < 0 ? before : after).push_back(*kid);
    }
    after.insert(after.end(), end, kids.end());

    zqCSO* const section = title->Parent();
    const bool opens =
        title->Prev() == nullptr && (zqIsTagged(*section, "Sect") || zqIsTagged(*section, "Part"));
    for (zqCSO* field : before) (opens ? section : title)->InsertBefore(field);
    for (auto field = after.rbegin(); field != after.rend(); ++field) title->InsertAfter(*field);
  }
}

void PlaceAsides(zqCSO& document) {
  for (auto* aside : zqCollect<zqParagraph>(document, zqTypeParagraph)) {
    if (!aside->m_isAside || aside->Next() == nullptr) continue;
    zqCSO* at = aside;
    while (IsHeading(at->Prev())) {
      at = at->Prev();
      if (at->Prev() == nullptr && at->Parent() != &document) at = at->Parent();
    }
    if (at != aside) at->InsertBefore(aside);
  }
}

int16_t PlaceUnderStruct(const zqParagraphIndex& index, const zqDblList& headings, zqCSO& document) {
  const zqDocStructData* const first = FirstEntry(headings);
  const bool isTitle = first != nullptr && first->m_confidence == zqHeadingByPlace;
  HeadingMaker maker(index, document);
  if (const int16_t status = maker.Make(headings); status != zqStatusOK) return status;
  CloseLevelGaps(index, isTitle ? first->m_pgData : nullptr, document);
  return MakeSections(maker.Made(), document);
}
