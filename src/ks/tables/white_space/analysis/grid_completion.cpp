/*
 * Takes a table whose rules already make a grid and adds the separators that only white space
 * marks. CheckRawProtoType drives it: a numbered list is dealt with at once, a grid that already
 * fits its text is left alone, and otherwise rows are parted first and columns after. The steps
 * share the zqPickedTable, whose matrix holds the text and whose page takes the new beams, while
 * the grid is only read. RePackYSegs decides which lines of a ruled row belong together, with
 * RowText as its view of the text there; the gaps that it leaves open become row separators.
 */
#include "ks/tables/white_space/analysis/grid_completion.h"

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/virtual_beams.h"
#include "ks/tables/white_space/analysis/column_separators.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/ruled_grid.h"
#include "ks/tables/white_space/verdict.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace wst {
namespace {

// Goes row by row from the left. A place for which CellRect gives nothing is skipped, so an index
// in the result cannot be turned back into a row and a column.
std::vector<zqRect> CellsOf(const zqTblPrototype& grid) {
  std::vector<zqRect> cells;
  for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row)
    for (int32_t column = 0; column < grid.GetNumbOfCols(); ++column)
      if (const auto cell = CellRect(grid, row, column)) cells.push_back(*cell);
  return cells;
}

int32_t CountSeparators(const zqPickedTable& table, bool horizontal) {
  return table.page.rules.GetNumExistingBeams(table.rect, horizontal, zqAllTableBeams, false);
}

// --- Lists

/// A list number that is a run of its own, with text after it.
bool IsNumberedRow(const zqWSTLine& row) {
  // The first line that has a run decides, and the lines after it are not looked at. The number
  // needs company: more kids in its own line, or exactly two lines in the row.
  for (const zqWSTText& line : row.lines)
    if (const zqTextRun* run = FirstRunOf(*line.line))
      return KindOf(TextOf(*run), true) == zqTextKind::kLabel &&
             (line.line->NumKids() > 1 || row.lines.size() == 2);
  return false;
}

// Projects the runs and not their lines, since a number and its text may share one line, whose
// single box would hide the gap between them.
zqSegs SegsOfRuns(std::span<const zqWSTLine> rows) {
  zqSegs segs;
  for (const zqWSTLine& row : rows) {
    for (const zqWSTText& line : row.lines) {
      for (zqCSO* run : ObjectsUnder(*line.line, zqTypeTextRun)) {
        segs.x += PlaceOf(*run).XProj();
        segs.y += PlaceOf(*run).YProj();
      }
    }
  }
  return segs;
}

/// When all rows but three at most are numbered: parts the lines, and the numbers from their text.
bool BeNumberedList(zqPickedTable& table) {
  const zqLineMatrix& matrix = table.matrix;
  std::vector<size_t> numbered;
  for (size_t row = 0; row < matrix.size(); ++row)
    if (IsNumberedRow(matrix[row])) numbered.push_back(row);
  // Of 10 rows 7 must be numbered: 7 + 3 is not below 10, but 6 + 3 is.
  if (numbered.size() + 3 < matrix.size()) return false;

  AddRowSeparators(table, SegsOfRuns(matrix).y, table.rect);
  // Each pass takes one unbroken stretch of numbered rows and measures the gaps in these alone.
  // With numbers in rows 0, 1, 2, 5 and 6 the first pass covers rows 0 to 2, and the second, from
  // index 3 on, rows 5 and 6.
  for (size_t first = 0, last = 0; first + 1 < numbered.size(); first = ++last) {
    while (last + 1 < numbered.size() && numbered[last + 1] == numbered[last] + 1) ++last;
    const auto rows = std::span(matrix).subspan(numbered[first], last - first + 1);
    // Starts one row height above the first centre, but not above 0. It ends one height below the
    // last centre when more numbers follow, and at the foot of the table when none do.
    const zqSegm height(
        std::max(rows.front().centerY - rows.front().height, 0),
        last + 1 < numbered.size() ? rows.back().centerY + rows.back().height : table.rect.bottom);
    table.page.rules.AddFormTableBeams(RectOver(height, table.rect.XProj()), Gaps(SegsOfRuns(rows).x), false);
  }
  return true;
}

