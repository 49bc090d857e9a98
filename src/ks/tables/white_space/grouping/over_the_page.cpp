#include "ks/tables/white_space/grouping/steps.h"

#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/grouping/bands_of_text.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "ks/text/listings/program_text.h"
#include "model/table.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr int32_t kRunningLines = 2;  // of a running head or foot

/// As wide as the texts that stand in one column each.
OneDSet ColumnsOf(zqWSTPage& page, zqCSO& table) {
  const zqRect place = PlaceOf(table);
  std::vector<int32_t> edges{place.left, place.right};
  for (const zqBeam* beam : page.rules.Touching(place.XProj(), false))
    if (Overlap(PlaceOf(*beam).YProj(), place.YProj())) edges.push_back(Middle(PlaceOf(*beam).XProj()));
  std::ranges::sort(edges);
  OneDSet columns;
  const Lines lines = UprightLines(table);
  for (size_t i = 1; i < edges.size(); ++i) {
    zqRect column;
    for (zqTextLine* line : lines)
      if (InColumn(PlaceOf(*line), {edges[i - 1], edges[i]})) Grow(column, PlaceOf(*line));
    if (column.IsValid()) columns += column.XProj();
  }
  return columns;
}

/// Whether a sentence runs on between two lines of one cell.
bool GoesOnInCell(const zqWSTLine& above, const zqWSTLine& below) {
  for (const zqWSTText& text : above.lines)
    for (const zqWSTText& next : below.lines)
      if (Overlap(text.rect.XProj(), next.rect.XProj()) && IsPhrase(*text.line) &&
          GoesOnWithSmallLetter(View(WideTextOf(*text.line)), View(WideTextOf(*next.line))))
        return true;
  return false;
}

/// Tells which lines of a page are rows of the table before it. Lives while the page is searched.
class RowsInColumnsOf {
 public:
  explicit RowsInColumnsOf(const zqWStableData& table)
      : m_columns(table.columns), m_lastLine(table.lastLine) {}

  /// The number of its cells when each stands exactly in a column, else 0.
  int32_t CellsIn(const zqWSTLine& row) const {
    constexpr int32_t kSameEdge = 8;  // units
    std::vector<zqRect> cells(static_cast<size_t>(m_columns.Count()));
    for (const zqWSTText& text : row.lines) {
      int32_t columns = 0;
      for (int32_t i = 0; i < m_columns.Count(); ++i) {
        if (!Overlap(m_columns.GetSegm(i), text.rect.XProj())) continue;
        Grow(cells[static_cast<size_t>(i)], text.rect);
        ++columns;
      }
      if (columns != 1) return 0;
    }
    int32_t count = 0;
    for (int32_t i = 0; i < m_columns.Count(); ++i) {
      const zqRect& cell = cells[static_cast<size_t>(i)];
      const zqSegm column = m_columns.GetSegm(i);
      if (!cell.IsValid()) continue;
      if (!AreSetAlike(column, cell.XProj(), kSameEdge)) return 0;
      ++count;
    }
    return count;
  }
  bool BeginsRow(const zqWSTLine& row) const {
    return CellsIn(row) > 1 && Overlap(m_columns.GetFirstSegm(), row.bounds.XProj());
  }
  /// Whether a cell of the last row, which the page has cut, goes on in this line.
  bool GoesOnWithLastRow(const zqWSTLine& row) const {
    return CellsIn(row) > 0 && std::ranges::any_of(row.lines, [&](const zqWSTText& text) {
             const std::wstring& last = LastAbove(text);
             return last.find(L' ') != last.npos && GoesOnWithSmallLetter(last, View(WideTextOf(*text.line)));
           });
  }
  /// Whether a line goes on in a cell behind the first.
  bool IsRestOfCell(const zqWSTLine& row) const {
    return CellsIn(row) > 0 && row.bounds.left > m_columns.GetFirstSegm().end;
  }
  /// Whether the line right above the rows of a page goes on with a cell that the page before has left
  /// unfinished. A running head stands farther off, and heads are told in several columns.
  bool IsRestOfLastRow(const zqWSTLine& line, const zqWSTLine& next) const {
    if (CellsIn(line) != 1 || !IsRestOfCell(line) || IsLargerThan(FirstOf(line), next) ||
        next.bounds.top - line.bounds.bottom > line.bounds.Height())
      return false;
    return IsUnfinished(LastAbove(FirstOf(line)));
  }

