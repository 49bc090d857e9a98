#pragma once

#include <cstdint>
#include <vector>

#include "foundation/complex.h"
#include "foundation/outline.h"
#include "foundation/rect.h"

/// What a grid keeps for each cell.
enum zqGridMode : uint32_t {
  zqGridHist = 1,     ///< a counter
  zqGridRect = 2,     ///< the area of added rectangles
  zqGridComplex = 4,  ///< the area of added areas
  zqGridOutline = 8,  ///< the outline of added outlines
};

/// A page cut into square cells, each with the piece of every added shape that lies in it, so that a question
/// about a place looks at a few cells only.
///
/// Coverage asks every cell that the bounding rectangle of a shape reaches. An L-shaped outline that misses
/// one of them therefore never counts as covered.
class zqGrid {
 public:
  /// modes is a set of zqGridMode. A cell size below 1 makes the whole area one cell.
  zqGrid(int32_t cellSize, const zqRect& area, uint32_t modes);
  zqGrid(const zqGrid&) = delete;
  zqGrid& operator=(const zqGrid&) = delete;
  virtual ~zqGrid() = default;

  void AddModes(uint32_t modes);
  void Reset(uint32_t modes = 15);
  void ResetHist() { Reset(zqGridHist); }
  void ResetRect() { Reset(zqGridRect); }
  void ResetComplex() { Reset(zqGridComplex); }
  void ResetOutline() { Reset(zqGridOutline); }

  int32_t Columns() const { return m_columns; }
  int32_t Rows() const { return m_rows; }
  /// The cells that r reaches, first and last; false when it misses the area.
  bool Limits(const zqRect& r, int32_t& c0, int32_t& c1, int32_t& r0, int32_t& r1) const;

  void AddHist(const zqRect& r, int32_t v);
  void AddRect(const zqRect& r);
  void AddComplex(const zqComplex& c);
  void AddOutline(const zqOutline& o);

  /// The sum of the counters that r reaches, or the number of those above 0.
  double GetHist(const zqRect& r, bool countCells) const;
  // By column and row; 0 outside the grid and without the store.
  int32_t GetHistSize(int32_t c, int32_t r) const;
  uint64_t GetRectArea(int32_t c, int32_t r) const;
  uint64_t GetComplexArea(int32_t c, int32_t r) const;
  uint64_t GetOutlineArea(int32_t c, int32_t r) const;

  // Shape is zqRect, zqComplex or zqOutline.
  template <class Shape>
  bool CheckRectOverlap(const Shape& s) const {
    return Overlaps(m_rectStore, s);
  }
  template <class Shape>
  bool CheckComplexOverlap(const Shape& s) const {
    return Overlaps(m_complexStore, s);
  }
  template <class Shape>
  bool CheckOutlineOverlap(const Shape& s) const {
    return Overlaps(m_outlineStore, s);
  }
  template <class Shape>
  bool CheckRectCoverage(const Shape& s) const {
    return Covers(m_rectStore, s);
  }
  template <class Shape>
  bool CheckComplexCoverage(const Shape& s) const {
    return Covers(m_complexStore, s);
  }
  template <class Shape>
  bool CheckOutlineCoverage(const Shape& s) const {
    return Covers(m_outlineStore, s);
  }

 private:
  template <class Store, class Shape>
  bool Overlaps(const std::vector<Store>& store, const Shape& s) const;
  template <class Store, class Shape>
  bool Covers(const std::vector<Store>& store, const Shape& s) const;
  /// Calls visit with the number and the rectangle of each cell that r reaches, until it answers false.
  template <class Visit>
  bool ForEachCell(const zqRect& r, Visit visit) const;
  int64_t Cell(int32_t c, int32_t r) const;
  zqRect CellRect(int32_t c, int32_t r) const;

  int32_t m_cellSize;
  zqRect m_area;
  int32_t m_columns = 1;
  int32_t m_rows = 1;
  std::vector<int32_t> m_hist;
  std::vector<zqComplex> m_rectStore;
  std::vector<zqComplex> m_complexStore;
  std::vector<zqOutline> m_outlineStore;
};