// --- What is missing

/// Whether the text has more columns than the grid, or more rows without being wrapped.
bool NeedToAddBeams(const zqPickedTable& table, const zqTblPrototype& grid) {
  const int32_t rows = grid.GetNumbOfRows(), columns = grid.GetNumbOfCols();
  int32_t mostLines = 0, spread = 0;  // in a cell; between the cells of a row
  OneDSet lowerHalf;
  for (int32_t row = 0; row < rows; ++row) {
    int32_t most = 0, least = kUnmeasured;
    for (int32_t column = 0; column < columns; ++column) {
      const auto cell = CellRect(grid, row, column);
      if (!cell) continue;
      const int32_t lines = GetDetailSegs(table.matrix, *cell).y.Count();
      most = std::max(most, lines);
      if (column + 1 < columns) least = std::min(least, lines);  // remarks are often missing
    }
    mostLines = std::max(mostLines, most);
    spread = std::max(spread, most - least);
    // Only the lower half counts here, rows 2 to 4 of 5, so that a heading across several columns
    // near the top cannot close the gaps between them.
    if (row >= rows / 2) lowerHalf += GetDetailSegs(table.matrix, RowRect(grid, row)).x;
  }
  // Four columns of text call for three separators; with two on the page, one is missing.
  if (CountSeparators(table, false) < lowerHalf.Count() - 1) return true;
  const int32_t rules = CountSeparators(table, true), lines = RowCount(table.matrix);
  // Cells with about as many lines as their neighbours suggest a row for each line, uneven ones
  // suggest wrapping. With at most 8 lines in a cell, a spread of 4 still passes and one of 5 does
  // not. Once a cell holds 5 lines, rules for more than half of the lines also speak against new
  // rows.
  return (spread < 3 || 2 * spread <= mostLines) && (2 * rules <= lines || mostLines < 5) &&
         rules + 2 < lines;
}

/// Long rules in the body of a table that has none between its columns.
bool ManyLongHorzBeams(const zqPickedTable& table) {
  if (CountSeparators(table, false) > 0) return false;
  // Takes a fifth of the height off at the top and at the foot, so that rules near these edges do
  // not count. In a table 300 wide a rule must be more than 200 wide.
  zqRect body = Inflated(table.rect, 0, -(table.rect.Height() / 5));
  return std::ranges::count_if(table.page.rules.Touching(body.YProj(), true), [&](const zqBeam* beam) {
           return Overlap(PlaceOf(*beam), body) && 3 * PlaceOf(*beam).Width() > 2 * table.rect.Width();
         }) >= 2;
}

/// Whether some column has far fewer lines than another, so that the rules part rows of wrapped cells.
bool HasWrappedCells(const zqPickedTable& table) {
  const auto isSparse = [&](const zqSegm& column) {
    return HasSparseColumn(table.matrix, column, table.lineHeight);
  };
  if (std::ranges::any_of(table.columns, isSparse)) return true;
  const zqColumnHeights heights(table.xHist, table.columns);
  // With 4 lines in the first column and 13 in the tallest, 3 * 4 < 13 holds; with 12 in the
  // tallest it does not.
  return (heights.lines.size() > 1 && 3 * heights.lines[0] < heights.tallest) ||
         heights.HasLabelPerRule(
             table.page.rules.GetNumExistingBeams(table.rect, true, zqAllTableBeams, true), 3);
}

// --- Adding it

/// Only the gaps part rows that are as wide as a ruled one.
void ReDoRowsByHorzLines(zqPickedTable& table, const zqTblPrototype& grid) {
  OneDSet rows;
  // The heights of all cells go into one set, so a gap stays open only where no cell has text
  // beside it.
  for (const zqRect& cell : CellsOf(grid)) rows += GetDetailSegs(table.matrix, cell).y;
  // Taking off 1 keeps a gap open that is exactly as wide as the shortest ruled one.
  rows.CloseSmallGaps(table.page.rules.ShortestRuledGap(rows, table.rect) - 1);
  AddRowSeparators(table, rows, table.rect);
}

