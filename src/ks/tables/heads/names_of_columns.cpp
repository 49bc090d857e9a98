#include "ks/tables/heads/names_of_columns.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/common/dictionaries.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/heads/cell_looks.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"

namespace head_cells {
namespace {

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
    if (!line || BeginsWithNumber(TextOf(*line))) continue;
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
    const auto isSetIn = [start, height = column.height](int32_t x) {
      return int64_t{x} - start > height / 2;
    };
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
    const std::wstring text = TextOf(*cell);
    if (cell->m_rowIndex < row || text.empty()) continue;
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex > row)
      ++column.texts[std::wstring(text)];
    else if (IsLetter(text[0]) && !IsSentence(text))
      column.name = text;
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
/// may begin with a name that is a word, too, such as "Rose".
bool AreWordsOverNames(const Cells& cells, int32_t row) {
  const auto isCommon = [](const std::wstring& word) { return zqIsKnownWord(word, csoNoLanguage); };
  const auto isName = [&](const std::wstring& word) { return !isCommon(word); };
  std::map<int32_t, std::pair<int32_t, int32_t>> columns;  // texts below the row, and names or dates of them
  for (const zqTableCell* cell : cells) {
    const std::wstring text = TextOf(*cell);
    if (cell->m_rowIndex < row || text.empty()) continue;
    const bool hasDigit = std::ranges::any_of(text, IsPlainDigit);
    const std::vector<std::wstring> words = SmallWordsOf(text);
    if (cell->m_rowIndex > row) {
      if (const auto column = columns.find(cell->m_colIndex); column != columns.end()) {
        ++column->second.first;
        column->second.second += hasDigit || (!IsNoCapital(text[0]) && std::ranges::any_of(words, isName));
      }
    } else if (hasDigit || text.back() == L':' || words.empty() || !std::ranges::all_of(words, isCommon)) {
      return false;
    } else {
      columns.try_emplace(cell->m_colIndex);
    }
  }
  return std::ranges::count_if(columns, [](const auto& column) {
           return column.second.first > 1 && 2 * column.second.second > column.second.first;
         }) > 1;
}

}  // namespace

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
    const bool unit = !IsNumber(*cell) && BeginsWithNumber(TextOf(*cell));
    const bool number = unit || IsNumber(*cell);
    units |= unit;
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex > row)
      ++(number ? column.numbers : column.words);
    else if (number)
      ++numbersOnTop;
    else if (View(Trimmed(NarrowTextOf(*cell))).ends_with(':') || IsSentence(TextOf(*cell)))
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

bool NamesColumns(const zqTable& table, const Cells& cells, int32_t row) {
  return StandsOut(table, cells, row) || AreCentredOverTexts(cells, row) || AreWordsOverTexts(cells, row) ||
         AreWordsOverNumbers(cells, row) || AreWordsOverNames(cells, row);
}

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

}  // namespace head_cells
