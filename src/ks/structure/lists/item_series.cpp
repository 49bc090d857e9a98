#include "ks/structure/lists/item_series.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/steps.h"
#include "model/paragraph.h"

namespace {

constexpr size_t kNone = SIZE_MAX;

/// All paragraphs that begin with a label that counts: of a series, a page may have taken some for items
/// only.
zqListedItems FindCounted(const zqDocSurvey& doc) {
  const zqParagraphIndex& index = doc.index;
  zqListedItems counted;
  for (uint32_t slot = 1; slot < index.NumSlots(); ++slot) {
    const zqPGData* const record = index.CurrPGData(slot);
    if (record == nullptr || (record->m_type != zqTextListItem && record->m_type != zqTextBody) ||
        index.IsInContents(slot))
      continue;
    zqListedItem item = zqItemOf(doc, slot);
    if (item.IsFarEast() && CountOfLabel(item.Count()).empty()) {
      const zqSeriesLabel label = SeriesLabelOf(*record);  // "3 旅行"
      if (label.FormOf() == zqSeriesLabel::kPlain && !label.count.empty()) item.counted = label.count + '.';
    }
    if (!CountOfLabel(item.Count()).empty() || !item.firstInside.empty()) counted.push_back(std::move(item));
  }
  return counted;
}

bool HoldsBefore(const zqListedItem& outer, const zqListedItem& item) {
  return outer.Left() < item.Left() && std::ranges::any_of(outer.firstInside, [&](const std::string& label) {
           return IsNextLabel(label, item.Count());
         });
}

/// What one counts on from, or has the one before it on its line; kNone where there is nothing.
size_t FindBefore(const zqDocSurvey& doc, const zqListedItems& counted, size_t index) {
  constexpr size_t kExamined = 200;
  constexpr int32_t kAligned = 50;  // units
  const zqListedItem& item = counted[index];
  const int32_t left = item.Left();
  if (IsFirstLabel(item.Count())) return kNone;
  size_t similar = kNone;  // in another face
  for (size_t i = index; i-- > 0 && index - i <= kExamined;) {
    const zqListedItem& other = counted[i];
    if (HoldsBefore(other, item)) return i;
    const bool below = other.record->m_page == item.record->m_page && other.Place().right > left;
    if (below && std::abs(other.Left() - left) > kAligned) continue;
    const bool sameFont = FontKey(other.Font()) == FontKey(item.Font());
    if (other.Count() == item.Count() && sameFont) break;  // of another series
    if (!zqCountsOn(doc, other, item)) continue;
    if (sameFont) return i;
    if (similar == kNone) similar = i;
  }
  return similar;
}

}  // namespace

zqItemSeries::zqItemSeries(zqDocSurvey& doc, zqHeadingCandidates& headings) {
  const zqListedItems counted = FindCounted(doc);
  for (size_t i = 0; i < counted.size(); ++i) {
    const size_t before = FindBefore(doc, counted, i);
    const bool inside = before != kNone && HoldsBefore(counted[before], counted[i]);
    size_t place = before != kNone && !inside ? m_places[counted[before].slot] : m_series.size();
    if (place == m_series.size() || m_series[place].slots.back() != counted[before].slot) {
      place = m_series.size();
      m_series.push_back({.beginsIn = inside ? counted[before].slot : 0});
    }
    m_series[place].slots.push_back(counted[i].slot);
    m_places[counted[i].slot] = place;
  }
  for (auto series = m_series.rbegin(); series != m_series.rend(); ++series) {  // the inner ones first
    if (series->slots.size() > 1 || series->beginsIn != 0) series->role = FindRole(doc, series->slots);
  }
  for (Series& series : m_series) {
    if (series.role == kAlone && series.beginsIn != 0 && RoleOf(series.beginsIn) == kItems)
      series.role = kItems;
    if (series.role == kTitles) AddTitlesOfSeries(doc, series.slots, headings);
    if (series.role == kItems)
      for (const uint32_t slot : series.slots) doc.headings.erase(slot);
  }
}

