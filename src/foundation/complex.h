#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/rect.h"
#include "foundation/rectstore.h"
#include "foundation/status.h"

class OneDSet;

/// An area of a page with rectilinear borders: the shape of a region, a column, the white space of a table
/// cell. It is kept as rectangles that share no cell, in their order (top, left, bottom, right).
///
/// One area can be cut into rectangles in many ways. The canonical form is the one that counts: every row of
/// cells is cut into its longest runs, and equal runs on top of each other make one rectangle. Update brings
/// the area into that form; so does GetNumberOfEntries, which walks by number start with. The single steps of
/// union and difference leave other cuts behind.
///
/// An area can be split into its connected parts (RemoveDisconnectedComplex). Parts that nobody has taken yet
/// still belong to it, and every question about the whole area joins them again.
///
/// Operations that answer a status give zqStatusCancelled when the abort callback asked for it; the area then
/// holds part of the result.
class zqComplex {
 public:
  zqComplex() = default;
  zqComplex(const zqComplex& other) { Set(other); }
  zqComplex(zqComplex&& other) noexcept { *this = std::move(other); }
  zqComplex& operator=(zqComplex&& other) noexcept;
  zqComplex& operator=(const zqComplex& other) {
    Set(other);
    return *this;
  }
  zqComplex& operator=(const zqRect& r) {
    Set(r);
    return *this;
  }

  int16_t Set(const zqComplex& other);
  int16_t Set(const zqRect& r);
  int16_t DeleteAllBlocks();

  // Walking. A pointer or iterator is good until the area changes.
  bool IsEmpty() const;
  /// The number of rectangles in canonical form.
  int32_t GetNumberOfEntries() const;
  /// The n-th rectangle as it stands, null when there is none.
  const zqRect* GetEntry(int32_t n) const { return n < 0 ? nullptr : Rects().At(static_cast<uint32_t>(n)); }
  const zqRect* begin() const { return Rects().begin(); }
  const zqRect* end() const { return Rects().end(); }
  /// Calls visit with each rectangle that overlaps area, in order, until it answers false.
  template <class Visit>
  bool ForEachIn(const zqRect& area, Visit visit) const {
    return Rects().ForEachIn(area, visit);
  }

  /// All sides unset when empty.
  const zqRect& BoundRect() const;
  uint64_t BoundArea() const { return CellsOf(BoundRect()); }
  /// The sum of the rectangles' areas; rectangles added without a check count in full until Update.
  uint64_t Area() const { return m_area; }

  /// Joins split-off parts and brings the area into canonical form.
  int16_t Update() const;

  // Union, difference, intersection, symmetric difference.
  int16_t operator+=(const zqRect& r);
  int16_t operator+=(const zqComplex& other);
  int16_t operator-=(const zqRect& r);
  int16_t operator-=(const zqComplex& other);
  /// Unset sides of r count as the numbers they are.
  int16_t operator&=(const zqRect& r);
  int16_t operator&=(const zqComplex& other);
  int16_t operator^=(const zqRect& r);
  int16_t operator^=(const zqComplex& other);

  /// A copy of the part inside r.
  zqComplex Inside(const zqRect& r) const;

  /// Adds a rectangle without looking whether it overlaps others; Update sorts that out.
  int16_t FastAdd(const zqRect& r);
  int16_t FastAdd(int32_t top, int32_t bottom, int32_t left, int32_t right) {
    return FastAdd(zqRect(top, bottom, left, right));
  }
  int16_t FastCopy(zqComplex& target) const;
  /// Shares out copies of the rectangles by whether they overlap other. False, with the outputs untouched,
  /// when either area is empty; else whether any overlaps.
  bool SeparateIndependentBlocks(const zqComplex& other, zqComplex& dependent, zqComplex& independent) const;
  /// Cuts the area anew, by uniting its rectangles one by one.
  int16_t Renew();
  /// Coarsens to a grid of 2^shift units.
  int16_t Reduce(int16_t shift);

  // Inclusive mode: right and bottom name the last covered column and row, in the rectangles and in those
  // that are passed in. Differences and intersections with a rectangle refuse it.
  void IncludeRgtBot() const;
  void ExcludeRgtBot() const;

  // Overlap and containment. A percentage of 0 asks for any overlap; the share passed out is that of the
  // argument.
  bool operator&(const zqRect& r) const;
  bool operator&(const zqComplex& other) const;
  uint64_t OverlapArea(const zqRect& r) const;
  uint64_t OverlapArea(const zqComplex& other) const;
  bool Contains(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr) const;
  bool Contains(const zqComplex& other, int32_t percent, int32_t* outPercent = nullptr) const;
  /// Here the share is that of this area.
  bool IsContainedBy(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr) const;
  /// The share of r that the bounding box of the parts inside r takes.
  int32_t GetPercentBoxOverlap(const zqRect& r) const;
  /// Strictly inside the bounding box.
  bool EnclosedWithin(const zqRect& r) const;
  bool EnclosedWithin(const zqComplex& other) const { return EnclosedWithin(other.BoundRect()); }
  /// r holds the area, and a rectangle reaches one of its sides.
  bool TouchesInside(const zqRect& r) const;
  /// The two touch without overlapping; corners says whether a common corner is enough.
  bool Adjacent(const zqRect& r, bool corners) const;
  bool Adjacent(const zqComplex& other, bool corners) const;
  bool IsPointIn(const zqPoint& p) const;
  /// The same rectangles, cut the same way.
  static bool EqualComplexes(const zqComplex& a, const zqComplex& b);

