#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <vector>

#include "model/annot.h"
#include "model/obj_iter.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

/// The rows or cells below an object, without those of tables inside it.
template <class T>
std::vector<T*> Collect(zqCSO& root, zqCSOType type) {
  std::vector<T*> found;
  zqObjBag_It<zqCSO> walk(root, type, zqTypeTable);
  while (zqCSO* object = walk++) found.push_back(static_cast<T*>(object));
  return found;
}
std::vector<zqTableRow*> RowsOf(zqCSO& table) { return Collect<zqTableRow>(table, zqTypeTableRow); }
std::vector<zqTableCell*> CellsOf(zqCSO& root) { return Collect<zqTableCell>(root, zqTypeTableCell); }

/// Spans are kept as the document has them; none of them covers less than one row or column.
int64_t RowSpan(const zqTableCell& cell) { return std::max(cell.m_rowSpan, 1); }
int64_t ColSpan(const zqTableCell& cell) { return std::max(cell.m_colSpan, 1); }
int64_t EndRow(const zqTableCell& cell) { return cell.m_rowIndex + RowSpan(cell); }
int64_t EndCol(const zqTableCell& cell) { return cell.m_colIndex + ColSpan(cell); }

constexpr int64_t kMaxCount = zqGridCoords::kMaxCount;

/// For every column the first row that no cell covers yet. Neighbouring columns of one cell are kept as one.
class FreeRows {
 public:
  /// The first place from a column on where so many columns are free in this row.
  int64_t Find(int64_t col, int64_t span, int64_t row) const {
    auto at = std::prev(m_rows.upper_bound(col));
    for (;;) {
      const auto next = std::next(at);
      if (at->second > row)
        col = next->first;  // what follows the last cell is free
      else if (next == m_rows.end() || next->first >= col + span)
        return col;
      at = next;
    }
  }
  void Cover(int64_t col, int64_t span, int64_t endRow) {
    const int64_t behind = std::prev(m_rows.upper_bound(col + span))->second;
    m_rows.erase(m_rows.lower_bound(col), m_rows.upper_bound(col + span));
    m_rows[col] = endRow;
    m_rows[col + span] = behind;
  }

 private:
  std::map<int64_t, int64_t> m_rows{{0, 0}};
};

/// Numbers the cells: each stands in the first free columns of its row, behind the cell before it. False when
/// the grid has holes, or is too large.
bool PlaceCells(zqTable& table, uint32_t& rowCount, uint32_t& colCount) {
  FreeRows free;
  int64_t top = -1, bottom = 0, right = 0, area = 0, row = 0;
  for (zqTableRow* object : RowsOf(table)) {
    int64_t col = 0;
    for (zqTableCell* cell : CellsOf(*object)) {
      col = free.Find(col, ColSpan(*cell), row);
      if (col + ColSpan(*cell) > kMaxCount || row + RowSpan(*cell) > kMaxCount) return false;
      cell->m_rowIndex = static_cast<int32_t>(row);
      cell->m_colIndex = static_cast<int32_t>(col);
      free.Cover(col, ColSpan(*cell), EndRow(*cell));
      col = EndCol(*cell);
      if (top < 0) top = row;
      bottom = std::max(bottom, EndRow(*cell));
      right = std::max(right, col);
      area += RowSpan(*cell) * ColSpan(*cell);
    }
    ++row;
  }
  rowCount = static_cast<uint32_t>(bottom);
  colCount = static_cast<uint32_t>(right);
  return area == (bottom - std::max<int64_t>(top, 0)) * right;
}

/// One way to read a table: along the cells of a row, then from row to row.
struct Order {
  zqWritingMode mode;
  zqDirection cells;  ///< the side towards which they follow each other, as GetSubOrder tells it
  zqDirection rows;
};
constexpr zqDirection kDown = zqDirTop, kUp = zqDirBottom, kRight = zqDirLeft, kLeft = zqDirRight;
constexpr Order kOrders[] = {
    {zqWriteLrTb, kRight, kDown}, {zqWriteRlTb, kLeft, kDown}, {zqWriteRlBt, kLeft, kUp},
    {zqWriteLrBt, kRight, kUp},   {zqWriteTbRl, kDown, kLeft}, {zqWriteTbLr, kDown, kRight},
    {zqWriteBtRl, kUp, kLeft},    {zqWriteBtLr, kUp, kRight},
};

void SwapBorders(zqTableCell& cell, size_t a, size_t b) { std::swap(cell.m_borders[a], cell.m_borders[b]); }
enum { kTop, kBottom, kLeftSide, kRightSide };

bool Overflows(const zqTableCell& cell, const zqTable& table) {
  return cell.m_rowIndex < 0 || cell.m_colIndex < 0 || EndRow(cell) > table.NumRows() ||
         EndCol(cell) > table.NumCols();
}

