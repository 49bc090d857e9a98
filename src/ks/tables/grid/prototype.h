#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/onedset.h"
#include "foundation/subclass.h"
#include "ks/tables/grid/depot.h"

class zqHistogram;
class zqList;

/// A cell of a grid.
struct zqGridCell {
  int32_t row, col, rowSpan, colSpan;
  zqRect outer, inner;  ///< with the border lines, and without them
};

/// A table prototype: the ruling lines of one table, and the grid of rows, columns and cells that they make.
///
/// "Find Frames" makes one of every group of lines that may be a table, rates it, and leaves it to region
/// finding in "HighConfTablesList" or "LowConfTablesList". Who needs the grid of a table later makes a new
/// one over its rectangle, loads the page's beams, builds the grid and, if that is not valid, repairs it.
///
/// A grid line is all beams that overlap across their direction, so also the pieces of a broken line. Row n
/// lies between the horizontal grid lines n and n + 1. No cell is stored: each is read from the knots when it
/// is asked for. After a change to the beams the old grid answers until RecalculateTable.
class zqTblPrototype : public zqSubClass {
 public:
  zqTblPrototype() { depot.oneTable = true; }
  explicit zqTblPrototype(const zqRect& rect) : zqTblPrototype() { depot.area = outerRect = rect; }

  /// Drops beams and grid, and the depot's settings. Rectangles and confidences stay.
  void Clear();

  // --- Beams

  zqBeam& AddBeam(const zqRect& rect, uint16_t weight, int32_t type);
  zqBeam& AddBeam(zqBeam& beam, bool keepSource) { return depot.AddBeam(beam, keepSource); }
  bool DeleteBeam(const zqRect& rect) { return depot.DeleteBeam(rect); }
  bool ResetBeam(const zqRect& old, const zqRect& rect) { return depot.ResetBeam(old, rect); }
  /// Copies the beams of a page's list (or null) that lie in the table, cut to it, and a line for each of its
  /// sides; counts both directions. With ownBeamsFirst drawn lines are left out where a table finder has put
  /// its own. Builds no grid. The counts are 0 for a rectangle that has no room between its sides.
  void LoadBeamsIntoTable(const zqList* beams, int32_t* horzCount, int32_t* vertCount, bool ownBeamsFirst);

  // For other callers.
  void SetIntersectionTolerance(int32_t tolerance) { depot.intersTol = tolerance > 8 ? tolerance : 8; }
  void SetMinNumbOfRows(int32_t n) { depot.minRows = n; }
  void SetMinNumbOfColumns(int32_t n) { depot.minCols = n; }

  // --- The grid, as it lies on the page

  /// Builds it from the beams, over at least the area if one is given. Refused without beams.
  int16_t MakeTableFromBeamList(const zqRect* area);
  /// The same for a prototype that has a grid already: that is dropped first.
  int16_t RecalculateTable(const zqRect* area);
  int32_t GetNumbOfRows() const { return depot.HasMatrix() ? horzLineCount - 1 : 0; }
  int32_t GetNumbOfCols() const { return depot.HasMatrix() ? vertLineCount - 1 : 0; }
  int32_t GetNumbOfCells() const;
  /// Wherever an outer and an inner rectangle are passed out, either may be null.
  void GetTableRect(zqRect* outer, zqRect* inner) const;
  const OneDSet& GridLines(zqLineAxis axis) const { return axis.horizontal ? horzLines : vertLines; }
  /// The beams of a grid line, by their places in the depot's array.
  zqLineRange GetBeamsForAProj(bool horizontal, int32_t line) const;
  /// Row or column n; nothing is written when there is none.
  void GetTableSlice(int32_t n, bool row, zqRect* outer, zqRect* inner) const;

  /// Inner lines that meet no other are deleted first; the grid is then built again, which undoes repairs.
  bool IsValid(bool checkInternal, bool checkEdges, bool* internalOk = nullptr, bool* edgesOk = nullptr);
  bool ValidateEdges(bool* top, bool* bottom, bool* left, bool* right) const;
  /// Whether a grid line lies at the position or, inside the table, near it.
  bool BeamExistsInTable(bool vertical, int32_t position, const int32_t* tolerance) const;
  /// Appends the ring of its border lines to a list of frames, if there is room inside them.
  int16_t CopyAsFrame(zqList& frames) const;

  // --- Cells, as they are read. The rotation of the text is 0, 90, 180 or 270 degrees counter-clockwise. At
  // 90 and 270 the rows that are read are the grid's columns.

  void MapRealCellIntoPrototype(int32_t row, int32_t col, int32_t rotation, int32_t* gridRow,
                                int32_t* gridCol) const;
  /// False where no cell starts. Every output may be null.
  bool GetCell(int32_t row, int32_t col, int32_t* rowSpan, int32_t* colSpan, zqRect* outer, zqRect* inner,
               int32_t rotation) const;
  /// All of them, row by row.
  std::vector<zqGridCell> Cells(int32_t rotation = 0) const;
  void GetRowRect(int32_t row, zqRect* outer, zqRect* inner, int32_t rotation) const;
  void GetColRect(int32_t col, zqRect* outer, zqRect* inner, int32_t rotation) const;
  /// False when a cell has no extent.
  bool GetMaxSpans(int32_t* maxRowSpan, int32_t* maxColSpan) const;
  /// Whether the cells together are as large as the grid.
  bool SpanSumIsCorrect() const;

  // --- Changing the grid

  // For other callers. The first three cut the beams inside a block of more + 1 rows or columns; a block that
  // leaves the grid is ignored.
  void MergeRows(int32_t row, int32_t more);
  void MergeCols(int32_t col, int32_t more);
  void MergeCells(int32_t row, int32_t col, int32_t moreRows, int32_t moreCols);
  /// Joins grid lines that are at most mergeSize apart, in their set alone; answers whether there were any.
  bool MergeParallelProjs(bool horizontal);

  /// Leads inner lines that end in the open on to the next line, or cuts them back to the last one, and
  /// answers whether the grid is valid then. Only knots change. textRows, if given, counts the text at each
  /// height.
  bool RepairBeams(int32_t rotation, const zqHistogram* textRows);
  /// Where two inner lines end in each other's corner, the cell around it has the shape of an L. Leads one of
  /// them on to the next line, the shorter way, and answers whether the grid is valid then. Only knots
  /// change.
  bool CloseCorners();

  zqTblDepot depot;
  int32_t mergeSize = -1;  ///< 0 never merges; below that: the thickest line
  bool gridBuilt = false;
  uint16_t confidence = 100;    ///< that it is a table, 0 to 100
  uint16_t formConfidence = 0;  ///< that it is a form
  bool hasFewLines = false;     ///< two and a third that crosses them, which may be anything
  zqRect outerRect;             ///< with the border lines
  zqRect innerRect;             ///< without them
  int32_t vertLineCount = 0;
  int32_t horzLineCount = 0;
  OneDSet horzLines;  ///< the grid lines, from the top down
  OneDSet vertLines;  ///< from left to right

 private:
  void ReattachBeamsToProjs(zqLineAxis axis);
};

/// Appends a prototype to a list, which owns it then.
void StoreTablePrototypeInList(std::unique_ptr<zqTblPrototype> prototype, zqList& list);
/// The prototypes of such a list; none for null.
std::vector<zqTblPrototype*> TablePrototypesIn(const zqList* list);