 private:
  /// What the page before has ended with in the column of a text that stands in one.
  const std::wstring& LastAbove(const zqWSTText& text) const {
    size_t column = 0;
    while (!Overlap(m_columns.GetSegm(static_cast<int32_t>(column)), text.rect.XProj())) ++column;
    return m_lastLine[column];
  }

  const OneDSet& m_columns;
  const std::vector<std::wstring>& m_lastLine;
};

/// Whether a table that shows its columns by itself begins the page, and has those of the one before. A
/// remark may stand across them.
bool GoesOn(zqWSTPage& page, zqCSO& table, const RowsInColumnsOf& columns) {
  const zqRect place = PlaceOf(table);
  Lines above = UprightLines(page.cso);
  std::erase_if(above, [&](zqTextLine* line) { return PlaceOf(*line).bottom > place.top; });
  const zqLineMatrix rows = CollectTextLines(UprightLines(table));
  const auto across =
      std::ranges::count_if(rows, [&](const zqWSTLine& row) { return columns.CellsIn(row) == 0; });
  return RowCount(CollectTextLines(above)) <= kRunningLines && 4 * across <= std::ssize(rows) &&
         std::ranges::any_of(rows, [&](const zqWSTLine& row) { return columns.BeginsRow(row); });
}

}  // namespace

void GoOnWithTableBefore(zqWSTPage& page) {
  const zqWStableData* const before = TableAtEndOf(zqKS::PageIndex() - 1);
  if (before == nullptr) return;
  const RowsInColumnsOf columns(*before);
  for (zqCSO* table : page.objects.Tables())
    if (GoesOn(page, *table, columns)) static_cast<zqTable*>(table)->m_goesOn = true;
  const std::vector<zqCSO*> regions = page.objects.Blocks(zqTypeRegion);
  const zqLineMatrix matrix = CollectTextLines(UprightLines(regions));
  const auto hasLineAbove = [&](const zqWSTLine& line) {
    return &line != &matrix.front() &&
           line.bounds.top - (&line)[-1].bounds.bottom <= 2 * line.bounds.Height();
  };
  const auto hasTitle = [&](const zqWSTLine& line) {
    return hasLineAbove(line) && IsLargerThan(FirstOf((&line)[-1]), line);
  };
  // What stands below a title goes on with nothing.
  auto row = std::ranges::find_if(matrix, [&](const zqWSTLine& line) {
    return columns.BeginsRow(line) || (columns.GoesOnWithLastRow(line) && !hasTitle(line));
  });
  if (row == matrix.end()) return;
  while (row != matrix.begin() && columns.IsRestOfLastRow(row[-1], *row)) --row;
  if (row - matrix.begin() > kRunningLines) return;
  const int32_t top = row->bounds.top, farthest = 2 * row->bounds.Height();
  // What goes on right below it is no running head.
  if (hasLineAbove(*row) && GoesOnInCell(row[-1], *row)) return;
  // Below a title it is another table, of which only the columns are known.
  const bool isAnother = hasTitle(*row);

  int32_t nextTable = INT32_MAX;
  for (zqCSO* table : page.objects.Blocks(zqTypeTable)) nextTable = std::min(nextTable, PlaceOf(*table).top);
  if (nextTable <= top) return;
  const auto isRuledOff = [&](const zqWSTLine& line) {
    const int32_t belowBaseline = line.bounds.Height() / 5;  // where a rule cuts the tails of letters
    return page.rules.RuleRowGap({(&line)[-1].bounds.bottom - belowBaseline, line.bounds.top});
  };
  const auto isNear = [&](const zqWSTLine& line) {
    return line.bounds.top < nextTable &&
           (line.bounds.top - (&line)[-1].bounds.bottom <= farthest || isRuledOff(line));
  };
  // A name alone belongs to the rows below it. In another table, and below the last row, it may be any text.
  // A title in larger type ends the table in whatever column it stands: the rows may have been names in the
  // margin of a text.
  auto next = row, end = row;
  do {
    const bool isAlone = columns.CellsIn(*next) == 1 && next != row;
    const bool isName = isAlone && !columns.IsRestOfCell(*next);
    if ((isName && isAnother) || (isAlone && IsLargerThan(FirstOf(*next), *row))) break;
    if (columns.BeginsRow(*next) || (!isName && end == next)) end = next + 1;
  } while (++next != matrix.end() && columns.CellsIn(*next) > 0 && isNear(*next));
  // Below a table there is air, or a rule. Text that runs on to its left edge has no columns.
  if (end != matrix.end() && 2 * (end->bounds.top - end[-1].bounds.bottom) < end->bounds.Height() &&
      !isRuledOff(*end))
    return;
  RowsFound found{row->bounds, {}, before->columns};
  const zqLineMatrix rows(row, end);
  for (const zqWSTLine& line : rows) {
    for (const zqWSTText& text : line.lines) found.columns += text.rect.XProj();
    found.rows += line.bounds.YProj();
    found.place.Enclose(line.bounds);
  }
  JoinWrappedRows(page.rules, rows, found.columns, found.rows);
  found.place.Enclose(RectOver(found.place.YProj(), Extent(found.columns)));
  MakeTableOf(page, regions, found);
  for (zqCSO* table : page.objects.Overlapping(found.place, zqTypeTable))
    static_cast<zqTable*>(table)->m_goesOn = true;
}

