#include "ks/structure/sections/sections.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/ks.h"
#include "foundation/list_labels.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/headings/numbering.h"
#include "ks/structure/outline_entries.h"
#include "ks/structure/sections/heading_levels.h"
#include "model/paragraph.h"

namespace {

bool IsRunningHeadOrFoot(const zqCSO* object) {
  return object->m_type == zqTypeParagraph && static_cast<const zqParagraph*>(object)->IsRunning();
}

constexpr float kTitleSize = 21;  // points

/// Whether two lines of one size may belong to one heading. A title may name a book in italics; among smaller
/// headings another face is another rank, unless the faces change within a line.
bool MayShareHeading(const zqFontData& a, const zqFontData& b) {
  constexpr int32_t kWholeLine = 100;  // percent of the characters
  return a.fontIndex == b.fontIndex || std::min(a.count, b.count) < kWholeLine ||
         (a.vSize >= kTitleSize && GetFontType(a) == GetFontType(b));
}

/// "9.30" or "09:30-10:00 Opening".
bool BeginsWithTime(const zqPGData& title) {
  constexpr size_t kMostDigits = 2, kMinutes = 2;
  const zqTmpStr<wchar_t> text = Trimmed(title.m_unicode.Get());
  const auto digitsFrom = [words = View(text)](size_t at) {
    return std::min(words.find_first_not_of(L"0123456789", at), words.size()) - at;
  };
  const size_t hour = digitsFrom(0);
  return hour > 0 && hour <= kMostDigits && hour < View(text).size() && IsOneOf(View(text)[hour], L".:h") &&
         digitsFrom(hour + 1) == kMinutes;
}

/// "Appendix C. Charts" and "Appendix D. Forms", or "TITLE III" and "Art. 9", or what begins at 9.30 and at
/// 10.00.
bool AreCounted(const zqPGData& a, const zqPGData& b) {
  const zqSeriesLabel label = SeriesLabelOf(a), next = SeriesLabelOf(b);
  return (!label.count.empty() && !next.count.empty()) || (BeginsWithTime(a) && BeginsWithTime(b));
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
      AreCounted(above, line))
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
  return HangsBelow(above, line) || (!line.m_isSetApart && isWithin(1) && !IsQuestion(above));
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
        m_heading->SetType(zqTextHeading1, true);  // its level is known when all are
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
  SetHeadingLevels(index, isTitle ? first->m_pgData : nullptr, document);
  return MakeSections(maker.Made(), document);
}
