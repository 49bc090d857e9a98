// Reading rows, columns and cells from the knots of a prototype.
#include <algorithm>
#include <optional>

#include "foundation/list.h"
#include "ks/common/payloads.h"
#include "ks/tables/grid/prototype.h"

namespace {

bool IsTurned(int32_t rotation) { return rotation == 90 || rotation == 270; }

/// Whether a cell extends from its first corner along these lines towards their end, or towards their start.
bool RunsForward(zqLineAxis axis, int32_t rotation) {
  // The first corner is top left at 0, bottom left at 90, bottom right at 180 and top right at
  // 270.
  return rotation == 0 || rotation == (axis.horizontal ? 90 : 270);
}
int32_t ArmInto(zqLineAxis axis, int32_t rotation) {
  return RunsForward(axis, rotation) ? axis.Forward() : axis.Back();
}

/// The two beams that meet in the corner where a cell starts.
struct Corner {
  int32_t horz, vert;
};

std::optional<Corner> FindBaseCell(const zqTblPrototype& grid, int32_t row, int32_t col, int32_t rotation) {
  const zqLineRange horz = grid.GetBeamsForAProj(true, row + !RunsForward(zqVertLines, rotation));
  const zqLineRange vert = grid.GetBeamsForAProj(false, col + !RunsForward(zqHorzLines, rotation));
  const int32_t arms = ArmInto(zqHorzLines, rotation) | ArmInto(zqVertLines, rotation);
  // Both arms must leave from one knot, on whichever pieces of the two grid lines it lies. A place
  // covered by a merged cell has none.
  for (int32_t line = horz.first; line <= horz.last; ++line) {
    for (const zqTblKnot knot : grid.depot.knots.On(zqHorzLines, line, vert.first, vert.last))
      if (knot.HasArms(arms)) return Corner{line, knot.At()};
  }
  return std::nullopt;
}

/// How far a cell reaches in one direction, and between which beams; those are empty when it is open.
struct Span {
  // An open cell keeps this count of 1, so only the empty sides tell it from a closed one.
  int32_t count = 1;
  zqLineRange sides;
};

/// Follows the grid line of a beam from the cell's first corner to the nearest knot that closes the cell.
Span CalcSpan(const zqTblPrototype& grid, zqLineAxis axis, int32_t beam, int32_t from, int32_t rotation) {
  const std::vector<zqBeam>& crossing = grid.depot.Lines(axis.Other());
  const int32_t lastCrossing = static_cast<int32_t>(crossing.size()) - 1;
  const bool forward = RunsForward(axis, rotation);
  // The closing knot has an arm back to the first corner and one along the cell's far side. At
  // rotation 0 on a horizontal line these point left and down, as in a top right corner.
  const int32_t arms = (forward ? axis.Back() : axis.Forward()) | ArmInto(axis.Other(), rotation);
  const auto closes = [arms](zqTblKnot knot) { return knot.HasArms(arms); };

  std::optional<int32_t> to;
  // The closing knot may sit on another piece of a broken line than the first corner does, so the
  // whole group is searched.
  const zqLineRange pieces = grid.GetBeamsForAProj(axis.horizontal, grid.depot.Lines(axis)[beam].group);
  for (int32_t piece = pieces.first; piece <= pieces.last; ++piece) {
    if (forward) {
      // A knot found on an earlier piece bounds the search on the next one, so the result can only
      // move nearer.
      const auto ahead = grid.depot.knots.On(axis, piece, from + 1, to.value_or(lastCrossing));
      if (const auto knot = std::find_if(ahead.begin(), ahead.end(), closes); knot != ahead.end())
        to = knot->At();
    } else {
      const auto ahead = grid.depot.knots.On(axis, piece, to.value_or(0), from - 1);
      if (const auto knot = std::find_if(ahead.rbegin(), ahead.rend(), closes); knot != ahead.rend())
        to = knot->At();
    }
  }
  if (to) {
    const zqLineRange sides{std::min(from, *to), std::max(from, *to)};
    // Groups are subtracted, not places in the array, as a grid line can have several beams: from
    // beam 2 in group 1 to beam 5 in group 3 the span is 2. Two beams of one group give 0.
    return {crossing[sides.last].group - crossing[sides.first].group, sides};
  }
  // Beside the border the cell ends there, knot or not.
  if (forward && from + 1 == lastCrossing) return {1, {from, lastCrossing}};
  // The sides stay in rising order when running back too, since RectsBetween takes the upper or
  // left line first.
  if (!forward && from == 1) return {1, {0, 1}};
  return {};
}

/// Passes out the room between the lines of two pairs, with and without the lines.
void RectsBetween(const zqSegm& top, const zqSegm& bottom, const zqSegm& left, const zqSegm& right,
                  zqRect* outer, zqRect* inner) {
  if (inner) *inner = zqRect(top.end, bottom.start, left.end, right.start);
  if (outer) *outer = zqRect(top.start, bottom.end, left.start, right.end);
}

/// Hands out the spans of all cells; false, at once, for one without extent.
template <class Visit>
bool ForEachSpan(const zqTblPrototype& grid, Visit visit) {
  for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row) {
    for (int32_t col = 0; col < grid.GetNumbOfCols(); ++col) {
      int32_t rowSpan = 0, colSpan = 0;
      // This passes over places inside merged cells, but also open cells, which then count neither
      // for the maxima nor for the sum.
      if (!grid.GetCell(row, col, &rowSpan, &colSpan, nullptr, nullptr, 0)) continue;
      // CalcSpan gives 0 when both sides belong to one grid line.
      if (rowSpan < 1 || colSpan < 1) return false;
      visit(rowSpan, colSpan);
    }
  }
  return true;
}

}  // namespace

