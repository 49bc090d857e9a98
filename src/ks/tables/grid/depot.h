#pragma once
#include <cstdint>
#include <list>
#include <utility>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/tables/grid/knots.h"

class zqList;
class zqTblPrototype;

/// The number of no table, and where the sides of a rectangle start that is to enclose others.
inline constexpr int32_t L_M_4 = 0x1FFFFFFF;

inline zqRect zqEnclosesNothing() { return {L_M_4, -L_M_4, L_M_4, -L_M_4}; }

/// Lines of one direction by their places in a depot's array, both ends included.
struct zqLineRange {
  int32_t first = 0;
  int32_t last = -1;

  bool IsEmpty() const { return first > last; }
  bool Has(int32_t line) const { return first <= line && line <= last; }
};

/// How a side of a table is drawn.
enum zqEdgeState : int32_t {
  zqEdgeOpen = -1,   ///< the outermost line does not lie at the edge
  zqEdgePartly = 0,  ///< it lies there, but is too short
  zqEdgeClosed = 1,
};

/// The measures of a component: of lines that hang together by their knots, and so may be a table.
struct zqTblComponent {
  /// The lines of one direction.
  struct Lines : zqLineRange {
    std::vector<int32_t> knotted;  ///< those that have a knot of it; others may lie in the range too
    // The sides of the table along the first and the last line.
    zqEdgeState firstEdge = zqEdgeOpen;
    zqEdgeState lastEdge = zqEdgeOpen;

    int32_t OpenEdges() const { return (firstEdge == zqEdgeOpen) + (lastEdge == zqEdgeOpen); }
    bool IsClosed() const { return firstEdge == zqEdgeClosed && lastEdge == zqEdgeClosed; }
  };

  const Lines& Of(zqLineAxis axis) const { return axis.horizontal ? horz : vert; }
  Lines& Of(zqLineAxis axis) { return axis.horizontal ? horz : vert; }
  bool IsEmpty() const { return horz.IsEmpty() || vert.IsEmpty(); }
  bool IsClosed() const { return horz.IsClosed() && vert.IsClosed(); }

  int32_t number = 0;
  Lines horz, vert;
  zqRect outer;  ///< around all its lines
};

/// The store in which ruled tables are found.
///
/// It is given beams, and copies those that can be lines of a table into two sorted arrays, in which double
/// rules and the pieces of a broken line are one. Where lines meet there are knots, and lines that hang
/// together by knots are a component. The table baker's depot holds the lines of a page and sorts out the
/// components that are no tables; each of the others goes into a prototype, whose own depot takes all its
/// lines as one table.
///
/// What is done to a beam of the arrays does not reach the list, and is gone when the list is unpacked again.
class zqTblDepot {
 public:
  /// Parallel lines so many units apart are one double rule, however thin they are.
  static constexpr int32_t kLeastRuleGap = 8;

  /// Drops all beams and settings.
  void Clear() { *this = zqTblDepot(); }
  void ReleaseBeamArrays();

  // --- The list

  /// Horizontal when it is wider than high, else vertical.
  zqBeam& AddBeam(const zqRect& rect, uint16_t weight, int32_t type);
  /// With keepSource the copy remembers the beam, which must then outlive it.
  zqBeam& AddBeam(zqBeam& beam, bool keepSource);
  // Of the first usable beam with exactly this rectangle; false when there is none.
  bool DeleteBeam(const zqRect& rect);
  bool ResetBeam(const zqRect& old, const zqRect& rect);
  /// For the merging of cells: cuts what lies in rect out of the beams of one direction. Pieces not longer
  /// than minLength go as well.
  void SubtractRect(bool horizontal, const zqRect& rect, int32_t minLength);

  // --- Arrays and knots

  /// Fills the arrays from the list and finds the knots. Lines thicker than maxWidth, if that is above 0, are
  /// left out; parallel ones up to minGap apart are one. Without a tolerance knots are found with intersTol.
  void MakeLineRelations(int32_t maxWidth = 0, int32_t minGap = kLeastRuleGap, int32_t tolerance = 0);
  /// Sorts the arrays again, without the beams that were dropped, and finds the knots anew.
  void CalcIntersectMatrix(int32_t tolerance = 0);
  bool HasMatrix() const { return m_hasMatrix; }

