#include "ks/cleanup/pagination/running_texts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/caption_labels.h"
#include "foundation/list_labels.h"
#include "ks/cleanup/pagination/doc_data.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/cleanup/pagination/running_words.h"
#include "ks/common/directions.h"
#include "ks/common/edge_rows.h"
#include "ks/common/line_count.h"
#include "ks/common/slides.h"
#include "ks/common/texts.h"
#include "model/cso.h"

namespace {

constexpr int32_t kSamePitch = zqUnitsPerInch / 60;
constexpr int32_t kPartOfPage = 5;  // that a head or foot keeps to

zqWritingMode ModeOf(const zqPGData& record) {
  const zqWritingMode mode = zqCSO::CalcEffectiveWritingMode(record.m_writingMode, record.m_orientation);
  return zqEdges::IsDirected(mode) ? mode : zqWriteLrTb;
}

std::string FirstWord(const zqPGData& record) {
  const zqTmpStr<char> text = Trimmed(record.m_text);
  return std::string(View(text).substr(0, View(text).find(' ')));
}

}  // namespace

void zqRunningTexts::Add(zqPGData& record, bool isArtifact) {
  if (record.m_page < 0 || static_cast<size_t>(record.m_page) >= m_pages.size() || !record.m_rect.IsValid())
    return;
  zqRunningWords words(record);
  Text text;
  text.record = &record;
  text.inOrder = std::hash<std::wstring>()(words.letters);
  std::ranges::sort(words.letters);
  text.words = std::hash<std::wstring>()(words.letters);
  text.letters = words.letters.size();
  text.numbers = words.numbers;
  text.beginsWithNumber = words.beginsWithNumber;
  text.isArtifact = isArtifact;
  m_pages[static_cast<size_t>(record.m_page)].texts.push_back(std::move(text));
}

void zqRunningTexts::AddTable(const zqTblData& table) {
  if (table.m_page >= 0 && static_cast<size_t>(table.m_page) < m_pages.size())
    m_pages[static_cast<size_t>(table.m_page)].tables.push_back(table.m_rect);
}

void zqRunningTexts::AddFigure(const zqDgmData& figure) {
  if (figure.m_page >= 0 && static_cast<size_t>(figure.m_page) < m_pages.size())
    m_pages[static_cast<size_t>(figure.m_page)].hasFigures = true;
}

std::vector<zqPGData*> zqRunningTexts::Find() {
  zqRect all;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) all.Enclose(text.record->m_rect);
    if (!page.texts.empty()) std::ranges::for_each(page.tables, [&](const zqRect& r) { all.Enclose(r); });
  }
  if (!all.IsValid()) return {};
  m_left = all.left;
  m_width = all.right;
  m_height = all.bottom;
  for (Page& page : m_pages) Arrange(page);
  m_start = m_height;
  for (const Page& page : m_pages) {
    // The pages of a sheet may have nothing but their foot beside the table.
    if (!page.texts.empty()) m_start = std::min(m_start, page.tableStart);
    for (const Text& text : page.texts) {
      if (!text.isTurned) m_start = std::min(m_start, text.place.start);
    }
  }
  m_depth = (m_height - m_start) / kPartOfPage;
  for (Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (IsWithin(page, text)) page.lettersWithin += text.letters;
    }
  }
  MeasureBody();
  FindRecurring();
  FindShifted();
  FindSideBars();
  FindStamps();
  FindSingles();
  KeepFirstNames();
  KeepFeetOnce();
  FindMarksOfDrawings();
  std::vector<zqPGData*> found;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (text.side != kNoSide) found.push_back(text.record);
    }
  }
  return found;
}

