#include "ks/tables/heads/cell_types.h"

#include <algorithm>
#include <map>

#include "foundation/rect_index.h"
#include "ks/tables/cells/ruled_heads.h"
#include "ks/tables/heads/amended_heads.h"
#include "ks/tables/heads/cell_looks.h"
#include "ks/tables/heads/cell_values.h"
#include "ks/tables/heads/first_row.h"
#include "ks/tables/table_content.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace head_cells {
namespace {

// --- Tables of numbers

/// Makes numbers data and all else headers; answers whether the numbers fill more than half of the table.
bool TypeByNumbers(const Cells& cells) {
  uint64_t numbers = 0, others = 0;
  for (zqTableCell* cell : cells) {
    const bool dash = IsDash(*cell);
    cell->SetHeader(!dash && !IsNumber(*cell));
    if (!dash) (cell->m_header ? others : numbers) += SlotsOf(*cell).Area();
  }
  return numbers > others;
}

/// An empty cell is a head among nothing but heads, and else data. Whether it may name its row is asked
/// later.
void TypeEmptyCells(zqTable& table, const Cells& cells) {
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
    if (cell->FirstKid() == nullptr) cell->SetHeader(row != heads.end() && row->second);
  }
  table.CalculateCellTypes(headerRow, headerColumn, false);
}

// --- Tables of words

/// Whether one sign speaks for headers in the first row, and in the first column.
struct Vote {
  bool row = false;
  bool column = false;
};

/// A single row or column of words. Of two words side by side the first names the other.
Vote AreWordsInOneLine(const Cells& cells) {
  const auto isBody = [](const zqTableCell* cell) { return cell->m_rowIndex != 0 && cell->m_colIndex != 0; };
  if (std::ranges::any_of(cells, isBody)) return {};
  const bool oneRow = std::ranges::all_of(cells, [](zqTableCell* cell) { return cell->m_rowIndex == 0; });
  Vote vote{!oneRow, !oneRow || cells.size() == 2};
  for (zqTableCell* cell : cells) {
    if (!IsNumber(*cell)) continue;
    vote.row &= cell->m_rowIndex != 0;
    vote.column &= cell->m_colIndex != 0;
  }
  return vote;
}

/// A cell heads what it spans when that are several cells side by side, and no texts as wide as itself.
Vote SpanOthers(const Cells& cells) {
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

bool HaveSameBorder(const zqTableCell& a, zqDirection sideOfA, const zqTableCell& b, zqDirection sideOfB) {
  zqColor colorOfA, colorOfB;
  a.BorderColor(sideOfA, colorOfA);
  b.BorderColor(sideOfB, colorOfB);
  return colorOfA == colorOfB && a.BorderStyle(sideOfA) == b.BorderStyle(sideOfB) &&
         a.BorderWidth(sideOfA) == b.BorderWidth(sideOfB);
}

/// The line behind the first row, or column, is drawn like its first cell's part of it, and no other is.
Vote AreLinedOff(const zqTable& table, const Cells& cells) {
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
             HaveSameBorder(*cells[i], side, first, firstSide) == (line == 1);
    };
    const zqRect slots = SlotsOf(*cells[i]);
    vote.row = vote.row && fits(zqDirBefore, slots.top, rows, corner, zqDirAfter) &&
               fits(zqDirAfter, slots.bottom, rows, corner, zqDirAfter);
    vote.column = vote.column && fits(zqDirStart, slots.left, cols, **name, zqDirEnd) &&
                  fits(zqDirEnd, slots.right, cols, **name, zqDirEnd);
  }
  return vote;
}

/// Whether the first column has text instead of names.
bool BeginWithSentences(const Cells& cells) {
  const auto isFirst = [](const zqTableCell* cell) { return cell->m_colIndex == 0 && cell->FirstKid(); };
  const auto isText = [&](const zqTableCell* cell) { return isFirst(cell) && IsSentence(TextOf(*cell)); };
  return 2 * std::ranges::count_if(cells, isText) > std::ranges::count_if(cells, isFirst);
}

