#include "ks/tables/white_space/finder/contents_page.h"

#include "foundation/contents_titles.h"
#include "ks/common/scripts.h"
#include "ks/common/texts.h"
#include "ks/links/page_number_util.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"
#include "run/session.h"

namespace wst {
namespace {

std::string_view GetTheLastWord(std::string_view text) { return LastToken(TrimEnd(text, zqCharPunct), " ."); }

std::string Utf8Of(const zqCSO& line) { return std::string(View(ToUTF8(WideTextOf(line)))); }

/// What a row says, or the part of it in a column.
std::string RowText(const zqWSTLine& row, bool utf8, const zqSegm* column = nullptr) {
  std::string text;
  for (const zqWSTText& line : row.lines)
    if (!column || InColumn(line.rect, *column)) text += utf8 ? Utf8Of(*line.line) : line.text;
  return text;
}

/// Whether any dots lead to the end of a text.
bool IsLed(std::string_view text) { return Contains(text, "..") || Contains(text, ". ."); }

bool EndsWithPage(const zqWSTLine& row, std::string& number) {
  const bool led = std::ranges::any_of(row.lines, [](const zqWSTText& text) { return IsLed(text.text); });
  return HasPageNumber(row.lines.back().text, number, led);
}

/// Whether the document may have a page of this number. A page of a file may show two of a book.
bool MayBePage(const std::string& number) {
  const zqPageWindow* const window = zqSession::GetPageWindow();
  return window == nullptr || window->m_pageCount == 0 ||
         static_cast<int>(zqTmpStr<char>(number.c_str())) <= 2 * window->m_pageCount;
}

/// Whether a text goes from one number to another, or up to one, and no dots lead to that. Behind a name it
/// is that of a page.
bool EndsRange(const zqWSTText& end) {
  const std::string_view text = end.text;
  std::string number;
  if (!HasPageNumber(text, number) || IsLed(text)) return false;
  const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*end.line));
  return std::ranges::any_of(text.substr(0, text.rfind(number)), IsAsciiDigit) ||
         EndsWithCommonWord(View(words).substr(0, View(words).find_last_of(L' ')));
}

/// A table may end its rows in rising numbers as a contents does, but there a number stands before the last,
/// or a name, as "Monday" before "9 to 12", and here the entry.
bool EndsInValues(const zqWSTLine& row) {
  if (row.lines.size() < 2) return false;
  const std::span before = std::span(row.lines).first(row.lines.size() - 1);
  const auto isWords = [](const zqWSTText& text) {
    return KindOf(text.text, true) == zqTextKind::kWords && !HasPageNumber(text.text);
  };
  return KindOf(before.back().text, false) != zqTextKind::kWords ||
         (EndsRange(row.lines.back()) && std::ranges::any_of(before, isWords));
}

/// How many tenths of so many rows are most of them.
int32_t Majority(int32_t rows) { return rows > 3 ? 6 : 8; }

/// Whether the numbers rise as those of pages do, but for one in five: a part may begin anew, or a number be
/// no page's. Of numbers without order half rise, and of quantities, mostly the same few, as many rise as
/// fall. Roman ones count as 0.
bool NumbersAreSorted(const std::vector<std::string>& numbers) {
  constexpr size_t kTooLong = 16;  // characters
  const auto value = [&](size_t i) { return static_cast<int>(zqTmpStr<char>(numbers[i].c_str())); };
  size_t falling = 0, rising = 0;
  for (size_t i = 0; i + 1 < numbers.size(); ++i) {
    const int own = value(i), next = value(i + 1);
    falling += numbers[i].size() >= kTooLong || own > next;
    rising += own < next || next == 0 || (own == next && numbers[i] != numbers[i + 1]);  // "9-2" and "9-3"
  }
  return 5 * falling <= numbers.size() && (rising > falling || numbers.size() < 2);
}

/// Whether a third of the entries follow each other in alphabetical order, column after column, and each
/// column has page numbers.
bool WordsAreSorted(const zqLineMatrix& matrix, const OneDSet& columns) {
  std::string previous;
  int64_t sorted = 0;
  for (const zqSegm& column : columns) {
    int32_t numbered = 0;
    for (const zqWSTLine& row : matrix) {
      const zqWSTText* const line = TextIn(row, column);
      if (!line) continue;
      std::string word(GetTheFirstWord(line->text));
      if (!word.empty() && KindOf(word, false) != zqTextKind::kValue) {
        word = LowerCase(word);
        sorted += previous <= word;
      }
      previous = word;
      numbered += HasPageNumber(line->text);
    }
    if (3 * numbered < RowCount(matrix)) return false;
  }
  return 3 * sorted >= int64_t{RowCount(matrix)} * columns.Count();
}

/// Whether half of the entries are a word, a leader and a number.
bool IsCjkIndexFormat(const zqLineMatrix& matrix, const OneDSet& columns) {
  int64_t entries = 0;
  for (const zqSegm& column : columns) {
    for (const zqWSTLine& row : matrix) {
      const std::string text = RowText(row, true, &column);
      const std::string_view first = GetTheFirstWord(text);
      entries += HasDotLeader(text) && !first.empty() && !HasDotLeader(first) &&
                 KindOf(first, false) != zqTextKind::kValue &&
                 KindOf(GetTheLastWord(text), false) == zqTextKind::kValue;
    }
  }
  return 2 * entries >= int64_t{RowCount(matrix)} * columns.Count();
}