/// All kids, those of hidden layers too.
bool MoveKids(zqCSO& from, zqCSO& to) {
  while (zqCSO* kid = from.FirstKid(true))
    if (!to.Append(kid)) return false;
  return true;
}

/// Continues the borders of one axis with those of another table.
bool JoinAxis(zqGridCoords& axis, const zqGridCoords& other) {
  const uint32_t old = axis.Count(), added = other.Count();
  if (added == 0) return true;
  if (!axis.Grow(added)) return false;
  for (uint32_t i = 0; i <= added; ++i) axis.Set(old + i, other.Coord(i));
  return true;
}

}  // namespace

// --- Numbers and sizes

void zqTable::CalculateRegular() {
  const std::vector<zqTableCell*> cells = CellsOf(*this);
  m_regular = std::all_of(cells.begin(), cells.end(),
                          [](const zqTableCell* cell) { return RowSpan(*cell) == 1 && ColSpan(*cell) == 1; });
}

bool zqTable::SetCellIndices() {
  uint32_t rows, cols;
  return PlaceCells(*this, rows, cols) && SetColSpan(cols) && SetRowSpan(rows);
}

bool zqTable::SetCellBounds() {
  const std::vector<zqTableCell*> cells = CellsOf(*this);
  ClearRowCoords();
  ClearColCoords();
  SetRowCoord(0, Before(&m_rect));
  SetColCoord(0, Start(&m_rect));
  const int64_t rowSign = Before(&m_rect) < After(&m_rect) ? 1 : -1,
                colSign = Start(&m_rect) < End(&m_rect) ? 1 : -1;

  // The first cell that begins on a known border settles the border behind it.
  const auto settle = [](zqGridCoords& axis, int64_t begin, int64_t end, int64_t size) {
    const auto from = static_cast<uint32_t>(begin), to = static_cast<uint32_t>(end);
    return axis.IsSet(from) && !axis.IsSet(to) && axis.Set(to, zqClampCoord(axis.Coord(from) + size));
  };
  while (!AreAllCoordsSet()) {
    bool progress = false;
    for (zqTableCell* cell : cells) {
      progress |= settle(m_rows, cell->m_rowIndex, EndRow(*cell), rowSign * cell->CellHeight());
      progress |= settle(m_cols, cell->m_colIndex, EndCol(*cell), colSign * cell->CellWidth());
    }
    if (!progress) return false;
  }

  for (zqTableCell* cell : cells) {
    zqRect* rect = cell->GetRect(zqPathVisible);
    SetBefore(RowCoord(static_cast<uint32_t>(cell->m_rowIndex)), rect);
    SetAfter(RowCoord(static_cast<uint32_t>(EndRow(*cell))), rect);
    SetStart(ColCoord(static_cast<uint32_t>(cell->m_colIndex)), rect);
    SetEnd(ColCoord(static_cast<uint32_t>(EndCol(*cell))), rect);
  }
  for (zqTableRow* row : RowsOf(*this)) row->CalculateBounds(false, zqDefaultShift);
  CalculateBounds(false, zqDefaultShift);
  return true;
}

// --- Headers and lines

void zqTable::CalculateCellTypes(bool headerTopRow, bool headerLeftColumn, bool dataElsewhere) {
  const auto hasField = [](zqTableCell* cell) {
    zqObjBag_It<zqCSO> annots(*cell, zqTypeAnnot);
    while (zqCSO* annot = annots++)
      if (static_cast<zqAnnot*>(annot)->IsWidget()) return true;
    return false;
  };
  const std::vector<zqTableCell*> cells = CellsOf(*this);
  const auto fields = std::count_if(cells.begin(), cells.end(), hasField);
  const bool form = 2 * fields > static_cast<std::ptrdiff_t>(cells.size());

  for (zqTableCell* cell : cells) {
    if (cell->m_typeFixed) continue;
    const bool body = cell->m_rowIndex != 0 && cell->m_colIndex != 0;
    if (body && !form && !dataElsewhere) continue;
    cell->SetHeader(form ? !hasField(cell)
                         : (headerTopRow && cell->m_rowIndex == 0) ||
                               (headerLeftColumn && cell->m_colIndex == 0));
  }
}

