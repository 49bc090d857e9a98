#include "ks/tables/white_space/analysis/create_ws_table.h"

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/ruled/virtual_beams.h"
#include "ks/tables/white_space/analysis/column_separators.h"
#include "ks/tables/white_space/analysis/grid_completion.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/ruled_grid.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace wst {
namespace {

constexpr int32_t kTouching = 3;  // units; rows so close always stay together

bool Crosses(const OneDSet& cells, const OneDSet& gapsOf) { return !BeUniqueForm(gapsOf, cells); }
bool Aligns(const OneDSet& cells, const OneDSet& with, int32_t tolerance) {
  return BeLeftCenterRight(with, cells, tolerance);
}
/// Neither crosses a gap of the other.
bool CheckSegAlignments(const OneDSet& a, const OneDSet& b) { return !Crosses(a, b) && !Crosses(b, a); }

/// As many cells, and in the same places.
bool BeSamePhase(const OneDSet& a, const OneDSet& b, int32_t lineHeight) {
  return a.Count() == b.Count() && CombineSegments(United(a, b), lineHeight / 2).Count() == a.Count();
}

/// Together they make no further column.
bool BeVoverlapped(const OneDSet& a, const OneDSet& b) {
  return United(a, b).Count() <= std::max(a.Count(), b.Count());
}

bool HasDashColumn(const zqLineMatrix& matrix, zqRowBlock rows, const zqSegm& column) {
  for (int32_t row = rows.first; row < rows.end; ++row)
    for (const zqWSTText& line : matrix[row].lines)
      if (InColumn(line.rect, column) && !IsDashOnly(line.text)) return false;
  return true;
}

bool IsBold(const zqWSTText& line) { return IsBoldRun(FirstRunOf(*line.line)); }

/// False when all rows follow the columns of the whole table.
bool ContainsBlocks(const zqPickedTable& table) {
  const int32_t line = table.lineHeight;
  const auto cellsOf = [&](int32_t row) {
    return CombineSegments(GetLineSegs(table.matrix[row]), line + line / 3);
  };
  for (int32_t row = 0; row < RowCount(table.matrix); ++row) {
    const OneDSet cells = cellsOf(row);
    if (!Crosses(table.columns, cells) && Aligns(table.columns, cells, line)) continue;
    if (row + 1 == RowCount(table.matrix)) return true;
    // One odd row makes no block: the next must side with it.
    const OneDSet next = cellsOf(row + 1);
    if (next.Count() == 1) continue;
    if ((Crosses(table.columns, next) && !Crosses(next, cells)) ||
        (!Aligns(table.columns, next, line) && Aligns(next, cells, line)))
      return true;
  }
  return false;
}

/// Whether the first row is the table's title, and no heading of its columns.
bool IsTitleLine(const zqPickedTable& table, zqRowBlock body) {
  const OneDSet title = GetBlockXYSegs(table, {0, 1}).x, columns = GetBlockXYSegs(table, body).x;
  return title.Count() < 2 || (columns.Count() > 1 && United(columns, title).Count() < 2 &&
                               std::ranges::any_of(table.matrix[0].lines, IsBold));
}

/// Cuts the rows of a table into blocks. Each has at least one row.
class zqRowBlocks {
 public:
  explicit zqRowBlocks(const zqPickedTable& table)
      : m_table(table), m_count(RowCount(table.matrix)), m_line(table.lineHeight) {
    for (const zqWSTLine& row : table.matrix)
      m_cells.push_back(CombineSegments(GetLineSegs(row), m_line / 2));
    const int32_t meanGap = Gaps(table.lines).SumLength() / std::max(table.lines.Count(), 1);
    m_yBlocks = CombineSegments(table.lines, std::max(meanGap, m_line));
  }