void zqTblPrototype::GetTableRect(zqRect* outer, zqRect* inner) const {
  if (inner) *inner = innerRect;
  if (outer) *outer = outerRect;
}

int32_t zqTblPrototype::GetNumbOfCells() const {
  int64_t count = 0;
  for (int32_t line = 0; line < std::ssize(depot.horzBeams); ++line)
    for (const zqTblKnot knot : depot.knots.On(zqHorzLines, line)) count += knot.HasArms(zqIntersTopLeft);
  return zqClampCoord(count);
}

zqLineRange zqTblPrototype::GetBeamsForAProj(bool horizontal, int32_t line) const {
  const std::vector<zqBeam>& lines = depot.Lines({horizontal});
  const int32_t count = static_cast<int32_t>(lines.size());
  if (line < 0 || line >= count) return {};
  // A grid line's beams never stand before its own number, and mostly right there.
  int32_t first = line;
  if (lines[first].group != line) {
    first = static_cast<int32_t>(
        std::ranges::lower_bound(lines.begin() + line, lines.end(), line, {}, &zqBeam::group) -
        lines.begin());
  }
  // When no beam has this number, last stays before first and the range is empty.
  int32_t last = first - 1;
  while (last + 1 < count && lines[last + 1].group == line) ++last;
  return {first, last};
}

void zqTblPrototype::MapRealCellIntoPrototype(int32_t row, int32_t col, int32_t rotation, int32_t* gridRow,
                                              int32_t* gridCol) const {
  // The swap must come before the mirroring, which counts in grid rows and columns. With four
  // horizontal grid lines at 90, row 1 and column 0 as read become grid row 4 - 2 - 0 = 2, the
  // bottom one, and grid column 1.
  if (IsTurned(rotation)) std::swap(row, col);
  *gridRow = RunsForward(zqVertLines, rotation) ? row : horzLineCount - 2 - row;
  *gridCol = RunsForward(zqHorzLines, rotation) ? col : vertLineCount - 2 - col;
}

bool zqTblPrototype::GetCell(int32_t row, int32_t col, int32_t* rowSpan, int32_t* colSpan, zqRect* outer,
                             zqRect* inner, int32_t rotation) const {
  if (rowSpan) *rowSpan = 0;
  if (colSpan) *colSpan = 0;
  MapRealCellIntoPrototype(row, col, rotation, &row, &col);
  // The mapping does not check its input, so places outside the grid are refused here.
  if (row < 0 || row >= GetNumbOfRows() || col < 0 || col >= GetNumbOfCols()) return false;
  const std::optional<Corner> corner = FindBaseCell(*this, row, col, rotation);
  if (!corner) return false;

  const Span wide = CalcSpan(*this, zqHorzLines, corner->horz, corner->vert, rotation);
  const Span high = CalcSpan(*this, zqVertLines, corner->vert, corner->horz, rotation);
  // The spans are written before the test for open sides, so a false result can come with spans
  // other than 0.
  if (rowSpan) *rowSpan = (IsTurned(rotation) ? wide : high).count;
  if (colSpan) *colSpan = (IsTurned(rotation) ? high : wide).count;
  if (wide.sides.IsEmpty() || high.sides.IsEmpty()) return false;
  // The indices cross over: following a horizontal line yields the vertical beams at the cell's
  // sides, and the reverse. The extents are those of single beams, while GetTableSlice uses whole
  // grid lines.
  RectsBetween(depot.horzBeams[high.sides.first].rect.YProj(), depot.horzBeams[high.sides.last].rect.YProj(),
               depot.vertBeams[wide.sides.first].rect.XProj(), depot.vertBeams[wide.sides.last].rect.XProj(),
               outer, inner);
  return true;
}

