#include "ks/tables/cells/cell_types.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cwchar>
#include <functional>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "foundation/weekdays.h"
#include "foundation/word_count.h"
#include "ks/common/amounts.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/common/value_names.h"
#include "ks/tables/cells/ruled_heads.h"
#include "ks/tables/table_content.h"
#include "ks/text/paragraphs/sort_lines.h"
#include "model/struct_data_records.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Cells = std::vector<zqTableCell*>;

/// The rows and columns that a cell covers, as a rectangle.
zqRect SlotsOf(const zqTableCell& cell) {
  return {cell.m_rowIndex, zqClampCoord(int64_t{cell.m_rowIndex} + std::max(cell.m_rowSpan, 1)),
          cell.m_colIndex, zqClampCoord(int64_t{cell.m_colIndex} + std::max(cell.m_colSpan, 1))};
}

bool IsBody(const zqTableCell& cell) { return cell.m_rowIndex != 0 && cell.m_colIndex != 0; }
bool IsCorner(const zqTableCell& cell) { return cell.m_rowIndex == 0 && cell.m_colIndex == 0; }

/// A table's cells by their places on the grid.
class Neighbours {
 public:
  explicit Neighbours(const Cells& cells) : m_cells(cells) {
    for (int32_t i = 0; i < std::ssize(cells); ++i) m_index.Add(i, SlotsOf(*cells[i]));
  }

  /// How many of these slots are covered by cells that pass the test.
  template <class Test>
  uint64_t Count(const zqRect& slots, Test test) const {
    uint64_t count = 0;
    for (const int32_t i : m_index.Near(slots))
      if (test(*m_cells[i])) count += slots.CommonArea(SlotsOf(*m_cells[i]));
    return count;
  }

 private:
  const Cells& m_cells;
  zqRectIndex m_index{4};
};

/// Digits without letters, but not with a row of dots as in a table of contents. A field stands for a number,
/// and so does a tick.
bool CheckIfNumber(zqTableCell& cell) {
  if (cell.HasDescendentsOfType(zqTypeAnnot) || IsSign(View(Trimmed(WideTextOf(cell))))) return true;
  zqTmpStr<char> text = NarrowTextOf(cell);
  const uint32_t types = text.GetCharacterTypes() & (zqCharDigit | zqCharUpper | zqCharLower);
  // Digits of other scripts have no narrow form.
  if (types == 0) return (cell.GlyphTypes() & ~uint32_t{zqGlyphPunct}) == zqGlyphDigit;
  // Neither have their letters.
  if (types != zqCharDigit || HasLetter(View(WideTextOf(cell)))) return false;
  bool afterDot = false;
  for (const char c : View(text)) {
    if (c == '.' && afterDot) return false;
    if (c != ' ') afterDot = c == '.';
  }
  return true;
}

/// As amounts do, also with a sign before them or a unit behind them.
bool BeginsWithNumber(std::wstring_view text) {
  const auto start = std::ranges::find_if_not(
      text, [](wchar_t c) { return IsCurrencySign(c) || IsOneOf(c, L"<>~+-\u2212( \u00A0"); });
  return start != text.end() && IsPlainDigit(*start);
}

// --- Tables of numbers

/// A dash stands for a number that is missing, or for a word; with statisticians a full stop does.
bool IsDash(zqTableCell& cell) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(cell));
  return text.length() > 0 &&
         (View(text) == L"." ||
          View(text).find_first_not_of(L"-\u2010\u2011\u2012\u2013\u2014\u2212") == std::wstring_view::npos);
}

/// Makes numbers data and all else headers; answers whether the numbers fill more than half of the table.
bool TypeByNumbers(const Cells& cells) {
  uint64_t numbers = 0, others = 0;
  for (zqTableCell* cell : cells) {
    const bool dash = IsDash(*cell);
    SetHeader(*cell, !dash && !CheckIfNumber(*cell));
    if (!dash) (cell->m_header ? others : numbers) += SlotsOf(*cell).Area();
  }
  return numbers > others;
}

/// An empty cell is a head among nothing but heads, and else data. Whether it may name its row is asked
/// later.
void CheckEmptyCells(zqTable& table, const Cells& cells) {
  bool headerRow = false, headerColumn = false;
  std::map<int32_t, bool> heads;  // by rows that have more than a name: whether they have nothing else
  for (const zqTableCell* cell : cells) {
    if (cell->FirstKid() == nullptr) continue;
    headerRow |= cell->m_header && cell->m_rowIndex == 0;
    headerColumn |= cell->m_header && cell->m_colIndex == 0;
    if (cell->m_colIndex > 0) heads.try_emplace(cell->m_rowIndex, true).first->second &= cell->m_header;
  }
  for (zqTableCell* cell : cells) {
    const auto row = heads.find(cell->m_rowIndex);
    if (cell->FirstKid() == nullptr) SetHeader(*cell, row != heads.end() && row->second);
  }
  table.CalculateCellTypes(headerRow, headerColumn, false);
}

// --- Other tables

/// Whether one sign speaks for headers in the first row, and in the first column.
struct Vote {
  bool row = false;
  bool column = false;
};

/// A single row or column of words. Of two words side by side the first names the other.
Vote CheckCellNumbers(const Cells& cells) {
  if (std::ranges::any_of(cells, [](zqTableCell* cell) { return IsBody(*cell); })) return {};
  const bool oneRow = std::ranges::all_of(cells, [](zqTableCell* cell) { return cell->m_rowIndex == 0; });
  Vote vote{!oneRow, !oneRow || cells.size() == 2};
  for (zqTableCell* cell : cells) {
    if (!CheckIfNumber(*cell)) continue;
    vote.row &= cell->m_rowIndex != 0;
    vote.column &= cell->m_colIndex != 0;
  }
  return vote;
}