void zqTable::CalculateBorderInfo() {
  zqLineStyle top = zqLineNone, bottom = top, left = top, right = top, betweenRows = top, betweenCols = top;
  for (const zqTableCell* cell : CellsOf(*this)) {
    const auto add = [cell](zqLineStyle& line, zqDirection side) {
      line = std::max(line, cell->BorderStyle(side));
    };
    add(cell->m_rowIndex == 0 ? top : betweenRows, zqDirTop);
    add(EndRow(*cell) == NumRows() ? bottom : betweenRows, zqDirBottom);
    add(cell->m_colIndex == 0 ? left : betweenCols, zqDirLeft);
    add(EndCol(*cell) == NumCols() ? right : betweenCols, zqDirRight);
  }
  SetBorderStyle(zqDirTop, top);
  SetBorderStyle(zqDirBottom, bottom);
  SetBorderStyle(zqDirLeft, left);
  SetBorderStyle(zqDirRight, right);
  SetSeparatorStyle(true, betweenRows);
  SetSeparatorStyle(false, betweenCols);
}

// --- Reading order

void zqTable::GetSubOrder(zqCSO* parent, zqCSOType type, uint32_t& directions) {
  directions = zqDirTop | zqDirBottom | zqDirLeft | zqDirRight;
  zqCSO* kid = parent->FirstKidOfType(type);
  while (zqCSO* next = kid ? kid->NextSiblingOfType(type) : nullptr) {
    const zqRect& a = *kid->GetRect(zqPathVisible);
    const zqRect& b = *next->GetRect(zqPathVisible);
    if (b.top <= a.top) directions &= ~zqDirTop;
    if (b.bottom >= a.bottom) directions &= ~zqDirBottom;
    if (b.left <= a.left) directions &= ~zqDirLeft;
    if (b.right >= a.right) directions &= ~zqDirRight;
    kid = next;
  }
}

bool zqTable::GetOrder(int32_t& count, zqWritingMode* modes) {
  const bool manyRows = NumRows() > 1, manyCols = NumCols() > 1;
  count = 0;
  if (!manyRows && !manyCols) {
    count = 8;
    return true;
  }
  uint32_t rowOrder = 0, cellOrder = 0xF;
  if (manyRows) GetSubOrder(this, zqTypeTableRow, rowOrder);
  if (manyCols)
    for (zqTableRow* row : RowsOf(*this)) {
      uint32_t order;
      GetSubOrder(row, zqTypeTableCell, order);
      cellOrder &= order;
    }
  for (const Order& order : kOrders)
    if ((!manyRows || rowOrder == order.rows) && (!manyCols || cellOrder == order.cells))
      modes[count++] = order.mode;
  return count > 0;
}

bool zqTable::GetOrder(zqWritingMode mode, bool& rowsHorizontal, bool& rowsForward, bool& cellsForward) {
  const auto order = std::find_if(std::begin(kOrders), std::end(kOrders),
                                  [mode](const Order& known) { return known.mode == mode; });
  if (order == std::end(kOrders)) return false;
  rowsHorizontal = order->cells == kRight || order->cells == kLeft;
  rowsForward = order->rows == kDown || order->rows == kRight;
  cellsForward = order->cells == kDown || order->cells == kRight;
  return true;
}

bool zqTable::Translate(zqWritingMode from, zqWritingMode to) {
  bool horizontal, rows, cells, toHorizontal, toRows, toCells;
  if (!GetOrder(from, horizontal, rows, cells) || !GetOrder(to, toHorizontal, toRows, toCells)) return false;
  for (const zqTableCell* cell : CellsOf(*this))
    if (Overflows(*cell, *this)) return false;
  const uint32_t oldRowCount = NumRows();
  if (horizontal != toHorizontal) {
    SwapRowsAndColumns();
    std::swap(rows, cells);  // their directions go with them
  }
  if (rows != toRows) ReverseRows();
  if (cells != toCells) ReverseColumns();
  return ReorderTable(oldRowCount);
}

void zqTable::ReverseRows() {
  for (zqTableCell* cell : CellsOf(*this)) {
    cell->m_rowIndex = static_cast<int32_t>(NumRows() - EndRow(*cell));
    SwapBorders(*cell, kTop, kBottom);
    cell->SetModified(true);
  }
  m_rows.Reverse();
}

void zqTable::ReverseColumns() {
  for (zqTableCell* cell : CellsOf(*this)) {
    cell->m_colIndex = static_cast<int32_t>(NumCols() - EndCol(*cell));
    SwapBorders(*cell, kLeftSide, kRightSide);
    cell->SetModified(true);
  }
  m_cols.Reverse();
}

void zqTable::SwapRowsAndColumns() {
  for (zqTableCell* cell : CellsOf(*this)) {
    const int32_t width = cell->CellWidth(), height = cell->CellHeight();
    cell->m_width = height;
    cell->m_height = width;
    cell->m_widthFixed = cell->m_heightFixed = true;
    std::swap(cell->m_rowIndex, cell->m_colIndex);
    std::swap(cell->m_rowSpan, cell->m_colSpan);
    SwapBorders(*cell, kTop, kLeftSide);
    SwapBorders(*cell, kBottom, kRightSide);
    cell->SetModified(true);
  }
  std::swap(m_rows, m_cols);
}

