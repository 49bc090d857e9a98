/*
 * Traces the common or joint outline of two polygons whose borders meet. FirstIncomingIntersPoint
 * supplies a meeting point and the two edges that hold it. From there WalkOverlappingPoly chooses
 * a border at each meeting point, asks NextIntersPoint for the next one, has AppendChain copy the
 * corners passed on the way, and ends when the starting point comes round again. An edge is named
 * by the index of its first corner, and -1 stands for no edge. The searches leave both polygons
 * unchanged; the outline grows in a separate result.
 */
#include "foundation/polygon.h"

// Two polygons are combined by walking along their borders: from one meeting point to the next, always on the
// border that keeps to the inside (for an intersection) or the outside (for a union).

segmRelation zqPolygon::FirstIntersPoint(const zqEdge& e, zqPoint& at, int32_t* index, int32_t mask) const {
  *index = -1;
  const int32_t top = TopLeftVertexIndex();
  int32_t i = top, steps = Points();
  if (i < 0) return zqApart;
  do {
    zqEdge mine;
    GetEdgeByInd(i, mine);
    // In the relation names P1 and P2 are the ends of the first edge given, here e, and P3 and P4
    // those of the second.
    const segmRelation relation = SegmRelationType(e, mine);
    // When e ends in the very corner where the round starts, the first edge is passed over: the
    // edge that closes the loop ends in that corner too and is tested last.
    if ((relation & mask) && !(i == top && relation == zqP2IsP3)) {
      if (relation == zqCollinear) {
        // The first end that lies on the other segment.
        if (PointInsideEdge(*mine.from, e) >= 0)
          at = *mine.from;
        else if (PointInsideEdge(*mine.to, e) >= 0)
          at = *mine.to;
        else
          at = PointInsideEdge(*e.from, mine) >= 0 ? *e.from : *e.to;
      } else if (!SegmIntersPoint(e, mine, relation, at)) {
        return zqApart;
      }
      *index = i;
      return relation;
    }
    i = NextIndCirc(i);
  } while (i != top && --steps > 0);
  return zqApart;
}

// Takes the edges of this polygon in turn and lets the other one look for its first edge that
// meets them. The point in at counts only when the result is not zqApart, since a refused touch
// writes it as well.
segmRelation zqPolygon::FirstIncomingIntersPoint(const zqPolygon& other, zqPoint& at, bool incoming,
                                                 int32_t* mine, int32_t* others, int32_t mask) const {
  const int32_t top = TopLeftVertexIndex();
  int32_t i = top, steps = Points();
  // Whether the border passes to the other side of a line, coming from v and going on to w.
  const auto passes = [incoming](const zqPoint& v, const zqPoint& w, const zqPoint& from, const zqPoint& to) {
    // Opposite signs mean that v and w lie on opposite sides of the line. A border that touches
    // the line and turns back gives equal signs and is refused.
    return !incoming || OrientedClockwise(v, from, to) == -OrientedClockwise(w, from, to);
  };
  const auto afterNext = [](const zqPolygon& p, int32_t index) -> const zqPoint& {
    // The touch is at the end of the edge, so the corner after that end shows where the border
    // goes on.
    return *p.Value(p.NextIndCirc(p.NextIndCirc(index)));
  };
  if (i >= 0) {
    do {
      zqEdge a, b;
      GetEdgeByInd(i, a);
      int32_t j;
      const segmRelation relation = other.FirstIntersPoint(a, at, &j, mask);
      bool found = false;
      if (relation != zqApart) other.GetEdgeByInd(j, b);
      if (relation == zqCrossing || relation == zqCollinear) {
        found = true;
      } else if (relation == zqP4OnA) {
        found = passes(*b.from, afterNext(other, j), *a.from, *a.to);
      } else if (relation == zqP2OnB) {
        found = passes(*a.from, afterNext(*this, i), *b.from, *b.to);
      } else if (relation == zqP2IsP4) {
        // Both edges end in one corner, so neither is a line to pass; the way in and the way out
        // are compared instead.
        at = *a.to;
        found = !incoming || OrientedClockwise(*a.from, *b.from, at) ==
                                 -OrientedClockwise(afterNext(*this, i), afterNext(other, j), at);
      }
      if (found) {
        *mine = i;
        *others = j;
        return relation;
      }
      i = NextIndCirc(i);
    } while (i != top && --steps > 0);
  }
  *mine = *others = -1;
  return zqApart;
}

segmRelation zqPolygon::NextIntersPoint(const zqPolygon& other, const zqPoint& from, int32_t mine,
                                        int32_t others, zqPoint& next, int32_t* nextMine, int32_t* nextOthers,
                                        int32_t mask) const {
  *nextMine = *nextOthers = -1;
  if (Points() < 2 || other.Points() < 2) return zqApart;
  int32_t i = mine, steps = Points();
  do {
    zqEdge a, b;
    GetEdgeByInd(i, a);
    int32_t j = others, othersSteps = other.Points();
    do {
      other.GetEdgeByInd(j, b);
      const segmRelation relation = SegmRelationType(a, b);
      if (relation & mask) {
        zqPoint at;
        if (!SegmIntersPoint(a, b, relation, at)) return zqApart;
        // The start lies on both starting edges and would be found again at once, so it is
        // skipped.
        if (at != from) {
          // A meeting point at the beginning of the starting edge lies behind the walk, not ahead
          // of it.
          if (i == mine && at == *a.from) return zqApart;
          *nextMine = i;
          *nextOthers = j;
          next = at;
          return relation;
        }
      }
      j = other.NextIndCirc(j);
    } while (j != others && --othersSteps > 0);
    i = NextIndCirc(i);
  } while (i != mine && --steps > 0);
  return zqApart;
}

