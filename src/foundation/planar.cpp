/*
 * Answers questions about points, directed edges and segments on a page whose y grows downward.
 * Many of them rest on the sign of one cross product, taken in 128 bits so that no coordinates can
 * overflow it. SegmRelationType finds out how two segments meet, IntersectionGroup widens that
 * relation to a mask, and SegmIntersPoint turns it into a point. IntersPt alone leaves whole
 * numbers: it computes the crossing in float and rounds it.
 */
#include "foundation/planar.h"

#include <algorithm>

namespace {

// Differences of coordinates take 33 bits, their products 66.
using Wide = __int128;

int32_t Sign(Wide v) { return v > 0 ? 1 : v < 0 ? -1 : 0; }

int64_t Clamp(Wide v) { return static_cast<int64_t>(std::clamp<Wide>(v, INT64_MIN, INT64_MAX)); }

/// (b - a) x (d - c)
Wide Cross(const zqPoint& a, const zqPoint& b, const zqPoint& c, const zqPoint& d) {
  return Wide(int64_t{b.x} - a.x) * (int64_t{d.y} - c.y) - Wide(int64_t{b.y} - a.y) * (int64_t{d.x} - c.x);
}

segmRelation EqualEnds(const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4) {
  return p1 == p3 ? zqP1IsP3 : p1 == p4 ? zqP1IsP4 : p2 == p3 ? zqP2IsP3 : p2 == p4 ? zqP2IsP4 : zqApart;
}

}  // namespace

int64_t TriangleDoubleAreaSigned(const zqPoint& p, const zqPoint& q, const zqPoint& s) {
  return Clamp(Cross(p, q, p, s));
}

int32_t OrientedClockwise(const zqPoint& p, const zqPoint& q, const zqPoint& s) {
  return Sign(Cross(p, q, p, s));
}

// Above 0 to the right of the direction of travel: from (0,0) to (10,0), written as (x,y), the
// point (0,5) below gives 10 * 5 = 50, so 1.
int32_t PointLineRelation(const zqPoint& p, const zqPoint& a, const zqPoint& b) {
  return Sign(Cross(a, b, a, p));
}
int32_t PointLineRelation(const zqPoint& p, const zqEdge& e) { return PointLineRelation(p, *e.from, *e.to); }

// Looks only at the box around a and b, so the point must already be known to lie on their line.
int32_t PointIsBetween(const zqPoint& p, const zqPoint& a, const zqPoint& b) {
  if (p == a || p == b) return 0;
  const bool inside = std::min(a.x, b.x) <= p.x && p.x <= std::max(a.x, b.x) && std::min(a.y, b.y) <= p.y &&
                      p.y <= std::max(a.y, b.y);
  return inside ? 1 : -1;
}
int32_t PointInsideEdge(const zqPoint& p, const zqEdge& e) { return PointIsBetween(p, *e.from, *e.to); }

int32_t ThisPointIsAbove(const zqPoint& p, const zqPoint& q) { return p.y < q.y ? 1 : p.y > q.y ? -1 : 0; }

int64_t ScalarProduct(const zqPoint& a, const zqPoint& b, const zqPoint& c, const zqPoint& d) {
  return Clamp(Wide(int64_t{b.x} - a.x) * (int64_t{d.x} - c.x) +
               Wide(int64_t{b.y} - a.y) * (int64_t{d.y} - c.y));
}
int64_t ScalarProduct(const zqEdge& e, const zqPoint& p) { return ScalarProduct(*e.from, *e.to, *e.to, p); }
int64_t ScalarProduct(const zqEdge& a, const zqEdge& b) {
  return ScalarProduct(*a.from, *a.to, *b.from, *b.to);
}

bool Parallel(const zqEdge& a, const zqEdge& b) { return Cross(*a.from, *a.to, *b.from, *b.to) == 0; }

