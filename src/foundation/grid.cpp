#include "foundation/grid.h"

#include <algorithm>
#include <type_traits>

#include "foundation/polygon.h"

namespace {

// More cells than this do not make anything quicker; they only come from absurd page sizes.
constexpr int64_t kMostCells = 1 << 24;

zqRect Piece(const zqRect& r, const zqRect& cell) {
  zqRect piece;
  zqRect::Intersection(r, cell, piece);
  return piece;
}

zqComplex Piece(const zqComplex& c, const zqRect& cell) { return c.Inside(cell); }

zqOutline Piece(const zqOutline& o, const zqRect& cell) {
  if (!zqOutline::allowPolygon) return zqOutline(o.GetComplex().Inside(cell));
  zqOutline piece(o);
  piece &= cell;
  return piece;
}

const zqRect& BoundOf(const zqRect& r) { return r; }
const zqRect& BoundOf(const zqComplex& c) { return c.BoundRect(); }
const zqRect& BoundOf(const zqOutline& o) { return o.GetRect(); }

}  // namespace

zqGrid::zqGrid(int32_t cellSize, const zqRect& area, uint32_t modes) : m_cellSize(cellSize), m_area(area) {
  if (m_cellSize > 0) {
    const auto cells = [this](int32_t extent) { return (extent - 1) / m_cellSize + 1; };
    while (int64_t{cells(area.Width())} * cells(area.Height()) > kMostCells) m_cellSize *= 2;
    m_columns = cells(area.Width());
    m_rows = cells(area.Height());
  }
  AddModes(modes);
}

void zqGrid::AddModes(uint32_t modes) {
  const auto cells = static_cast<size_t>(m_columns) * static_cast<size_t>(m_rows);
  if (modes & zqGridHist) m_hist.resize(cells);
  if (modes & zqGridRect) m_rectStore.resize(cells);
  if (modes & zqGridComplex) m_complexStore.resize(cells);
  if (modes & zqGridOutline) m_outlineStore.resize(cells);
}

void zqGrid::Reset(uint32_t modes) {
  if (modes & zqGridHist) std::fill(m_hist.begin(), m_hist.end(), 0);
  if (modes & zqGridRect)
    std::for_each(m_rectStore.begin(), m_rectStore.end(), [](zqComplex& c) { c.DeleteAllBlocks(); });
  if (modes & zqGridComplex) {
    std::for_each(m_complexStore.begin(), m_complexStore.end(), [](zqComplex& c) { c.DeleteAllBlocks(); });
  }
  if (modes & zqGridOutline)
    std::for_each(m_outlineStore.begin(), m_outlineStore.end(), [](zqOutline& o) { o.Clear(); });
}

bool zqGrid::Limits(const zqRect& r, int32_t& c0, int32_t& c1, int32_t& r0, int32_t& r1) const {
  zqRect common;
  if (!m_area.IsValid() || !r.IsValid() || !zqRect::Intersection(m_area, r, common)) return false;
  c0 = r0 = 0;
  c1 = m_columns - 1;
  r1 = m_rows - 1;
  if (m_cellSize <= 0) return true;
  const auto cell = [this](int64_t from, int64_t to) {
    return static_cast<int32_t>((to - from) / m_cellSize);
  };
  c0 = cell(m_area.left, common.left);
  r0 = cell(m_area.top, common.top);
  c1 = cell(m_area.left, int64_t{common.right} - 1);
  r1 = cell(m_area.top, int64_t{common.bottom} - 1);
  return true;
}

zqRect zqGrid::CellRect(int32_t c, int32_t r) const {
  if (m_cellSize <= 0) return m_area;
  const int64_t top = m_area.top + int64_t{r} * m_cellSize, left = m_area.left + int64_t{c} * m_cellSize;
  return {static_cast<int32_t>(top), static_cast<int32_t>(std::min<int64_t>(m_area.bottom, top + m_cellSize)),
          static_cast<int32_t>(left),
          static_cast<int32_t>(std::min<int64_t>(m_area.right, left + m_cellSize))};
}

template <class Visit>
bool zqGrid::ForEachCell(const zqRect& r, Visit visit) const {
  int32_t c0, c1, r0, r1;
  if (!Limits(r, c0, c1, r0, r1)) return false;
  for (int32_t row = r0; row <= r1; ++row) {
    for (int32_t column = c0; column <= c1; ++column) {
      if (!visit(static_cast<size_t>(Cell(column, row)), CellRect(column, row))) return false;
    }
  }
  return true;
}

int64_t zqGrid::Cell(int32_t c, int32_t r) const {
  return c < 0 || c >= m_columns || r < 0 || r >= m_rows ? -1 : int64_t{r} * m_columns + c;
}

void zqGrid::AddHist(const zqRect& r, int32_t v) {
  if (m_hist.empty()) return;
  ForEachCell(r, [&](size_t i, const zqRect&) {
    m_hist[i] = zqClampCoord(int64_t{m_hist[i]} + v);
    return true;
  });
}