std::vector<zqGridCell> zqTblPrototype::Cells(int32_t rotation) const {
  int32_t rows = GetNumbOfRows(), cols = GetNumbOfCols();
  if (IsTurned(rotation)) std::swap(rows, cols);
  std::vector<zqGridCell> cells;
  zqGridCell cell{};
  for (cell.row = 0; cell.row < rows; ++cell.row)
    for (cell.col = 0; cell.col < cols; ++cell.col)
      if (GetCell(cell.row, cell.col, &cell.rowSpan, &cell.colSpan, &cell.outer, &cell.inner, rotation))
        cells.push_back(cell);
  return cells;
}

void zqTblPrototype::GetTableSlice(int32_t n, bool row, zqRect* outer, zqRect* inner) const {
  if (n < 0 || n + 1 >= GridLines({row}).Count()) return;
  if (row) {
    RectsBetween(horzLines.GetSegm(n), horzLines.GetSegm(n + 1), vertLines.GetFirstSegm(),
                 vertLines.GetLastSegm(), outer, inner);
  } else {
    RectsBetween(horzLines.GetFirstSegm(), horzLines.GetLastSegm(), vertLines.GetSegm(n),
                 vertLines.GetSegm(n + 1), outer, inner);
  }
}

void zqTblPrototype::GetRowRect(int32_t row, zqRect* outer, zqRect* inner, int32_t rotation) const {
  int32_t gridRow = 0, gridCol = 0;
  MapRealCellIntoPrototype(row, 0, rotation, &gridRow, &gridCol);
  // Only one of the two mapped numbers depends on the row, so the column 0 passed above has no
  // effect.
  GetTableSlice(IsTurned(rotation) ? gridCol : gridRow, !IsTurned(rotation), outer, inner);
}

void zqTblPrototype::GetColRect(int32_t col, zqRect* outer, zqRect* inner, int32_t rotation) const {
  int32_t gridRow = 0, gridCol = 0;
  MapRealCellIntoPrototype(0, col, rotation, &gridRow, &gridCol);
  GetTableSlice(IsTurned(rotation) ? gridRow : gridCol, IsTurned(rotation), outer, inner);
}

bool zqTblPrototype::GetMaxSpans(int32_t* maxRowSpan, int32_t* maxColSpan) const {
  *maxRowSpan = *maxColSpan = 1;
  // After a false result the maxima cover just the cells visited before the one without extent.
  return ForEachSpan(*this, [&](int32_t rowSpan, int32_t colSpan) {
    *maxRowSpan = std::max(*maxRowSpan, rowSpan);
    *maxColSpan = std::max(*maxColSpan, colSpan);
  });
}

bool zqTblPrototype::SpanSumIsCorrect() const {
  int64_t sum = 0;
  // In a grid of 2 rows and 3 columns with one cell two columns wide, the sum is 2 + 4 * 1 = 6, as
  // it must be. An open cell adds nothing, which leaves the sum short.
  return ForEachSpan(*this, [&](int32_t rowSpan, int32_t colSpan) { sum += int64_t{rowSpan} * colSpan; }) &&
         sum == int64_t{GetNumbOfRows()} * GetNumbOfCols();
}

void StoreTablePrototypeInList(std::unique_ptr<zqTblPrototype> prototype, zqList& list) {
  list.Append(0, nullptr, prototype.release(), zqOwned);
}

std::vector<zqTblPrototype*> TablePrototypesIn(const zqList* list) {
  std::vector<zqTblPrototype*> prototypes;
  // The pointers are borrowed; the prototypes still belong to the list.
  for (zqTblPrototype& prototype : PayloadsOf<zqTblPrototype>(list)) prototypes.push_back(&prototype);
  return prototypes;
}