/// A cell heads what it spans when that are several cells side by side, and no texts as wide as itself.
Vote CheckCellDimensions(const Cells& cells) {
  const auto spansOthers = [&](const zqTableCell& head, int32_t zqRect::*start, int32_t zqRect::*end,
                               int32_t zqRect::*line) {
    const zqRect slots = SlotsOf(head);
    std::map<int32_t, int32_t> spanned;  // by the rows below a head, or the columns beside it
    return std::ranges::any_of(cells, [&](const zqTableCell* cell) {
      const zqRect other = SlotsOf(*cell);
      return cell != &head && other.*start >= slots.*start && other.*end <= slots.*end &&
             ++spanned[other.*line] > 1;
    });
  };
  Vote vote;
  for (const zqTableCell* cell : cells) {
    vote.row |= cell->m_rowIndex == 0 && cell->m_colSpan > 1 &&
                spansOthers(*cell, &zqRect::left, &zqRect::right, &zqRect::top);
    vote.column |= cell->m_colIndex == 0 && cell->m_rowSpan > 1 &&
                   spansOthers(*cell, &zqRect::top, &zqRect::bottom, &zqRect::left);
  }
  return vote;
}

/// Text that names nothing. A name may end in a row of dots.
bool IsSentence(std::wstring_view text) {
  const size_t last = text.find_last_not_of(L". ");
  return std::ranges::count(text.substr(last + 1), L'.') < 2 && IsWholeSentence(text);
}

/// Words over columns of nothing but numbers head them, also beside a few numbers, as in "0", "up to 1 m".
/// One with a colon names what stands beside it, and a sentence names nothing. Values with a unit may stand
/// below another value, so it takes two such columns.
bool AreWordsOverNumbers(const Cells& cells, int32_t row) {
  struct Column {
    bool named = false;
    int32_t numbers = 0, words = 0;  ///< below the row
  };
  std::map<int32_t, Column> columns;
  int32_t numbersOnTop = 0;
  bool units = false;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex < row || cell->m_colSpan > 1 || cell->FirstKid() == nullptr || IsDash(*cell))
      continue;
    const bool unit = !CheckIfNumber(*cell) && BeginsWithNumber(View(Trimmed(WideTextOf(*cell))));
    const bool number = unit || CheckIfNumber(*cell);
    units |= unit;
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex > row)
      ++(number ? column.numbers : column.words);
    else if (number)
      ++numbersOnTop;
    else if (View(Trimmed(NarrowTextOf(*cell))).ends_with(':') ||
             IsSentence(View(Trimmed(WideTextOf(*cell)))))
      return false;
    else
      column.named = true;
  }
  const auto heads = [](const auto& entry) {
    const Column& column = entry.second;
    return column.named && column.numbers > 1 && column.words == 0;
  };
  return std::ranges::count_if(columns, heads) > std::max(numbersOnTop, units ? 1 : 0);
}

/// A number or a date, which may only count a row.
bool IsRowNumber(zqTableCell& cell) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(cell));
  return cell.m_colSpan <= 1 && !HasLetter(View(text)) && std::ranges::any_of(View(text), IsPlainDigit);
}

/// The column in which the names of the rows stand: the first, or the one behind it where the first counts
/// the rows or numbers their goods, or has dates that recur, and few names beside them do.
int32_t ColumnOfNames(const Cells& cells) {
  int32_t numbers = 0, others = 0;
  bool onlyDigits = true, hasValues = false;
  std::set<std::wstring> firsts;
  std::map<std::wstring, int32_t> names;
  for (zqTableCell* cell : cells) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (text.length() == 0) continue;
    if (cell->m_colIndex > 1) {
      hasValues = true;
    } else if (cell->m_colIndex == 1) {
      const bool isName = HasLetter(View(text)) && !BeginsWithNumber(View(text)) && !IsSentence(View(text));
      if (isName) ++names[std::wstring(View(text))];
    } else if (IsRowNumber(*cell)) {
      ++numbers;
      onlyDigits &= std::ranges::all_of(View(text), IsPlainDigit);
      firsts.emplace(View(text));
    } else {
      ++others;
    }
  }
  const auto unique = std::ranges::count(names | std::views::values, 1);
  const bool countsRows = onlyDigits || std::ssize(firsts) < numbers;
  return hasValues && countsRows && numbers > 1 && numbers >= 2 * others && 2 * unique > numbers ? 1 : 0;
}

/// Whether most rows have a name of their own, and behind it a column of values, which are no further names
/// but numbers, such as "100 million", words that recur, or longer texts.
bool AreRowsNamed(const Cells& cells) {
  struct Column {
    int64_t values = 0, numbers = 0, length = 0;
    std::map<std::wstring, int32_t> words{};
  };
  const int32_t first = ColumnOfNames(cells);
  std::map<int32_t, std::wstring> firsts;  // by rows
  std::set<int32_t> rows;
  std::map<int32_t, Column> columns;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex == 0 || cell->m_colIndex < first || cell->FirstKid() == nullptr) continue;
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    const bool number = IsDash(*cell) || BeginsWithNumber(View(text));
    if (cell->m_colIndex == first) {
      if (!number && !IsSentence(View(text))) firsts.emplace(cell->m_rowIndex, View(text));
      continue;
    }
    rows.insert(cell->m_rowIndex);
    Column& column = columns[cell->m_colIndex];
    ++column.values;
    column.length += text.length();
    if (number)
      ++column.numbers;
    else
      ++column.words[std::wstring(View(text))];
  }
  int64_t nameLength = 0;
  std::set<std::wstring_view> names;
  for (const auto& [row, name] : firsts)
    if (rows.contains(row) && names.insert(name).second) nameLength += std::ssize(name);
  const auto hasValues = [&](const auto& entry) {
    const Column& column = entry.second;
    int64_t recurring = 0;
    for (const auto& [word, count] : column.words)
      if (count > 1) recurring += count;
    return 2 * (column.numbers + recurring) > column.values ||
           2 * column.length * std::ssize(names) > 3 * nameLength * column.values;  // by half, on the average
  };
  return 2 * names.size() > rows.size() && std::ranges::any_of(columns, hasValues);
}

/// Names of columns stand beside an empty corner, over rows that all have a name of their own. What goes on
/// from the page before may leave it empty too, but seldom fills the row.
bool LeavesCornerEmpty(const zqTable& table, const Cells& cells) {
  int32_t names = 0, nameless = 0;
  uint64_t namedRows = 0;
  for (const zqTableCell* cell : cells) {
    const zqRect slots = SlotsOf(*cell);
    if (cell->m_colIndex == 0 && cell->FirstKid() != nullptr && cell->m_rowIndex > 0)
      namedRows += slots.Height();
    if (cell->m_rowIndex == 0) ++(cell->FirstKid() != nullptr ? names : nameless);
  }
  return table.NumRows() > 1 && IsCorner(*cells.front()) && cells.front()->FirstKid() == nullptr &&
         names > 1 && nameless == 1 && namedRows + 1 == table.NumRows();
}