void zqRunningTexts::Arrange(Page& page) const {
  // By lines, as a long note may run along the side of a page that has little else.
  std::map<zqWritingMode, int32_t> lines;
  for (const Text& text : page.texts) lines[ModeOf(*text.record)] += std::max(LineCount(*text.record), 1);
  if (lines.empty()) return;
  const zqWritingMode usual =
      std::ranges::max_element(lines, {}, [](const auto& mode) { return mode.second; })->first;
  const zqEdges edges(usual, true, m_width, m_height);
  for (Text& text : page.texts) {
    const zqRect& rect = text.record->m_rect;
    text.place = {edges.Before(rect), edges.After(rect)};
    text.along = {edges.Start(rect), edges.End(rect)};
    text.lastBaseline = edges.After(zqDocData::EffectiveRect(*text.record));
    text.isTurned = IsModeOfRows(ModeOf(*text.record)) != IsModeOfRows(usual);
    const zqEdges own(ModeOf(*text.record), true, m_width, m_height);
    text.before = own.Before(rect);
    text.start = own.Start(rect);
    if (!text.isTurned) page.end = std::max(page.end, text.place.end);
  }
  for (const zqRect& table : page.tables) {
    const zqSegm& place = page.tablePlaces.emplace_back(edges.Before(table), edges.After(table));
    page.tableStart = std::min(page.tableStart, place.start);
    page.end = std::max(page.end, place.end);
  }
  std::ranges::stable_sort(page.texts, {}, [](const Text& text) { return text.place.start; });
  for (Text& text : page.texts) {
    page.byWords.push_back(&text);
    page.letters += text.letters;
  }
  std::ranges::stable_sort(page.byWords, {},
                           [](const Text* text) { return std::pair(text->words, text->before); });
}

/// Whether two texts stand at the same place of their sheets, as heads do though a table is turned below one.
bool zqRunningTexts::StandAlike(const Text& text, const Text& other) {
  const auto areClose = [](int32_t a, int32_t b) { return std::abs(int64_t{a} - b) <= kSamePlace; };
  if (!areClose(text.before, other.before)) return false;
  if (text.isTurned != other.isTurned) return ModeOf(*text.record) == ModeOf(*other.record);
  return !text.isTurned || areClose(text.start, other.start);
}

/// On left pages a head has its parts the other way round, the section and then the chapter, and its place is
/// that of the right page in a mirror. In a title the order has a meaning: a timetable tells the way back.
bool zqRunningTexts::AreInOrder(const Text& text, const Text& other) const {
  const int64_t middles = int64_t{segm::LowMiddle(text.along)} + segm::LowMiddle(other.along);
  return text.inOrder == other.inOrder || (LineCount(*text.record) <= kMostLines &&
                                           std::abs(middles - m_left - m_width) <= m_width / kPartOfPage);
}

bool zqRunningTexts::AreClose(const zqSegm& a, const zqSegm& b) {
  return std::abs(int64_t{a.start} - b.start) <= kSamePlace;
}

bool zqRunningTexts::IsCaption(const Text& text) {
  return CaptionOf(View(Trimmed(text.record->m_unicode.Get()))) != zqCaptionOf::kNothing;
}

/// Several charts may have the same source, and each is told with its own.
bool zqRunningTexts::IsSourceOf(const Page& page, const Text& text) {
  return (page.hasFigures || !page.tables.empty()) &&
         zqNamesSource(View(Trimmed(text.record->m_unicode.Get())));
}

bool zqRunningTexts::IsBelowTable(const Page& page, const Text& text) {
  return std::ranges::any_of(page.tablePlaces,
                             [&](const zqSegm& table) { return table.end <= text.place.start; });
}

/// Whether so many pages are most of the document, which is no short one.
bool zqRunningTexts::AreMost(size_t pages) const {
  return m_pages.size() >= kFewPages && 3 * pages >= 2 * m_pages.size();
}

bool zqRunningTexts::IsInBand(const Page& page, const Text& text, Side side) const {
  return side == kHead ? text.place.end <= m_start + m_depth : text.place.start >= page.end - m_depth;
}

bool zqRunningTexts::IsWithin(const Page& page, const Text& text) const {
  const bool atSide = text.isTurned && (text.along.end <= m_width / kPartOfPage ||
                                        text.along.start >= m_width - m_width / kPartOfPage);
  return !atSide && !IsInBand(page, text, kHead) && !IsInBand(page, text, kFoot);
}

