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
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/cleanup/pagination/doc_data.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/common/directions.h"
#include "ks/common/edge_rows.h"
#include "ks/common/line_count.h"
#include "ks/common/texts.h"
#include "model/cso.h"

namespace {

// Heads of left and of right pages may differ, so the page before the last one counts too.
constexpr size_t kReach = 2;
constexpr int32_t kSamePlace = zqUnitsPerInch / 16;
constexpr int32_t kSamePitch = zqUnitsPerInch / 60;
constexpr int32_t kPartOfPage = 5;  // that a head or foot keeps to
constexpr size_t kFewPages = 4;
constexpr int32_t kMostLines = 2;  // of a head that does not recur, or has no blank line beside it

std::wstring Lower(std::wstring text) {
  std::ranges::transform(text, text.begin(), SmallLetterOf);
  return text;
}

/// Also a sign that its font does not name: two texts of such signs are not the same for that.
bool IsPartOfWord(wchar_t c) { return IsLetter(c) || c >= 0xE000; }

constexpr std::wstring_view kBlanks = L" \u00A0";

/// The letters in lower case, and the first numbers.
struct Words {
  explicit Words(const zqPGData& record) {
    const zqTmpStr<char> narrow = Trimmed(record.m_text);
    if (const int32_t roman = RomanValue(View(narrow)); roman != 0) {
      numbers.push_back(roman);
      return;
    }
    constexpr std::array<wchar_t, 5> kZeros = {L'0', 0x660, 0x6F0, 0x966, 0xFF10};
    constexpr int64_t kLargest = 1'000'000'000;
    constexpr size_t kMostNumbers = 16;
    const zqTmpStr<wchar_t> text = Trimmed(record.m_unicode.Get());
    std::wstring_view words = View(text);
    const int32_t first = TakeRomanEnd(words, false), last = TakeRomanEnd(words, true);
    if (first != 0) numbers.push_back(first);
    beginsWithNumber = first != 0;
    bool inNumber = false;
    for (const wchar_t c : words) {
      const auto zero =
          std::ranges::find_if(kZeros, [c](wchar_t first) { return c >= first && c <= first + 9; });
      if (zero != kZeros.end()) {
        if (!std::exchange(inNumber, true)) numbers.push_back(0);
        beginsWithNumber |= letters.empty();
        if (numbers.size() > kMostNumbers) break;
        if (numbers.back() < kLargest) numbers.back() = 10 * numbers.back() + (c - *zero);
        continue;
      }
      inNumber = false;
      if (IsPartOfWord(c)) letters += c;
    }
    if (last != 0) numbers.push_back(last);
    letters = Lower(std::move(letters));
  }

  /// "iv Contents", "Contents v": the number of a page, as a book begins. 0 for none.
  static int32_t TakeRomanEnd(std::wstring_view& words, bool atEnd) {
    const size_t blank = atEnd ? words.find_last_of(kBlanks) : words.find_first_of(kBlanks);
    if (blank == words.npos) return 0;
    const std::wstring_view word = atEnd ? words.substr(blank + 1) : words.substr(0, blank);
    if (word.find_first_not_of(L"ivxlc") != word.npos) return 0;
    const int32_t value = RomanValue(std::string(word.begin(), word.end()));
    if (value != 0) words = atEnd ? words.substr(0, blank) : words.substr(blank + 1);
    return value;
  }

