#include "ks/tables/white_space/grouping/value_tables.h"

#include "ks/common/sentences.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/white_space/exact_columns.h"
#include "ks/tables/white_space/grouping/inner_table.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// Finds runs of rows that have columns in common.
class RowsInColumns {
 public:
  RowsInColumns(const zqLineMatrix& matrix, int32_t columnGap)
      : m_matrix(matrix), m_gap(columnGap), m_cells(CellsOfRows(matrix)) {}

  template <class Test>
  std::optional<zqInnerTable> FindTable(const Test& isTable) const {
    for (int32_t first = 0; first < RowCount(m_matrix);) {
      Run run = RunFrom(first);
      if (2 * run.headings < run.rows && isTable(run.table) &&
          !IsEquationNumberColumn(run.table.text.matrix, run.table.columns.GetLastSegm())) {
        int32_t end = EndWithDetails(m_matrix, first, run.end);
        while (end < RowCount(m_matrix) && IsRestOfCell(end, run.table.columns)) ++end;
        while (first > 0 && BeginsNamesOf(first, run.table.columns)) --first;
        run.table.text = TextOf(first, end);
        return run.table;
      }
      first = run.end;
    }
    return std::nullopt;
  }

 private:
  struct Run {
    zqInnerTable table;
    int32_t end;  ///< after its last row
    int32_t rows = 1, headings = 0;
  };

  int32_t Columns(const OneDSet& cells) const { return WideGaps(cells, m_gap); }
  bool StandsApart(int32_t row, int32_t farthest) const {
    return GapAbove(m_matrix, row) > farthest * m_matrix[row].bounds.Height();
  }

  /// Whether a row is the second line of a sentence that is as wide as the text.
  bool SentenceWrapsInto(int32_t row) const {
    if (m_matrix[row - 1].lines.size() > 1 || m_matrix[row].lines.size() > 1) return false;
    zqTextLine &line = *m_matrix[row - 1].lines[0].line, &next = *m_matrix[row].lines[0].line;
    return StandsBelow(line, next) && !EndsEarly(line, next) && !SentenceEndsBefore(line, next);
  }

  /// Whether a row is the next line of a cell that wraps. Below the first column it may be text behind the
  /// table.
  bool IsRestOfCell(int32_t row, const OneDSet& columns) const {
    const zqRect &above = m_matrix[row - 1].bounds, &own = m_matrix[row].bounds;
    const int32_t gap = own.top - above.bottom;
    const bool near =
        2 * gap < own.Height() || (row > 1 && gap <= above.top - m_matrix[row - 2].bounds.bottom);
    return m_cells[row].Count() == 1 && near && own.left >= GapAfter(columns, 0).end &&
           Overlap(above.XProj(), own.XProj());
  }
  /// Whether right above a row of names stand the first lines of some, each over its own column of values,
  /// and nothing else.
  bool BeginsNamesOf(int32_t row, const OneDSet& columns) const {
    const zqWSTLine &names = m_matrix[row], &above = m_matrix[row - 1];
    const auto goesOn = [&](const zqWSTText& text) {
      const auto isOver = [&](const zqSegm& column) { return Overlap(column, text.rect.XProj()); };
      const auto column = std::ranges::find_if(columns, isOver);
      if (column == columns.begin() || std::ranges::count_if(columns, isOver) != 1) return false;
      const zqWSTText* const next = TextIn(names, *column);
      return next != nullptr && LookAlike(text, *next) &&
             std::any_of(m_matrix.begin() + row + 1, m_matrix.end(), [&](const zqWSTLine& below) {
               const zqWSTText* const value = TextIn(below, *column);
               return value != nullptr && IsValue(*value);
             });
    };
    return 2 * GapAbove(m_matrix, row) < above.height && std::ranges::none_of(names.lines, IsValue) &&
           std::ranges::all_of(above.lines, goesOn);
  }
  zqTextBlock TextOf(int32_t first, int32_t end) const {
    return BlockOf(std::span(m_matrix).subspan(first, end - first));
  }