/// By the text between the heads and feet: on slides of pictures most letters may stand in the titles.
/// Where all that stands between the heads and feet are tables, each text counts once: heads recur.
void zqRunningTexts::MeasureBody() {
  std::map<std::pair<int32_t, bool>, size_t> within, all;
  std::set<size_t> counted;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (text.isArtifact) continue;
      const zqFontData& font = text.record->m_font;
      const std::pair look(zqClampCoord(std::round(10.0 * font.vSize)), IsBoldName(View(font.name)));
      if (counted.insert(text.words).second) all[look] += text.letters;
      if (IsWithin(page, text)) within[look] += text.letters;
    }
  }
  const auto& looks = within.empty() ? all : within;
  if (looks.empty()) return;
  const auto usual = std::ranges::max_element(looks, {}, [](const auto& look) { return look.second; });
  m_bodySize = static_cast<float>(usual->first.first) / 10;
  m_bodyIsBold = usual->first.second;
}

bool zqRunningTexts::HasLargeType(const Text& text) const {
  return text.record->m_font.vSize > 1.2f * m_bodySize;
}

/// As a title is.
bool zqRunningTexts::IsLarge(const Text& text) const { return HasLargeType(text) && text.letters > 0; }

bool zqRunningTexts::IsSetAsHeading(const Text& text) const {
  const zqFontData& font = text.record->m_font;
  return font.vSize > 1.05f * m_bodySize ||
         (font.vSize > 0.95f * m_bodySize && !m_bodyIsBold && IsBoldName(View(font.name)));
}

/// The rows of a page from its head to its foot, as far as the frames of its paragraphs tell. A table is one.
std::vector<zqSegm> zqRunningTexts::RowsOf(const Page& page, const std::function<bool(const Text&)>& counts) {
  std::vector<zqSegm> lines = page.tablePlaces, rows;
  for (const Text& text : page.texts) {
    if (text.isTurned || !counts(text)) continue;
    const int32_t whole = segm::Length(text.place), count = std::max(LineCount(*text.record), 1);
    const double size = double{text.record->m_font.vSize} * zqUnitsPerInch / zqPointsPerInch;
    const int32_t height = count > 1 ? std::min(whole / count, zqClampCoord(size)) : whole;
    for (int32_t i = 0; i < count; ++i) {
      const int32_t start = text.place.start + zqScaled(whole - height, i, count - 1);
      lines.emplace_back(start, start + height);
    }
  }
  std::ranges::sort(lines, {}, &zqSegm::start);
  for (const zqSegm& line : lines) {
    if (rows.empty() || rows.back().end <= line.start) {
      rows.push_back(line);
    } else {
      rows.back().end = std::max(rows.back().end, line.end);
    }
  }
  return rows;
}

/// Whether a text at the head or foot keeps away from what follows it inwards. The rows begin at that edge.
bool zqRunningTexts::KeepsAway(const Text& text, const std::vector<zqSegm>& rows) const {
  auto row = std::ranges::find_if(rows, [&](const zqSegm& place) { return segm::Covers(place, text.place); });
  // Lines whose frames touch are one row. Where that is all of the text, none of them keeps away from it.
  if (row != rows.end() && row + 1 == rows.end() && 2 * segm::Length(*row) > 3 * segm::Length(text.place))
    return false;
  std::vector<zqEdgeRow> inwards;
  for (; row != rows.end(); ++row) {
    const bool isLast = row + 1 == rows.end();
    inwards.push_back(
        {.size = segm::Length(*row), .white = isLast ? 0 : zqClampCoord(GapBetween(*row, *(row + 1)))});
  }
  return zqKeepsAway(inwards, zqClampCoord(double{m_bodySize} * zqUnitsPerInch / zqPointsPerInch));
}

// --- What recurs

/// With the number of the page, which may stand in a text of its own where others have it beside their name.
std::vector<int64_t> zqRunningTexts::NumbersOfRow(const Page& page, const Text& text) {
  std::vector<int64_t> numbers = text.numbers;
  for (const Text& other : page.texts) {
    if (&other != &text && other.letters == 0 && other.numbers.size() == 1 &&
        segm::Overlap(other.place, text.place))
      numbers.push_back(other.numbers[0]);
  }
  return numbers;
}