  /// The first of those with the most columns; none unless one has two rows and two columns.
  std::optional<zqRowBlock> SeekTableBody() const {
    std::optional<zqRowBlock> body;
    int32_t most = 1;
    for (zqRowBlock block{0, 0}; block.end < m_count;) {
      block = GetTableBlock(block.end);
      const int32_t columns = GetBlockXYSegs(m_table, block).x.Count();
      if (columns <= most || block.end - block.first < 2) continue;
      body = block;
      most = columns;
    }
    return body;
  }
  /// Grown downward from a row, and upward.
  zqRowBlock GetTableBlock(int32_t first) const {
    OneDSet block = m_cells[first];
    for (int32_t row = first + 1; row < m_count; ++row) {
      const OneDSet& cells = m_cells[row];
      if (GapAbove(row) > kTouching) {
        const bool sameForm = CheckSegAlignments(block, cells);
        if (row + 1 == m_count) return {first, sameForm ? m_count : row};
        const bool fits = Aligns(cells, block, m_line) || BeLeftRightLines(m_table.matrix[row - 1], cells);
        const bool setOff = GapAbove(row) > m_line && !BelongOneYBlock(row);
        const Step step{block, first, row, GapAbove(row), GapAbove(row + 1), setOff, sameForm};
        if (fits && sameForm ? EndsBeforeFittingRow(step) : EndsBeforeOtherRow(step)) return {first, row};
      }
      block += cells;
    }
    return {first, m_count};
  }
  zqRowBlock GetHeaderBlock(int32_t last) const {
    OneDSet block = m_cells[last];
    for (int32_t row = last - 1; row >= 0; --row) {
      if (GapAbove(row + 1) > kTouching && EndsAboveHeaderRow(block, row, last)) return {row + 1, last + 1};
      block += m_cells[row];
    }
    return {0, last + 1};
  }

 private:
  /// A row that is about to join a block from below.
  struct Step {
    const OneDSet& block;  ///< the columns so far
    int32_t first, row;
    int32_t gapAbove, gapBelow;
    bool setOff;  ///< the gap above is wider than most
    bool sameForm;
  };

  /// Any row fits a block of one column, such as a title; only the gaps tell that the table begins.
  bool EndsBeforeFittingRow(const Step& step) const {
    const auto& [block, first, row, above, below, setOff, sameForm] = step;
    if (!setOff) return false;
    const OneDSet &cells = m_cells[row], &next = m_cells[row + 1];
    const bool oneColumn = block.Count() == 1, addsColumn = !BeVoverlapped(block, cells);
    if (oneColumn && cells.Count() > 1 &&
        (above > 2 * below || (CheckForward(row, true) && !CheckForward(row - 1, false))))
      return true;
    if (addsColumn && below > 0 && above > 4 * below) return true;
    if (!oneColumn || row + 2 >= m_count) return false;

    const bool goesOn =
        CheckSegAlignments(cells, next) && CheckSegAlignments(next, m_cells[row + 2]) && LinesUp(next, row);
    return goesOn && ((addsColumn && above > 2 * below) || (above > 5 * m_line && below > 4 * m_line));
  }
  /// A row that does not fit stays all the same, unless the next one or a wide gap says that it begins
  /// something.
  bool EndsBeforeOtherRow(const Step& step) const {
    constexpr int32_t kSlack = 5;  // units
    const auto& [block, first, row, above, below, setOff, sameForm] = step;
    const OneDSet &cells = m_cells[row], &next = m_cells[row + 1];
    const bool nextLeaves = Crosses(next, block);
    if (!Crosses(next, cells)) {
      if (next.Count() > 1 ? NewColumnsBegin(step) : PlainTextBegins(step)) return true;
    } else {
      if (nextLeaves &&
          ((above > 2 * m_line && above > 2 * below) || (above > 3 * m_line && below > 2 * m_line - kSlack)))
        return true;
      if (Crosses(cells, block) && !Aligns(next, block, m_line) && IsStopLine(next)) return true;
    }
    return (!sameForm && above > m_line && above > 2 * below && nextLeaves) ||
           (setOff && below > 0 && above > 6 * below);
  }
  /// For a row whose gaps the next one, of several cells, leaves open.
  bool NewColumnsBegin(const Step& step) const {
    const auto& [block, first, row, above, below, setOff, sameForm] = step;
    const OneDSet &cells = m_cells[row], &next = m_cells[row + 1];
    const bool spans = Crosses(cells, block), onePiece = cells.Count() == 1,
               samePhase = BeSamePhase(cells, next, m_line);
    const bool settled = row > first + 1;
    if (!CheckSegAlignments(block, next)) {
      const bool heading =
          onePiece && spans && Crosses(cells, next) && setOff && above > 2 * m_line && below > m_line;
      if (Crosses(block, cells) || (settled && (samePhase || heading))) return true;
    }
    if (SidesWithRow(block, row, row + 1, {first, row})) return true;
    if (CheckForward(row, true) && !CheckForward(row - 1, false)) return true;
    // A spanning row with nothing but even rows below it heads them.
    return spans && CheckForward(row + 1, false) &&
           (row > first + 3 || (onePiece && !samePhase && !CheckForward(row, false)));
  }
  /// For a row whose gaps the next one, of one piece, leaves open.
  bool PlainTextBegins(const Step& step) const {
    const auto& [block, first, row, above, below, setOff, sameForm] = step;
    const OneDSet &cells = m_cells[row], &next = m_cells[row + 1];
    const bool onePiece = cells.Count() == 1, farOff = setOff && below > 0;
    if (block.Count() <= 1)
      return (!Aligns(next, block, m_line) && Aligns(next, cells, m_line)) ||
             (cells.Count() > 1 && !sameForm && farOff && above > 5 * below);
    if (Crosses(next, block) || IsStopLine(cells)) return true;
    return onePiece && ((row > first + 1 && Crosses(cells, block) && next.Count() == 1) ||
                        (farOff && above > 4 * below && CheckForward(row, false)));
  }
  bool EndsAboveHeaderRow(const OneDSet& block, int32_t row, int32_t last) const {
    const OneDSet& cells = m_cells[row];
    bool sameForm = CheckSegAlignments(block, cells);
    if (sameForm && block.Count() > 1 && cells.Count() == 1) {
      // A single line that nearly closes a gap spans it.
      const int32_t left = United(block, cells).MinGapSize();
      sameForm = left >= m_line || 4 * left >= block.MinGapSize();
    }
    if (sameForm && Aligns(cells, block, m_line)) return false;
    if (row == 0) return !sameForm;

    const OneDSet& beyond = m_cells[row - 1];
    if (Crosses(beyond, cells)) return cells.Count() < beyond.Count();
    return beyond.Count() <= 1 || (!CheckSegAlignments(block, beyond) && Crosses(cells, block)) ||
           SidesWithRow(block, row, row - 1, {last, row});
  }

