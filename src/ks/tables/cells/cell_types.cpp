#include "ks/tables/cells/cell_types.h"

#include <algorithm>
#include <cwchar>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <tuple>

#include "foundation/letter_case.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/table_content.h"
#include "model/struct_data_records.h"
#include "model/table.h"
#include "model/table_cell.h"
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
  if (types != zqCharDigit) return false;
  bool afterDot = false;
  for (const char c : View(text)) {
    if (c == '.' && afterDot) return false;
    if (c != ' ') afterDot = c == '.';
  }
  return true;
}

// --- Tables of numbers

/// A dash stands for a number that is missing, or for a word.
bool IsDash(zqTableCell& cell) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(cell));
  return text.length() > 0 &&
         View(text).find_first_not_of(L"-\u2010\u2011\u2012\u2013\u2014\u2212") == std::wstring_view::npos;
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

/// An empty cell is what most of its neighbours are.
void CheckEmptyCells(zqTable& table, const Cells& cells, const Neighbours& neighbours) {
  bool headerRow = false, headerColumn = false;
  for (zqTableCell* cell : cells) {
    if (cell->FirstKid()) {
      headerRow |= cell->m_header && cell->m_rowIndex == 0;
      headerColumn |= cell->m_header && cell->m_colIndex == 0;
      continue;
    }
    // The cell itself is empty, so the two bars of a cross over it hold just its neighbours.
    zqRect upright = SlotsOf(*cell), level = upright;
    upright.Inflate(0, 1);
    level.Inflate(1, 0);
    const auto count = [&](bool header) {
      const auto counts = [header](const zqTableCell& other) {
        return other.FirstKid() && other.m_header == header;
      };
      return neighbours.Count(upright, counts) + neighbours.Count(level, counts);
    };
    SetHeader(*cell, count(false) <= count(true));
  }
  table.CalculateCellTypes(headerRow, headerColumn, false);
}

// --- Other tables

/// Whether one sign speaks for headers in the first row, and in the first column.
struct Vote {
  bool row = false;
  bool column = false;
};

/// The look of the cells can only set off a row, or column, of three or more, and against others.
Vote RoomForContrast(const zqTable& table) {
  return {table.NumCols() > 2 && table.NumRows() > 1, table.NumRows() > 2};
}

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

/// A cell that spans others heads them.
Vote CheckCellDimensions(const Cells& cells) {
  Vote vote;
  for (const zqTableCell* cell : cells) {
    vote.row |= cell->m_rowIndex == 0 && cell->m_colSpan > 1;
    vote.column |= cell->m_colIndex == 0 && cell->m_rowSpan > 1;
  }
  return vote;
}

/// Words over columns of nothing but numbers head them, also beside a few numbers, as in "0", "up to 1 m".
/// One with a colon names what stands beside it.
Vote CheckWordsOverNumbers(const Cells& cells) {
  struct Column {
    bool named = false;
    int32_t numbers = 0, words = 0;  ///< below the first row
  };
  std::map<int32_t, Column> columns;
  int32_t numbersOnTop = 0;
  for (zqTableCell* cell : cells) {
    if (cell->m_colSpan > 1 || cell->FirstKid() == nullptr || IsDash(*cell)) continue;
    const bool number = CheckIfNumber(*cell);
    Column& column = columns[cell->m_colIndex];
    if (cell->m_rowIndex != 0)
      ++(number ? column.numbers : column.words);
    else if (number)
      ++numbersOnTop;
    else if (View(Trimmed(NarrowTextOf(*cell))).ends_with(':'))
      return {};
    else
      column.named = true;
  }
  const auto heads = [](const auto& entry) {
    const Column& column = entry.second;
    return column.named && column.numbers > 1 && column.words == 0;
  };
  return {std::ranges::count_if(columns, heads) > numbersOnTop, false};
}