// Tries RuleTextRows on the whole grid first, and goes through the ruled rows one at a time only
// when that returns false.
void CheckProtoTypeRows(zqPickedTable& table, const zqTblPrototype& grid) {
  constexpr int32_t kLeading = 5;  // units
  zqCSO* page = &table.page.cso;
  const bool done = RuleTextRows(page, grid, CalcTblStructParams(page, grid), PageBeams());
  RefreshPlaces(table.matrix);  // that may have ended the lines at their baselines
  // The places have to be fresh before this return too, since CheckProtoTypeCells goes on to
  // measure the same matrix.
  if (done) return;

  for (int32_t i = 0; i < grid.GetNumbOfRows(); ++i) {
    const zqRect row = RowRect(grid, i);
    zqSegs segs = GetDetailSegs(table.matrix, row);
    if (segs.y.Count() < 2) continue;
    // Four columns by four lines are taken as regular enough; anything smaller must be clearly
    // aligned before its lines may become rows.
    if ((segs.x.Count() < 4 || segs.y.Count() < 4) && !BeClearlyAligned(table.matrix, row)) continue;
    // When the gaps do not tell wrapped lines from rows, the lines stay rows of their own unless a
    // very small gap parts them.
    if (!RePackYSegs(table.matrix, segs.y, row)) segs.y.CloseSmallGaps(kLeading);
    AddRowSeparators(table, segs.y, row);
  }
}

// Gathers the separators of all cells and turns them into beams in a single call at the end. A gap
// that already has a beam is passed over.
void CheckProtoTypeCells(zqPickedTable& table, const zqTblPrototype& grid) {
  constexpr int32_t kTouching = 3;  // units
  const std::vector<zqRect> cells = CellsOf(grid);
  zqSeparators separators;
  for (const zqRect& cell : cells) {
    zqSegs segs = GetDetailSegs(table.matrix, cell);
    CloseSingleCharSegs(table.matrix, cell, segs.x);
    if (segs.x.Count() < 2) StretchOneCellVBeam(table, separators, segs.y, cell);
    for (const zqSegm& gap : Gaps(CombineSegments(segs.x, kTouching)))
      if (!table.page.rules.ExistingBeam(cell, gap, false))
        MergeVertBeams(table, separators, ColumnSeparator(Middle(gap), cell), true);
  }
  // A fallback for the whole grid: one separator from any cell is enough to skip it.
  if (separators.empty())
    for (const zqRect& cell : cells) FindPossibleVertBeams(table, separators, cell);
  ConvertFormTableVertBeams(table.page.rules, separators);
}

constexpr int32_t kManyLines = 10;

/// Whether the wide gaps are much wider than the others, or these are all alike.
bool AreWhiteSpaceSeparators(const OneDSet& gaps, int32_t meanGap) {
  // Gaps of 4, 4, 4 and 16 have a mean of 7, so only the 16 is wide, and 16 >= 2 * 4 settles it.
  // When all gaps are equal none is wide, and the answer is false.
  OneDSet wide, narrow;
  for (const zqSegm& gap : gaps) (Length(gap) > meanGap + 1 ? wide : narrow) += gap;
  if (wide.Count() == 0 || narrow.Count() == 0) return false;
  const int32_t leading = narrow.SumLength() / narrow.Count();
  int32_t deviation = 0;
  for (const zqSegm& gap : narrow) deviation += Apart(Length(gap), leading);
  return wide.SumLength() / wide.Count() >= 2 * leading || deviation <= 2 * narrow.Count();
}

// Not symmetric: b must have a run, while an a without one counts as font 0.
bool AreSameFont(const zqTextLine& a, const zqTextLine& b) {
  const zqTextRun *first = FirstRunOf(a), *second = FirstRunOf(b);
  return second && second->m_fontIndex == (first ? first->m_fontIndex : 0);
}