/// Names in most columns are centred over texts that begin below each other. Numbers may end there instead.
bool AreCentredOverTexts(const Cells& cells, int32_t row) {
  struct Column {
    int32_t head = zqUnsetCoord;  ///< where its text begins
    std::vector<int32_t> texts{};
    int32_t height = 0;  ///< of a line
  };
  std::map<int32_t, Column> columns;
  for (const zqTableCell* cell : cells) {
    const zqTextLine* line = cell->m_rowIndex >= row ? FirstLineOf(*cell) : nullptr;
    if (!line || BeginsWithNumber(View(Trimmed(WideTextOf(*line))))) continue;
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex > row)
      column.texts.push_back(line->m_visRect.left);
    else
      column.head = line->m_visRect.left, column.height = line->m_visRect.Height();
  }
  int32_t centred = 0, inLine = 0;
  for (const auto& [index, column] : columns) {
    constexpr std::ptrdiff_t kFewest = 4;  // one text in four may be set in
    if (column.head == zqUnsetCoord || column.texts.size() < 2) continue;
    const int32_t start = std::ranges::min(column.texts);
    const auto isSetIn = [&](int32_t x) { return int64_t{x} - start > column.height / 2; };
    if (kFewest * std::ranges::count_if(column.texts, isSetIn) <= std::ssize(column.texts))
      ++(isSetIn(column.head) ? centred : inLine);
  }
  return centred > 1 && centred > inLine;
}

/// Words over longer texts, over words that recur, or with capitals over small letters, name several columns.
/// Of two columns the first may name what stands beside it, and "Name" is shorter than "Occupation", too;
/// only texts of some words are no names.
bool AreWordsOverTexts(const Cells& cells, int32_t row) {
  struct Column {
    std::wstring name{};
    std::map<std::wstring, int32_t> texts{};
  };
  std::map<int32_t, Column> columns;
  for (const zqTableCell* cell : cells) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (cell->m_rowIndex < row || text.length() == 0) continue;
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex > row)
      ++column.texts[std::wstring(View(text))];
    else if (IsLetter(text[0]) && !IsSentence(View(text)))
      column.name = View(text);
  }
  const int fewestWords = columns.size() > 2 ? 1 : 5;
  const auto isNamed = [fewestWords](const auto& entry) {
    const auto& [name, texts] = entry.second;
    int32_t count = 0, longer = 0, recurring = 0, small = 0;
    for (const auto& [text, times] : texts) {
      count += times;
      if (2 * text.size() > 3 * name.size() && CountWords(text) >= fewestWords) longer += times;  // by half
      if (times > 1) recurring += times;
      if (IsNoCapital(text[0])) small += times;
    }
    if (name.empty() || count < 2 || texts.contains(name)) return false;
    return longer == count || 2 * recurring > count || (small == count && !IsNoCapital(name[0]));
  };
  return std::ranges::count_if(columns, isNamed) > 1;
}

/// The background, and the mean colour of the text.
std::pair<zqColor, zqColor> ColorsOf(zqTableCell& cell) {
  std::pair<zqColor, zqColor> colors;
  cell.BackgroundColor(colors.first);
  int64_t red = 0, green = 0, blue = 0, characters = 0;
  for (zqCSO* run : ObjectsUnder(cell, zqTypeTextRun)) {
    uint8_t r = 0, g = 0, b = 0;
    if (!run->m_fillColor.GetRGB(r, g, b)) continue;
    const int64_t length = static_cast<zqTextRun*>(run)->Length(false);
    red += r * length, green += g * length, blue += b * length;
    characters += length;
  }
  const auto mean = [characters](int64_t sum) { return static_cast<uint8_t>(sum / characters); };
  if (characters > 0) colors.second.SetRGB(mean(red), mean(green), mean(blue));
  return colors;
}

struct Font {
  uint32_t index;
  float width, height;
  bool bold;

  /// Some programs write the same size with other decimals in each cell.
  bool operator==(const Font& other) const {
    constexpr float kRounding = 0.1f;  // points
    return index == other.index && std::abs(width - other.width) < kRounding &&
           std::abs(height - other.height) < kRounding;
  }
};

/// That of most of its text.
std::optional<Font> FontOf(zqTableCell& cell) {
  zqFontData font;
  if (!cell.GetDominantFont(&font)) return std::nullopt;
  return Font{font.fontIndex, font.hSize, font.vSize, IsBoldName(View(font.name))};
}

/// What can set off heads: their font, or the colours of their text and their background.
struct Look {
  using Rgb = std::array<uint8_t, 3>;
  std::optional<Font> font;
  Rgb ground, ink;  ///< where none is known, white and black
};

constexpr Look::Rgb kPaper{255, 255, 255};

Look LookOf(zqTableCell& cell) {
  const auto [ground, ink] = ColorsOf(cell);
  Look look{FontOf(cell), kPaper, {}};
  const auto read = [](const zqColor& color, Look::Rgb& rgb) {
    if (color.IsSet()) color.GetRGB(rgb[0], rgb[1], rgb[2]);
  };
  read(ground, look.ground);
  read(ink, look.ink);
  return look;
}

using Looks = std::vector<Look>;

/// Whether all heads have the same of one sign, and few of the values have it. In a striped table many do.
template <class Sign>
bool SetsOff(Sign Look::*sign, const Looks& heads, const Looks& values) {
  constexpr std::ptrdiff_t kFewest = 4;  // one value in four may be stressed, as totals are
  const auto isSame = [&](const Look& look) { return look.*sign == heads.front().*sign; };
  return std::ranges::all_of(heads, isSame) && !values.empty() &&
         kFewest * std::ranges::count_if(values, isSame) <= std::ssize(values);
}

bool ColorsSetOff(const Looks& heads, const Looks& values) {
  return SetsOff(&Look::ground, heads, values) || SetsOff(&Look::ink, heads, values);
}