/// Heads are the first row and the first column, or one of them, where any sign speaks for it.
void TypeFirstRowAndColumn(zqTable& table, const Cells& cells) {
  const Vote words = AreWordsInOneLine(cells), spans = SpanOthers(cells), lines = AreLinedOff(table, cells);
  // The lines of a row may come from the text in it, and a value may be missing in the corner.
  const auto isSetOff = [&] {
    return (lines.row || LeavesCornerEmpty(table, cells) || IsFirstRowRuledOff(table)) &&
           !ReadsAsData(cells, 0) && !StartsWithAmounts(cells);
  };
  const bool row = (words.row || (spans.row && !StartsWithValue(cells)) || NamesColumns(table, cells, 0) ||
                    AreWordsOverNumbers(cells, SlotsOf(*cells.front()).bottom - 1) ||
                    ListWithoutHeads(cells).has_value() || isSetOff()) &&
                   !RecursBelow(cells);
  // Nor do lines tell anything of a column that has text instead of names.
  const bool column = words.column || spans.column || AreRowsNamed(cells) || NamesStandOut(table, cells) ||
                      (lines.column && !BeginWithSentences(cells));
  table.CalculateCellTypes(row, column, true);
}

// --- All tables

/// A word amid the data, such as "none", is data too. A blank above tells nothing of the next row.
void EnsureDataFollowsData(const Cells& cells) {
  zqRectIndex places{4};
  for (int32_t i = 0; i < std::ssize(cells); ++i) places.Add(i, SlotsOf(*cells[i]));
  const auto isData = [](const zqTableCell& cell) { return !cell.m_header; };
  const auto isValue = [](const zqTableCell& cell) { return !cell.m_header && cell.FirstKid(); };
  const auto holds = [&](const zqRect& slot, const auto& test) {
    return places.Any(slot,
                      [&](int32_t i) { return test(*cells[i]) && slot.CommonArea(SlotsOf(*cells[i])) > 0; });
  };
  for (zqTableCell* cell : cells) {
    zqRect above = SlotsOf(*cell), before = above;
    if (!cell->m_header || cell->m_rowIndex == 0 || cell->m_colIndex == 0 || above.Area() != 1) continue;
    above.Offset(0, -1);
    before.Offset(-1, 0);
    if (holds(above, isValue) || holds(before, isData)) cell->SetHeader(false);
  }
}

/// Its first cell is the name of the row where those below it are names.
void MakeFirstRowData(const Cells& cells) {
  const bool hasNames = std::ranges::any_of(cells, [](const zqTableCell* cell) {
    return cell->m_rowIndex != 0 && cell->m_colIndex == 0 && cell->m_header;
  });
  for (zqTableCell* cell : cells)
    if (cell->m_rowIndex == 0) cell->SetHeader(hasNames && cell->m_colIndex == 0);
}

/// In a table of numbers all words are heads by now; others may be, too.
void TypeAmidNumbers(zqTable& table, const Cells& cells) {
  TypeEmptyCells(table, cells);
  // What several rows have in common names them, also a year or a date, and so does what stands below an
  // empty corner.
  const bool cornerIsEmpty = LeavesCornerEmpty(table, cells);
  if (SpanOthers(cells).column || cornerIsEmpty)
    for (zqTableCell* cell : cells)
      if (cell->m_colIndex == 0 && cell->m_rowIndex > 0 && cell->FirstKid()) cell->SetHeader(true);
  // The corner may be called like the names below it.
  const bool standsOut = StandsOut(table, cells) || cornerIsEmpty, amounts = StartsWithAmounts(cells);
  if (RecursBelow(cells) || (!standsOut && (amounts || ReadsAsData(cells, 1)))) {
    MakeFirstRowData(cells);
  } else if (standsOut && !amounts) {  // years, say
    for (zqTableCell* cell : cells)
      if (cell->m_rowIndex == 0) cell->SetHeader(true);
  }
}

void Classify(zqTable& table) {
  const Cells cells = CellsUnder(table);
  if (cells.empty()) return;
  if (TypeByNumbers(cells))
    TypeAmidNumbers(table, cells);
  else
    TypeFirstRowAndColumn(table, cells);
  EnsureDataFollowsData(cells);
  if (StartsWithSigns(cells) || StartsWithWeekday(cells) || StartsWithLineToFillIn(cells))
    MakeFirstRowData(cells);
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
}  // namespace head_cells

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
    if (m_tables.contains(table)) head_cells::Classify(*table);
  m_tables.clear();
  return true;
}