/// The text in a ruled row.
class RowText {
 public:
  RowText(const zqLineMatrix& matrix, const zqRect& area)
      : m_matrix(matrix), m_area(area), m_lines(LinesIn(matrix, area)) {
    for (const zqWSTText* line : m_lines) {
      m_segs.x += line->rect.XProj();
      m_segs.y += line->rect.YProj();
    }
    // One box for each row of the matrix, around just those of its lines that touch the area. Rows
    // without any are dropped, so the boxes keep the order of the matrix but not its indices.
    for (const zqWSTLine& row : matrix) {
      zqRect box;
      for (const zqWSTText& line : row.lines)
        if (Overlap(line.rect, area)) box.Enclose(line.rect);
      if (box.IsValid()) m_boxes.push_back(box);
    }
  }

  /// Two columns: a few labels on lines of their own, and many lines of text.
  bool IsOneHeaderPattern(const OneDSet& columns) const {
    if (columns.Count() != 2) return false;
    const int32_t split = Middle(GapAfter(columns, 0));
    const int32_t labels = CountNumRows({m_area.left, split}), lines = CountNumRows({split, m_area.right});
    // Rows are counted by the box around their lines, so a label beside text is not one of its own
    // here. 12 lines allow 3 labels; 10 lines are too few for any.
    return labels > 0 && lines > kManyLines && lines >= 4 * labels;
  }

  /// The same with the labels anywhere.
  bool IsHeaderCellPattern() const {
    if (m_segs.x.Count() != 2) return false;
    const int32_t split = Middle(GapAfter(m_segs.x, 0)), lines = CountNumRows({split, m_area.right});
    // Counts single lines and not row boxes, so a label that stands beside text counts too. 12
    // lines allow 4 of them.
    const auto labels = std::ranges::count_if(m_lines, [&](const zqWSTText* line) {
      return InColumn(line->rect, {m_area.left, split});
    });
    return labels > 0 && lines > kManyLines && lines >= 3 * labels;
  }

  /// Joins each label with the text that follows it.
  void CloseSingleYSegs(OneDSet& ySegs, const OneDSet& columns) const {
    const zqSegm firstColumn(m_area.left, Middle(GapAfter(columns, 0)));
    std::vector<zqRect> labels;
    for (const zqWSTLine& row : m_matrix) {
      const bool inside =
          std::ranges::all_of(row.lines, [&](const zqWSTText& line) { return Overlap(line.rect, m_area); });
      // The second case lets in a lone line that begins exactly where the first column does but
      // runs on past the split.
      if (inside && (InColumn(row.bounds, firstColumn) ||
                     (row.lines.size() == 1 && row.bounds.left == columns.Start())))
        labels.push_back(row.bounds);
    }
    if (labels.size() < 2) return;
    for (size_t i = 0; i < labels.size(); ++i) {
      const bool last = i + 1 == labels.size();
      // With a label that ends at 20, text at 24 to 32 and 36 to 44, and the next label at 60, the
      // stretch from 20 to 44 is joined and 44 to 60 stays open between the rows. The last label
      // takes everything down to the foot of the area.
      const zqSegm between(labels[i].bottom, last ? m_area.bottom : labels[i + 1].top);
      if (const auto end = AreAllInSecondColumn(between))
        ySegs += zqSegm(between.start, last ? between.end : *end);
    }
  }

  /// Joins a line that stands alone after the first column with the row above, whose cell it goes on with.
  void MergeSingleYSegs(OneDSet& ySegs, int32_t maxGap) const {
    if (m_segs.x.Count() < 2) return;
    const int32_t split = Middle(GapAfter(m_segs.x, 0));
    for (size_t i = 1; i < m_matrix.size(); ++i) {
      const zqWSTLine& above = m_matrix[i - 1];
      const zqWSTText& line = m_matrix[i].lines[0];
      const zqSegm gap(above.bounds.bottom, line.rect.top);
      if (m_matrix[i].lines.size() == 1 && Overlap(line.rect, m_area) && line.rect.left >= split &&
          Length(gap) < maxGap && IsAlignedWithOthers(line.rect) &&
          AreSameFont(*above.lines[0].line, *line.line))
        ySegs += gap;
    }
  }