/// The row has a look that the values below it do not have. The names of the rows may have it, too, and so do
/// heads that are repeated amid the rows.
bool StandsOut(const zqTable& table, const Cells& cells, int32_t row = 0) {
  Looks heads, tints, names, values, repeated;
  std::map<int32_t, std::wstring> said;  // by the heads of the columns
  bool namesColumns = false;
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex < row) continue;
    const Look look = LookOf(*cell);
    const bool hasText = cell->FirstKid() != nullptr;
    if (cell->m_rowIndex == row) {
      (hasText ? heads : tints).push_back(look);
      namesColumns |= hasText && (cell->m_colIndex > 0 || cell->m_colSpan > 1);
      said.emplace(cell->m_colIndex, View(Trimmed(WideTextOf(*cell))));
    } else if (hasText) {
      const auto head = said.find(cell->m_colIndex);
      const bool again = head != said.end() && head->second == View(Trimmed(WideTextOf(*cell)));
      (cell->m_colIndex == 0 ? names : again ? repeated : values).push_back(look);
    }
  }
  if (values.empty()) values = repeated;
  if (heads.empty()) return false;
  const bool manyRows = int64_t{table.NumRows()} - row > 2, manyCells = manyRows || table.NumCols() > 2;
  // A table to be filled in.
  if (values.empty() && namesColumns && heads.size() > 1) return manyRows;
  if (values.empty()) values = names;
  if (!namesColumns)
    return manyCells && heads.front().ground != kPaper && !tints.empty() &&
           tints.front().ground == heads.front().ground && ColorsSetOff(heads, values);
  // Plain type over bold is a row above the totals.
  const auto isBold = [](const Look& look) { return look.font && look.font->bold; };
  const bool isLighter =
      std::ranges::none_of(heads, isBold) && 2 * std::ranges::count_if(values, isBold) > std::ssize(values);
  if ((!isLighter && SetsOff(&Look::font, heads, values)) || (manyCells && ColorsSetOff(heads, values)))
    return true;
  // Two cells on a tint head two on paper.
  names.insert(names.end(), values.begin(), values.end());
  return heads.size() > 1 && heads.front().ground != kPaper && SetsOff(&Look::ground, heads, names);
}

/// Whether a row is the head of those below it, by its look, its place or what it says.
bool NamesColumns(const zqTable& table, const Cells& cells, int32_t row) {
  return StandsOut(table, cells, row) || AreCentredOverTexts(cells, row) || AreWordsOverTexts(cells, row) ||
         AreWordsOverNumbers(cells, row);
}

/// The names of the rows stand out beside their values.
bool NamesStandOut(const zqTable& table, const Cells& cells) {
  Looks names, values;
  for (zqTableCell* cell : cells)
    if (const Look look = LookOf(*cell); cell->m_rowIndex > 0 && look.font)
      (cell->m_colIndex > 0 ? values : names).push_back(look);
  if (table.NumRows() <= 2 || 2 * names.size() < table.NumRows()) return false;
  return (values.empty() && table.NumCols() > 1) || SetsOff(&Look::font, names, values) ||
         ColorsSetOff(names, values);
}

bool CellBorderMatch(const zqTableCell& a, zqDirection sideOfA, const zqTableCell& b, zqDirection sideOfB) {
  zqColor colorOfA, colorOfB;
  a.BorderColor(sideOfA, colorOfA);
  b.BorderColor(sideOfB, colorOfB);
  return colorOfA == colorOfB && a.BorderStyle(sideOfA) == b.BorderStyle(sideOfB) &&
         a.BorderWidth(sideOfA) == b.BorderWidth(sideOfB);
}

/// The line behind the first row, or column, is drawn like its first cell's part of it, and no other is.
Vote CheckCellBorders(const zqTable& table, const Cells& cells) {
  // A line sets off a row, or column, against others that have none.
  Vote vote{(table.NumCols() > 2 && table.NumRows() > 1) || table.NumRows() > 2, table.NumRows() > 2};
  const zqTableCell& corner = *cells.front();
  // A title above the columns says nothing of them.
  const auto name = std::ranges::find_if(
      cells, [](const zqTableCell* cell) { return cell->m_colIndex == 0 && cell->m_colSpan <= 1; });
  vote.row &= IsCorner(corner) && corner.m_rowSpan <= 1;
  vote.column &= name != cells.end();
  const auto rows = static_cast<int32_t>(table.NumRows()), cols = static_cast<int32_t>(table.NumCols());
  for (size_t i = 0; i < cells.size() && (vote.row || vote.column); ++i) {
    const auto fits = [&](zqDirection side, int32_t line, int32_t lastLine, const zqTableCell& first,
                          zqDirection firstSide) {
      return line == 0 || line >= lastLine ||
             CellBorderMatch(*cells[i], side, first, firstSide) == (line == 1);
    };
    const zqRect slots = SlotsOf(*cells[i]);
    vote.row = vote.row && fits(zqDirBefore, slots.top, rows, corner, zqDirAfter) &&
               fits(zqDirAfter, slots.bottom, rows, corner, zqDirAfter);
    vote.column = vote.column && fits(zqDirStart, slots.left, cols, **name, zqDirEnd) &&
                  fits(zqDirEnd, slots.right, cols, **name, zqDirEnd);
  }
  return vote;
}

/// Whether a number is an amount, and no year, date, time or range, such as head columns.
bool IsAmount(std::wstring_view text) {
  constexpr std::wstring_view kDigits = L"0123456789";
  if (text.find_first_not_of(L"0123456789.,+-\u2212%$\u20AC\u00A3() \u00A0") != text.npos) return false;
  const size_t first = text.find_first_of(kDigits);
  if (first == text.npos || text.find_first_of(L"-\u2212", first) != text.npos) return false;
  const std::wstring_view number = text.substr(first, text.find_last_of(kDigits) + 1 - first);
  const auto isDate = std::ranges::count(number, L'.') > 1 && number.size() - number.rfind(L'.') != 4;
  const bool isYear = number.size() == 4 && number.find_first_not_of(kDigits) == number.npos &&
                      (number.starts_with(L"19") || number.starts_with(L"20"));
  return !isDate && !isYear;
}

