#include "ks/tables/heads/first_row.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/weekdays.h"
#include "foundation/word_count.h"
#include "ks/common/answers.h"
#include "ks/common/dictionaries.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/heads/cell_looks.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace head_cells {
namespace {

/// What begins in a column: in one row of it, and below that. Empty cells are left out.
struct Column {
  int32_t index;
  zqTableCell* head = nullptr;
  Cells below{};

  std::wstring Name() const { return head ? TextOf(*head) : std::wstring(); }
  /// Those below, without fields and pictures.
  std::vector<std::wstring> Texts() const {
    std::vector<std::wstring> texts;
    for (const zqTableCell* cell : below)
      if (std::wstring text = TextOf(*cell); !text.empty()) texts.push_back(std::move(text));
    return texts;
  }
  /// Below the head.
  bool HoldsNumbers() const {
    return 2 * std::ranges::count_if(below, [](zqTableCell* cell) { return IsNumber(*cell); }) >
           std::ssize(below);
  }
};

/// From left to right.
std::vector<Column> ColumnsFrom(const Cells& cells, int32_t row) {
  std::map<int32_t, Column> columns;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex < row || !cell->FirstKid()) continue;
    Column& column = columns.try_emplace(cell->m_colIndex, Column{cell->m_colIndex}).first->second;
    if (cell->m_rowIndex == row)
      column.head = cell;
    else
      column.below.push_back(cell);
  }
  std::vector<Column> found;
  for (auto& [index, column] : columns) found.push_back(std::move(column));
  return found;
}

/// Names in most columns are centred over texts that begin below each other. Numbers may end there instead.
bool AreCentredOverTexts(const std::vector<Column>& columns) {
  constexpr std::ptrdiff_t kFewest = 4;  // one text in four may be set in
  const auto textOf = [](const zqTableCell* cell) {
    const zqTextLine* const line = cell ? FirstLineOf(*cell) : nullptr;
    return line && !BeginsWithNumber(TextOf(*line)) ? line : nullptr;
  };
  int32_t centred = 0, inLine = 0;
  for (const Column& column : columns) {
    std::vector<int32_t> starts;
    for (const zqTableCell* cell : column.below)
      if (const zqTextLine* line = textOf(cell)) starts.push_back(line->m_visRect.left);
    const zqTextLine* const head = textOf(column.head);
    if (!head || starts.size() < 2) continue;
    const auto isSetIn = [start = std::ranges::min(starts), height = head->m_visRect.Height()](int32_t x) {
      return int64_t{x} - start > height / 2;
    };
    if (kFewest * std::ranges::count_if(starts, isSetIn) <= std::ssize(starts))
      ++(isSetIn(head->m_visRect.left) ? centred : inLine);
  }
  return centred > 1 && centred > inLine;
}

/// What a value is made of, as 12a of digits and letters, and a year of digits alone; empty for words, and
/// for other numbers, which may stand over others as their heads.
std::set<wchar_t> FormOf(const zqTableCell& cell) {
  std::set<wchar_t> form;
  const std::wstring text = TextOf(cell);
  if (IsAmount(text)) return form;
  for (const wchar_t c : text)
    if (c != L' ') form.insert(IsPlainDigit(c) ? L'0' : IsLetter(c) ? L'a' : c);
  return form.contains(L'0') ? form : std::set<wchar_t>();
}

/// "5:20 AM", or "12 PM" and "9" beside such times of a day.
bool MayBeTime(std::wstring_view text) {
  constexpr size_t kLongestUnit = 5;  // " a.m."
  const auto countDigits = [](std::wstring_view from) {
    return std::ranges::find_if_not(from, IsPlainDigit) - from.begin();
  };
  const auto hour = countDigits(text);
  if (hour == 0 || hour > 2) return false;
  text.remove_prefix(static_cast<size_t>(hour));
  if (text.starts_with(L':')) {
    if (countDigits(text.substr(1)) != 2) return false;
    text.remove_prefix(3);
  }
  return text.size() <= kLongestUnit &&
         std::ranges::all_of(text, [](wchar_t c) { return IsLetter(c) || IsOneOf(c, L" ."); });
}

/// Whether a column holds the times of a day, from its first row on. Minutes tell them from numbers. Wide
/// cells between them say what is done then.
bool HoldsTimes(const Column& column) {
  const auto hasMinutes = [](const std::wstring& text) { return text.find(L':') != text.npos; };
  if (!MayBeTime(column.Name()) || !hasMinutes(column.Name())) return false;
  ptrdiff_t times = 0, others = 0;
  bool found = false;
  for (const zqTableCell* cell : column.below) {
    const std::wstring text = TextOf(*cell);
    const bool isTime = MayBeTime(text);
    times += isTime;
    others += !isTime && cell->m_colSpan <= column.head->m_colSpan;
    found |= isTime && hasMinutes(text);
  }
  return found && times > others;
}