/// Whether two feet say the same, but only one has the number of its page, which may be part of a drawing on
/// the other.
bool zqRunningTexts::IsFootWithNumber(const Page& page, const Text& text, const Page& otherPage,
                                      const Text& other) const {
  return text.letters > 0 && text.numbers.size() + other.numbers.size() == 1 && IsInBand(page, text, kFoot) &&
         IsInBand(otherPage, other, kFoot);
}

/// Notes which texts two pages have in common, unless one is a copy of the other, as letters and forms may
/// be: then all their text is alike. Pages with numbers that count on are none.
void zqRunningTexts::Compare(Page& first, Page& second, int64_t distance) {
  struct Twins {
    Text *text, *other;
    bool countsOn;
    bool isApart = false;  // the number of one page, so that a head without it may be heard as a title
  };
  std::vector<Twins> twins;
  const auto key = [](const Text* text) { return std::pair(text->words, int64_t{text->before}); };
  for (Text& text : first.texts) {
    const int64_t before = text.before;
    auto at = std::ranges::lower_bound(second.byWords, std::pair(text.words, before - kSamePlace), {}, key);
    for (; at != second.byWords.end() && (*at)->words == text.words && (*at)->before <= before + kSamePlace;
         ++at) {
      bool countsOn = false;
      if (!StandAlike(text, **at) || !AreInOrder(text, **at)) continue;
      if (zqNumbersAgree(text.numbers, (*at)->numbers, distance, countsOn) ||
          IsFootWithNumber(first, text, second, **at)) {
        twins.push_back({&text, *at, countsOn});
      } else if (text.numbers.size() != (*at)->numbers.size() &&
                 zqNumbersAgree(NumbersOfRow(first, text), NumbersOfRow(second, **at), distance, countsOn) &&
                 countsOn) {
        twins.push_back({&text, *at, countsOn, true});
      } else {
        continue;
      }
      break;
    }
  }

  const auto note = [&](const Twins& pair) {
    pair.text->recurs = pair.other->recurs = true;
    const size_t numbers = std::max(pair.text->numbers.size(), pair.other->numbers.size());
    for (const auto& [page, text] : {std::pair(&first, pair.text), std::pair(&second, pair.other)})
      text->countsOn |= pair.countsOn &&
                        (!pair.isApart || text->numbers.size() == numbers || IsInBand(*page, *text, kFoot));
  };
  size_t shared = 0, sharedWithin = 0;  // letters
  bool pagesCountOn = false;
  for (const Twins& pair : twins) {
    if (pair.countsOn && zqNamesPage(View(Trimmed(pair.text->record->m_unicode.Get())))) note(pair);
    const bool isWithin = IsWithin(first, *pair.text);
    shared += pair.text->letters;
    if (isWithin) sharedWithin += pair.text->letters;
    pagesCountOn |= pair.countsOn && !isWithin;
  }
  // Where the pages say nothing else, it is their text. Above tables it is so if it is a number, as a sum is,
  // and below them it may be a note on them, unless it counts on.
  const bool haveTables = !first.tables.empty() && !second.tables.empty();
  const bool isAll = shared > 0 && shared >= std::max(first.letters, second.letters) &&
                     first.lettersWithin + second.lettersWithin == 0;
  if (isAll && !haveTables) return;
  const size_t within = std::min(first.lettersWithin, second.lettersWithin);
  const bool alike = within > 0 && 2 * sharedWithin >= within;
  if (alike && !pagesCountOn) return;
  // A slide may be built up line by line, and its title stays. It runs as the lines do.
  const bool isBuiltUp = alike || (!haveTables && shared >= std::min(first.letters, second.letters));
  for (const Twins& pair : twins) {
    if (isBuiltUp && IsLarge(*pair.text) && !pair.text->isTurned) continue;
    const bool isAbove =
        pair.text->place.start < first.tableStart && pair.other->place.start < second.tableStart;
    if (isAll && (pair.text->letters == 0 || !(isAbove || pair.countsOn))) continue;
    note(pair);
  }
}

/// By how much the number in a text is ahead of its page's place in the document.
int64_t zqRunningTexts::AheadOf(const Page& page, const Text& text) const {
  return text.numbers[0] - (&page - m_pages.data());
}