  const std::vector<zqBeam>& Lines(zqLineAxis axis) const { return axis.horizontal ? horzBeams : vertBeams; }
  std::vector<zqBeam>& Lines(zqLineAxis axis) { return axis.horizontal ? horzBeams : vertBeams; }
  /// The code of the knot of a horizontal and a vertical line.
  int32_t GetInters(int32_t horz, int32_t vert) const { return knots.Code(zqHorzLines, horz, vert); }

  // --- Components

  /// Numbers them from the top of the page down.
  void MarkTablesComponents();
  /// Empty for a component that does not exist or was removed. The one table of a prototype has all lines in
  /// its ranges, and the area as its rectangle.
  zqTblComponent FindTableParams(int32_t n) const;
  /// The rectangle inside the border lines.
  zqRect InnerRect(const zqTblComponent& component) const;
  /// How many rows and columns lie between its lines; at least 1 of each.
  std::pair<int32_t, int32_t> ComponentRowsAndCols(const zqTblComponent& component) const;
  /// The others keep their numbers.
  void RemoveTable(const zqTblComponent& component);
  /// Whether the sides have corners at their ends, and only knots between that point into the table. Outputs
  /// may be null.
  bool ValidateEdges(int32_t n, bool* top, bool* bottom, bool* left, bool* right) const;
  /// The test of the inner knots may repair some of them.
  bool IsValid(int32_t n, bool checkInternal, bool checkEdges, bool* internalOk = nullptr,
               bool* edgesOk = nullptr);
  /// Whether the corners inside are so few that they can be mended. A table has none, a drawing has many.
  bool CornersAreSlips(const zqTblComponent& component) const;
  /// Whether an inner line starts and ends where a line of a table can. If not, failedAt is the crossing
  /// line.
  bool LineAlternationsAreValid(const zqTblComponent& component, zqLineAxis axis, int32_t line,
                                int32_t* failedAt = nullptr) const;

  /// Leaves the components that are tables. Closed boxes go to frames, as zqComplex, and tables that are
  /// small or faulty to tables, as zqTblPrototype; both may be null.
  void MakeAllComponents(zqList* frames, zqList* tables, int32_t maxWidth);
  /// Builds the prototype from a component; nothing happens when there is none of that number.
  int16_t ExtractNthTableComponent(int32_t n, zqTblPrototype& prototype) const;
  /// Appends the lines of a component, each from the knot where it starts to that where it ends, as owned
  /// beams.
  void StoreTableBeams(int32_t n, zqList& out) const;

  // --- One table

  /// Takes all beams as one table that covers at least the rectangle, and closes its open sides. Refused
  /// without beams.
  int16_t ForceOneTable(const zqRect* rect);
  /// Disables the inner lines that meet no other, and counts them.
  int32_t IsolatedInternalLines(int32_t n, bool horizontal, bool deleteFromList);

  zqRect area;            ///< tables must lie in it; the one table fills it
  bool oneTable = false;  ///< every knot belongs to component 0
  int32_t compCount = 0;
  int32_t minTableSize = 32;  ///< a component below this is small
  int32_t intersTol = 16;     ///< lines that miss each other by so much still meet
  int32_t minRows = 3;        ///< a component with fewer rows and fewer columns is short
  int32_t minCols = 3;

  std::list<zqBeam> beams;
  // Sorted across the page; beams that lie on one line have the same group.
  std::vector<zqBeam> horzBeams;
  std::vector<zqBeam> vertBeams;
  zqKnotMatrix knots;

 private:
  struct Members {
    std::vector<int32_t> lines[2];  ///< vertical, horizontal
  };

  std::list<zqBeam>::iterator FindBeam(const zqRect& rect);
  void UnpackBeams(int32_t minGap, int32_t tolerance, int32_t maxWidth);
  void AreEdgesClosed(zqTblComponent& component) const;
  void CloseTableEdges();
  bool InternalIntersectionsAreValid(const zqTblComponent& component);
  /// Drops the lines that only touch a table from outside; answers whether there were any.
  bool FixIsolatedTIntersections();

  bool m_hasMatrix = false;
  std::vector<Members> m_members;  ///< by component, as they were when it was numbered
};

/// Whether a beam can be a line of a table: it is usable, and no decoration of text.
bool CanRuleTable(const zqBeam& beam);
/// Makes a beam horizontal when it is wider than high, else vertical.
void DirectByShape(zqBeam& beam);
/// Appends the ring between two rectangles to a list, as an owned zqComplex; nothing unless there is a ring.
int16_t MoveFrameToFrameList(const zqRect& outer, const zqRect& inner, zqList& frames);