  int32_t GapAbove(int32_t row) const {
    return m_table.matrix[row].bounds.top - m_table.matrix[row - 1].bounds.bottom;
  }
  bool BelongOneYBlock(int32_t row) const {
    const int32_t from = m_table.matrix[row - 1].bounds.bottom, to = m_table.matrix[row].bounds.top;
    return m_yBlocks.Contains(zqSegm(std::min(from, to) - 1, std::max(from, to) + 1));
  }
  bool LinesUp(const OneDSet& cells, int32_t row) const {
    return BeLeftRightLines(m_table.matrix[row], cells) || BeCenterLines(m_table.matrix[row], cells);
  }
  /// Whether all rows from this one to the last have one form.
  bool CheckForward(int32_t row, bool withLineUp) const {
    OneDSet columns = m_cells[row];
    while (++row < m_count) {
      if (!CheckSegAlignments(columns, m_cells[row]) || (withLineUp && !LinesUp(m_cells[row], row - 1)))
        return false;
      columns += m_cells[row];
    }
    return true;
  }
  /// Whether the row beyond aligns with a row and not with the block, and that row has other columns.
  bool SidesWithRow(const OneDSet& block, int32_t row, int32_t beyond, zqRowBlock dashRows) const {
    constexpr int32_t kSlack = 20;  // units
    const int32_t tolerance = m_line + kSlack;
    return !Aligns(m_cells[beyond], block, tolerance) && Aligns(m_cells[beyond], m_cells[row], tolerance) &&
           !BeDashOnlyColumn(block, m_cells[row], dashRows) && m_cells[row].Count() != block.Count();
  }
  /// Whether a gap that the cells bridge is only that beside a column of dashes, which stand for missing
  /// values.
  bool BeDashOnlyColumn(const OneDSet& block, const OneDSet& cells, zqRowBlock rows) const {
    for (int32_t i = 0; i + 1 < block.Count(); ++i) {
      if (cells.Contains(GapAfter(block, i)) && (HasDashColumn(m_table.matrix, rows, block.GetSegm(i)) ||
                                                 HasDashColumn(m_table.matrix, rows, block.GetSegm(i + 1))))
        return true;
    }
    return false;
  }
  /// One line over most of the table.
  bool IsStopLine(const OneDSet& cells) const {
    return cells.Count() <= 1 && 4 * cells.Size() > 3 * m_table.columns.Size();
  }

