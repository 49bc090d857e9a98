#pragma once

#include <cstdint>

#include "foundation/rect.h"

/// A directed straight piece between two points that stand elsewhere.
struct zqEdge {
  const zqPoint* from = nullptr;
  const zqPoint* to = nullptr;
  int32_t loop = -1;
};

/// How segment A (p1 to p2) meets segment B (p3 to p4). Each pair has one relation; searches take a mask of
/// them.
enum segmRelation : int32_t {
  zqApart = 0,
  zqCrossing = 1,  ///< at one point inside both
  zqP3OnA = 16,    ///< with p4 off the line of A
  zqP4OnA = 32,
  zqP1OnB = 64,
  zqP2OnB = 128,
  zqP1IsP3 = 256,
  zqP1IsP4 = 512,
  zqP2IsP3 = 1024,
  zqP2IsP4 = 2048,
  zqCollinear = 4096,  ///< on one line, with more than a point in common
  zqTouching = 240,    ///< group: the end of one inside the other
  zqSharedEnd = 3840,  ///< group: a common end
  zqPassing = 2209,    ///< crossings, and meetings at the end of a segment
  zqAnyContact = 8177,
};

/// Twice the area of the triangle, above 0 for a clockwise turn on the page.
int64_t TriangleDoubleAreaSigned(const zqPoint& p, const zqPoint& q, const zqPoint& s);
/// 1 for a clockwise turn from p over q to s on the page, -1 for the other way, 0 on one line.
int32_t OrientedClockwise(const zqPoint& p, const zqPoint& q, const zqPoint& s);
/// On which side of the line from a to b the point lies; 0 on it.
int32_t PointLineRelation(const zqPoint& p, const zqPoint& a, const zqPoint& b);
int32_t PointLineRelation(const zqPoint& p, const zqEdge& e);
/// For a point on the line: 0 at a or b, 1 between them, -1 beyond.
int32_t PointIsBetween(const zqPoint& p, const zqPoint& a, const zqPoint& b);
int32_t PointInsideEdge(const zqPoint& p, const zqEdge& e);
int32_t ThisPointIsAbove(const zqPoint& p, const zqPoint& q);
int64_t ScalarProduct(const zqPoint& a, const zqPoint& b, const zqPoint& c, const zqPoint& d);
int64_t ScalarProduct(const zqEdge& e, const zqPoint& p);
int64_t ScalarProduct(const zqEdge& a, const zqEdge& b);
bool Parallel(const zqEdge& a, const zqEdge& b);

segmRelation SegmRelationType(const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4);
segmRelation SegmRelationType(const zqEdge& a, const zqEdge& b);
/// The mask of the group that a relation belongs to.
segmRelation IntersectionGroup(segmRelation relation);
/// Where two segments of a known relation meet; false when they don't, or along a stretch.
bool SegmIntersPoint(const zqEdge& a, const zqEdge& b, segmRelation relation, zqPoint& out);
/// Where two lines cross; false for parallel ones, and when they cross at the first point itself.
bool IntersPt(int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t x3, int32_t y3, int32_t x4, int32_t y4,
              int32_t& x, int32_t& y);
bool IntersPt(const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4, zqPoint& out);
bool IntersPt(const zqEdge& a, const zqEdge& b, zqPoint& out);
/// Whether the ray from p to growing x crosses the segment: 1 yes, -1 no, 0 when it only touches.
int32_t RayIntersects(const zqPoint& p, const zqPoint& a, const zqPoint& b);
int32_t RayIntersects(const zqPoint& p, const zqEdge& e);