/// Whether a column begins with a value: most of those below have its form, as "House 6" below "House 3", or
/// say the same.
bool BeginsWithValue(const Column& column) {
  if (!column.head) return false;
  if (HoldsTimes(column)) return true;
  const std::wstring name = column.Name();
  const std::set<wchar_t> form = FormOf(*column.head);
  const auto isAlike = [&](const zqTableCell* cell) {
    return form.empty() ? HasLetter(name) && TextOf(*cell) == name : FormOf(*cell) == form;
  };
  return 2 * std::ranges::count_if(column.below, isAlike) > std::ssize(column.below);
}

/// Words over longer texts, over words that recur, or with capitals over small letters, name several columns.
/// Of two columns the first may name what stands beside it, and "Name" is shorter than "Occupation", too;
/// only texts of some words are no names. Nor are those of a row that has a value over others.
bool AreWordsOverTexts(const std::vector<Column>& columns) {
  if (std::ranges::any_of(columns, BeginsWithValue)) return false;
  const int fewestWords = columns.size() > 2 ? 1 : 5;
  const auto isNamed = [fewestWords](const Column& column) {
    const std::wstring name = column.Name();
    std::map<std::wstring, int32_t> texts;
    for (const std::wstring& text : column.Texts()) ++texts[text];
    if (name.empty() || !IsLetter(name[0]) || IsSentence(name) || texts.contains(name)) return false;
    int32_t count = 0, longer = 0, recurring = 0, small = 0;
    for (const auto& [text, times] : texts) {
      count += times;
      if (2 * text.size() > 3 * name.size() && CountWords(text) >= fewestWords) longer += times;  // by half
      if (times > 1) recurring += times;
      if (IsNoCapital(text[0])) small += times;
    }
    return count > 1 &&
           (longer == count || 2 * recurring > count || (small == count && !IsNoCapital(name[0])));
  };
  return std::ranges::count_if(columns, isNamed) > 1;
}

/// The words of a text, in small letters.
std::vector<std::wstring> SmallWordsOf(std::wstring_view text) {
  std::vector<std::wstring> words;
  bool within = false;
  for (const wchar_t c : text) {
    if (IsLetter(c) && !std::exchange(within, true)) words.emplace_back();
    within &= IsLetter(c);
    if (within) words.back() += SmallLetterOf(c);
  }
  return words;
}

/// Common words over names or dates head their columns, as "Town" over "Aldham" and "Ockley". A single column
/// may begin with a name that is a word, too, such as "Rose", but with no phrase, as "Responsible person". Of
/// two columns that may be a value all the same, such as "not known", beside its name.
bool AreWordsOverNames(const std::vector<Column>& columns) {
  const auto isCommon = [](const std::wstring& word) { return zqIsKnownWord(word, csoNoLanguage); };
  const auto hasDigit = [](const std::wstring& text) { return std::ranges::any_of(text, IsPlainDigit); };
  const auto isName = [&](const std::wstring& text) {
    return hasDigit(text) || (!IsNoCapital(text[0]) && !std::ranges::all_of(SmallWordsOf(text), isCommon));
  };
  const auto secondOf = [](const std::wstring& text) {
    const size_t blank = text.find(L' ');
    return blank != text.npos && blank + 1 < text.size() ? text[blank + 1] : L'\0';
  };
  const auto isWholeName = [&](const std::wstring& text) {
    return !IsNoCapital(text[0]) && IsLetter(secondOf(text)) && !IsNoCapital(secondOf(text));
  };
  int32_t named = 0;
  bool isPhrase = false;
  for (const Column& column : columns) {
    const std::wstring name = column.Name();
    if (name.empty()) continue;
    const std::vector<std::wstring> words = SmallWordsOf(name);
    if (hasDigit(name) || name.back() == L':' || words.empty() || !std::ranges::all_of(words, isCommon))
      return false;
    const std::vector<std::wstring> texts = column.Texts();
    if (texts.size() < 2) continue;
    named += 2 * std::ranges::count_if(texts, isName) > std::ssize(texts);
    isPhrase |=
        columns.size() > 2 && IsSmallLetter(secondOf(name)) && std::ranges::all_of(texts, isWholeName);
  }
  return named > 1 || isPhrase;
}

