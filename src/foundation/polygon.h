#pragma once

#include <cstdint>
#include <cstdio>

#include "foundation/arrlist.h"
#include "foundation/planar.h"
#include "foundation/rect.h"

class zqComplex;

/// A corner of a polygon, with the number of its loop; a negative number belongs to no loop.
struct zqVertex : zqPoint {
  int32_t loop = 0;
  zqVertex() = default;
  zqVertex(const zqPoint& p, int32_t loop) : zqPoint(p), loop(loop) {}
};

/// A shape as closed loops of corners, kept loop after loop in one ring.
///
/// It starts as a boundary, a mere line. A polygon made from an area, or turned with MakeFill, is a filled
/// one; the two kinds do not combine. The canonical form has no doubled or idle corners, starts at the top
/// left corner and runs clockwise on the page; most questions bring the polygon into it.
///
/// Operations that build a shape leave the polygon as it was when they fail.
class zqPolygon : public ArrList<zqVertex> {
 public:
  explicit zqPolygon(int32_t step = 32) : ArrList(step) {}
  explicit zqPolygon(const zqPoint& p);
  zqPolygon(const zqPolygon& other) : ArrList(32) { Set(other); }
  zqPolygon& operator=(const zqPolygon& other) {
    Set(other);
    return *this;
  }

  void Clear();
  int16_t Set(const zqRect& r);
  /// An area in several parts gives an empty polygon.
  int16_t Set(const zqComplex& c);
  int16_t Set(const zqPolygon& other);

  int16_t Append(const zqPoint& p, int32_t loop);
  /// Appends the corners as a loop of their own.
  int16_t Append(const zqRect& r);
  /// Inserts a corner of the first loop behind the n-th, at the front for -1.
  int16_t AddVertex(int32_t n, const zqPoint& p);
  /// Declares a simple polygon of one loop a filled area.
  int16_t MakeFill();
  /// True when something changed.
  bool Canonize();

  bool IsEmpty() const { return Count() == 0; }
  int32_t Points() const { return Count(); }
  const zqRect& BoundRect() const { return m_bound; }
  void CalcBoundRect();
  int32_t PtInBoundRect(const zqPoint& p) const { return m_bound.WhereIsPoint(p); }

  // Corners and edges. An edge points into the polygon and is good until that changes.
  /// The k-th corner, counted round the ring in either direction.
  const zqVertex* Vertex(int32_t k) const { return GetElem(CircleNumber(k)); }
  int32_t CircleNumber(int32_t k) const;
  const zqVertex* GetVertexByInd(int32_t index) const { return Value(index); }
  void GetEdgeByInd(int32_t index, zqEdge& e) const;
  void GetEdge(int32_t k, zqEdge& e) const { GetEdgeByInd(IndexFromElemNmb(CircleNumber(k)), e); }
  // The neighbour in the same loop. A corner outside any loop leads on to the next corner of whatever loop,
  // so a walk may never come back to it: count the steps.
  int32_t NextIndCirc(int32_t index) const;
  int32_t PrevIndCirc(int32_t index) const;
  int32_t TopLeftVertexIndex() const;
  /// The position of the n-th corner at p, counting from 1; -1 when there is none.
  int32_t VertexNumb(const zqPoint& p, int32_t n) const;
  int32_t Occurs(const zqPoint& p) const;
  /// The first edge between p and q; when not exact, the first whose line holds both.
  int32_t EdgeIndex(const zqPoint& p, const zqPoint& q, bool exact) const;

  int32_t NumbOfLoops();
  int64_t SignedDoubleArea() const;
  uint64_t Area() const;
  /// 1 clockwise on the page, -1 the other way.
  int32_t Orientation() const;
  /// 1 convex, -1 concave, 0 degenerate.
  int32_t Convexity(int32_t loop) const;
  bool IsConvex(int32_t loop) const;
  bool IsOrthogonalRect() const;
  bool IsConnected(bool check) const { return !check || m_connected != 0; }
  int32_t SelfIntersections();
  int32_t CountSelfIntersections(int32_t limit);
  /// 1 inside, 0 on the border, -1 outside.
  int32_t IsPointIn(const zqPoint& p) const;
  bool operator==(zqPolygon& other);

  // ok turns false when a share cannot be told: a boundary has none.
  bool Contains(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr);
  bool Contains(zqPolygon& other, bool* ok, int32_t percent, int32_t* outPercent = nullptr);
  bool Contains(const zqComplex& c, bool* ok, int32_t percent, int32_t* outPercent = nullptr);
  bool ContainsAll(zqPolygon& other);
  bool operator&(zqPolygon& other);
  bool operator&(const zqComplex& c);
  bool operator&(const zqRect& r);

  int16_t operator&=(zqPolygon& other);
  int16_t operator&=(const zqComplex& c);
  int16_t operator&=(const zqRect& r);
  int16_t operator+=(zqPolygon& other);
  int16_t operator+=(const zqComplex& c);
  int16_t operator+=(const zqRect& r);
  /// Joins a rectangle that lies apart by a narrow bridge, vertical or horizontal, within limit if that is
  /// given.
  int16_t Enclose(const zqRect& r, bool vertical, const zqSegm* limit = nullptr);

  // The walk along two borders, from one meeting point to the next. Masks are sets of segmRelation.
  segmRelation FirstIntersPoint(const zqEdge& e, zqPoint& at, int32_t* index, int32_t mask) const;
  segmRelation FirstIncomingIntersPoint(const zqPolygon& other, zqPoint& at, bool incoming, int32_t* mine,
                                        int32_t* others, int32_t mask) const;
  segmRelation NextIntersPoint(const zqPolygon& other, const zqPoint& from, int32_t mine, int32_t others,
                               zqPoint& next, int32_t* nextMine, int32_t* nextOthers, int32_t mask) const;
  int16_t WalkOverlappingPoly(const zqPolygon& other, const zqPoint& from, int32_t mine, int32_t others,
                              bool intersect, zqPolygon& result) const;
  /// The border point of a loop that is nearest to p along its column or row.
  bool ClosestRayInters(const zqPoint& p, bool vertical, zqPoint& at, int32_t loop) const;
  /// Whether the way from the edge to p turns less than that to q.
  static bool SelectFirstAngle(const zqEdge& e, const zqPoint& p, const zqPoint& q);

  void PrintVertices(std::FILE* f, const char* title);

 private:
  void Init();
  void TakeKind(const zqPolygon& other) { m_boundaryOnly = other.m_boundaryOnly; }
  int16_t AppendChain(const zqPolygon& from, int32_t first, int32_t last, const zqPoint& stop);
  static int16_t ResolveDoubleIntersection(zqPolygon& result, const zqPolygon& x, const zqPolygon& y,
                                           int32_t onX, const zqPoint& from, const zqPoint& next, int32_t onY,
                                           int32_t nextOnY, bool followX);
  int16_t Combine(zqPolygon& other, bool intersect);

  bool m_canonical = false;
  int32_t m_convex = -1;
  int32_t m_selfIntersections = 0;
  int32_t m_connected = -1;
  int32_t m_loops = -1;
  zqRect m_bound{INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};
  bool m_boundaryOnly = true;
};
