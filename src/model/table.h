#pragma once
#include <cstdint>
#include <span>

#include "model/diagram.h"
#include "model/grid_coords.h"

class zqTableRow;

/// A table: rows of cells, and the grid on which they lie.
///
/// The table finders build one from ruled lines or from white space, as rows with cells in them. The
/// operations below then number the cells, measure the grid, tell header cells from data, and join a table
/// with its continuation.
class zqTable : public zqDiagram, public zqTableGrid {
 public:
  explicit zqTable(const char* tag = "Table", bool created = true);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "Table"; }
  /// Knows "regular", "irregular", "whitespace" and "lined" as well.
  bool HasAspect(const char* name) override;
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqAnyLeaf | zqTypeContainer | zqTypeTableRow | zqTypeTableCell |
                        zqTypeArtifact)) != 0;
  }

  // Lines around the table, by the four sides of the page, and between its cells.
  zqLineStyle LineStyle(int32_t shift) const { return static_cast<zqLineStyle>(m_lineStyles >> shift & 0xF); }
  void SetLineStyle(int32_t shift, zqLineStyle style);  ///< ignores what is no style
  zqLineStyle BorderStyle(zqDirection side) const;      ///< -1 for no such side
  void SetBorderStyle(zqDirection side, zqLineStyle style);
  zqLineStyle SeparatorStyle(bool horizontal) const { return LineStyle(horizontal ? 16 : 20); }
  void SetSeparatorStyle(bool horizontal, zqLineStyle style) { SetLineStyle(horizontal ? 16 : 20, style); }
  /// Whether rows (horizontal) or columns are told apart by white space alone.
  bool IsWhiteSpace(bool horizontal, bool useMarks) const;

  /// Marks the table as regular when every cell covers one row and one column.
  void CalculateRegular();
  /// Numbers the cells on the grid and counts rows and columns. False when they leave holes.
  bool SetCellIndices();
  /// The borders of the grid from the sizes of the cells, and the cells moved onto them.
  bool SetCellBounds();
  /// Tells header cells from data cells. In a form, the cells without fields are the headers.
  void CalculateCellTypes(bool headerTopRow, bool headerLeftColumn, bool dataElsewhere);
  /// Line styles from the borders of the cells.
  void CalculateBorderInfo();

  /// The directions in which all kids of a kind follow each other on the page: 1 down, 2 up, 4 right, 8 left.
  static void GetSubOrder(zqCSO* parent, zqCSOType type, uint32_t& directions);
  /// Passes out the writing modes that agree with the places of rows and cells; modes has room for two.
  bool GetOrder(int32_t& count, zqWritingMode* modes);
  static bool GetOrder(zqWritingMode mode, bool& rowsHorizontal, bool& rowsForward, bool& cellsForward);
  /// Rearranges a table read in one writing mode into another.
  bool Translate(zqWritingMode from, zqWritingMode to);
  void ReverseRows();
  void ReverseColumns();
  void SwapRowsAndColumns();
  /// Moves the cells into the rows that their numbers say.
  bool ReorderTable(uint32_t oldRowCount);
  // Join another table below, or beside, this one, and delete it. Below each other the last one tells where
  // the columns are.
  bool CombineVert(zqTable& other);
  bool CombineHorz(zqTable& other);
  /// Puts what the cells of each of these rows hold into those above them, and deletes the row. One stays
  /// where a cell has none above it.
  bool JoinWithRowsAbove(std::span<zqTableRow* const> rows);

  bool m_regular = true;
  // Set when the table is complete on that side, so that nothing on a neighbouring page continues it.
  bool m_noVertJoin = false;
  bool m_noHorzJoin = false;
  bool m_gridKnown = false;  ///< its finder has ruled all rows and columns; none is to be read from the text
  bool m_goesOn = false;           ///< with the rows of the table that ends the page before
  bool m_whiteSpaceKnown = false;  ///< the next two say how rows and columns are told apart
  bool m_horzWhiteSpace = false;
  bool m_vertWhiteSpace = false;
  uint32_t m_lineStyles = 0;  ///< four bits each: top, bottom, left, right, between rows, between columns
};