/// Whether the numbers of the first row go on below it, as the times of a tram do from stop to stop: each
/// column rises or falls on from there, by no larger step than further down.
bool GoOnBelow(const std::vector<Column>& columns) {
  std::vector<std::vector<double>> amounts;
  for (const Column& column : columns) {
    if (column.index == 0 || !IsAmount(column.Name())) continue;
    amounts.push_back({AmountOf(column.Name())});
    for (const zqTableCell* cell : column.below)
      if (const std::wstring text = TextOf(*cell); IsAmount(text)) amounts.back().push_back(AmountOf(text));
  }
  const auto goesOn = [](const std::vector<double>& column) {
    std::vector<double> steps;
    for (size_t i = 1; i < column.size(); ++i) steps.push_back(column[i] - column[i - 1]);
    if (steps.size() < 3) return false;
    const auto [least, most] = std::ranges::minmax(std::span(steps).subspan(1));
    return steps[0] >= 0 ? least >= 0 && steps[0] <= most : most <= 0 && steps[0] >= least;
  };
  const auto risesMore = [](const std::vector<double>& column, const std::vector<double>& next) {
    return next.back() - next.front() > column.back() - column.front();
  };
  // Multiples of the first row rise more from column to column.
  const bool areMultiples =
      amounts.size() > 2 && std::ranges::adjacent_find(amounts, std::not_fn(risesMore)) == amounts.end();
  return !amounts.empty() && !areMultiples && std::ranges::all_of(amounts, goesOn);
}

}  // namespace

bool NamesColumns(const zqTable& table, const Cells& cells, int32_t row) {
  if (StandsOut(table, cells, row)) return true;
  const std::vector<Column> columns = ColumnsFrom(cells, row);
  return AreCentredOverTexts(columns) || AreWordsOverTexts(columns) || AreWordsOverNumbers(cells, row) ||
         AreWordsOverNames(columns);
}

bool AreWordsOverNumbers(const Cells& cells, int32_t row) {
  const auto isUnit = [](zqTableCell* cell) { return !IsNumber(*cell) && BeginsWithNumber(TextOf(*cell)); };
  const auto isNumber = [&](zqTableCell* cell) { return IsNumber(*cell) || isUnit(cell); };
  const auto tellsNothing = [](const zqTableCell* cell) { return cell->m_colSpan > 1 || IsDash(*cell); };
  std::ptrdiff_t headed = 0, numbersOnTop = 0;
  bool units = false;
  for (Column& column : ColumnsFrom(cells, row)) {
    std::erase_if(column.below, tellsNothing);
    units |= std::ranges::any_of(column.below, isUnit);
    if (!column.head || tellsNothing(column.head)) continue;
    units |= isUnit(column.head);
    if (isNumber(column.head))
      ++numbersOnTop;
    else if (column.Name().ends_with(L':') || IsSentence(column.Name()))
      return false;
    else
      headed += column.below.size() > 1 && std::ranges::all_of(column.below, isNumber);
  }
  return headed > std::max<std::ptrdiff_t>(numbersOnTop, units ? 1 : 0);
}

bool LeavesCornerEmpty(const zqTable& table, const Cells& cells) {
  int32_t names = 0, nameless = 0;
  uint64_t namedRows = 0;
  for (const zqTableCell* cell : cells) {
    if (cell->m_colIndex == 0 && cell->FirstKid() != nullptr && cell->m_rowIndex > 0)
      namedRows += SlotsOf(*cell).Height();
    if (cell->m_rowIndex == 0) ++(cell->FirstKid() != nullptr ? names : nameless);
  }
  return table.NumRows() > 1 && IsCorner(*cells.front()) && cells.front()->FirstKid() == nullptr &&
         names > 1 && nameless == 1 && namedRows + 1 == table.NumRows();
}

bool ReadsAsData(const Cells& cells, int32_t firstColumn) {
  return std::ranges::any_of(ColumnsFrom(cells, 0), [firstColumn](const Column& column) {
    return column.index >= firstColumn && column.head &&
           (IsSentence(column.Name()) || BeginsWithValue(column));
  });
}

bool StartsWithValue(const Cells& cells) {
  const std::vector<Column> columns = ColumnsFrom(cells, 0);
  if (columns.empty() || columns[0].index != 0 || !columns[0].head) return false;
  return HoldsTimes(columns[0]) || (columns[0].head->m_colSpan <= 1 && BeginsWithValue(columns[0]));
}