// Copies the corners from first through last in loop order. A corner equal to stop is left out
// because the caller adds that meeting point itself.
int16_t zqPolygon::AppendChain(const zqPolygon& from, int32_t first, int32_t last, const zqPoint& stop) {
  int32_t i = first;
  for (int32_t steps = from.Points(); steps > 0; --steps) {
    const zqPoint& p = *from.Value(i);
    if (p != stop && Append(p, 0) != zqStatusOK) return m_status;
    // Tested after the copy, so first equal to last gives one corner, while starting just behind
    // last gives the whole loop: from 2 to 1 in a loop of four copies 2, 3, 0, 1.
    if (i == last) return zqStatusOK;
    i = from.NextIndCirc(i);
  }
  // The last corner did not turn up within the step limit, as when it belongs to another loop.
  return zqStatusImpossible;
}

/// Both meeting points lie on one edge of x: either nothing stands between them, or the walk goes all the way
/// round.
int16_t zqPolygon::ResolveDoubleIntersection(zqPolygon& result, const zqPolygon& x, const zqPolygon& y,
                                             int32_t onX, const zqPoint& from, const zqPoint& next,
                                             int32_t onY, int32_t nextOnY, bool followX) {
  if (onX < 0 || onY < 0 || nextOnY < 0 || from == next) return zqStatusImpossible;
  const int32_t between = PointIsBetween(from, *x.Value(onX), next);
  if (between == 0) return zqStatusImpossible;
  // Only x has both points on one edge; along y there may be corners between them, and these are
  // copied as usual.
  if (!followX) return result.AppendChain(y, y.NextIndCirc(onY), nextOnY, next);
  return between > 0 ? zqStatusOK : result.AppendChain(x, x.NextIndCirc(onX), onX, next);
}

// Clears result before anything else, so it must be a polygon apart from both operands. After a
// failure it may hold part of an outline.
int16_t zqPolygon::WalkOverlappingPoly(const zqPolygon& other, const zqPoint& from, int32_t mine,
                                       int32_t others, bool intersect, zqPolygon& result) const {
  result.Clear();
  if (mine < 0 || others < 0 || m_boundaryOnly != other.m_boundaryOnly) return zqStatusImpossible;
  result.TakeKind(*this);
  if (result.Append(from, 0) != zqStatusOK) return result.GetStatus();
  zqPoint at = from;
  for (int64_t steps = int64_t{Points()} * other.Points(); steps > 0; --steps) {
    // A meeting point at the end of an edge belongs to the next edge as well; moving on keeps the
    // corner ahead different from at.
    if (at == *Value(NextIndCirc(mine))) mine = NextIndCirc(mine);
    if (at == *other.Value(other.NextIndCirc(others))) others = other.NextIndCirc(others);
    const int32_t turn =
        OrientedClockwise(at, *Value(NextIndCirc(mine)), *other.Value(other.NextIndCirc(others)));
    if (turn == 0) return zqStatusImpossible;
    // For an intersection a negative turn follows this polygon and a positive one the other; for a
    // union it is the reverse.
    const bool followMine = (turn < 0) == intersect;
    zqPoint next;
    int32_t nextMine, nextOthers;
    // The polygon being followed does the search, so the edge arguments and outputs swap places
    // with it.
    const segmRelation relation =
        followMine ? NextIntersPoint(other, at, mine, others, next, &nextMine, &nextOthers, zqPassing)
                   : other.NextIntersPoint(*this, at, others, mine, next, &nextOthers, &nextMine, zqPassing);
    if (relation == zqApart) return zqStatusImpossible;
    int16_t status;
    if (nextMine == mine)
      status =
          ResolveDoubleIntersection(result, *this, other, mine, at, next, others, nextOthers, followMine);
    else if (nextOthers == others)
      status = ResolveDoubleIntersection(result, other, *this, others, at, next, mine, nextMine, !followMine);
    else if (followMine)
      status = result.AppendChain(*this, NextIndCirc(mine), nextMine, next);
    else
      status = result.AppendChain(other, other.NextIndCirc(others), nextOthers, next);
    if (status != zqStatusOK) return status;
    // The starting point is already the first corner of the result, so it is not appended again.
    if (next == from) {
      result.Canonize();
      return result.GetStatus();
    }
    if (result.Append(next, 0) != zqStatusOK) return result.GetStatus();
    mine = nextMine;
    others = nextOthers;
    at = next;
  }
  return zqStatusImpossible;
}