/// Titles may count on with the pages, and so does the number of the page in a head that looks like one. Only
/// the latter goes on under the next chapter's name, or changes sides with left and right pages. A number
/// alone is that of the page where most pages have one and no other, unless it is the year of a budget.
void zqRunningTexts::FindNumbersInHeads() {
  struct Count {
    size_t pages = 0;
    std::set<std::pair<size_t, bool>> names;
  };
  constexpr int64_t kYears = 1000;
  std::map<int64_t, Count> counts;
  std::map<int64_t, size_t> alone;  // pages, of the only number that counts on there
  for (const Page& page : m_pages) {
    const auto countingOn = std::ranges::count_if(page.texts, &Text::countsOn);
    for (const Text& text : page.texts) {
      if (!text.countsOn || text.numbers.size() != 1 || !IsInBand(page, text, kHead)) continue;
      if (text.letters == 0) {
        alone[AheadOf(page, text)] += countingOn == 1 && text.numbers[0] < kYears;
        continue;
      }
      Count& count = counts[AheadOf(page, text)];
      ++count.pages;
      count.names.emplace(text.words, text.beginsWithNumber);
    }
  }
  for (const auto& [ahead, count] : counts) {
    if (count.pages >= kFewPages && count.names.size() > 1) m_aheads.insert(ahead);
  }
  for (const auto& [ahead, pages] : alone) {
    if (AreMost(pages)) m_aheads.insert(ahead);
  }
}

/// Whether no text follows a head or foot inwards without a blank line between.
bool zqRunningTexts::IsClear(const Text& text, Side side, const std::vector<zqSegm>& rows) const {
  const float size = std::min(m_bodySize, text.record->m_font.vSize);
  const int32_t line = zqClampCoord(double{size} * zqUnitsPerInch / zqPointsPerInch);
  return std::ranges::none_of(rows, [&](const zqSegm& row) {
    const int32_t white = side == kHead ? row.start - text.place.end : text.place.start - row.end;
    return white >= 0 && white < line;
  });
}

/// Whether a name stands at one side of the page and its number at the other.
bool zqRunningTexts::IsSpread(const Text& text) const {
  constexpr double kWidest = 1.4;  // times the type size, of each letter
  const int32_t length = segm::Length(text.along);
  const auto letters = Trimmed(text.record->m_unicode.Get()).length();
  return LineCount(*text.record) == 1 && 2 * length > m_width &&
         length > kWidest * letters * text.record->m_font.vSize * zqUnitsPerInch / zqPointsPerInch;
}

/// A name in the text is set as that, whatever says the same at the head.
size_t zqRunningTexts::TimesWithin(const Text& text) const {
  const auto& within = m_uses.at(text.words).within;
  const auto found = within.find(text.record->m_font.vSize);
  return found != within.end() ? found->second : 0;
}

/// Whether a text whose numbers count on does so for itself, not with the pages: a caption, or one of the
/// sums that the page is full of.
bool zqRunningTexts::CountsForItself(const Page& page, const Text& text) {
  if (IsCaption(text)) return true;
  if (text.letters > 0 || text.numbers.size() < 2) return false;
  const std::string label = FirstWord(*text.record);
  return std::ranges::any_of(page.texts,
                             [&](const Text& other) { return IsNextLabel(FirstWord(*other.record), label); });
}

/// Whether the number that counts on is called that of the page, whatever else the text says.
bool zqRunningTexts::NamesPage(const Text& text) {
  return text.countsOn && zqNamesPage(View(Trimmed(text.record->m_unicode.Get())));
}

bool zqRunningTexts::MayRun(const Page& page, const Text& text, Side side) const {
  if (!text.recurs || (text.countsOn && CountsForItself(page, text))) return false;
  if (NamesPage(text)) return true;
  // "2024" and "2025" above two budgets, "Results (1)" and "Results (2)". A head that says "Page 1 of 3" has
  // a number that stays.
  if (side == kHead && text.countsOn && text.numbers.size() < 2 && IsSetAsHeading(text) && !IsSpread(text) &&
      (text.numbers.empty() || !m_aheads.contains(AheadOf(page, text))))
    return false;
  const Use& use = m_uses.at(text.words);
  if (text.letters > 0 && TimesWithin(text) >= use.pages) return false;
  // Notes on tables stand where these end, which may be the same place on some pages. Feet keep theirs.
  const bool isNote = side == kFoot && use.belowTables >= use.pages && IsBelowTable(page, text);
  if ((isNote || IsSourceOf(page, text)) && !AreMost(use.pages)) return false;
  // Titles of slides go on for some pages.
  return side == kAtSide || !IsLarge(text) || use.mostLetters > kMostOnSlide || AreMost(use.pages);
}