bool zqTable::ReorderTable(uint32_t oldRowCount) {
  std::vector<zqTableCell*> cells = CellsOf(*this);
  for (const zqTableCell* cell : cells)
    if (cell->m_rowIndex < 0 || cell->m_rowIndex >= static_cast<int64_t>(NumRows())) return false;

  std::vector<zqTableRow*> rows = RowsOf(*this);
  while (rows.size() < NumRows()) {
    auto row = std::make_unique<zqTableRow>();
    if (!Append(row.get())) return false;
    rows.push_back(row.release());
  }
  std::stable_sort(cells.begin(), cells.end(), [](const zqTableCell* a, const zqTableCell* b) {
    return a->m_rowIndex != b->m_rowIndex ? a->m_rowIndex < b->m_rowIndex : a->m_colIndex < b->m_colIndex;
  });
  zqTableCell* last = nullptr;
  for (zqTableCell* cell : cells) {
    const bool follows = last && last->m_rowIndex == cell->m_rowIndex;
    if (!(follows ? last->InsertAfter(cell) : rows[static_cast<size_t>(cell->m_rowIndex)]->Prepend(cell)))
      return false;
    last = cell;
  }
  // Besides its cells a row may hold loose content, which outlives it.
  while (NumRows() > 0 && NumRows() < oldRowCount && rows.size() > NumRows()) {
    zqTableRow* row = rows.back();
    rows.pop_back();
    if (!MoveKids(*row, *rows.back()) || !Delete(row, false)) return false;
  }
  for (zqTableRow* row : rows) row->CalculateBounds(false, zqDefaultShift);
  return true;
}

// --- Joining

bool zqTable::CombineVert(zqTable& other) {
  const auto rows = static_cast<int32_t>(m_rows.Count());
  if (&other == this || !JoinAxis(m_rows, other.m_rows)) return false;
  for (zqTableCell* cell : CellsOf(other)) cell->m_rowIndex += rows;
  if (!MoveKids(other, *this)) return false;
  m_regular = m_regular && other.m_regular;
  if (m_cols.Count() == other.m_cols.Count()) m_cols = other.m_cols;
  return Delete(&other, false);
}

bool zqTable::CombineHorz(zqTable& other) {
  const std::vector<zqTableRow*> rows = RowsOf(*this), otherRows = RowsOf(other);
  if (&other == this || rows.size() != otherRows.size() || !JoinAxis(m_cols, other.m_cols)) return false;
  for (size_t i = 0; i < rows.size(); ++i)
    if (!MoveKids(*otherRows[i], *rows[i]) || !Delete(otherRows[i], false)) return false;
  if (!MoveKids(other, *this)) return false;  // a caption below its rows
  m_regular = m_regular && other.m_regular;
  uint32_t numRows, numCols;
  PlaceCells(*this, numRows, numCols);
  return Delete(&other, false);
}

bool zqTable::JoinWithRowsAbove(std::span<zqTableRow* const> rows) {
  uint32_t rowCount, colCount;
  PlaceCells(*this, rowCount, colCount);
  std::map<std::pair<int64_t, int64_t>, zqTableCell*> byEnd;  // the row behind each, and its first column
  for (zqTableCell* cell : CellsOf(*this)) byEnd[{EndRow(*cell), cell->m_colIndex}] = cell;
  // From the last one up, so that the numbers of the others stay right.
  for (auto at = rows.rbegin(); at != rows.rend(); ++at) {
    zqTableRow* const row = *at;
    std::vector<std::pair<zqTableCell*, zqTableCell*>> pairs;
    uint32_t number = 0;
    bool fits = true;
    for (zqTableCell* cell : CellsOf(*row)) {
      number = static_cast<uint32_t>(cell->m_rowIndex);
      const auto next = byEnd.upper_bound({number, cell->m_colIndex});
      zqTableCell* const above = next != byEnd.begin() ? std::prev(next)->second : cell;
      fits &= above->m_rowIndex < cell->m_rowIndex && EndRow(*above) == number &&
              EndCol(*above) > cell->m_colIndex;
      pairs.emplace_back(cell, above);
    }
    if (!fits || pairs.empty()) continue;
    for (const auto& [cell, above] : pairs) {
      above->m_rowSpan = static_cast<int32_t>(RowSpan(*above) + RowSpan(*cell) - 1);
      above->SetModified(true);
      if (!MoveKids(*cell, *above) || !Delete(cell, false)) return false;
    }
    m_rows.Remove(number);
    // Besides its cells a row may hold loose content, which outlives it.
    if (!MoveKids(*row, *pairs.back().second) || !Delete(row, false)) return false;
  }
  PlaceCells(*this, rowCount, colCount);
  return true;
}