 private:
  int32_t CountNumRows(const zqSegm& column) const {
    return static_cast<int32_t>(
        std::ranges::count_if(m_boxes, [&](const zqRect& box) { return InColumn(box, column); }));
  }

  /// Whether most lines begin where this one does.
  bool IsAlignedWithOthers(const zqRect& box) const {
    constexpr int32_t kSameEdge = 3;  // units
    const auto alike = std::ranges::count_if(
        m_lines, [&](const zqWSTText* line) { return Apart(line->rect.left, box.left) < kSameEdge; });
    // With 12 separate heights 9 lines must share the edge, as 27 > 24, and 8 are too few. The
    // floor of 3 keeps one or two lines from confirming each other.
    return alike >= 3 && 3 * alike > 2 * m_segs.y.Count();
  }

  /// Where the rows between two heights end, if all of them are such lines.
  std::optional<int32_t> AreAllInSecondColumn(const zqSegm& between) const {
    // Relies on boxes that run from the top down, as the first one past the stretch ends the
    // search. With no box inside, the end of the stretch comes back unchanged, so two labels with
    // nothing between them are joined.
    int32_t end = between.end;
    for (const zqRect& box : m_boxes) {
      if (box.top > between.end) break;
      if (!Holds(between, box.YProj())) continue;
      if (!IsAlignedWithOthers(box)) return std::nullopt;
      end = box.bottom;
    }
    return end;
  }

  // Held by reference, so the matrix must outlive this object.
  const zqLineMatrix& m_matrix;
  zqRect m_area;
  std::vector<const zqWSTText*> m_lines;
  std::vector<zqRect> m_boxes;  ///< around those of each row
  zqSegs m_segs;
};

}  // namespace

void CheckRawProtoType(zqPickedTable& table, const zqTblPrototype& grid) {
  // The list test comes first because it adds its beams itself; when it succeeds, nothing is left
  // for the later steps.
  if (BeNumberedList(table) || !NeedToAddBeams(table, grid)) return;
  // Where long rules part wrapped cells, a separator at each line of text would cut the cells
  // apart, so the ruled gaps set the measure instead.
  if (ManyLongHorzBeams(table) && HasWrappedCells(table))
    ReDoRowsByHorzLines(table, grid);
  else
    CheckProtoTypeRows(table, grid);
  CheckProtoTypeCells(table, grid);
  DoShortHorzLines(table.page.rules, table.matrix, table.rect, Covered(table.xHist), table.lines);
}

bool RePackYSegs(const zqLineMatrix& matrix, OneDSet& ySegs, const zqRect& area) {
  constexpr int32_t kDeviationPerRow = 6;  // units
  // A single stretch has no gap to judge and counts as settled.
  if (ySegs.Count() == 1) return true;
  const OneDSet gaps = Gaps(ySegs);
  const auto variation = GetVariation(gaps);
  if (!variation || !(variation->ShowsTwoKinds(ySegs.Count(), kDeviationPerRow) ||
                      AreWhiteSpaceSeparators(gaps, variation->mean)))
    return false;

  const RowText text(matrix, area);
  // Halfway between the smallest gap and the mean: gaps of 4, 4, 4 and 16 give (4 + 7) / 2 = 5, so
  // the narrow ones may close and the 16 stays.
  const int32_t leading = (ySegs.MinGapSize() + variation->mean) / 2;
  if (const OneDSet columns = RoughColumns(matrix, area); text.IsOneHeaderPattern(columns))
    text.CloseSingleYSegs(ySegs, columns);
  else if (text.IsHeaderCellPattern())
    ySegs.CloseSmallGaps(leading);
  else
    text.MergeSingleYSegs(ySegs, leading);
  // Says that the gaps could be judged, not that any lines were joined.
  return true;
}

}  // namespace wst