/// From one text to the next, whose lines stand below its own: between the baselines at which they meet.
int32_t zqRunningTexts::Pitch(const Text& upper, const Text& lower) {
  const auto laterLines = static_cast<float>(std::max(LineCount(*lower.record) - 1, 0));
  return zqClampCoord(static_cast<double>(lower.lastBaseline) - upper.lastBaseline -
                      laterLines * lower.record->m_placement.m_leading);
}

const zqRunningTexts::Text* zqRunningTexts::NextInwards(const Page& page, const Text& text, Side side) {
  const Text* next = nullptr;
  for (const Text& other : page.texts) {
    const bool isInwards =
        side == kHead ? other.place.start >= text.place.end : other.place.end <= text.place.start;
    if (!isInwards || other.isTurned || !segm::Overlap(other.along, text.along)) continue;
    if (next == nullptr ||
        (side == kHead ? other.place.start < next->place.start : other.place.end > next->place.end))
      next = &other;
  }
  return next;
}

/// Whether a text at the head or foot is the next paragraph, line or item of the text beside it: set the
/// same, and as far from that as what stands there is from each other. Slides may have the same list, and two
/// pages may begin with the same sentence.
bool zqRunningTexts::GoesOn(const Page& page, const Text& text, Side side) const {
  constexpr float kSameSize = 0.5f;  // points
  const Text* const next = text.countsOn ? nullptr : NextInwards(page, text, side);
  if (next == nullptr || std::abs(next->record->m_font.vSize - text.record->m_font.vSize) > kSameSize)
    return false;
  const bool areItems = text.record->m_type == zqTextListItem && next->record->m_type == zqTextListItem;
  if (!areItems && !AreClose(next->along, text.along)) return false;
  const auto pitch = [side](const Text& outer, const Text& inner) {
    return side == kHead ? Pitch(outer, inner) : Pitch(inner, outer);
  };
  const auto isSame = [own = pitch(text, *next)](double other) {
    return std::abs(other - own) <= kSamePitch;
  };
  const Text* const afterNext = NextInwards(page, *next, side);
  const bool isInStep = (LineCount(*next->record) > 1 && isSame(next->record->m_placement.m_leading)) ||
                        (afterNext != nullptr && isSame(pitch(*next, *afterNext)));
  return isInStep &&
         (!IsInBand(page, *next, side) || !MayRun(page, *next, side) || GoesOn(page, *next, side));
}

zqRunningTexts::Edge zqRunningTexts::EdgeOf(Page& page, Side side,
                                            const std::function<bool(const Text&)>& mayRun) const {
  constexpr int32_t kSlack = 10;  // units by which rows may overlap
  const auto fromEdge = [side](const Text* text) {
    const zqSegm& place = text->place;
    return side == kHead ? place : zqSegm(-place.end, -place.start);
  };
  Edge edge;
  // A short text may stand on the row of a running one, such as the section's name beside the page number.
  int32_t rowEnd = INT32_MAX, textStart = INT32_MAX;
  for (Text& other : page.texts) {
    if (other.isTurned || !other.IsHeard()) continue;
    if (IsInBand(page, other, side) && mayRun(other)) {
      edge.running.push_back(&other);
      continue;
    }
    const zqSegm place = fromEdge(&other);
    if (edge.body == nullptr || place.start < fromEdge(edge.body).start) edge.body = &other;
    if (LineCount(*other.record) > kMostLines) {
      textStart = std::min(textStart, place.start);
    } else {
      rowEnd = std::min(rowEnd, place.end);
    }
  }
  std::erase_if(edge.running, [&](const Text* running) {
    const zqSegm place = fromEdge(running);
    return place.start + kSlack >= rowEnd || segm::LowMiddle(place) > textStart;
  });
  return edge;
}