  Run RunFrom(int32_t first) const {
    constexpr int32_t kFarthest = 4;  // lines
    Run run{{}, first + 1};
    OneDSet columns = m_cells[first];
    if (Columns(columns) == 0) return run;
    bool headed = false;
    for (int32_t row = first + 1; row < RowCount(m_matrix) && !StandsApart(row, kFarthest); ++row) {
      const OneDSet joined = United(columns, m_cells[row]);
      if (Columns(m_cells[row]) == 0 && joined.Size() > columns.Size() && StandsApart(row, 1)) break;
      if (Columns(joined) < Columns(columns)) {
        // One piece over several columns may be the heading of the rows below it.
        if (m_cells[row].Count() > 1 || std::exchange(headed, true)) break;
        continue;
      }
      if (headed && (Columns(joined) > Columns(columns) || SentenceWrapsInto(row)))
        break;  // another table, or none
      columns = joined;
      if (Columns(m_cells[row]) == 0) continue;
      run.end = row + 1;
      ++run.rows;
      run.headings += std::exchange(headed, false);
    }
    run.table.text = TextOf(first, run.end);
    run.table.columns = CombineSegments(columns, m_gap);
    JoinHeadsToColumns(run.table.text.matrix, run.table.columns);
    return run;
  }

  const zqLineMatrix& m_matrix;
  int32_t m_gap;
  std::vector<OneDSet> m_cells;  ///< by row
};

/// Whether words are broken at the end of lines in several columns, and go on below in the same one. Read
/// across these, they would be torn.
bool BreakWordsInCells(const zqInnerTable& table) {
  const zqLineMatrix& rows = table.text.matrix;
  const auto breaksWord = [&](const zqSegm& column) {
    return std::ranges::adjacent_find(rows, [&](const zqWSTLine& above, const zqWSTLine& below) {
             return BreaksWord(TextIn(above, column), TextIn(below, column));
           }) != rows.end();
  };
  return table.columns.Count() > 2 && std::ranges::count_if(table.columns, breaksWord) > 1;
}

std::optional<zqInnerTable> FindTableIn(zqCSO& region) {
  constexpr int32_t kLargeText = 50;  // units; higher lines are judged as these
  zqCSO* const alone[] = {&region};
  const zqTextBlock text = MapHist(alone);
  const int32_t gap = GetTLThreshold(std::min(text.minLineHeight, kLargeText));
  if (auto table = FindTableInExactColumns(text)) return table;
  if (auto table = RowsInColumns(text.matrix, text.minLineHeight / 2).FindTable(BreakWordsInCells))
    return table;
  return RowsInColumns(text.matrix, gap).FindTable([gap](const zqInnerTable& table) {
    return HasColumnOfValues(table.text.matrix, table.columns, gap);
  });
}

/// Whether some rows of a text stand farther from the others than from each other, by half a line or more.
/// Dots that lead from a name to its value are no cells.
bool StandsByItself(const zqLineMatrix& rows, const zqLineMatrix& text) {
  const auto leads = [](const zqWSTText& piece) { return HasDotLeader(piece.text); };
  if (std::ranges::any_of(rows, [&](const zqWSTLine& row) { return std::ranges::any_of(row.lines, leads); }))
    return false;
  int32_t widest = 0;
  for (size_t i = 1; i < rows.size(); ++i) widest = std::max(widest, StepTo(rows, i));
  const int32_t apart = widest + rows.front().height / 2;
  const auto first = std::ranges::lower_bound(text, rows.front().centerY, {}, &zqWSTLine::centerY);
  const auto below = std::ranges::upper_bound(text, rows.back().centerY, {}, &zqWSTLine::centerY);
  return (first == text.begin() || StepTo(text, first - text.begin()) >= apart) &&
         (below == text.end() || StepTo(text, below - text.begin()) >= apart);
}

}  // namespace

std::optional<zqInnerTable> FindTableInExactColumns(const zqTextBlock& text) {
  const int32_t closest = ClosestColumns(text);
  // Rows above it in the same columns may be a table of their own, which gets its turn when this one is cut
  // out.
  const auto holdsLastCells = [&](const zqInnerTable& table) {
    return std::ranges::all_of(text.matrix, [&](const zqWSTLine& row) {
      const OneDSet cells = GetLineSegs(row);
      return WideGaps(cells, closest) == 0 ||
             (row.centerY <= table.text.matrix.back().centerY &&
              WideGaps(United(table.columns, cells), closest) == WideGaps(table.columns, closest));
    });
  };
  return RowsInColumns(text.matrix, closest).FindTable([&](const zqInnerTable& table) {
    // What stands by itself is a table whatever else stands in rows above or below it.
    return HasExactColumns(table.text.matrix, table.columns, closest) &&
           (holdsLastCells(table) || StandsByItself(table.text.matrix, text.matrix));
  });
}

void MakeTablesOfValues(zqWSTPage& page) { CutOutTables(page, FindTableIn); }

}  // namespace wst
