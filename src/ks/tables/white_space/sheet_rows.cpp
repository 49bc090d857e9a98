#include "ks/tables/white_space/sheet_rows.h"

#include "model/text_line.h"

namespace wst {
namespace {

/// A text with the number of its line in the matrix.
struct Written {
  const zqWSTText* text;
  size_t line;
};

std::vector<Written> InWrittenOrder(const zqLineMatrix& matrix) {
  std::vector<Written> texts;
  for (size_t line = 0; line < matrix.size(); ++line)
    for (const zqWSTText& text : matrix[line].lines) texts.push_back({&text, line});
  std::ranges::sort(texts, {}, [](const Written& one) { return one.text->line->m_serial; });
  return texts;
}

bool ShareColumn(const zqWSTText& a, const zqWSTText& b) {
  constexpr int32_t kSamePlace = 4;  // units
  return AreSetAlike(a.rect.XProj(), b.rect.XProj(), kSamePlace);
}

/// Cells of a sheet that were written after its rows.
class WrappedCells {
 public:
  WrappedCells(std::span<const Written> rows, std::span<const Written> cells, size_t lines)
      : m_rows(rows), m_cells(cells), m_isRow(lines) {
    for (const Written& text : rows) m_isRow[text.line] = true;
  }

  /// Which lines go on with the row above, when all cells end beside the other texts of their rows, or all
  /// begin there.
  std::vector<bool> RowsGoingOn(bool endInRow) const {
    std::vector<bool> goesOn(m_isRow.size());
    bool wraps = false;
    size_t last = 0;  // line of the row before
    for (size_t i = 0; i < m_cells.size();) {
      const size_t first = i;
      const auto goesOnBehind = [&](size_t at) {
        return at + 1 < m_cells.size() && m_cells[at + 1].line == m_cells[at].line + 1 &&
               m_isRow[endInRow ? m_cells[at].line : m_cells[at + 1].line] == false &&
               ShareColumn(*m_cells[at].text, *m_cells[at + 1].text);
      };
      for (; goesOnBehind(i); ++i) goesOn[m_cells[i + 1].line] = wraps = true;
      const size_t row = m_cells[endInRow ? i : first].line;
      if (!m_isRow[row] || row < last || !StandsInColumn(m_cells[first])) return {};
      last = row;
      ++i;
    }
    return wraps ? goesOn : std::vector<bool>();
  }

 private:
  bool StandsInColumn(const Written& cell) const {
    return std::ranges::any_of(m_rows,
                               [&](const Written& other) { return ShareColumn(*cell.text, *other.text); });
  }

  std::span<const Written> m_rows, m_cells;
  std::vector<bool> m_isRow;  ///< by line: whether some text of it was written with the rows
};

}  // namespace

std::vector<bool> FindRowsOfSheet(const zqLineMatrix& matrix) {
  constexpr ptrdiff_t kFewestRows = 4;
  const std::vector<Written> texts = InWrittenOrder(matrix);
  const auto isAbove = [](const Written& one, const Written& next) { return next.line < one.line; };
  const auto last = std::ranges::adjacent_find(texts, isAbove);
  if (last == texts.end()) return {};
  const std::span<const Written> all(texts), rows = all.first(last + 1 - texts.begin());
  const auto isBeside = [](const Written& one, const Written& next) { return next.line == one.line; };
  ptrdiff_t across = 0;
  for (auto at = rows.begin(); at != rows.end(); ++across) {
    at = std::adjacent_find(at, rows.end(), isBeside);
    if (at == rows.end()) break;
    at = std::find_if(at, rows.end(), [line = at->line](const Written& text) { return text.line != line; });
  }
  if (across < kFewestRows) return {};
  const WrappedCells cells(rows, all.subspan(rows.size()), matrix.size());
  std::vector<bool> goesOn = cells.RowsGoingOn(true);
  return goesOn.empty() ? cells.RowsGoingOn(false) : goesOn;
}

}  // namespace wst