  std::wstring letters;
  std::vector<int64_t> numbers;
  bool beginsWithNumber = false;
};

/// The numbers are the same but for that of the page, which counts on. On left pages it may come first, and a
/// sheet may show two pages of a book.
bool Agree(const std::vector<int64_t>& a, const std::vector<int64_t>& b, int64_t pages, bool& countsOn) {
  constexpr int kMostPages = 2;
  const size_t count = a.size();
  if (count != b.size()) return false;
  for (const size_t moved : {size_t{0}, size_t{1}, count - 1}) {  // by so many places in the other text
    int64_t step = 0;
    int others = 0;
    for (size_t i = 0; i < count; ++i) {
      const int64_t difference = b[(i + moved) % count] - a[i];
      if (difference == 0) continue;
      others += step == 0 || difference == step ? 1 : kMostPages + 1;
      step = difference;
    }
    countsOn = step != 0;
    if (others <= kMostPages && (!countsOn || step == pages || step == kMostPages * pages)) return true;
  }
  return false;
}

bool AreClose(const zqSegm& a, const zqSegm& b) { return std::abs(int64_t{a.start} - b.start) <= kSamePlace; }

zqWritingMode ModeOf(const zqPGData& record) {
  const zqWritingMode mode = zqCSO::CalcEffectiveWritingMode(record.m_writingMode, record.m_orientation);
  return zqEdges::IsDirected(mode) ? mode : zqWriteLrTb;
}

bool IsCaption(const zqPGData& record) {
  const zqTmpStr<wchar_t> text = Trimmed(record.m_unicode.Get());
  return CaptionOf(View(text)) != zqCaptionOf::kNothing;
}

std::string FirstWord(const zqPGData& record) {
  const zqTmpStr<char> text = Trimmed(record.m_text);
  return std::string(View(text).substr(0, View(text).find(' ')));
}

/// What a document says apart from its running texts, as far as it may hold names: how its paragraphs begin.
class Names {
 public:
  explicit Names(const std::vector<const zqPGData*>& texts) {
    for (const zqPGData* text : texts) {
      const std::wstring beginning = PartsOf(*text, false).front().substr(0, kLongest);
      if (!beginning.empty()) m_beginnings.push_back(KeyOf(beginning));
    }
    std::ranges::sort(m_beginnings);
  }
  /// Whether a head, or each part of one such as "Soups: Borscht" or "abbey – abbot", is said.
  bool Hold(const zqPGData& record) const {
    const auto isSaid = [this](const std::wstring& name) { return Begins(name); };
    return isSaid(PartsOf(record, false).front()) || std::ranges::all_of(PartsOf(record, true), isSaid);
  }

 private:
  static constexpr size_t kLongest = 40;  // letters

  /// "timber" amid a sentence is not the chapter "Timber", which its head may call "TIMBER".
  static std::wstring KeyOf(const std::wstring& text) {
    std::wstring key(1, IsSmallLetter(text.front()) ? L'a' : L'A');
    return key.append(Lower(text));
  }
  bool Begins(const std::wstring& name) const {
    if (name.empty()) return false;
    const std::wstring key = KeyOf(name.substr(0, kLongest));
    const auto found = std::ranges::lower_bound(m_beginnings, key);
    return found != m_beginnings.end() && found->starts_with(key);
  }
  /// Without all that is no letter.
  static std::vector<std::wstring> PartsOf(const zqPGData& record, bool apart) {
    constexpr std::wstring_view kBetween = L"0123456789.:;|/\u2013\u2014\u2022\u00B7\u3000";
    const zqTmpStr<wchar_t> text = record.m_unicode.Get();
    std::vector<std::wstring> parts(1);
    for (const wchar_t c : View(text)) {
      if (IsPartOfWord(c)) {
        parts.back() += c;
      } else if (apart && IsOneOf(c, kBetween) && !parts.back().empty()) {
        parts.emplace_back();
      }
    }
    if (parts.size() > 1 && parts.back().empty()) parts.pop_back();
    return parts;
  }

  std::vector<std::wstring> m_beginnings;
};

}  // namespace

void zqRunningTexts::Add(zqPGData& record, bool isArtifact) {
  if (record.m_page < 0 || static_cast<size_t>(record.m_page) >= m_pages.size() || !record.m_rect.IsValid())
    return;
  const Words words(record);
  Text text;
  text.record = &record;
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
  m_width = all.right;
  m_depth = all.bottom / kPartOfPage;
  for (Page& page : m_pages) Arrange(page);
  MeasureBody();
  FindRecurring();
  FindShifted();
  FindSingles();
  KeepFirstNames();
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
  const zqEdges edges(usual, true, m_width, m_depth * kPartOfPage);
  for (Text& text : page.texts) {
    const zqRect& rect = text.record->m_rect;
    text.place = {edges.Before(rect), edges.After(rect)};
    text.along = {edges.Start(rect), edges.End(rect)};
    text.lastBaseline = edges.After(zqDocData::EffectiveRect(*text.record));
    text.isTurned = IsModeOfRows(ModeOf(*text.record)) != IsModeOfRows(usual);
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
    if (IsWithin(page, text)) page.lettersWithin += text.letters;
  }
  std::ranges::stable_sort(page.byWords, {}, [](const Text* text) { return text->words; });
}