/// The first column of a list that goes on beside itself without heads: its first row has values, where those
/// of the columns before it have names, and then come the same kinds of values in the same order.
std::optional<int32_t> ListWithoutHeads(const Cells& cells) {
  struct Column {
    bool named = false, amount = false;
    int32_t numbers = 0;  ///< more than words, below the first row
  };
  std::map<int32_t, Column> columns;
  for (zqTableCell* cell : cells) {
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex != 0) {
      if (cell->FirstKid()) column.numbers += CheckIfNumber(*cell) ? 1 : -1;
    } else if (cell->m_colSpan > 1 || !cell->FirstKid()) {
      return std::nullopt;
    } else {
      column.amount = IsAmount(View(Trimmed(WideTextOf(*cell))));
      column.named = !CheckIfNumber(*cell);
    }
  }
  const auto start = std::ranges::find_if(columns, [](const auto& column) { return column.second.amount; });
  const auto width = std::distance(start, columns.end());
  if (width < 2 || width > std::distance(columns.begin(), start)) return std::nullopt;
  int32_t numbers = 0, words = 0;
  for (auto own = start, other = columns.begin(); own != columns.end(); ++own, ++other) {
    const bool number = own->second.numbers > 0;
    if (number != (other->second.numbers > 0) || number != own->second.amount || !other->second.named)
      return std::nullopt;
    ++(number ? numbers : words);
  }
  return numbers > 0 && words > 0 ? std::optional(start->first) : std::nullopt;
}

/// What a value is made of, as 12a of digits and letters; empty for words, and for numbers, which may stand
/// over others as their heads.
std::set<wchar_t> FormOf(zqTableCell& cell) {
  std::set<wchar_t> form;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(cell));
  if (IsAmount(View(text))) return form;
  for (const wchar_t c : View(text))
    if (c != L' ') form.insert(IsPlainDigit(c) ? L'0' : IsLetter(c) ? L'a' : c);
  return form.contains(L'0') && form.size() > 1 ? form : std::set<wchar_t>();
}

/// Whether the first row reads as the rows below it: it has a sentence, or a value over others of its form,
/// from the given column on.
bool ReadsAsData(const Cells& cells, int32_t firstColumn) {
  std::map<int32_t, std::set<wchar_t>> values;  // of the first row, by columns
  std::map<int32_t, int32_t> alike;
  for (zqTableCell* cell : cells) {
    if (cell->m_colIndex < firstColumn) continue;
    if (cell->m_rowIndex == 0) {
      if (IsSentence(View(Trimmed(WideTextOf(*cell))))) return true;
      if (std::set<wchar_t> form = FormOf(*cell); !form.empty()) values.emplace(cell->m_colIndex, form);
    } else if (const auto above = values.find(cell->m_colIndex); above != values.end() && cell->FirstKid()) {
      alike[cell->m_colIndex] += FormOf(*cell) == above->second ? 1 : -1;
    }
  }
  return std::ranges::any_of(alike, [](const auto& column) { return column.second > 0; });
}

/// The number in a text that IsAmount.
double AmountOf(zqTmpStr<wchar_t> text) {
  text.Replace(L',', L'.');
  return std::wcstod(text, nullptr);
}

/// Whether the numbers of the first row go on below it, as the times of a tram do from stop to stop: each
/// column rises or falls on from there, by no larger step than further down.
bool GoOnBelow(const Cells& cells) {
  std::map<int32_t, std::vector<double>> columns;  // that begin in the first row
  for (zqTableCell* cell : cells)
    if (const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
        cell->m_colIndex > 0 && IsAmount(View(text)) &&
        (cell->m_rowIndex == 0 || columns.contains(cell->m_colIndex)))
      columns[cell->m_colIndex].push_back(AmountOf(text));
  const auto goesOn = [](const auto& column) {
    std::vector<double> steps;
    for (size_t i = 1; i < column.second.size(); ++i)
      steps.push_back(column.second[i] - column.second[i - 1]);
    if (steps.size() < 3) return false;
    const auto [least, most] = std::ranges::minmax(std::span(steps).subspan(1));
    return steps[0] >= 0 ? least >= 0 && steps[0] <= most : most <= 0 && steps[0] >= least;
  };
  const auto risesMore = [](const auto& column, const auto& next) {
    const auto rise = [](const std::vector<double>& numbers) { return numbers.back() - numbers.front(); };
    return rise(next.second) > rise(column.second);
  };
  // Multiples of the first row rise more from column to column.
  const bool areMultiples =
      columns.size() > 2 && std::ranges::adjacent_find(columns, std::not_fn(risesMore)) == columns.end();
  return !columns.empty() && !areMultiples && std::ranges::all_of(columns, goesOn);
}

/// Whether the first row has amounts over others, and nothing that names a column of them. Numbers that rise
/// from column to column may do so, as sizes in one unit, if they do not go on below.
bool StartsWithAmounts(const Cells& cells) {
  std::set<int32_t> columns;  // that have numbers below the first row
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex != 0 && CheckIfNumber(*cell)) columns.insert(cell->m_colIndex);
  std::vector<double> amounts;
  std::set<std::wstring> units;
  bool headed = false;  ///< the numbers of the first column
  for (zqTableCell* cell : cells) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (cell->m_rowIndex != 0 || !columns.contains(cell->m_colIndex) || text.length() == 0 || IsDash(*cell))
      continue;
    if (cell->m_colIndex == 0) {
      headed = !CheckIfNumber(*cell);
      continue;
    }
    if (cell->m_colSpan > 1 || !IsAmount(View(text))) return false;
    std::wstring unit;
    for (const wchar_t c : View(text))
      if (IsOneOf(c, L"%$\u20AC\u00A3")) unit += c;
    units.insert(unit);
    amounts.push_back(AmountOf(text));
  }
  return (amounts.size() == 1 && !headed) || units.size() > 1 || GoOnBelow(cells) ||
         std::ranges::adjacent_find(amounts, std::greater_equal<>()) != amounts.end();
}

/// Whether a number of the first row recurs below it, and another text beside it in other rows. Heads that
/// are repeated amid the rows recur together, and "Yes" may be the answer below "Yes".
bool RecursBelow(const Cells& cells) {
  std::map<int32_t, std::wstring> first;  // by columns
  std::map<int32_t, std::set<int32_t>> rows;
  bool number = false;
  for (zqTableCell* cell : cells) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (text.length() == 0 || IsDash(*cell)) continue;
    if (cell->m_rowIndex == 0) {
      first.emplace(cell->m_colIndex, View(text));
    } else if (const auto above = first.find(cell->m_colIndex);
               above != first.end() && above->second == View(text)) {
      rows[cell->m_colIndex].insert(cell->m_rowIndex);
      number |= CheckIfNumber(*cell);
    }
  }
  return number &&
         std::ranges::any_of(rows, [&](const auto& column) { return column.second != rows.begin()->second; });
}

