/*
 * Judges a page by counting, first the texts of its rows and later the links read from them.
 * PreCheckPageLayout and PreCheckTocID look at the rows alone; the first also sets dotLeaders,
 * which loosens several limits in IsTOC. IsTOC first rules out forms, rows with two entries and
 * covers, then asks CountSteps how the numbers go from link to link, so page.links must be in
 * reading order by then.
 */
#include "ks/links/contents/page_verdict.h"

#include <algorithm>
#include <span>
#include <string>
#include <unordered_map>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/links/contents/entry_ids.h"
#include "ks/links/link_util.h"
#include "ks/links/words.h"
#include "ks/text/lines/form_rows.h"
#include "model/text_line.h"

namespace links {
namespace {

using Util = zqPageNumberUtil;

constexpr int32_t kLongestNumber = 15;  // characters

/// Whether the rows have numbers all along, not only at their ends.
bool CheckTableFormat(const zqTocPage& page) {
  int32_t sum = 0, most = 0;
  for (size_t i = 1; i + 1 < page.lineMatrix.size(); ++i) {
    const Words words = ExtractWords(page.lineMatrix[i].text);
    int32_t numbers = 0;
    // The first and last words are left out, since an entry of real contents may have its own
    // number and its page there.
    for (size_t k = 1; k + 1 < words.size(); ++k) {
      int16_t pattern = zqPatternNone;
      numbers += Util::IsPageNumber(words[k].text, pattern) && pattern == zqPatternArabic;
    }
    sum += numbers;
    most = std::max(most, numbers);
  }
  // The richest row is taken off, so that one row full of numbers makes no table. With a LineCount
  // of 23 the others must hold more than 30, as 3 * 23 - 9 is 60. Below three rows the right side
  // is negative, and only the first test keeps a page without numbers from passing.
  return sum > most && 2 * (sum - most) > 3 * page.LineCount() - 9;
}

struct RowCounts {
  int32_t leaders = 0, numbered = 0, arabic = 0;
  bool leaderWithNumber = false;  ///< far-east pages only
};

RowCounts CountRows(std::span<const zqOneTxLine> rows) {
  RowCounts counts;
  for (const zqOneTxLine& row : rows) {
    counts.leaders += HasDotLeader(row.text);
    Text word;
    int16_t pattern = zqPatternNone;
    if (!Util::GetTheLastWord(row.text, word)) continue;
    word.StripTrailingCharacters(Text("\n"));
    counts.numbered += Util::IsPageNumber(word, pattern);
    counts.arabic += pattern == zqPatternArabic;
  }
  return counts;
}

RowCounts CountRowsCJK(std::span<const zqOneTxLine> rows) {
  RowCounts counts;
  bool afterLeader = false;  // the number may stand in the next row
  for (const zqOneTxLine& row : rows) {
    int16_t start = 0;
    if (HasDotLeader(row.text) || Util::ContainsDotLeaderCJK(FromUTF8(row.text), start)) {
      ++counts.leaders;
      afterLeader = true;
    }
    WideText word;
    if (!Util::GetTheLastWordCJK(row.text, word)) continue;
    if (Util::IsPageNumber(ToNarrow(word))) {
      ++counts.numbered;
      counts.leaderWithNumber |= afterLeader;
    }
    // Any last word ends the wait, so a leader reaches into the next row only if its own row gave
    // no word.
    afterLeader = false;
  }
  return counts;
}

/// Whether the pages are numbered by chapter, as in 3-12.
bool BeDashFormattedPN(const std::vector<zqLink>& links) {
  // Leaving out the last link needs a list that is not empty; CountSteps gets here with two links
  // or more. Of 9 links, 4 must have a dash.
  const auto dashed = std::count_if(links.begin(), links.end() - 1, [](const zqLink& link) {
    return link.label.length() <= kLongestNumber && Contains(link.label, "-");
  });
  return 3 * dashed > std::ssize(links);
}

/// Such as 1998-99.
bool IsDashYearNumber(const Text& label, const std::vector<zqLink>& links) {
  // The dash of 1998-99 is at index 4, that of 3-12 at index 1.
  return label.Find('-') >= 4 && !BeDashFormattedPN(links);
}

bool IsYear(const zqLink& link) {
  constexpr int32_t kFirst = 1900, kLast = 2099;
  const int year = static_cast<int>(link.label);
  return IsAllDigits(link.label) && year >= kFirst && year <= kLast;
}

/// How the numbers go from one link to the next.
struct Steps {
  int32_t rises = 0, drops = 0;
  int32_t strayLetters = 0;  ///< an i, v or x in the middle of the page
};

Steps CountSteps(const zqTocPage& page) {
  const auto reach = [](const zqLink& link) { return 10 * int64_t{link.rect.Height()}; };
  const auto toRight = [&](const zqLink& link) { return int64_t{page.pageRect.right} - link.rect.right; };
  const auto areaOf = [&](const zqLink& link) {
    return std::ranges::find_if(page.columns,
                                [&](const zqRect& area) { return RectsOverlap(area, link.rect); });
  };
  // Two lists stand below each other, and each counts for itself.
  const auto beginsList = [&](const zqLink& link, const zqLink& next) {
    const auto own = areaOf(link), other = areaOf(next);
    return own != page.columns.end() && other != page.columns.end() && own->bottom < other->top;
  };
  Steps steps;
  for (size_t i = 0; i + 1 < page.links.size(); ++i) {
    const zqLink &link = page.links[i], &next = page.links[i + 1];
    if (link.label.length() > kLongestNumber) continue;
    const bool lastPair = i + 2 == page.links.size();  // it may end in the page's own number
    const int from = static_cast<int>(link.label), to = static_cast<int>(next.label);
    // A fall is a drop only if the lower number is positive and ends within ten of its heights
    // from the right edge of the page; other falls count neither way. A pair that begins a new
    // list goes on to the tests below and, like equal numbers, is a rise unless it is a stray
    // letter.
    if (from > to && !beginsList(link, next)) {
      steps.drops +=
          toRight(next) < reach(next) && to > 0 && !lastPair && !IsDashYearNumber(link.label, page.links);
    } else if (i > 0 && !lastPair && Util::IsExcludedNumber(link.label) && toRight(link) > reach(link) &&
               link.rect.left - page.pageRect.left > reach(link)) {
      ++steps.strayLetters;
    } else {
      ++steps.rises;
    }
  }
  return steps;
}

/// Whether two entries with leaders stand side by side.
bool HoldsTwoEntries(const zqOneTxLine& row) {
  const std::string_view text = View(row.text);
  // In "Intro ..... 3 Usage ..... 9" this stops at "Usage", whose own dots then decide. Without a
  // leader both searches give npos, and so does this one.
  const size_t next = text.find_first_not_of(" .,0123456789", std::min(text.find(".."), text.find(". .")));
  return next != text.npos && HasFiveDots(text.substr(next));
}

}  // namespace

bool PreCheckPageLayout(zqTocPage& page, bool& arabicNumbers) {
  constexpr int32_t kFewRows = 10;
  const size_t quarter = page.lineMatrix.size() / 4;
  const auto middle = std::span(page.lineMatrix).subspan(quarter, page.lineMatrix.size() - 2 * quarter);
  const RowCounts counts = page.farEastPage ? CountRowsCJK(middle) : CountRows(middle);
  // With 40 rows, half is 20 and the middle has 20 rows: 7 of them must end in a number, or 5 on a
  // far-east page.
  const int32_t half = page.LineCount() / 2, rowsPerNumber = page.farEastPage && half > kFewRows ? 4 : 3;
  // A far-east page with too few numbers still passes if a leader led to one; arabicNumbers then
  // stays as the caller had it. On other pages leaderWithNumber is false, which makes both
  // dotLeaders and the answer false.
  if (rowsPerNumber * counts.numbered < half) return page.dotLeaders = counts.leaderWithNumber;
  if (zqKS::PageIndex() > zqFrontMatterEnd && CheckTableFormat(page)) return false;
  page.dotLeaders = rowsPerNumber * counts.leaders > half;
  arabicNumbers = counts.numbered <= counts.arabic + 2;
  return true;
}

bool PreCheckTocID(const zqTocPage& page) {
  const int32_t half = page.LineCount() / 2;
  const auto numbered =
      std::count_if(page.lineMatrix.begin() + half, page.lineMatrix.end(),
                    [](const zqOneTxLine& row) { return IsIDFormat(GetTheFirstWord(row.text)); });
  return 3 * numbered >= half;
}

bool CheckTOCFormat(zqTocPage& page) {
  const std::vector<zqTextLine*> lines = ParagraphLines(page.cso);
  size_t ordered = 0;
  for (zqTextLine* line : lines) {
    const Text word = GetTheFirstWord(TextOf(*line, page.farEastPage));
    if (!IsIDFormat(word)) continue;
    // This must come before the new link is added, or the word would be compared with itself. The
    // first link has none before it, so if links was empty, 10 lines need 6 numbers. The links
    // stay even when the answer is false.
    if (!page.links.empty() && IsLessThan(page.links.back().label, word)) ++ordered;
    zqLink& link = page.links.emplace_back();
    link.rect = line->m_visRect;
    link.label = word;
    link.textLine = line;
  }
  return lines.size() <= 2 * ordered;
}

void DropYearsOfTitles(zqTocPage& page) {
  std::vector<zqLink>& links = page.links;
  const auto first = std::ranges::find_if_not(links, IsYear);
  if (first == links.begin() || first == links.end() ||
      static_cast<int>(first->label) >= static_cast<int>(first[-1].label))
    return;
  // With 2025, 3, 7 only the 2025 goes; left in, it could count as a drop in IsTOC. Entries are
  // found by the rectangles of the links, so they have to go first.
  for (auto title = links.begin(); title != first; ++title)
    std::erase_if(page.tocEntries, [&](const zqTocStructure& entry) { return entry.m_rect == title->rect; });
  links.erase(links.begin(), first);
}

bool IsTOC(const zqTocPage& page, bool known) {
  constexpr int32_t kManyLinks = 20, kFewLinks = 10, kLeastLinks = 3;
  const int32_t links = static_cast<int32_t>(page.links.size()), rows = page.LineCount();
  const auto isFormRow = [&page](const zqOneTxLine& row) {
    constexpr std::ptrdiff_t kMostLines = 5;  // of a row that wraps
    const zqOneTxLine* const top = page.lineMatrix.data();
    // The row is tried with itself and up to four rows above. This pointer arithmetic needs row to
    // be an element of lineMatrix itself, not a copy.
    for (const zqOneTxLine* first = &row; first >= top && &row - first < kMostLines; --first) {
      if (first->textLine != nullptr && row.textLine != nullptr &&
          zqIsFormRow(*first->textLine, *row.textLine))
        return true;
    }
    return false;
  };
  if (links > 0 && 2 * std::ranges::count_if(page.lineMatrix, isFormRow) >= links) return false;
  // The columns of an index that stands below other text are not found.
  if (page.columns.empty() && std::ranges::any_of(page.lineMatrix, HoldsTwoEntries)) return false;
  // "Act 67" and "Civil Law 1956" stand on a cover, and a title may end in a year.
  if (links < kLeastLinks && !page.dotLeaders && std::ranges::any_of(page.links, IsYear)) return false;
  // For 30 rows 10 links are enough, or 8 on a far-east page. With leaders 7 do there, as 7 * 5 is
  // above 30; known is then set, which also lowers the share of rises asked at the end.
  const int32_t rowsPerLink = page.farEastPage ? 4 : 3;
  const bool manyColumns = page.dotLeaders && page.columns.size() >= 3 && links >= kManyLinks;
  if (links * rowsPerLink < rows && !known && !manyColumns) {
    known = page.farEastPage && page.dotLeaders && links * (rowsPerLink + 1) > rows;
    if (!known) return false;
  }
  Steps steps = CountSteps(page);
  if (steps.strayLetters >= 2 && 4 * steps.rises < rows) return false;
  if (steps.drops > (page.dotLeaders ? 2 : 0)) return false;
  if (page.columns.size() == 2 && 3 * steps.rises < rows + 3) return false;
  if (page.repeatCount > 2) steps.rises -= page.repeatCount;
  const int32_t tenths = links < kFewLinks || known ? 5 : 6;
  // Of 20 links 12 must rise, or 10 on a known page. A single link has no next one to rise to and
  // fails.
  return links > 0 && 10 * steps.rises >= tenths * links;
}

bool IsRepeatLabel(const zqTocPage& page) {
  constexpr std::string_view kHarmless[] = {"The", "Chapter", "CHAPTER", "Lesson", "LESSON"};
  std::unordered_map<std::string, int32_t> counts;
  for (const zqTocStructure& entry : page.tocEntries) {
    const Text word = GetTheFirstWord(entry.m_title);
    if (!IsEmpty(entry.m_label) || std::count(std::begin(kHarmless), std::end(kHarmless), View(word)) != 0)
      continue;
    // With a LineCount of 20, the eleventh entry without a label that begins with the same word
    // decides.
    if (++counts[std::string(View(word))] > page.LineCount() / 2) return true;
  }
  return page.tocEntries.empty();
}

}  // namespace links