void zqRunningTexts::FindRecurring() {
  for (size_t page = 0; page < m_pages.size(); ++page) {
    for (size_t next = 1; next <= kReach && page + next < m_pages.size(); ++next)
      Compare(m_pages[page], m_pages[page + next], static_cast<int64_t>(next));
  }
  FindNumbersInHeads();
  for (const Page& page : m_pages) {
    std::set<size_t> words;
    for (const Text& text : page.texts) {
      Use& use = m_uses[text.words];
      if (!text.recurs && IsBelowTable(page, text)) ++use.belowTables;
      if (IsWithin(page, text)) {
        if (!IsLarge(text)) ++use.within[text.record->m_font.vSize];
      } else if (text.recurs && words.insert(text.words).second) {
        ++use.pages;
        use.mostLetters = std::max(use.mostLetters, page.lettersWithin);
      }
    }
  }
  for (Page& page : m_pages) {
    for (const Side side : {kHead, kFoot}) {
      // The last rows of a table may be the same on many pages.
      const auto runsOn = [&](const Text& text) {
        return IsInBand(page, text, side) && MayRun(page, text, side) && !GoesOn(page, text, side);
      };
      const auto isShort = [](const Text& text) { return LineCount(*text.record) <= kMostLines; };
      const std::vector<zqSegm> rows =
          RowsOf(page, [&](const Text& text) { return !isShort(text) || !runsOn(text); });
      const Edge edge = EdgeOf(page, side, [&](const Text& text) {
        return runsOn(text) && (isShort(text) || IsClear(text, side, rows));
      });
      for (Text* text : edge.running) {
        text->side = side;
        Use& use = m_uses[text->words];
        ++use.running;
        use.place = text->place;
      }
    }
    // At the side of the page only what is turned: the others are names of rows.
    for (Text& text : page.texts) {
      if (text.isTurned && text.IsHeard() && !IsWithin(page, text) && MayRun(page, text, kAtSide)) {
        text.side = kAtSide;
        ++m_uses[text.words].running;
      }
    }
  }
  KeepOnlyTexts();
  // What belongs to the text of one page does not run on the other.
  for (Page& page : m_pages) {
    for (Text& text : page.texts) {
      if ((text.side == kHead || text.side == kFoot) && m_uses[text.words].running < 2) text.side = kNoSide;
    }
  }
}

/// A page's only words are its text, though the next page may say the same. Heads run over text: they stand
/// alone on few of their pages, or all through the document. Whether they repeat a name is asked later.
void zqRunningTexts::KeepOnlyTexts() {
  std::unordered_map<size_t, size_t> alone;  // pages, by words
  for (const Page& page : m_pages) {
    if (page.hasFigures || !page.tables.empty()) continue;
    size_t heard = 0;
    for (const Text& text : page.texts) heard += text.IsHeard() ? text.letters : 0;
    std::set<size_t> words;
    for (const Text& text : page.texts) {
      if (text.side != kNoSide && text.letters > heard && !NamesPage(text) && words.insert(text.words).second)
        ++alone[text.words];
    }
  }
  for (const auto& [words, count] : alone) {
    Use& use = m_uses[words];
    if (2 * count >= use.pages && 3 * use.pages < m_pages.size()) use.running = 0;
  }
}