void RunSimpleChecks(zqTable& table, const Cells& cells) {
  Vote votes[] = {CheckCellNumbers(cells),
                  CheckCellDimensions(cells),
                  {AreWordsOverNumbers(cells, SlotsOf(*cells.front()).bottom - 1), AreRowsNamed(cells)},
                  {NamesColumns(table, cells, 0), NamesStandOut(table, cells)},
                  {ListWithoutHeads(cells).has_value(), false},
                  {LeavesCornerEmpty(table, cells), false},
                  {IsFirstRowRuledOff(table), false},
                  CheckCellBorders(table, cells)};
  // The lines of a row may come from the text in it, and a value may be missing in the corner.
  if (ReadsAsData(cells, 0) || StartsWithAmounts(cells))
    for (Vote& vote : std::span(votes).last(3)) vote.row = false;
  if (RecursBelow(cells))
    for (Vote& vote : votes) vote.row = false;
  // So may the width of a column that has text instead of names.
  const auto isFirst = [](zqTableCell* cell) { return cell->m_colIndex == 0 && cell->FirstKid(); };
  const auto isText = [&](zqTableCell* cell) {
    return isFirst(cell) && IsSentence(View(Trimmed(WideTextOf(*cell))));
  };
  if (2 * std::ranges::count_if(cells, isText) > std::ranges::count_if(cells, isFirst))
    votes[7].column = false;
  table.CalculateCellTypes(std::ranges::any_of(votes, &Vote::row), std::ranges::any_of(votes, &Vote::column),
                           true);
}

/// A word amid the data, such as "none", is data too. A blank above tells nothing of the next row.
void EnsureDataFollowsData(const Cells& cells, const Neighbours& neighbours) {
  const auto isData = [](const zqTableCell& cell) { return !cell.m_header; };
  const auto isValue = [](const zqTableCell& cell) { return !cell.m_header && cell.FirstKid(); };
  for (zqTableCell* cell : cells) {
    zqRect above = SlotsOf(*cell), before = above;
    if (!cell->m_header || !IsBody(*cell) || above.Area() != 1) continue;
    above.Offset(0, -1);
    before.Offset(-1, 0);
    if (neighbours.Count(above, isValue) + neighbours.Count(before, isData) > 0) SetHeader(*cell, false);
  }
}

/// Its first cell is the name of the row where those below it are names.
void MakeFirstRowData(const Cells& cells) {
  const bool hasNames = std::ranges::any_of(cells, [](const zqTableCell* cell) {
    return cell->m_rowIndex != 0 && cell->m_colIndex == 0 && cell->m_header;
  });
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex == 0) SetHeader(*cell, hasNames && cell->m_colIndex == 0);
}

/// Whether the first two rows begin with different weekdays. "Monday, closed" heads no hours.
bool BeginWithWeekdays(const Cells& cells) {
  std::set<std::wstring_view> days;
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex == 0 && cell->m_rowIndex < 2 && cell->m_rowSpan <= 1)
      days.insert(WeekdayAtStart(View(WideTextOf(*cell))));
  return days.size() == 2 && !days.contains({});
}

/// A tick or a dash over others is a value as they are, and so is what takes place on the day before, so the
/// first row is one like the rows below it.
void CheckFirstRow(const Cells& cells) {
  const auto isValue = [](zqTableCell* cell) {
    return IsDash(*cell) || IsSign(View(Trimmed(WideTextOf(*cell))));
  };
  std::set<int32_t> columns;  // that have some below the first row
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex != 0 && isValue(cell)) columns.insert(cell->m_colIndex);
  const auto isOverOthers = [&](zqTableCell* cell) {
    return cell->m_rowIndex == 0 && columns.contains(cell->m_colIndex) && isValue(cell);
  };
  if (std::ranges::any_of(cells, isOverOthers) || BeginWithWeekdays(cells)) MakeFirstRowData(cells);
}

/// Whether this row has the names of columns that a heading above it has in common, and not the first values
/// of columns that have their names already.
bool IsLowerStorey(const zqTable& table, const Cells& cells, int32_t row) {
  std::map<int32_t, const zqTableCell*> above;  // by all columns
  for (const zqTableCell* cell : cells)
    if (const zqRect slots = SlotsOf(*cell); slots.bottom == row)
      for (int32_t column = slots.left; column < slots.right; ++column) above[column] = cell;
  std::map<const zqTableCell*, int32_t> names;  // below each
  for (zqTableCell* cell : cells) {
    if (cell->m_rowIndex != row || cell->FirstKid() == nullptr) continue;
    if (IsAmount(View(Trimmed(WideTextOf(*cell))))) return false;
    const auto head = above.find(cell->m_colIndex);
    if (head == above.end() || head->second->FirstKid() == nullptr) continue;
    if (head->second->m_colSpan <= std::max(cell->m_colSpan, 1)) return false;
    ++names[head->second];
  }
  return std::ranges::any_of(names, [](const auto& group) { return group.second > 1; }) &&
         NamesColumns(table, cells, row);
}

/// Under a heading that spans columns stand their own headings, down to the foot of the cells beside it. They
/// may be numbers, such as years.
void HeadSubheadings(const zqTable& table, const Cells& cells) {
  int32_t foot = 1;
  bool spansColumns = false;
  for (const zqTableCell* cell : cells) {
    if (cell->m_rowIndex != 0) continue;
    if (!cell->m_header) return;
    foot = std::max(foot, SlotsOf(*cell).bottom);
    spansColumns |= cell->m_colSpan > 1 && cell->m_rowSpan <= 1;
  }
  const auto rows = static_cast<int32_t>(table.NumRows());
  if (foot >= rows || !(spansColumns || (foot > 1 && AreWordsOverNumbers(cells, foot - 1)))) return;
  while (foot + 1 < rows && IsLowerStorey(table, cells, foot)) ++foot;
  for (zqTableCell* cell : cells)
    if (!cell->m_header && SlotsOf(*cell).bottom <= foot && !cell->HasDescendentsOfType(zqTypeAnnot))
      SetHeader(*cell, true);
}