  // Sections: what a line across the area meets. Both ends of a rectangle count as met.
  int32_t NumHorizontalSections(int32_t y) const;
  int32_t NumVerticalSections(int32_t x) const;
  bool NthHorizontalSection(int32_t y, int32_t n, zqSegm& s) const;
  bool NthVerticalSection(int32_t x, int32_t n, zqSegm& s) const;
  /// From the first to the last cell met.
  bool HorizontalSection(int32_t y, zqSegm& s) const;
  bool VerticalSection(int32_t x, zqSegm& s) const;

  // Connected parts; diagonal says whether a common corner connects.
  int32_t NumberConnectedComplexs(bool diagonal) const;
  bool IsConnected(bool diagonal) const { return NumberConnectedComplexs(diagonal) < 2; }
  /// Keeps the part with the first rectangle; the others wait to be taken.
  int16_t SplitDisconnectedComplexs(bool diagonal);
  /// Takes the next part but the first, splitting when that has not been done; null when none is left.
  std::unique_ptr<zqComplex> RemoveDisconnectedComplex(bool diagonal);
  /// Fills the holes. zqStatusRefused when the bounding box has no gap at all.
  int16_t Fill(bool diagonal);

  // Shape operations.
  bool IsHorizontallyConvex() const;
  bool IsVerticallyConvex() const;
  /// Swaps rows and columns.
  int16_t Rotate90(zqComplex& out) const;
  /// A stack of bands that covers the area without a gap between left and right.
  int16_t HorizontallyConvexClosure(zqComplex& out) const;
  int16_t HorizontallyConvexClosure();
  int16_t VerticallyConvexClosure(zqComplex& out) const;
  int16_t VerticallyConvexClosure();
  /// Adds to out every cell of a dx by dy grid that the area touches.
  int16_t BuildExpanded(zqComplex& out, int32_t dx, int32_t dy) const;
  int16_t Expand(int32_t dx, int32_t dy);
  /// Fills notches smaller than about dx by dy.
  int16_t Smooth(int32_t dx, int32_t dy);
  /// Removes the grid cells that keep rejects; every cell of the bounding box is offered, covered or not.
  int16_t AndWithCells(int32_t cellWidth, int32_t cellHeight, const std::function<bool(const zqRect&)>& keep);
  /// Multiplies or divides the coordinates; rectangles that become empty are dropped.
  int16_t ChangeScale(int32_t xFactor, int32_t yFactor, bool multiply);
  int16_t CopyScaled(int32_t factor, bool multiply, std::unique_ptr<zqComplex>& out) const;
  int16_t CopyScaled(double xScale, double yScale, std::unique_ptr<zqComplex>& out) const;

  /// Long operations of every area ask this now and then whether to stop.
  static void SetAbortCallback(bool (*callback)(void*), void* data);
  static bool CheckAbort();

 private:
  friend int16_t CrossSectComplex(const zqComplex& c, bool horizontal, int32_t v, OneDSet& set);
  class HalfOpen;

  const zqRectStore& Rects() const {
    if (m_settleLater) Update();
    return m_rects;
  }
  void JoinParts() const {
    if (!m_parts.empty()) Update();
  }
  int16_t Canonize() const;
  uint64_t CellsOf(const zqRect& r) const;
  zqRect ToHalfOpen(const zqRect& r) const;
  void Put(const zqRect& r) const;
  void Take(const zqRect& r);
  int16_t Unite(const zqRect& r);
  void Subtract(const zqRect& r);
  int16_t UniteSeparated(const zqComplex& other);
  void Replace(std::vector<zqRect> sorted) const;
  std::vector<int32_t> PartNumbers(bool diagonal, int32_t& parts) const;
  template <class Scale>
  int16_t CopyWith(Scale scale, zqComplex& out) const;

  // Joining parts and cutting anew change how the area is written down, not the area.
  mutable zqRectStore m_rects;
  mutable zqRect m_bound;
  mutable uint64_t m_area = 0;
  mutable std::vector<std::unique_ptr<zqComplex>> m_parts;  ///< split-off parts that wait to be taken
  mutable bool m_inclusive = false;
  mutable bool m_canonical = true;
  mutable bool m_overlapping = false;  ///< rectangles may share cells
  mutable bool m_settleLater = false;  ///< large unions leave the canonical form to the first who looks
  mutable bool m_boundsValid = true;
  mutable bool m_split = false;  ///< has been divided since it last changed
};

/// Collects what the line at v meets, as segments along the line.
int16_t CrossSectComplex(const zqComplex& c, bool horizontal, int32_t v, OneDSet& set);