segmRelation SegmRelationType(const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4) {
  const auto [aTop, aBottom] = std::minmax({p1.y, p2.y});
  const auto [bTop, bBottom] = std::minmax({p3.y, p4.y});
  const auto [aLeft, aRight] = std::minmax({p1.x, p2.x});
  const auto [bLeft, bRight] = std::minmax({p3.x, p4.x});
  // Boxes that merely touch go on, since the segments may share an end.
  if (bBottom < aTop || aBottom < bTop || bRight < aLeft || aRight < bLeft) return zqApart;
  const int32_t side3 = OrientedClockwise(p1, p2, p3), side4 = OrientedClockwise(p1, p2, p4);
  const int32_t side1 = OrientedClockwise(p3, p4, p1), side2 = OrientedClockwise(p3, p4, p2);
  if (side3 * side4 > 0 || side1 * side2 > 0) return zqApart;
  if (side3 * side4 * side1 * side2 != 0) return zqCrossing;
  if (side3 == 0 && side4 == 0) {
    // On one line, boxes that meet in a single coordinate share just a point. With level segments
    // that run right, x 0 to 10 and 10 to 20 give zqP2IsP3, while 0 to 10 and 5 to 20 give
    // zqCollinear.
    const bool along = (bBottom != aTop && bTop != aBottom) || (bRight != aLeft && bLeft != aRight);
    return along ? zqCollinear : EqualEnds(p1, p2, p3, p4);
  }
  // Each segment has an end on the other's line. Two different lines meet in one point at most, so
  // both ends must be that point.
  if (side3 * side4 == 0 && side1 * side2 == 0) return EqualEnds(p1, p2, p3, p4);
  if (side3 == 0 && PointIsBetween(p3, p1, p2) >= 0) return zqP3OnA;
  if (side4 == 0 && PointIsBetween(p4, p1, p2) >= 0) return zqP4OnA;
  if (side1 == 0 && PointIsBetween(p1, p3, p4) >= 0) return zqP1OnB;
  if (side2 == 0 && PointIsBetween(p2, p3, p4) >= 0) return zqP2OnB;
  return zqApart;
}
segmRelation SegmRelationType(const zqEdge& a, const zqEdge& b) {
  return SegmRelationType(*a.from, *a.to, *b.from, *b.to);
}

segmRelation IntersectionGroup(segmRelation relation) {
  if (relation == zqCrossing) return zqCrossing;
  return relation & zqSharedEnd ? zqSharedEnd : relation & zqTouching ? zqTouching : zqApart;
}

bool SegmIntersPoint(const zqEdge& a, const zqEdge& b, segmRelation relation, zqPoint& out) {
  // Meetings at an end copy that end, so no rounding gets in.
  switch (relation) {
    case zqCrossing:
      return IntersPt(a, b, out);
    case zqP3OnA:
    case zqP1IsP3:
    case zqP2IsP3:
      out = *b.from;
      return true;
    case zqP4OnA:
    case zqP1IsP4:
    case zqP2IsP4:
      out = *b.to;
      return true;
    case zqP1OnB:
      out = *a.from;
      return true;
    case zqP2OnB:
      out = *a.to;
      return true;
    default:
      return false;
  }
}

bool IntersPt(int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t x3, int32_t y3, int32_t x4, int32_t y4,
              int32_t& x, int32_t& y) {
  const zqPoint p1(y1, x1), p2(y2, x2), p3(y3, x3), p4(y4, x4);
  const Wide part = Cross(p3, p4, p3, p1), whole = Cross(p1, p2, p3, p4);
  if (part == 0 || whole == 0) return false;
  // The part of the way from p1 to p2: (0,0) to (10,0) against (4,-5) to (4,5) gives 40 / 100, so
  // x is 4. It may lie outside 0 to 1, as these are lines, not segments.
  const float t = static_cast<float>(part) / static_cast<float>(whole);
  const auto along = [t](int32_t from, int32_t to) {
    const float v = static_cast<float>(from) + t * static_cast<float>(int64_t{to} - from);
    // Negative values are mirrored, so that both signs round alike.
    return v < 0 ? -zqClampCoord(0.5 - v) : zqClampCoord(v + 0.5);
  };
  x = along(x1, x2);
  y = along(y1, y2);
  return true;
}
bool IntersPt(const zqPoint& p1, const zqPoint& p2, const zqPoint& p3, const zqPoint& p4, zqPoint& out) {
  return IntersPt(p1.x, p1.y, p2.x, p2.y, p3.x, p3.y, p4.x, p4.y, out.x, out.y);
}
bool IntersPt(const zqEdge& a, const zqEdge& b, zqPoint& out) {
  return IntersPt(*a.from, *a.to, *b.from, *b.to, out);
}

int32_t RayIntersects(const zqPoint& p, const zqPoint& a, const zqPoint& b) {
  if (p == a || p == b) return 0;
  if (p.y < std::min(a.y, b.y) || p.y > std::max(a.y, b.y) || p.x > std::max(a.x, b.x)) return -1;
  if (p.y == a.y) return a.x < p.x ? -1 : 0;
  if (p.y == b.y) return b.x < p.x ? -1 : 0;
  // The sign is turned for downward edges, so that below 0 means p lies left of the edge either
  // way.
  const int32_t side = PointLineRelation(p, a, b) * (a.y > b.y ? 1 : -1);
  return side < 0 ? 1 : side > 0 ? -1 : 0;
}
int32_t RayIntersects(const zqPoint& p, const zqEdge& e) { return RayIntersects(p, *e.from, *e.to); }