bool zqRunningTexts::IsInBand(const Page& page, const Text& text, Side side) const {
  return side == kHead ? text.place.end <= m_depth : text.place.start >= page.end - m_depth;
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

/// As a title is.
bool zqRunningTexts::IsLarge(const Text& text) const {
  return text.record->m_font.vSize > 1.2f * m_bodySize && text.letters > 0;
}

bool zqRunningTexts::IsSetAsHeading(const Text& text) const {
  const zqFontData& font = text.record->m_font;
  return font.vSize > 1.05f * m_bodySize ||
         (font.vSize > 0.95f * m_bodySize && !m_bodyIsBold && IsBoldName(View(font.name)));
}

/// The rows of a page from its head to its foot, as far as the frames of its paragraphs tell. A table is one.
std::vector<zqSegm> zqRunningTexts::RowsOf(const Page& page) {
  std::vector<zqSegm> lines = page.tablePlaces, rows;
  for (const Text& text : page.texts) {
    if (text.isTurned) continue;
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
  std::vector<zqEdgeRow> inwards;
  for (; row != rows.end(); ++row) {
    const bool isLast = row + 1 == rows.end();
    inwards.push_back(
        {.size = segm::Length(*row), .white = isLast ? 0 : zqClampCoord(GapBetween(*row, *(row + 1)))});
  }
  return zqKeepsAway(inwards, zqClampCoord(double{m_bodySize} * zqUnitsPerInch / zqPointsPerInch));
}

// --- What recurs

/// Notes which texts two pages have in common, unless one is a copy of the other, as letters and forms may
/// be: then all their text is alike. Pages with numbers that count on are none.
void zqRunningTexts::Compare(Page& first, Page& second, int64_t distance) {
  struct Twins {
    Text *text, *other;
    bool countsOn;
  };
  std::vector<Twins> twins;
  const auto key = [](const Text* text) { return std::pair(text->words, int64_t{text->place.start}); };
  for (Text& text : first.texts) {
    const int64_t start = text.place.start;
    auto at = std::ranges::lower_bound(second.byWords, std::pair(text.words, start - kSamePlace), {}, key);
    for (;
         at != second.byWords.end() && (*at)->words == text.words && (*at)->place.start <= start + kSamePlace;
         ++at) {
      bool countsOn = false;
      if (text.isTurned != (*at)->isTurned || (text.isTurned && !AreClose(text.along, (*at)->along)) ||
          !Agree(text.numbers, (*at)->numbers, distance, countsOn))
        continue;
      twins.push_back({&text, *at, countsOn});
      break;
    }
  }

  size_t shared = 0, sharedWithin = 0;  // letters
  bool pagesCountOn = false;
  for (const Twins& pair : twins) {
    const bool isWithin = IsWithin(first, *pair.text);
    shared += pair.text->letters;
    if (isWithin) sharedWithin += pair.text->letters;
    pagesCountOn |= pair.countsOn && !isWithin;
  }
  // Where the pages say nothing else, it is their text. Above tables it is so if it is a number, as a sum is,
  // and below them it may be a note on them.
  const bool haveTables = !first.tables.empty() && !second.tables.empty();
  const bool isAll = shared > 0 && shared >= std::max(first.letters, second.letters) &&
                     first.lettersWithin + second.lettersWithin == 0;
  if (isAll && !haveTables) return;
  const size_t within = std::min(first.lettersWithin, second.lettersWithin);
  const bool alike = within > 0 && 2 * sharedWithin >= within;
  if (alike && !pagesCountOn) return;
  // A slide may be built up line by line, and its title stays.
  const bool isBuiltUp = alike || (!haveTables && shared >= std::min(first.letters, second.letters));
  for (const Twins& pair : twins) {
    if (isBuiltUp && IsLarge(*pair.text)) continue;
    const bool isAbove =
        pair.text->place.start < first.tableStart && pair.other->place.start < second.tableStart;
    if (isAll && (pair.text->letters == 0 || !isAbove)) continue;
    pair.text->recurs = pair.other->recurs = true;
    pair.text->countsOn |= pair.countsOn;
    pair.other->countsOn |= pair.countsOn;
  }
}

/// By how much the number in a text is ahead of its page's place in the document.
int64_t zqRunningTexts::AheadOf(const Page& page, const Text& text) const {
  return text.numbers[0] - (&page - m_pages.data());
}

/// Titles may count on with the pages, and so does the number of the page in a head that looks like one. Only
/// the latter goes on under the next chapter's name, or changes sides with left and right pages.
void zqRunningTexts::FindNumbersInHeads() {
  struct Count {
    size_t pages = 0;
    std::set<std::pair<size_t, bool>> names;
  };
  std::map<int64_t, Count> counts;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (!text.countsOn || text.numbers.size() != 1 || text.letters == 0 || !IsInBand(page, text, kHead))
        continue;
      Count& count = counts[AheadOf(page, text)];
      ++count.pages;
      count.names.emplace(text.words, text.beginsWithNumber);
    }
  }
  for (const auto& [ahead, count] : counts) {
    if (count.pages >= kFewPages && count.names.size() > 1) m_aheads.insert(ahead);
  }
}