/// On a printed sheet a title, a block of other cells or empty rows may stand above the names of the columns:
/// these are the first row with a text in each column. So are names that several columns have in common right
/// above them.
void HeadNamesBelowTitles(const zqTable& table, const Cells& cells) {
  constexpr size_t kFewest = 3;  // columns
  std::map<int32_t, Cells> rows;
  for (zqTableCell* cell : cells)
    if (cell->FirstKid()) rows[cell->m_rowIndex].push_back(cell);
  const auto isWide = [](const zqTableCell* cell) { return cell->m_colSpan > 1; };
  const auto isShared = [](zqTableCell* cell) {
    return cell->m_colSpan > 1 && !IsAmount(View(Trimmed(WideTextOf(*cell))));
  };
  const auto isOfTable = [&](const auto& row) { return std::ranges::none_of(row.second, isWide); };
  const auto names = std::ranges::find_if(rows, isOfTable);
  if (names == rows.end() || names->first == 0 || table.NumCols() < kFewest ||
      names->second.size() != table.NumCols() || std::ranges::all_of(names->second, &zqTableCell::m_header) ||
      !NamesColumns(table, cells, names->first))
    return;
  int32_t first = names->first;
  for (auto row = names; row != rows.begin() && std::ranges::all_of((--row)->second, isShared);)
    first = row->first;
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex >= first && cell->m_rowIndex <= names->first) SetHeader(*cell, true);
}

/// Names of columns that stand out are heads also where they recur amid the rows, beside a new name for the
/// first.
void HeadRepeatedNames(const zqTable& table, const Cells& cells) {
  const auto textOf = [](zqTableCell* cell) { return std::wstring(View(Trimmed(WideTextOf(*cell)))); };
  std::map<int32_t, Cells> rows;
  for (zqTableCell* cell : cells)
    if (cell->FirstKid()) rows[cell->m_rowIndex].push_back(cell);
  const Cells& heads = rows[0];
  if (heads.size() < 3 || !std::ranges::all_of(heads, &zqTableCell::m_header) || !StandsOut(table, cells))
    return;
  const auto repeats = [&](zqTableCell* cell, zqTableCell* head) {
    return cell->m_colIndex == head->m_colIndex && FontOf(*cell) == FontOf(*head) &&
           (head == heads.front() || textOf(cell) == textOf(head));
  };
  for (auto& [index, row] : rows)
    if (index > 0 && std::ranges::equal(row, heads, repeats))
      for (zqTableCell* cell : row) SetHeader(*cell, true);
}

/// Whether the columns are several lists side by side: the head of the first column recurs beside it, or
/// heads stand over several columns each, which hold the same kinds of values in the same order.
bool AreListsSideBySide(const Cells& cells) {
  std::map<int32_t, std::wstring> heads;
  std::map<int32_t, int32_t> numbers;  // more than words, by columns
  for (zqTableCell* cell : cells) {
    const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (text.length() == 0) continue;
    if (cell->m_rowIndex == 0)
      heads.emplace(cell->m_colIndex, View(text));
    else
      numbers[cell->m_colIndex] += CheckIfNumber(*cell) ? 1 : -1;
  }
  if (heads.size() < 2 || !heads.contains(0) || numbers.empty()) return false;
  const auto second = std::next(heads.begin()), third = std::next(second);
  const auto recurs = [&](const auto& head) { return head.second == heads.begin()->second; };
  if (std::any_of(second, heads.end(), recurs)) return true;
  const int32_t start = second->first,
                end = third != heads.end() ? third->first : numbers.rbegin()->first + 1;
  if (start < 2 || end - start < 2) return false;
  for (int32_t column = start; column < end; ++column)
    if ((numbers[column] > 0) != (numbers[column - start] > 0)) return false;
  return true;
}

/// Beside values a row has one name: words behind it are values too, unless names have several rows in
/// common.
void KeepOneNameToARow(const Cells& cells) {
  std::map<int32_t, Cells> rows;
  for (zqTableCell* cell : cells) {
    if (cell->FirstKid() == nullptr) continue;
    if (cell->m_colIndex == 0 && cell->m_rowSpan > 1) return;
    rows[cell->m_rowIndex].push_back(cell);
  }
  const bool numbered = ColumnOfNames(cells) > 0, named = numbered && AreRowsNamed(cells);
  for (auto& [index, row] : rows) {
    const auto heads = std::ranges::count_if(row, &zqTableCell::m_header);
    if (!(named || row.front()->m_header) || row.front()->m_colIndex > 0 || heads == std::ssize(row) ||
        (index == 0 && heads > 1))
      continue;
    const size_t name =
        numbered && row.size() > 1 && row[1]->m_colIndex == 1 && IsRowNumber(*row.front()) ? 1 : 0;
    for (size_t i = 0; i < row.size(); ++i) SetHeader(*row[i], i == name);
  }
}

/// Whether a first cell is empty or has nothing but bullets.
bool IsNameless(zqTableCell& cell) {
  if (cell.FirstKid() == nullptr) return true;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(cell));
  return text.length() > 0 &&
         std::ranges::all_of(View(text), [](wchar_t c) { return c == L' ' || IsBulletShape(c); });
}

/// What names nothing heads no row: an empty cell, bullets, a sentence or a note across the table, and the
/// first of several lists side by side. The values that such a list begins with head no column.
void UnheadNameless(const zqTable& table, const Cells& cells) {
  std::set<int32_t> rows;  // that have values
  for (const zqTableCell* cell : cells)
    if (cell->m_colIndex > 0 && !cell->m_header) rows.insert(cell->m_rowIndex);
  const std::optional<int32_t> headless = ListWithoutHeads(cells);
  const bool lists = headless || AreListsSideBySide(cells);
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  for (zqTableCell* cell : cells) {
    if (headless && cell->m_rowIndex == 0 && cell->m_colIndex >= *headless) SetHeader(*cell, false);
    if (!cell->m_header || cell->m_colIndex > 0) continue;
    const bool note = cell->m_rowIndex > 0 && width > 1 && cell->m_colSpan >= width &&
                      (SlotsOf(*cell).bottom == end || IsSentence(View(Trimmed(WideTextOf(*cell)))));
    if (note || (rows.contains(cell->m_rowIndex) && ((lists && cell->m_rowIndex > 0) || IsNameless(*cell))))
      SetHeader(*cell, false);
  }
}