/// What is set like a text that runs on many pages, and says the same, runs, too. At the same place it does
/// so though the text of its page reaches beyond it. It may also stand elsewhere, as scanned pages shift, and
/// a page with nothing but a table looks like a slide; but a head before the first one may be the title.
void zqRunningTexts::FindShifted() {
  constexpr float kSameSize = 0.15f;  // part of it
  struct Running {
    const Page* page;
    const Text* text;
  };
  const auto saysAnything = [](const Text& text) { return text.letters > 0 || text.countsOn; };
  const auto wordsOf = [](const Text& text) {
    return KeyOf(text, text.countsOn ? std::span<const int64_t>() : text.numbers);
  };
  std::map<size_t, Running> firsts;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      const size_t running = m_uses[text.words].running;
      const bool isOnMost = running >= kFewPages || (running > 1 && 3 * running >= 2 * m_pages.size());
      if (text.side != kNoSide && saysAnything(text) && isOnMost)
        firsts.try_emplace(wordsOf(text), Running{&page, &text});
    }
  }
  for (Page& page : m_pages) {
    for (const Side side : {kHead, kFoot}) {
      // On a page of another size the number counts on with those of the others, but not at their place.
      const auto countsOnFrom = [&](const Text& text, const Running& first) {
        bool countsOn = false;
        return first.text->countsOn &&
               zqNumbersAgree(first.text->numbers, text.numbers, &page - first.page, countsOn) && countsOn;
      };
      const auto runsElsewhere = [&](const Text& text) -> const Running* {
        auto found = firsts.find(wordsOf(text));
        if (found == firsts.end() || !saysAnything(text)) {
          found = firsts.find(KeyOf(text, {}));
          if (found != firsts.end() && !countsOnFrom(text, found->second)) found = firsts.end();
        }
        if (found == firsts.end() || !text.IsHeard() || !IsInBand(page, text, side)) return nullptr;
        const float size = found->second.text->record->m_font.vSize;
        return std::abs(text.record->m_font.vSize - size) <= kSameSize * size ? &found->second : nullptr;
      };
      for (Text& text : page.texts) {
        const Running* const first = runsElsewhere(text);
        if (first != nullptr && first->text->side == side && AreClose(first->text->place, text.place))
          text.side = side;
      }
      const Edge edge = EdgeOf(page, side, [&](const Text& text) {
        const Running* const first = runsElsewhere(text);
        return first != nullptr && !text.countsOn && (side == kFoot || first->page < &page);
      });
      for (Text* text : edge.running) text->side = side;
    }
  }
}

/// Slides may name their parts at the side, small and at the same place on many. No other text stands there,
/// and no table has them as the names of its rows.
void zqRunningTexts::FindSideBars() {
  constexpr float kSmall = 0.8f;  // of the size of the text
  const int32_t depth = m_width / kPartOfPage;
  const auto isAtSide = [&](const Text& text) {
    return text.along.end <= depth || text.along.start >= m_width - depth;
  };
  std::map<std::array<size_t, 3>, std::vector<Text*>> bars;  // by words and place
  for (Page& page : m_pages) {
    std::vector<zqSegm> columns;  // of the other text
    for (const Text& text : page.texts) {
      if (text.IsHeard() && !isAtSide(text)) columns.push_back(text.along);
    }
    const auto standsAlone = [&](const Text& text) {
      const auto meets = [](const zqSegm& own) {
        return [&own](const zqSegm& other) { return segm::Overlap(own, other); };
      };
      return std::ranges::none_of(columns, meets(text.along)) &&
             std::ranges::none_of(page.tablePlaces, meets(text.place));
    };
    for (Text& text : page.texts) {
      if (text.IsHeard() && !text.isTurned && text.letters > 0 && isAtSide(text) &&
          text.record->m_font.vSize < kSmall * m_bodySize && standsAlone(text))
        bars[{text.words, static_cast<size_t>(text.place.start), static_cast<size_t>(text.along.start)}]
            .push_back(&text);
    }
  }
  for (const auto& [look, texts] : bars) {
    if (texts.size() < kFewPages) continue;
    for (Text* text : texts) {
      text->side = kAtSide;
      text->recurs = true;
    }
  }
}

/// A large word that runs slanted across the pages, such as "Draft", is silent where it crosses text. So it
/// is on the others, which have it at the same place.
void zqRunningTexts::FindStamps() {
  std::map<std::array<size_t, 3>, std::vector<Text*>> stamps;  // by words and place
  for (Page& page : m_pages) {
    for (Text& text : page.texts) {
      if (text.IsHeard() && text.record->m_orientation == zqOrientOther && IsLarge(text))
        stamps[{text.words, static_cast<size_t>(text.place.start), static_cast<size_t>(text.along.start)}]
            .push_back(&text);
    }
  }
  for (const auto& [look, texts] : stamps) {
    if (texts.size() < 2) continue;
    for (Text* text : texts) {
      text->side = kAtSide;
      text->recurs = false;  // so that no page says it
    }
  }
}