zqItemSeries::Role zqItemSeries::FindRole(const zqDocSurvey& doc, const std::vector<uint32_t>& slots) const {
  constexpr int32_t kLongText = 6;  // paragraphs
  size_t titles = 0, items = 0, followed = 0, texts = 0, longTexts = 0;
  for (size_t i = 0; i < slots.size(); ++i) {
    titles += doc.headings.contains(slots[i]);
    items += doc.index.CurrPGData(slots[i])->m_type == zqTextListItem;
    if (i + 1 == slots.size()) break;  // what follows the last need not belong to it
    int32_t count = 0;
    for (uint32_t slot = doc.index.NextSlot(slots[i]); slot < slots[i + 1]; slot = doc.index.NextSlot(slot))
      count += doc.index.CurrPGData(slot)->m_type != zqTextListItem;
    longTexts += count > kLongText;
    const zqParagraph* const own = doc.index.ParagraphOf(slots[i]);
    const zqCSO* const below = own != nullptr ? own->Next() : nullptr;
    if (below == doc.index.ParagraphOf(slots[i + 1])) continue;
    ++followed;
    texts += below != nullptr && (!below->IsOfType(zqTypeParagraph) ||
                                  static_cast<const zqParagraph*>(below)->Type() != zqTextListItem);
  }
  const size_t gaps = slots.size() - 1;
  if ((2 * titles > slots.size() && 2 * followed >= gaps) || HeadTexts(doc, slots)) return kTitles;
  // "B. Models" is one in papers, though it is set as their text.
  const bool lettered =
      IsLetteredNumber(GetFirstWord(doc.index.CurrPGData(slots[0])->m_text)) && 2 * texts > gaps;
  if (lettered || 2 * longTexts > gaps) return kSections;
  return 2 * items >= slots.size() ? kItems : kAlone;
}

/// Whether lines of a few words have texts of their own below them, though they are set like those. The text
/// of an item stands further in than its label, or is a remark in italics, and small letters count items
/// only.
bool zqItemSeries::HeadTexts(const zqDocSurvey& doc, const std::vector<uint32_t>& slots) const {
  constexpr int32_t kAligned = 10;  // units
  const zqPGData& first = *doc.index.CurrPGData(slots[0]);
  const std::string label(zqItemOf(doc, slots[0]).Count());
  if (std::ranges::any_of(CountOfLabel(label), [](char c) { return c >= 'a'; }) ||
      (SeriesLabelOf(first).IsLetter() && !doc.series.GoesOn(first)) ||
      !std::ranges::all_of(slots,
                           [&](uint32_t slot) { return ReadsAsCountedTitle(*doc.index.CurrPGData(slot)); }))
    return false;
  size_t texts = 0;
  for (size_t i = 0; i + 1 < slots.size(); ++i) {
    const zqPGData& title = *doc.index.CurrPGData(slots[i]);
    const uint32_t next = doc.index.NextSlot(slots[i]);
    const zqPGData& below = *doc.index.CurrPGData(next);
    const bool isTitle = RoleOf(next) == kTitles;
    if (next == slots[i + 1] || (!isTitle && (below.m_type == zqTextListItem || doc.headings.contains(next))))
      return false;
    const bool isRemark = IsItalicFont(below.m_font) && !IsItalicFont(title.m_font);
    texts += isTitle || (!isRemark && !doc.index.IsAboveDiagram(slots[i]) &&
                         ((title.m_isSetApart && !below.m_isSetApart) ||
                          below.AsRead().left < zqItemOf(doc, slots[i]).Left() + kAligned));
  }
  return texts > 0 && 2 * texts + 1 >= slots.size();
}

zqItemSeries::Role zqItemSeries::RoleOf(uint32_t slot) const {
  const auto place = m_places.find(slot);
  return place != m_places.end() ? m_series[place->second].role : kAlone;
}

bool zqItemSeries::BeginsInside(uint32_t slot) const {
  const auto place = m_places.find(slot);
  const uint32_t outer = place != m_places.end() ? m_series[place->second].beginsIn : 0;
  const Role role = RoleOf(outer);
  return outer != 0 && role != kSections && role != kTitles;
}

bool zqItemSeries::AreMostly(uint32_t slot, const std::set<uint32_t>& listed) const {
  const auto place = m_places.find(slot);
  if (place == m_places.end()) return false;
  const std::vector<uint32_t>& slots = m_series[place->second].slots;
  return 2 * std::ranges::count_if(slots, [&](uint32_t s) { return listed.contains(s); }) >=
         std::ssize(slots);
}
