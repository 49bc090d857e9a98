#pragma once
#include <cstdint>
#include <vector>

/// The borders of a table's rows, or of its columns: n rows have the borders 0 to n. Each is unset until it
/// is given a coordinate.
class zqGridCoords {
 public:
  /// A table from a damaged file may claim any number of rows; no real one comes near this.
  static constexpr uint32_t kMaxCount = 100'000;

  /// n rows, every border unset. False, and no rows, above the limit or without memory.
  bool SetCount(uint32_t n);
  /// Adds n rows. The outer border of the last old row is unset then, the others keep their coordinates.
  bool Grow(uint32_t n);
  uint32_t Count() const { return m_borders.empty() ? 0 : static_cast<uint32_t>(m_borders.size() - 1); }

  int32_t Coord(uint32_t i) const { return i < m_borders.size() ? m_borders[i].coord : 0; }
  bool IsSet(uint32_t i) const { return i < m_borders.size() && m_borders[i].set; }
  /// False beyond the last border.
  bool Set(uint32_t i, int32_t coord);
  void Clear(uint32_t i);
  /// Makes one row of the two that a border parts.
  void Remove(uint32_t i);
  void ClearAll();
  /// False for a grid without borders.
  bool AreAllSet() const;
  /// The last border becomes the first.
  void Reverse();

 private:
  struct Border {
    int32_t coord = 0;
    bool set = false;
  };
  std::vector<Border> m_borders;
};

/// The grid of a table, or of what is kept of it from page to page. Rows are measured from line to line,
/// columns along the line, in the table's writing direction.
class zqTableGrid {
 public:
  bool SetRowSpan(uint32_t n) { return m_rows.SetCount(n); }
  bool SetColSpan(uint32_t n) { return m_cols.SetCount(n); }
  uint32_t NumRows() const { return m_rows.Count(); }
  uint32_t NumCols() const { return m_cols.Count(); }

  int32_t RowCoord(uint32_t i) const { return m_rows.Coord(i); }
  int32_t ColCoord(uint32_t i) const { return m_cols.Coord(i); }
  bool IsRowCoordSet(uint32_t i) const { return m_rows.IsSet(i); }
  bool IsColCoordSet(uint32_t i) const { return m_cols.IsSet(i); }
  bool SetRowCoord(uint32_t i, int32_t value) { return m_rows.Set(i, value); }
  bool SetColCoord(uint32_t i, int32_t value) { return m_cols.Set(i, value); }
  void ClearRowCoord(uint32_t i) { m_rows.Clear(i); }
  void ClearColCoord(uint32_t i) { m_cols.Clear(i); }
  void ClearRowCoords() { m_rows.ClearAll(); }
  void ClearColCoords() { m_cols.ClearAll(); }
  bool AreAllCoordsSet() const { return m_rows.AreAllSet() && m_cols.AreAllSet(); }

  zqGridCoords m_rows;
  zqGridCoords m_cols;
};