void NoteTableAtEnd(zqWSTPage& page) {
  zqCSO* last = nullptr;
  for (zqCSO* table : page.objects.Blocks(zqTypeTable))
    if (last == nullptr || PlaceOf(*table).bottom > PlaceOf(*last).bottom) last = table;
  if (last == nullptr || IsListing(*last)) return;
  const zqRect place = PlaceOf(*last);
  Lines below;
  for (zqTextLine* line : UprightLines(page.cso))
    if (PlaceOf(*line).top >= place.bottom && line->HasGlyphType(~uint32_t{zqGlyphPunct}))
      below.push_back(line);
  // Notes may stand between it and the running foot, but no text, which is larger.
  const zqLineMatrix texts = CollectTextLines(below);
  const std::span<const zqWSTLine> notes(texts.data(),
                                         std::max<size_t>(texts.size(), kRunningLines) - kRunningLines);
  if (!notes.empty() && (!zqKS::BeginsWithNoteMark(*FirstOf(notes.front()).line) ||
                         std::ranges::any_of(notes, [&](const zqWSTLine& line) {
                           return IsLargerThan(FirstOf(line), notes.front());
                         })))
    return;
  const OneDSet columns = ColumnsOf(page, *last);
  const zqLineMatrix rows = CollectTextLines(UprightLines(*last));
  if (columns.Count() < 2 || rows.empty()) return;
  std::vector<std::wstring> lastLine(static_cast<size_t>(columns.Count()));
  for (const zqWSTText& text : rows.back().lines)
    for (int32_t i = 0; i < columns.Count(); ++i)
      if (Overlap(columns.GetSegm(i), text.rect.XProj()))
        lastLine[static_cast<size_t>(i)] = View(Trimmed(WideTextOf(*text.line)));
  AddWSTableData(page, place, columns, std::move(lastLine));
}

}  // namespace wst