/// Whether no text follows a head or foot inwards without a blank line between.
bool zqRunningTexts::IsClear(const Text& text, Side side, const std::vector<zqSegm>& rows) const {
  const int32_t line = zqClampCoord(double{m_bodySize} * zqUnitsPerInch / zqPointsPerInch);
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
  if (IsCaption(*text.record)) return true;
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
  constexpr size_t kMostOnSlide = 1000;  // letters
  if (!text.recurs || (text.countsOn && CountsForItself(page, text))) return false;
  if (NamesPage(text)) return true;
  // "2024" and "2025" above two budgets, "Results (1)" and "Results (2)". A head that says "Page 1 of 3" has
  // a number that stays.
  if (side == kHead && text.countsOn && text.numbers.size() < 2 && IsSetAsHeading(text) && !IsSpread(text) &&
      (text.numbers.empty() || !m_aheads.contains(AheadOf(page, text))))
    return false;
  const Use& use = m_uses.at(text.words);
  if (text.letters > 0 && TimesWithin(text) >= use.pages) return false;
  // Titles of slides go on for some pages.
  return side == kTurned || !IsLarge(text) || use.mostLetters > kMostOnSlide ||
         (m_pages.size() >= kFewPages && 3 * use.pages >= 2 * m_pages.size());
}