/// The first row is of another height than the even rows below it.
Vote CheckCellProjections(const zqTable& table) {
  constexpr int64_t kMostGrowth = 75, kRounding = 2;  // units
  const auto height = [&](uint32_t row) { return int64_t{table.RowCoord(row + 1)} - table.RowCoord(row); };
  const auto likeRowBefore = [&](uint32_t row, int64_t leastGrowth = 0) {
    const int64_t growth = height(row) - height(row - 1);
    return growth >= leastGrowth && growth <= kMostGrowth;
  };
  if (table.NumRows() <= 2 || likeRowBefore(1, -kRounding)) return {};
  for (uint32_t row = 2; row < table.NumRows(); ++row)
    if (!likeRowBefore(row)) return {};
  return {true, false};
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

/// The first row, or column, or both have the colours of the corner cell, and no other cell has.
Vote CheckCellColors(const zqTable& table, const Cells& cells) {
  // No tint falls on a first row by chance when several below it have another.
  bool both = table.NumCols() > 1 && table.NumRows() > 2;
  Vote vote{both, table.NumRows() > 2};
  if (!IsCorner(*cells.front())) return RoomForContrast(table);
  const auto [ground, ink] = ColorsOf(*cells.front());
  for (size_t i = 1; i < cells.size() && (vote.row || vote.column || both); ++i) {
    // An empty cell has the colour of its background alone, and says nothing where that is the same.
    const auto [ownGround, ownInk] = ColorsOf(*cells[i]);
    if (ownGround == ground && !ownInk.IsSet()) continue;
    const bool same = ownGround == ground && (ownInk == ink || !ink.IsSet());
    vote.row &= same == (cells[i]->m_rowIndex == 0);
    vote.column &= same == (cells[i]->m_colIndex == 0);
    both &= same == !IsBody(*cells[i]);
  }
  return {vote.row || both, vote.column || both};
}

/// The same with the font of its first text; isHead tells which cells are asked about.
template <class Test>
bool HaveOwnFont(const Cells& cells, Test isHead) {
  using Font = std::tuple<uint16_t, float, float>;
  const auto fontOf = [](zqTableCell& cell) -> std::optional<Font> {
    zqFontData font;
    if (!cell.GetDominantFont(&font)) return std::nullopt;
    return Font(font.fontIndex, font.hSize, font.vSize);
  };
  std::optional<Font> own;
  for (size_t i = 0; i < cells.size() && !own; ++i)
    if (isHead(*cells[i])) own = fontOf(*cells[i]);
  return own && std::ranges::all_of(cells, [&](zqTableCell* cell) {
           const std::optional<Font> font = fontOf(*cell);
           return !font || (font == own) == isHead(*cell);
         });
}

Vote CheckCellFonts(const zqTable& table, const Cells& cells) {
  const Vote room = RoomForContrast(table);
  const bool both =
      room.row && room.column && HaveOwnFont(cells, [](const zqTableCell& cell) { return !IsBody(cell); });
  return {
      both || (room.row && HaveOwnFont(cells, [](const zqTableCell& cell) { return cell.m_rowIndex == 0; })),
      both ||
          (room.column && HaveOwnFont(cells, [](const zqTableCell& cell) { return cell.m_colIndex == 0; }))};
}

bool CellBorderMatch(const zqTableCell& a, zqDirection sideOfA, const zqTableCell& b, zqDirection sideOfB) {
  zqColor colorOfA, colorOfB;
  a.BorderColor(sideOfA, colorOfA);
  b.BorderColor(sideOfB, colorOfB);
  return colorOfA == colorOfB && a.BorderStyle(sideOfA) == b.BorderStyle(sideOfB) &&
         a.BorderWidth(sideOfA) == b.BorderWidth(sideOfB);
}

/// The line behind the first row, or column, is drawn like the corner cell's part of it, and no other is.
Vote CheckCellBorders(const zqTable& table, const Cells& cells) {
  Vote vote = RoomForContrast(table);
  const zqTableCell& corner = *cells.front();
  if (SlotsOf(corner) != zqRect(0, 1, 0, 1)) return vote;
  const auto rows = static_cast<int32_t>(table.NumRows()), cols = static_cast<int32_t>(table.NumCols());
  for (size_t i = 1; i < cells.size() && (vote.row || vote.column); ++i) {
    const auto fits = [&](zqDirection side, int32_t line, int32_t lastLine, zqDirection cornerSide) {
      return line == 0 || line >= lastLine ||
             CellBorderMatch(*cells[i], side, corner, cornerSide) == (line == 1);
    };
    const zqRect slots = SlotsOf(*cells[i]);
    vote.row &=
        fits(zqDirBefore, slots.top, rows, zqDirAfter) && fits(zqDirAfter, slots.bottom, rows, zqDirAfter);
    vote.column &=
        fits(zqDirStart, slots.left, cols, zqDirEnd) && fits(zqDirEnd, slots.right, cols, zqDirEnd);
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
      // A list of headings may end in dots.
      const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
      if (IsWholeSentence(View(text)) && !View(text).ends_with(L"..")) return true;
      if (std::set<wchar_t> form = FormOf(*cell); !form.empty()) values.emplace(cell->m_colIndex, form);
    } else if (const auto above = values.find(cell->m_colIndex); above != values.end() && cell->FirstKid()) {
      alike[cell->m_colIndex] += FormOf(*cell) == above->second ? 1 : -1;
    }
  }
  return std::ranges::any_of(alike, [](const auto& column) { return column.second > 0; });
}