  const zqPickedTable& m_table;
  int32_t m_count;
  int32_t m_line;
  std::vector<OneDSet> m_cells;  ///< by row
  OneDSet m_yBlocks;             ///< the rows, joined over all but the wide gaps
};

constexpr int32_t kDeviationPerRow = 5;  // units

/// Joins the lines of wrapped cells: by the gaps between rows where many are clearly wider, else by the text.
void ReGetYSegs(const zqPickedTable& table, OneDSet& rows) {
  if (const auto gaps = GetVariation(Gaps(rows)); gaps && gaps->ShowsTwoKinds(rows.Count(), kDeviationPerRow))
    rows.CloseSmallGaps((rows.MinGapSize() + gaps->mean) / 2);
  else
    JoinWrappedRows(table.page.rules, table.matrix, table.columns, rows);
}

/// Joins a label that stands alone with the indented line that completes its row. False when too few lines
/// begin at the table's left edge for that.
bool GroupYSegs(const zqLineMatrix& matrix, OneDSet& rows, int32_t leftEdge) {
  constexpr int32_t kAtEdge = 3, kNearEdge = 110, kIndent = 10;  // units
  if (rows.Count() == 1) return true;
  const auto atEdge = std::ranges::count_if(
      matrix, [&](const zqWSTLine& row) { return Apart(row.lines[0].rect.left, leftEdge) < kAtEdge; });
  if (RowCount(matrix) > 3 * atEdge + 5) return false;

  const auto gaps = GetVariation(Gaps(rows));
  if (!gaps || !gaps->ShowsTwoKinds(rows.Count(), kDeviationPerRow)) return true;
  for (size_t i = 0; i + 1 < matrix.size(); ++i) {
    const zqRect &label = matrix[i].lines[0].rect, &rest = matrix[i + 1].lines[0].rect;
    if (matrix[i].lines.size() == 1 && matrix[i + 1].lines.size() > 1 && label.left <= leftEdge + kNearEdge &&
        rest.left - label.left > kIndent)
      rows += zqSegm(label.top, rest.bottom);
  }
  return true;
}

/// The body first, then the blocks below it, then those above: each leads the separators on that it can.
void DivideBlocks(const zqPickedTable& table, const OneDSet& rows) {
  const zqRowBlocks blocks(table);
  const std::optional<zqRowBlock> body = blocks.SeekTableBody();
  if (!body) return;
  const int32_t count = RowCount(table.matrix);
  const zqSegs bodySegs = GetBlockXYSegs(table, *body);
  zqSeparators separators = SetBodyVertBeams(table, bodySegs);

  int32_t edge = bodySegs.y.End();
  for (zqRowBlock block = *body; block.end < count;) {
    block = blocks.GetTableBlock(block.end);
    edge = SetVertBeams(table, separators, block, edge);
  }

  edge = bodySegs.y.Start();
  ResetBeamEndFlag(separators, edge, true);
  for (zqRowBlock block = *body; block.first > 0 && !(block.first == 1 && IsTitleLine(table, *body));) {
    block = blocks.GetHeaderBlock(block.first - 1);
    edge = SetHeaderVertBeams(table, separators, block, edge);
  }

  StretchVertBeamTops(table.matrix, separators, rows, table.rect);
  StretchVertBeamBottoms(separators, rows, table.rect);
  AdjustHangingVertBeams(table, separators);
  if (rows.Count() == count) SeparateRemainingCells(table, rows, separators);
  ConvertFormTableVertBeams(table.page.rules, separators);
}

void MakeWSTbyAnalysis(zqPickedTable& table) {
  OneDSet rows = table.lines;
  if (!ContainsBlocks(table)) {
    ReGetYSegs(table, rows);
    table.page.rules.AddFormTableBeams(table.rect, Gaps(rows), true);
    table.page.rules.AddFormTableBeams(table.rect, Gaps(table.columns), false);
    return;
  }
  rows.CloseSmallGaps(kTouching);
  if (!GroupYSegs(table.matrix, rows, table.columns.Start())) ReGetYSegs(table, rows);
  AddRowSeparators(table, rows, table.rect);
  DivideBlocks(table, rows);
}

}  // namespace

}  // namespace wst

bool zqCreateWSTableKS::Process(zqCSO* object) {
  using namespace wst;
  if (!object || !object->IsOfType(zqTypePage)) return false;
  if (RecognitionMode() == zqModeForm) return true;
  zqWSTPage page(*this, *object);
  std::vector<zqRect> rowSeparators;
  for (zqTable* found : TablesUnder(*object)) {
    zqTblPrototype grid(PlaceOf(*found));
    const bool ruled = BeDoneRawTable(grid);
    if (ruled && MixedTableWasProcessed(PlaceOf(*found))) continue;

    zqPickedTable table(page, PlaceOf(*found), rowSeparators);
    if (!ruled) {
      MakeWSTbyAnalysis(table);
      DeleteEmptyKidContainers(*found);
      continue;
    }
    CheckRawProtoType(table, grid);
    if (RecognitionMode() == zqModeTableCells) {
      found->m_horzWhiteSpace = true;
      found->m_vertWhiteSpace = false;
    }
  }
  return page.Finish();
}