/// From one text to the next, whose lines stand below its own: between the baselines at which they meet.
int32_t zqRunningTexts::Pitch(const Text& upper, const Text& lower) {
  const auto laterLines = static_cast<float>(std::max(LineCount(*lower.record) - 1, 0));
  return zqClampCoord(double{lower.lastBaseline} - upper.lastBaseline -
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

template <class Test>
zqRunningTexts::Edge zqRunningTexts::EdgeOf(Page& page, Side side, Test mayRun) {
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
      if (IsWithin(page, text)) {
        if (!IsLarge(text)) ++use.within[text.record->m_font.vSize];
      } else if (text.recurs && words.insert(text.words).second) {
        ++use.pages;
        use.mostLetters = std::max(use.mostLetters, page.lettersWithin);
      }
    }
  }
  for (Page& page : m_pages) {
    const std::vector<zqSegm> rows = RowsOf(page);
    for (const Side side : {kHead, kFoot}) {
      // The last rows of a table may be the same on many pages.
      const Edge edge = EdgeOf(page, side, [&](const Text& text) {
        return MayRun(page, text, side) &&
               (LineCount(*text.record) <= kMostLines || IsClear(text, side, rows)) &&
               !GoesOn(page, text, side);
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
      if (text.isTurned && text.IsHeard() && !IsWithin(page, text) && MayRun(page, text, kTurned))
        text.side = kTurned;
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
      if (text.side != kNoSide && saysAnything(text) && m_uses[text.words].running >= kFewPages)
        firsts.try_emplace(wordsOf(text), &page, &text);
    }
  }
  for (Page& page : m_pages) {
    for (const Side side : {kHead, kFoot}) {
      const auto runsElsewhere = [&](const Text& text) -> const Running* {
        const auto found = firsts.find(wordsOf(text));
        if (found == firsts.end() || !saysAnything(text) || !text.IsHeard() || !IsInBand(page, text, side))
          return nullptr;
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

// --- What does not

/// A head that changes with the chapter or entry, and the number of a page whose neighbours have none.
void zqRunningTexts::FindSingles() {
  std::vector<Single> singles;
  std::vector<zqSegm> bodies(m_pages.size(), {INT32_MAX, INT32_MIN});
  for (size_t number = 0; number < m_pages.size(); ++number) {
    Page& page = m_pages[number];
    std::vector<zqSegm> rows = RowsOf(page);
    for (const Side side : {kHead, kFoot}) {
      const Edge edge = EdgeOf(page, side, [&](const Text& text) {
        return LineCount(*text.record) <= kMostLines && !IsSetAsHeading(text) && KeepsAway(text, rows) &&
               !IsCaption(*text.record);
      });
      std::ranges::reverse(rows);
      if (edge.body != nullptr && side == kHead) bodies[number].start = edge.body->place.start;
      if (edge.body != nullptr && side == kFoot) bodies[number].end = edge.body->place.end;
      for (Text* text : edge.running) {
        if (IsNumberOfPage(*text, number)) {
          text->side = side;
        } else if (text->letters > 0) {
          singles.push_back({number, side, text});
        }
      }
    }
  }
  FindNames(singles, bodies);
}

/// Whether the pages before or after have numbers that are so much ahead of their places in the document. On
/// the first page of a chapter the number may stand elsewhere, and without the chapter's name.
bool zqRunningTexts::AreNumbered(size_t around, int64_t ahead) const {
  for (size_t page = around - std::min(around, kReach); page < m_pages.size() && page <= around + kReach;
       ++page) {
    const auto isNumber = [&](const Text& text) {
      const bool counts = text.countsOn || text.numbers.size() == 1;  // a date does not
      return !text.IsHeard() && counts &&
             std::ranges::find(text.numbers, static_cast<int64_t>(page) + ahead) != text.numbers.end();
    };
    if (page != around && std::ranges::any_of(m_pages[page].texts, isNumber)) return true;
  }
  return false;
}

/// "3", or "Page 3 of 12". Where there is but one page, its number need not be 1, but others beside it would
/// make a scale.
bool zqRunningTexts::IsNumberOfPage(const Text& text, size_t page) const {
  constexpr size_t kMostLetters = 12;
  const size_t pages = m_pages.size();
  const auto isNumber = [](const Text& other) { return other.letters == 0 && other.numbers.size() == 1; };
  if (isNumber(text)) {
    const int64_t ahead = text.numbers[0] - static_cast<int64_t>(page);
    return ahead == 1 || AreNumbered(page, ahead) ||
           (pages == 1 && std::ranges::count_if(m_pages[page].texts, isNumber) == 1);
  }
  return text.letters <= kMostLetters &&
         text.numbers == std::vector{static_cast<int64_t>(page) + 1, static_cast<int64_t>(pages)};
}

/// The same for texts that differ in signs only, as "1.2. BUILDING" and "1.2 Building".
size_t zqRunningTexts::KeyOf(const Text& text, std::span<const int64_t> numbers) {
  size_t key = text.words;
  for (const int64_t number : numbers) key = key * 31 + static_cast<size_t>(number) + 1;
  return key;
}

/// A changing head stands farther out than the text of nearly all pages, and says what is read elsewhere.
void zqRunningTexts::FindNames(std::vector<Single>& singles, const std::vector<zqSegm>& bodies) {
  constexpr int64_t kNearlyAll = 5;  // all but one of so many
  std::vector<int32_t> starts, ends;
  for (const zqSegm& body : bodies) {
    starts.push_back(body.start);
    ends.push_back(body.end);
  }
  std::ranges::sort(starts);
  std::ranges::sort(ends);
  std::erase_if(singles, [&](const Single& single) {
    const zqSegm& place = single.text->place;
    const auto reachIt = single.side == kHead ? std::ranges::lower_bound(starts, place.end) - starts.begin()
                                              : ends.end() - std::ranges::upper_bound(ends, place.start);
    return kNearlyAll * reachIt > std::ssize(bodies);
  });
  for (const Single& single : singles) single.text->side = single.side;  // it is no witness for itself
  if (singles.empty()) return;
  const Names names(HeardTexts());
  std::vector<size_t> said;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (text.IsHeard()) said.push_back(KeyOf(text, text.numbers));
    }
  }
  std::ranges::sort(said);
  const auto isSaid = [&](const Text& text, std::span<const int64_t> numbers) {
    return !numbers.empty() && std::ranges::binary_search(said, KeyOf(text, numbers));
  };
  for (const Single& single : singles) {
    const Text& text = *single.text;
    // The number of the page may stand before or after the section that the text names.
    const std::span<const int64_t> numbers(text.numbers);
    const size_t others = numbers.size() - std::min<size_t>(numbers.size(), 1);
    const bool isSection =
        isSaid(text, numbers) || isSaid(text, numbers.first(others)) || isSaid(text, numbers.last(others));
    const Use& use = m_uses[text.words];
    // One head alone may repeat the title, on the second of two pages for instance. What stands within the
    // text more than once is a label, but for sections that each chapter has.
    const bool repeats = IsAlone(single) ? m_pages.size() <= 2 && RepeatsTitle(text)
                                         : isSection || (TimesWithin(text) < 2 && names.Hold(*text.record));
    const bool runsFartherOff = use.running > 0 && AreClose(use.place, text.place);
    if (!repeats && !runsFartherOff) single.text->side = kNoSide;
  }
}

/// Whether the pages around have nothing in its place.
bool zqRunningTexts::IsAlone(const Single& single) const {
  const auto isLikeIt = [&](const Text& other) {
    return other.side == single.side && other.letters > 0 && AreClose(other.place, single.text->place);
  };
  for (size_t page = single.page - std::min(single.page, kReach);
       page < m_pages.size() && page <= single.page + kReach; ++page) {
    if (page != single.page && std::ranges::any_of(m_pages[page].texts, isLikeIt)) return false;
  }
  return true;
}

bool zqRunningTexts::RepeatsTitle(const Text& text) const {
  return std::ranges::any_of(m_pages, [&](const Page& page) {
    return std::ranges::any_of(page.texts, [&](const Text& other) {
      return other.IsHeard() && other.words == text.words && other.numbers == text.numbers &&
             other.record->m_font.vSize > text.record->m_font.vSize;
    });
  });
}

std::vector<const zqPGData*> zqRunningTexts::HeardTexts() const {
  std::vector<const zqPGData*> open;
  for (const Page& page : m_pages) {
    for (const Text& text : page.texts) {
      if (text.IsHeard()) open.push_back(text.record);
    }
  }
  return open;
}

/// What only a running head says is heard where it stands first. One of the whole document is so only where
/// it interrupts nothing, at the very beginning: it may be the first sentence on each page of an exam.
void zqRunningTexts::KeepFirstNames() {
  std::vector<Text*> firsts;
  std::unordered_map<size_t, size_t> lastPages;
  for (size_t number = 0; number < m_pages.size(); ++number) {
    for (Text& text : m_pages[number].texts) {
      if (text.side == kNoSide || text.letters == 0 || !text.recurs) continue;
      // The title may stand on all pages.
      const bool isOfDocument = 3 * m_uses[text.words].pages >= m_pages.size() &&
                                (text.side == kFoot || !IsSetAsHeading(text) || NamesPage(text));
      if (isOfDocument && (number > 0 || text.side != kHead || text.countsOn)) continue;
      // Behind the text of its page the name would come too late.
      if (text.side == kFoot && text.countsOn) continue;
      const auto [last, isFirst] = lastPages.try_emplace(text.words, number);
      if (isFirst || number > last->second + kReach) firsts.push_back(&text);
      last->second = number;
    }
  }
  if (firsts.empty()) return;
  const Names names(HeardTexts());
  for (Text* text : firsts) {
    if (!names.Hold(*text->record)) text->side = kNoSide;
  }
}