/// Whether a cell holds a value with its name, which stands above or below it in clearly smaller letters.
/// Below a title in bold ones stands some text.
bool NamesItself(zqTableCell& cell) {
  const std::vector<zqCSO*> lines = ObjectsUnder(cell, zqTypeTextLine);
  const auto names = [&](size_t name, size_t value) {
    auto &small = static_cast<zqTextLine&>(*lines[name]), &large = static_cast<zqTextLine&>(*lines[value]);
    return IsSetAsNameOf(large.AverageScaleY(), small.AverageScaleY()) && !EndsSentence(small) &&
           (name < value || !zqSortLines::IsTitleFont(&large));
  };
  return lines.size() > 1 && (names(0, 1) || names(lines.size() - 1, lines.size() - 2));
}

/// In a form whose cells have their names in them, no value is the head of others.
void UnheadNamedValues(const Cells& cells) {
  std::vector<zqTableCell*> named;
  int64_t texts = 0;
  for (zqTableCell* cell : cells) {
    texts += cell->FirstKid() != nullptr;
    if (NamesItself(*cell)) named.push_back(cell);
  }
  if (named.size() < 2 || 2 * std::ssize(named) <= texts) return;
  for (zqTableCell* cell : named) SetHeader(*cell, false);
}

/// A name over all columns heads them when it stands alone. Where others of its look follow amid the rows,
/// each names its own part of them. They may have empty cells beside them, if names with values look
/// otherwise.
void UnheadSections(const zqTable& table, const Cells& cells) {
  const auto end = static_cast<int32_t>(table.NumRows()), width = static_cast<int32_t>(table.NumCols());
  zqTableCell& first = *cells.front();
  if (!first.m_header || first.m_rowIndex != 0 || width < 2 || first.m_colSpan < width || !first.FirstKid())
    return;
  const auto look = [](zqTableCell& cell) { return std::pair(LookOf(cell).font, LookOf(cell).ground); };
  std::map<int32_t, std::vector<zqTableCell*>> rows;  // of those that have text
  for (zqTableCell* cell : cells)
    if (cell->FirstKid() && cell->m_rowIndex > 0) rows[cell->m_rowIndex].push_back(cell);
  bool over = false, alone = false, withValues = false;
  for (const auto& [index, row] : rows) {
    zqTableCell& other = *row.front();
    if (other.m_colIndex > 0 || look(other) != look(first)) continue;
    const bool last = SlotsOf(other).bottom >= end;
    over |= !last && !other.m_header && other.m_colSpan >= width;
    alone |= !last && row.size() == 1;
    withValues |= row.size() > 1;
  }
  if (over || (alone && !withValues)) SetHeader(first, false);
}

void Classify(zqTable& table) {
  const Cells cells = CellsUnder(table);
  if (cells.empty()) return;
  const Neighbours neighbours(cells);
  if (!TypeByNumbers(cells)) {
    RunSimpleChecks(table, cells);
  } else {
    CheckEmptyCells(table, cells);
    // What several rows have in common names them, also a year or a date, and so does what stands below an
    // empty corner.
    const bool cornerIsEmpty = LeavesCornerEmpty(table, cells);
    if (CheckCellDimensions(cells).column || cornerIsEmpty)
      for (zqTableCell* cell : cells)
        if (cell->m_colIndex == 0 && cell->m_rowIndex > 0 && cell->FirstKid()) SetHeader(*cell, true);
    // The corner may be called like the names below it.
    const bool standsOut = StandsOut(table, cells) || cornerIsEmpty, amounts = StartsWithAmounts(cells);
    const bool recurs = RecursBelow(cells);
    if (recurs || ((amounts || ReadsAsData(cells, 1)) && !standsOut)) MakeFirstRowData(cells);
    // Years, say.
    if (standsOut && !amounts && !recurs)
      for (zqTableCell* cell : cells)
        if (cell->m_rowIndex == 0) SetHeader(*cell, true);
  }
  EnsureDataFollowsData(cells, neighbours);
  CheckFirstRow(cells);
  KeepOneNameToARow(cells);
  UnheadNameless(table, cells);
  HeadSubheadings(table, cells);
  HeadNamesBelowTitles(table, cells);
  HeadRepeatedNames(table, cells);
  UnheadSections(table, cells);
  UnheadNamedValues(cells);
  table.CalculateBorderInfo();
}

}  // namespace

void SetHeader(zqTableCell& cell, bool header) {
  cell.m_header = header;
  cell.m_tag = header ? "TH" : "TD";
  cell.SetModified(true);
}

bool FirstRowStandsOut(zqTable& table) {
  const Cells cells = CellsUnder(table);
  return !cells.empty() && StandsOut(table, cells);
}

size_t LookOfHeads(zqTable& table) {
  size_t heads = 0;
  std::set<size_t> others;
  for (zqTableCell* cell : CellsUnder(table)) {
    zqFontData font;
    if (!cell->GetDominantFont(&font)) continue;
    const auto [ground, ink] = ColorsOf(*cell);
    size_t look = font.fontIndex + 1;
    for (const zqColor& color : {ground, ink}) {
      uint8_t red = 0, green = 0, blue = 0;
      color.GetRGB(red, green, blue);
      look = look * 31 + (color.IsSet() ? 1 + static_cast<size_t>(red << 16 | green << 8 | blue) : 0);
    }
    if (cell->m_rowIndex != 0)
      others.insert(look);
    else if (heads != 0 && heads != look)
      return 0;
    else
      heads = look;
  }
  return others.contains(heads) ? 0 : heads;
}

zqGetCellTypes::zqGetCellTypes(uint32_t onMask, uint32_t exceptMask) : zqTableKS(onMask, exceptMask) {
  SetProcessingOption(zqInitializeEachLoop | zqFinalizeEachLoop);
  m_changes[zqModifyContainer] = zqTypeTableCell;
}

bool zqGetCellTypes::Initialize(zqCSO*) {
  m_tables.clear();
  return true;
}

bool zqGetCellTypes::Process(zqCSO* cell) {
  m_tables.insert(cell->GetMy(zqTypeTable));
  return true;
}

bool zqGetCellTypes::Finalize(zqCSO* page) {
  for (zqTable* table : TablesUnder(*page))
    if (m_tables.contains(table)) Classify(*table);
  m_tables.clear();
  return true;
}