void zqGrid::AddRect(const zqRect& r) {
  if (m_rectStore.empty()) return;
  ForEachCell(r, [&](size_t i, const zqRect& cell) {
    m_rectStore[i] += Piece(r, cell);
    return true;
  });
}

void zqGrid::AddComplex(const zqComplex& c) {
  if (m_complexStore.empty()) return;
  ForEachCell(c.BoundRect(), [&](size_t i, const zqRect& cell) {
    m_complexStore[i] += Piece(c, cell);
    return true;
  });
}

void zqGrid::AddOutline(const zqOutline& o) {
  if (m_outlineStore.empty()) return;
  bool polygons = true;
  ForEachCell(o.GetRect(), [&](size_t i, const zqRect& cell) {
    zqOutline& here = m_outlineStore[i];
    const zqOutline piece = Piece(o, cell);
    if (polygons)
      here += piece;
    else
      here.GetComplex() += piece.GetComplex();
    // A polygon that gets out of hand is dropped; what follows is kept as an area.
    if (zqOutline::allowPolygon && polygons &&
        (here.GetPolygon().Points() > 1024 || here.GetPolygon().SelfIntersections() > 0)) {
      here.GetPolygon().Clear();
      polygons = false;
    }
    return true;
  });
}

double zqGrid::GetHist(const zqRect& r, bool countCells) const {
  double sum = 0;
  if (m_hist.empty()) return sum;
  ForEachCell(r, [&](size_t i, const zqRect&) {
    sum += countCells && m_hist[i] > 0 ? 1 : m_hist[i];
    return true;
  });
  return sum;
}

int32_t zqGrid::GetHistSize(int32_t c, int32_t r) const {
  const int64_t cell = Cell(c, r);
  return cell < 0 || m_hist.empty() ? 0 : m_hist[static_cast<size_t>(cell)];
}
uint64_t zqGrid::GetRectArea(int32_t c, int32_t r) const {
  const int64_t cell = Cell(c, r);
  return cell < 0 || m_rectStore.empty() ? 0 : m_rectStore[static_cast<size_t>(cell)].Area();
}
uint64_t zqGrid::GetComplexArea(int32_t c, int32_t r) const {
  const int64_t cell = Cell(c, r);
  return cell < 0 || m_complexStore.empty() ? 0 : m_complexStore[static_cast<size_t>(cell)].Area();
}
uint64_t zqGrid::GetOutlineArea(int32_t c, int32_t r) const {
  const int64_t cell = Cell(c, r);
  return cell < 0 || m_outlineStore.empty() ? 0 : m_outlineStore[static_cast<size_t>(cell)].Area();
}

template <class Store, class Shape>
bool zqGrid::Overlaps(const std::vector<Store>& store, const Shape& s) const {
  bool overlaps = false;
  if (store.empty()) return false;
  ForEachCell(BoundOf(s), [&](size_t i, const zqRect& cell) {
    const auto piece = Piece(s, cell);
    if constexpr (std::is_same_v<Shape, zqOutline>)
      overlaps = piece & store[i];
    else
      overlaps = store[i] & piece;
    return !overlaps;
  });
  return overlaps;
}

template <class Store, class Shape>
bool zqGrid::Covers(const std::vector<Store>& store, const Shape& s) const {
  if (store.empty()) return false;
  return ForEachCell(BoundOf(s), [&](size_t i, const zqRect& cell) {
    const auto piece = Piece(s, cell);
    if constexpr (std::is_same_v<Shape, zqOutline> && std::is_same_v<Store, zqComplex>)
      return piece.IsContainedBy(store[i], 100);
    else
      return store[i].Contains(piece, 100);
  });
}

template bool zqGrid::Overlaps(const std::vector<zqComplex>&, const zqRect&) const;
template bool zqGrid::Overlaps(const std::vector<zqComplex>&, const zqComplex&) const;
template bool zqGrid::Overlaps(const std::vector<zqComplex>&, const zqOutline&) const;
template bool zqGrid::Overlaps(const std::vector<zqOutline>&, const zqRect&) const;
template bool zqGrid::Overlaps(const std::vector<zqOutline>&, const zqComplex&) const;
template bool zqGrid::Overlaps(const std::vector<zqOutline>&, const zqOutline&) const;
template bool zqGrid::Covers(const std::vector<zqComplex>&, const zqRect&) const;
template bool zqGrid::Covers(const std::vector<zqComplex>&, const zqComplex&) const;
template bool zqGrid::Covers(const std::vector<zqComplex>&, const zqOutline&) const;
template bool zqGrid::Covers(const std::vector<zqOutline>&, const zqRect&) const;
template bool zqGrid::Covers(const std::vector<zqOutline>&, const zqComplex&) const;
template bool zqGrid::Covers(const std::vector<zqOutline>&, const zqOutline&) const;
