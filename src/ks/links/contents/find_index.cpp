#include "ks/links/contents/find_index.h"

#include "ks/common/contacts.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/words.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

bool IsAllNumberCJK(const WideText& word) {
  return std::all_of(View(word).begin(), View(word).end(),
                     [](const wchar_t& c) { return c == L',' || c == L'\uFF0C' || zqKS::IsDigitCJK(&c); });
}

struct WideWord {
  WideText text;
  int32_t position;
};

/// The last parts of the words of a line, from the first one that is a number.
std::vector<WideWord> GetTLinePageNumbers(const WideText& text) {
  std::vector<WideWord> numbers;
  for (const zqMyString& word : ExtractWordsCJK(text)) {
    WideText last;
    if (zqPageNumberUtil::GetTheLastWordCJK(word.text, last) && (!numbers.empty() || IsAllNumberCJK(last)))
      numbers.push_back({last, word.position + FindLast(FromUTF8(word.text), last)});
  }
  return numbers;
}

/// An exercise, a price, or part of a text that tells whom to call or where somebody lives.
bool IsNoEntry(const zqTextLine& line) {
  constexpr uint32_t kMostLines = 6;  // of an address; "Anchor 1207" and "Boats 1310" may look like one
  const auto tellsPlace = [](const zqCSO& text) {
    const zqTmpStr<wchar_t> words = WideTextOf(text);
    return HasTelephoneNumber(View(words)) || (text.NumKids() <= kMostLines && HoldsAddress(View(words)));
  };
  return View(WideTextOf(line)).find_first_of(L"=\u20AC\u00A3") != std::wstring_view::npos ||
         (line.Parent() != nullptr && tellsPlace(*line.Parent()));
}

/// Rows of running text are long; those of an index are short unless they have leaders or stand in columns.
bool HasLongRows(const zqColumnInfo& info) {
  constexpr int64_t kWidestEntry = 12;  // steps from row to row
  return info.columnCount == 0 && !info.dotLeaders && info.lineLength > kWidestEntry * info.lineStep;
}

}  // namespace

bool zqFindIndexKS::SearchPage(zqCSO& page) {
  zqColumnInfo* const info = GetColumnInfo();
  if (info != nullptr && HasLongRows(*info)) info->layoutOk = false;  // for the finders of notes too
  if (info == nullptr || !info->layoutOk ||
      (info->columnCount == 0 && GetKeeper(zqKeeperPage, kTocItemsOnThisPageKeeper) != nullptr))
    return SetError(zqStatusNothingToDo);

  const bool farEast = IsFarEastPage(page);
  if (farEast) {
    FindJapaneseIndex(page);
  } else {
    ProcessEachLine(page);
  }
  FilterOutFalseLink(info->rect);
  if (!IsIndexPage(*info, farEast)) return SetError(zqStatusNothingToDo);
  for (zqLink& link : m_links) link.extraText.Clear();
  if (!AddLinkData(zqKeeperDoc, kIndexLinkDataKeeper, m_links)) return false;
  MarkParagraphsAsFormatted();
  return SaveTocIndexPageNumbers(PageIndex(), zqIndexPage);
}

template <class T>
void zqFindIndexKS::AddNumber(zqTextLine& line, const zqTmpStr<T>& word, int32_t position, bool range,
                              const Text& entryText) {
  constexpr int32_t kUnsure = 10;  // confidence
  constexpr bool wide = std::is_same_v<T, wchar_t>;
  const auto add = [&](int32_t from, int32_t to) {
    zqLink link = NewLink(zqLinkContents, Text(), line.m_visRect);
    if constexpr (wide) {
      link.label = ToNarrow(Part(word, from, to));
      link.label.StripTrailingCharacters(Text(","));
      link.labelW = WideTextOf(line);
    } else {
      link.label = Part(word, from, to);
    }
    link.confidence = kUnsure;
    link.extraText = entryText;
    link.textLine = &line;
    // The first link of a line takes in the words of the entry.
    const zqRect box = TextBox(line, position + from, link.label.length(), wide);
    const bool first = m_links.empty() || m_links.back().textLine != &line;
    if (box.IsValid() && !first) link.rect = box;
    if (box.IsValid()) link.rect.right = box.right;
    if (box.IsValid() || !wide) AddLink(link);
  };

  // One digit before the dash is the chapter of a page such as 5-7.
  int32_t dash = 0;
  if constexpr (wide) {
    HasDashCJK(word, dash);
  } else {
    dash = word.Find('-');
  }
  if (range && dash >= 2) {
    add(0, dash);
    add(dash + 1, word.length());
  } else {
    add(0, word.length());
  }
}