/// The rows of a page without the first and the last fifth, where titles and footers stand.
struct MiddleRows {
  MiddleRows(const zqLineMatrix& matrix, bool utf8) : count(RowCount(matrix) - 2 * (RowCount(matrix) / 5)) {
    for (const zqWSTLine& row : std::span(matrix).subspan(matrix.size() / 5, count)) {
      for (const zqWSTText& line : row.lines) bands += line.rect.XProj();
      const bool entry = !EndsInValues(row);
      leaders += entry && HasDotLeader(RowText(row, utf8));
      if (std::string number; EndsWithPage(row, number)) {
        numbers.push_back(number);
        numberedEntries += entry;
      }
    }
  }
  bool Numbered(int32_t tenths) const { return 10 * numberedEntries >= tenths * count; }
  bool Led(int32_t tenths) const { return 10 * leaders >= tenths * count; }

  int32_t count;
  OneDSet bands;
  int32_t leaders = 0, numberedEntries = 0;
  std::vector<std::string> numbers;
};

bool IsIndex(const zqWSTPage& page, const zqLineMatrix& matrix, const MiddleRows& rows) {
  constexpr int32_t kAnyColumn = 10;  // units
  if (!rows.Numbered(Majority(rows.count)) || !BeSameWidthColumn(rows.bands, kAnyColumn).same) return false;
  return page.farEastPage ? IsCjkIndexFormat(matrix, rows.bands) : WordsAreSorted(matrix, rows.bands);
}

bool IsContents(const zqLineMatrix& matrix, const MiddleRows& rows, int32_t columnCount) {
  const int32_t bands = rows.bands.Count(), most = Majority(rows.count);
  const bool tableGoesOn =
      zqKS::PageIndex() > 0 && bands > 3 && VerifyWithPrevPages(rows.bands.Size(), bands, 0);
  if (tableGoesOn) return false;
  if (columnCount == 1 && rows.Numbered(most)) return true;
  if (columnCount == 2 && rows.Numbered(9)) return true;
  if (columnCount >= 2 && rows.Led(most)) return true;
  if (bands != 2) return false;
  const std::vector<zqWSTText>& title = matrix.front().lines;
  return rows.Led(4) ||
         (rows.Numbered(5) && title.size() == 1 && IsTitleOfContents(View(WideTextOf(*title[0].line))));
}

}  // namespace

bool HasPageNumber(std::string_view text, std::string& number, bool led) {
  led |= IsLed(text);
  const bool inParentheses = TrimEnd(text, zqCharSpace).ends_with(')');
  text = TrimStart(TrimEnd(text, zqCharPunct), zqCharPunct);
  text = LastToken(text, " ,\n");
  if (const size_t leader = text.rfind(".."); leader != text.npos) text.remove_prefix(leader);
  number = TrimStart(text, zqCharPunct);
  return !inParentheses && !number.empty() &&
         zqPageNumberUtil::IsPageNumber(zqTmpStr<char>(number.c_str())) && (led || MayBePage(number));
}

zqPageKind BeTocIndexPage(const zqWSTPage& page, const zqLineMatrix& matrix, int32_t columnCount) {
  if (matrix.empty()) return zqPageKind::kOrdinary;
  const MiddleRows rows(matrix, page.farEastPage);
  if (NumbersAreSorted(rows.numbers))
    return IsContents(matrix, rows, columnCount) ? zqPageKind::kContents : zqPageKind::kOrdinary;
  return IsIndex(page, matrix, rows) ? zqPageKind::kIndex : zqPageKind::kOrdinary;
}

bool BeJapaneseIndexPage(zqWSTPage& page) {
  const std::vector<zqCSO*> regions = page.objects.Blocks(zqTypeRegion);
  if (std::ranges::count_if(regions, [](const zqCSO* region) { return IsNumbered(*region); }) != 2)
    return false;
  uint32_t leaders = 0, numbered = 0;
  for (zqCSO* region : regions) {
    for (const zqTextLine* line : UprightLines(*region)) {
      const std::string text = Utf8Of(*line);
      leaders += HasDotLeader(text);
      numbered += HasPageNumber(text);
    }
  }
  return 3 * leaders > page.cso.NumDescendentsOfType(zqTypeTextLine) && 2 * numbered >= leaders;
}

bool BeTocRegion(const zqLineMatrix& matrix) {
  constexpr int32_t kLongContents = 16;  // entries; so many need no leaders
  int32_t leaders = 0, rising = 0;
  std::string previous;
  std::vector<std::string> numbers;
  for (const zqWSTLine& row : matrix) {
    leaders += HasDotLeader(RowText(row, false));
    std::string number;
    if (EndsWithPage(row, number)) {
      numbers.push_back(number);
      rising += previous <= number && !EndsInValues(row);
    }
    previous = number;
  }
  const int32_t rows = RowCount(matrix);
  return (10 * leaders > Majority(rows) * rows && 10 * rising > 6 * rows) ||
         (rising >= kLongContents && 2 * rising >= rows && NumbersAreSorted(numbers));
}

bool AreNumberedEntries(const zqLineMatrix& matrix) {
  std::vector<std::string> pages;
  for (const zqWSTLine& row : matrix) {
    const auto texts = InReadingOrder(row);
    if (texts.size() < 2 || KindOf(texts.front()->text, true) == zqTextKind::kWords ||
        !HasPageNumber(texts.back()->text, pages.emplace_back()))
      return false;
  }
  return NumbersAreSorted(pages);
}

}  // namespace wst
