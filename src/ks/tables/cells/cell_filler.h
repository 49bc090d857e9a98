#pragma once
#include <vector>

#include "foundation/placed.h"

class zqCSO;
class zqTable;
class zqTableCell;

/// Deals what lies directly under a table out to its new cells. It lives while one table gets its cells;
/// nobody else moves the table's content meanwhile. Both steps answer false when the tree refuses a move.
class zqCellFiller {
 public:
  /// source is the name in which figures are made.
  zqCellFiller(zqTable& table, const char* source);

  /// Moves into the cell what lies in it or, with singleCell, touches it. A line of text that runs on into
  /// the next cell is cut. Drawings become a figure in a cell that holds nothing else, and else stay where
  /// they are.
  bool FillUpCell(zqTableCell& cell, bool singleCell);
  /// Moves the rest, drawings without text apart, into the cell that holds most of it, or else into the
  /// nearest.
  bool CatchFugitives();

 private:
  void Note(zqCSO& object);
  /// Whether the line, or what is left of it after a cut, belongs into the cell.
  bool FitText(zqCSO& text, const zqRect& cell);
  bool MakeFigure(const std::vector<zqCSO*>& drawings, zqTableCell& cell);

  zqTable& m_table;
  const char* m_source;
  zqPlaced<zqCSO*> m_content;      ///< also what has been moved
  std::vector<zqRect> m_rules[2];  ///< the drawn lines near the table: vertical, horizontal
};