bool StartsWithAmounts(const Cells& cells) {
  const std::vector<Column> columns = ColumnsFrom(cells, 0);
  std::vector<double> amounts;
  std::set<std::wstring> units;
  bool headed = false;  ///< the numbers of the first column
  for (const Column& column : columns) {
    const std::wstring text = column.Name();
    if (text.empty() || IsDash(*column.head) ||
        std::ranges::none_of(column.below, [](zqTableCell* cell) { return IsNumber(*cell); }))
      continue;
    if (column.index == 0) {
      headed = !IsNumber(*column.head);
      continue;
    }
    if (column.head->m_colSpan > 1 || !IsAmount(text)) return false;
    std::wstring unit;
    for (const wchar_t c : text)
      if (IsOneOf(c, L"%$\u20AC\u00A3")) unit += c;
    units.insert(unit);
    amounts.push_back(AmountOf(text));
  }
  return (amounts.size() == 1 && !headed) || units.size() > 1 || GoOnBelow(columns) ||
         std::ranges::adjacent_find(amounts, std::greater_equal<>()) != amounts.end();
}

bool RecursBelow(const Cells& cells) {
  std::set<std::set<int32_t>> rows;  // in which the text of a column recurs
  bool number = false;
  for (const Column& column : ColumnsFrom(cells, 0)) {
    const std::wstring text = column.Name();
    if (text.empty() || IsDash(*column.head)) continue;
    std::set<int32_t> own;
    for (zqTableCell* cell : column.below) {
      if (TextOf(*cell) != text) continue;
      own.insert(cell->m_rowIndex);
      number |= IsNumber(*cell);
    }
    if (!own.empty()) rows.insert(std::move(own));
  }
  return number && rows.size() > 1;
}

bool StartsWithSigns(const Cells& cells) {
  const auto isValue = [](zqTableCell* cell) { return IsDash(*cell) || IsSign(TextOf(*cell)); };
  const std::vector<Column> columns = ColumnsFrom(cells, 0);
  std::ptrdiff_t ticks = 0, dashes = 0;
  for (const Column& column : columns) {
    if (!column.head || std::ranges::none_of(column.below, isValue)) continue;
    ticks += IsSign(TextOf(*column.head));
    dashes += IsDash(*column.head);
  }
  return ticks > 0 || (dashes > 0 && 2 * dashes >= std::ssize(columns));
}

bool StartsWithWeekday(const Cells& cells) {
  std::set<std::wstring_view> days;
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex == 0 && cell->m_rowIndex < 2 && cell->m_rowSpan <= 1)
      days.insert(WeekdayAtStart(View(WideTextOf(*cell))));
  return days.size() == 2 && !days.contains({});
}

bool StartsWithLineToFillIn(const Cells& cells) {
  return std::ranges::any_of(cells, [](const zqTableCell* cell) {
    const std::wstring text = TextOf(*cell);
    return cell->m_rowIndex == 0 && EndsWithLineToFillIn(text) && !HasLetter(text);
  });
}

bool HoldListsSideBySide(const Cells& cells) {
  const std::vector<Column> columns = ColumnsFrom(cells, 0);
  std::vector<const Column*> heads;
  std::map<int32_t, bool> numbers;  // by columns that have values
  for (const Column& column : columns) {
    if (column.head) heads.push_back(&column);
    if (!column.below.empty()) numbers[column.index] = column.HoldsNumbers();
  }
  if (heads.size() < 2 || heads[0]->index != 0 || numbers.empty()) return false;
  const auto recurs = [&](const Column* head) { return head->Name() == heads[0]->Name(); };
  if (std::any_of(heads.begin() + 1, heads.end(), recurs)) return true;
  const int32_t start = heads[1]->index,
                end = heads.size() > 2 ? heads[2]->index : numbers.rbegin()->first + 1;
  if (start < 2 || end - start < 2) return false;
  for (int32_t column = start; column < end; ++column)
    if (numbers[column] != numbers[column - start]) return false;
  return true;
}

std::optional<int32_t> ListWithoutHeads(const Cells& cells) {
  const auto isGap = [](const zqTableCell* cell) {
    return cell->m_rowIndex == 0 && (cell->m_colSpan > 1 || !cell->FirstKid());
  };
  const std::vector<Column> columns = ColumnsFrom(cells, 0);
  const auto startsWithAmount = [](const Column& column) { return IsAmount(column.Name()); };
  const auto start = std::ranges::find_if(columns, startsWithAmount);
  const auto width = columns.end() - start;
  if (width < 2 || width > start - columns.begin() || std::ranges::any_of(cells, isGap)) return std::nullopt;
  std::set<bool> kinds;  // numbers, or words
  for (auto own = start, other = columns.begin(); own != columns.end(); ++own, ++other) {
    const bool number = own->HoldsNumbers();
    if (number != other->HoldsNumbers() || number != startsWithAmount(*own) || !other->head ||
        IsNumber(*other->head))
      return std::nullopt;
    kinds.insert(number);
  }
  return kinds.size() > 1 ? std::optional(start->index) : std::nullopt;
}

}  // namespace head_cells