void zqFindIndexKS::ProcessEachLine(zqCSO& page) {
  Text entryText;  // a line of nothing but numbers belongs to the entry before it
  for (zqTextLine* line : ParagraphLines(page)) {
    zqTextRun* const run = FirstRunOf(*line);
    if ((run != nullptr && !IsUpright(*run)) || IsNoEntry(*line)) continue;
    const Text text = NarrowTextOf(*line);
    Words words = ExtractWords(text);
    for (zqMyString& word : words) word.text.StripTrailingCharacters(Text(","));
    for (size_t i = 0; i < words.size(); ++i) {
      const auto& [word, position] = words[i];
      int16_t pattern = zqPatternNone;
      if (!IsPageNumber(word, pattern)) {
        entryText = text;
      } else if (CheckNextWords(words, i) && !IsDate(words, i) && !FollowPunc(word)) {
        AddNumber(*line, word, position, pattern == zqPatternChapterPage, entryText);
      }
    }
  }
}

void zqFindIndexKS::FindJapaneseIndex(zqCSO& page) {
  const auto plain = [](const WideWord& word) {
    Text text = ToNarrow(word.text);
    text.StripTrailingCharacters(Text(","));
    return text;
  };
  for (zqTextLine* line : ParagraphLines(page)) {
    if (IsNoEntry(*line)) continue;
    const std::vector<WideWord> numbers = GetTLinePageNumbers(WideTextOf(*line));
    for (size_t i = 0; i < numbers.size(); ++i) {
      int16_t pattern = zqPatternNone;
      if (IsPageNumber(plain(numbers[i]), pattern) && !FollowPunc(plain(numbers[i])) &&
          (i + 1 == numbers.size() || IsPageNumber(plain(numbers[i + 1]))))
        AddNumber(*line, numbers[i].text, numbers[i].position, pattern == zqPatternChapterPage, Text());
    }
  }
}

// A number in the first row that stands apart from the next one belongs to the running head.
void zqFindIndexKS::FilterOutFalseLink(const zqRect& pageRect) {
  std::vector<zqLink> kept;
  for (size_t i = 0; i < m_links.size(); ++i) {
    const zqRect& rect = m_links[i].rect;
    const int64_t height = rect.Height();
    const bool inHead = rect.top < pageRect.top + height && i + 1 < m_links.size() &&
                        m_links[i + 1].rect.top > rect.bottom + height;
    if (!inHead) kept.push_back(m_links[i]);
  }
  m_links = std::move(kept);
}

bool zqFindIndexKS::FollowsIndexPage() const {
  for (const zqTocIndexPageInfo& info :
       PayloadsOf<zqTocIndexPageInfo>(FindKeeperList(*this, zqKeeperDoc, kTocIndexPageNumbersKeeper))) {
    if (info.pageType == zqIndexPage && info.pageIndex + 1 == PageIndex()) return true;
  }
  return false;
}

bool zqFindIndexKS::IsIndexPage(const zqColumnInfo& info, bool farEast) const {
  constexpr int32_t kShortPage = 10, kHeadRows = 5;  // rows
  // A title page has a version and a date, and few rows beside them. The last page of an index may be as
  // short.
  if (info.lineCount <= kShortPage && std::ssize(m_links) <= info.lineCount && !FollowsIndexPage())
    return false;
  int32_t pairs = 0, ordered = 0, rising = 0;  // of links that follow each other in a column
  for (size_t i = 1; i < m_links.size(); ++i) {
    const zqLink &a = m_links[i - 1], &b = m_links[i];
    const int64_t height = a.rect.Height();
    if (b.rect.top + height / 4 <= a.rect.top || b.rect.bottom > a.rect.top + 10 * height) continue;
    if (farEast || (!IsEmpty(a.extraText) && !IsEmpty(b.extraText))) {
      ++pairs;
      ordered += farEast || a.extraText <= b.extraText;  // far-east entries go by their sound
    }
    rising += a.label <= b.label;
  }
  const int32_t rowsPerLink = info.lineCount <= kShortPage ? 3 : 2;
  const bool enough =
      rowsPerLink * pairs > info.lineCount - kHeadRows || rowsPerLink * rising >= info.lineCount - 1;
  return pairs > 0 && enough && 2 * ordered >= pairs &&
         (!farEast || info.columnCount != 0 || info.dotLeaders);
}