void RunSimpleChecks(zqTable& table, const Cells& cells) {
  Vote votes[] = {CheckCellNumbers(cells),       CheckCellDimensions(cells),   CheckWordsOverNumbers(cells),
                  CheckCellColors(table, cells), CheckCellFonts(table, cells), CheckCellProjections(table),
                  CheckCellBorders(table, cells)};
  // The height of a row and its lines may come from the text in it.
  if (ReadsAsData(cells, 0))
    for (Vote& vote : std::span(votes).last(2)) vote.row = false;
  table.CalculateCellTypes(std::ranges::any_of(votes, &Vote::row), std::ranges::any_of(votes, &Vote::column),
                           true);
}

/// A word amid the data, such as "none", is data too.
void EnsureDataFollowsData(const Cells& cells, const Neighbours& neighbours) {
  const auto isData = [](const zqTableCell& cell) { return !cell.m_header; };
  for (zqTableCell* cell : cells) {
    zqRect above = SlotsOf(*cell), before = above;
    if (!cell->m_header || !IsBody(*cell) || above.Area() != 1) continue;
    above.Offset(0, -1);
    before.Offset(-1, 0);
    if (neighbours.Count(above, isData) + neighbours.Count(before, isData) > 0) SetHeader(*cell, false);
  }
}

/// Whether the first row has amounts over others, and nothing that names a column of them. Numbers that rise
/// from column to column may do so.
bool StartsWithAmounts(const Cells& cells) {
  std::set<int32_t> columns;  // that have numbers below the first row
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex != 0 && CheckIfNumber(*cell)) columns.insert(cell->m_colIndex);
  std::vector<double> amounts;
  for (zqTableCell* cell : cells) {
    zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*cell));
    if (cell->m_rowIndex != 0 || !columns.contains(cell->m_colIndex) || cell->m_colIndex == 0 ||
        text.length() == 0 || IsDash(*cell))
      continue;
    if (cell->m_colSpan > 1 || !IsAmount(View(text))) return false;
    text.Replace(L',', L'.');
    amounts.push_back(std::wcstod(text, nullptr));
  }
  return amounts.size() > 1 && std::ranges::adjacent_find(amounts, std::greater_equal<>()) != amounts.end();
}

/// Its first cell is the name of the row where those below it are names.
void MakeFirstRowData(const Cells& cells) {
  const bool hasNames = std::ranges::any_of(cells, [](const zqTableCell* cell) {
    return cell->m_rowIndex != 0 && cell->m_colIndex == 0 && cell->m_header;
  });
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex == 0) SetHeader(*cell, hasNames && cell->m_colIndex == 0);
}

/// A tick or a dash over others is a value as they are, so the first row is one like the rows below it.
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
  if (std::ranges::any_of(cells, isOverOthers)) MakeFirstRowData(cells);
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
  if (!spansColumns || foot >= static_cast<int32_t>(table.NumRows())) return;
  for (zqTableCell* cell : cells)
    if (!cell->m_header && SlotsOf(*cell).bottom <= foot && !cell->HasDescendentsOfType(zqTypeAnnot))
      SetHeader(*cell, true);
}

void Classify(zqTable& table) {
  const Cells cells = CellsUnder(table);
  if (cells.empty()) return;
  const Neighbours neighbours(cells);
  if (!TypeByNumbers(cells)) {
    RunSimpleChecks(table, cells);
  } else {
    CheckEmptyCells(table, cells, neighbours);
    // The corner may be called like the names below it.
    if ((StartsWithAmounts(cells) || ReadsAsData(cells, 1)) && !FirstRowStandsOut(table))
      MakeFirstRowData(cells);
  }
  EnsureDataFollowsData(cells, neighbours);
  CheckFirstRow(cells);
  HeadSubheadings(table, cells);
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
  return !cells.empty() && (CheckCellColors(table, cells).row || CheckCellFonts(table, cells).row);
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
