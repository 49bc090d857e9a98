/*
 * Keeps a polygon as a linked list of corners, each with the number of its loop, and answers
 * questions about shape, containment, intersection and union. Canonize brings the list into one
 * normal form: superfluous corners dropped, the direction clockwise. Comparisons and set
 * operations call it first and so may rewrite their arguments too, while adding a corner clears
 * m_canonical again. Bounds and corner tests settle a question where they suffice; otherwise the
 * borders are searched for meetings, and Combine walks them to build a new polygon.
 */
#include "foundation/polygon.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/complex.h"
#include "foundation/complexborder.h"

namespace {

// Strict on all sides, so rectangles that only share a border do not overlap.
bool Overlap(const zqRect& a, const zqRect& b) {
  return a.IsValid() && b.IsValid() && a.top < b.bottom && b.top < a.bottom && a.left < b.right &&
         b.left < a.right;
}

int32_t Share(uint64_t part, uint64_t whole) { return zqClampCoord(double(part) * 100.0 / double(whole)); }

}  // namespace

// ---- Building

zqPolygon::zqPolygon(const zqPoint& p) : ArrList(32) {
  ArrList::Append({p, 0});
  m_bound = {p.y, p.y, p.x, p.x};
}

void zqPolygon::Init() {
  m_canonical = false;
  m_convex = m_connected = m_loops = -1;
  m_selfIntersections = 0;
  // Turned inside out, so that the first point's coordinates win every min and max.
  m_bound = {INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};
  m_boundaryOnly = true;
}

void zqPolygon::Clear() {
  ArrList::Clear();
  Init();
}

int16_t zqPolygon::Set(const zqRect& r) {
  // A copy, because r may be this polygon's own bound, which Clear resets.
  const zqRect box = r;
  Clear();
  if (Capacity() < 4) ResetMemIncrement(4);
  for (const zqPoint& corner : {box.TopLeft(), box.TopRight(), box.BotRight(), box.BotLeft()}) {
    if (Append(corner, 0) != zqStatusOK) return m_status;
  }
  // The corners are already clockwise from the top left, so the results of Canonize are entered
  // directly. This has to follow the appends, which clear m_canonical.
  m_canonical = true;
  m_loops = m_convex = m_connected = 1;
  m_bound = box;
  return m_status;
}

// An empty or unconnected complex leaves an empty polygon and still answers zqStatusOK, so callers
// must look at IsEmpty as well.
int16_t zqPolygon::Set(const zqComplex& c) {
  Clear();
  if (c.IsEmpty() || !c.IsConnected(false)) return m_status = zqStatusOK;
  zqComplexBorder border;
  m_status = border.MakeBorder(c);
  if (m_status != zqStatusOK) return m_status;
  for (const zqBorderPoint& p : border.GetPtArray()) {
    if (Append({p.y, p.x}, p.loop) != zqStatusOK) return m_status;
  }
  m_boundaryOnly = false;
  Canonize();
  return m_status;
}

int16_t zqPolygon::Set(const zqPolygon& other) {
  if (this == &other) return m_status;
  Clear();
  if (other.IsEmpty()) return m_status = zqStatusOK;
  if (EnsureMemReserve(other.Count()) != zqStatusOK) return m_status;
  for (int32_t i = other.Head(); i >= 0; i = other.NextInd(i)) {
    const zqVertex& v = *other.Value(i);
    if (Append(v, v.loop) != zqStatusOK) return m_status;
  }
  TakeKind(other);
  Canonize();
  return m_status;
}

int16_t zqPolygon::Append(const zqPoint& p, int32_t loop) {
  if (ArrList::Append({p, loop}) != zqStatusOK) return m_status;
  m_bound.Enclose(p);
  m_canonical = false;
  return m_status;
}

int16_t zqPolygon::Append(const zqRect& r) {
  const zqRect box = r;
  // NumbOfLoops puts the polygon into canonical form first. Loops count from 0, so behind loops 0
  // and 1 the rectangle becomes loop 2.
  const int32_t loop = IsEmpty() ? 0 : NumbOfLoops();
  for (const zqPoint& corner : {box.TopLeft(), box.TopRight(), box.BotRight(), box.BotLeft()}) {
    if (Append(corner, loop) != zqStatusOK) return m_status;
  }
  return m_status;
}

int16_t zqPolygon::AddVertex(int32_t n, const zqPoint& p) {
  if (n < -1 || n >= Count()) return m_status = zqStatusRefused;
  m_status = InsertAfter(n, {p, 0});
  if (m_status != zqStatusOK) return m_status;
  m_bound.top = std::min(m_bound.top, p.y);
  m_bound.bottom = std::max(m_bound.bottom, p.y);
  m_bound.left = std::min(m_bound.left, p.x);
  m_bound.right = std::max(m_bound.right, p.x);
  m_canonical = false;
  return m_status;
}

// Only a single loop without self-intersections can be filled; both facts come from Canonize.
int16_t zqPolygon::MakeFill() {
  Canonize();
  if (m_selfIntersections != 0 || m_loops != 1) return zqStatusImpossible;
  m_boundaryOnly = false;
  return zqStatusOK;
}

// Answers whether the number of corners, their direction or the head changed. m_loops must be
// worked out before corners are dropped, because NextIndCirc reads it to stay within one loop.
bool zqPolygon::Canonize() {
  if (m_canonical) return false;
  const int32_t before = Count(), firstHead = Head();
  m_canonical = true;
  m_loops = 0;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) m_loops = std::max(m_loops, Value(i)->loop + 1);
  // For each corner, removes its successor as long as the test calls that one idle, then moves on;
  // at least this many corners stay.
  const auto dropWhile = [this](int32_t least, auto idle) {
    for (int32_t i = Head(); i >= 0 && Count() > least; i = NextInd(i)) {
      for (int32_t next = NextIndCirc(i); Count() > least && next != i && idle(i, next);
           next = NextIndCirc(i)) {
        RemoveFromList(next, next);
      }
    }
  };
  dropWhile(1, [this](int32_t i, int32_t next) {
    return static_cast<const zqPoint&>(*Value(i)) == *Value(next) && Value(i)->loop == Value(next)->loop;
  });
  // The middle of three corners on one line goes, as (5,0) between (0,0) and (10,0). The tip of a
  // stretch that doubles back goes too.
  dropWhile(2, [this](int32_t i, int32_t next) {
    const int32_t third = NextIndCirc(next);
    return third != i && PointLineRelation(*Value(i), *Value(next), *Value(third)) == 0;
  });
  if (Count() < 2) return Count() != before;
  m_convex = m_loops == 1 && Convexity(0) >= 0;
  ChangeHeadIndex(TopLeftVertexIndex());
  const bool turned = Orientation() < 0;
  if (turned) Reverse();
  if (m_loops == 1) m_connected = 1;
  // Counting stops at 16, or at the earlier number of corners if that is less, so
  // m_selfIntersections may stay below the true count.
  CountSelfIntersections(std::min(before, 16));
  return turned || Count() != before || Head() != firstHead;
}

// Append and AddVertex only widen the bound; this can also shrink it. Without corners it is left
// inside out.
void zqPolygon::CalcBoundRect() {
  m_bound = {INT32_MAX, INT32_MIN, INT32_MAX, INT32_MIN};
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    const zqVertex& v = *Value(i);
    m_bound = {std::min(m_bound.top, v.y), std::max(m_bound.bottom, v.y), std::min(m_bound.left, v.x),
               std::max(m_bound.right, v.x)};
  }
}

// ---- Corners and edges

int32_t zqPolygon::CircleNumber(int32_t k) const {
  const int32_t n = Points();
  // Adding n lifts negative remainders: with 4 corners, -1 becomes 3 and 5 becomes 1.
  return n < 1 ? -1 : (k % n + n) % n;
}

// The edge points at corners inside the list, so it must not outlive a change to the list.
void zqPolygon::GetEdgeByInd(int32_t index, zqEdge& e) const {
  e.from = Value(index);
  e.to = Value(NextIndCirc(index));
  e.loop = Value(index)->loop;
}

// Skips the corners of other loops and comes back to index itself when its loop has no other
// corner. With m_loops below 2 or a negative loop number, it is the plain neighbour in the ring.
int32_t zqPolygon::NextIndCirc(int32_t index) const {
  int32_t next = NextIndCircular(index);
  if (index < 0 || m_loops < 2 || Value(index)->loop < 0) return next;
  while (Value(next)->loop != Value(index)->loop) next = NextIndCircular(next);
  return next;
}

int32_t zqPolygon::PrevIndCirc(int32_t index) const {
  int32_t prev = PrevIndCircular(index);
  if (index < 0 || m_loops < 2 || Value(index)->loop < 0) return prev;
  while (Value(prev)->loop != Value(index)->loop) prev = PrevIndCircular(prev);
  return prev;
}

int32_t zqPolygon::TopLeftVertexIndex() const {
  int32_t best = Head();
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    const zqPoint &p = *Value(i), &q = *Value(best);
    if (p.y < q.y || (p.y == q.y && p.x < q.x)) best = i;
  }
  return best;
}

int32_t zqPolygon::VertexNumb(const zqPoint& p, int32_t n) const {
  if (n <= 0) return -1;
  int32_t position = 0;
  for (int32_t i = Head(); i >= 0; i = NextInd(i), ++position) {
    if (p == *Value(i) && --n == 0) return position;
  }
  return -1;
}

int32_t zqPolygon::Occurs(const zqPoint& p) const {
  int32_t times = 0;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) times += p == *Value(i);
  return times;
}

int32_t zqPolygon::EdgeIndex(const zqPoint& p, const zqPoint& q, bool exact) const {
  if (p == q) return -1;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    zqEdge e;
    GetEdgeByInd(i, e);
    const bool same = (p == *e.from && q == *e.to) || (q == *e.from && p == *e.to);
    // Without exact, the edge's whole line counts, so p and q may lie beyond its ends.
    if (exact ? same : PointLineRelation(p, e) == 0 && PointLineRelation(q, e) == 0) return i;
  }
  return -1;
}

// ---- Questions

int32_t zqPolygon::NumbOfLoops() {
  Canonize();
  return m_loops;
}

// Sums cross products along the head's loop, above 0 for clockwise. The square (0,0), (10,0),
// (10,10), (0,10) gives 200, twice its area.
int64_t zqPolygon::SignedDoubleArea() const {
  if (Points() < 3) return 0;
  // Measured from the first corner, so that far-off polygons keep their digits.
  const zqPoint& origin = *Value(Head());
  __int128 sum = 0;
  int32_t i = Head(), steps = Points();
  do {
    const int32_t next = NextIndCirc(i);
    const zqPoint &a = *Value(i), &b = *Value(next);
    sum += static_cast<__int128>(int64_t{a.x} - origin.x) * (int64_t{b.y} - origin.y) -
           static_cast<__int128>(int64_t{a.y} - origin.y) * (int64_t{b.x} - origin.x);
    i = next;
  } while (i != Head() && --steps > 0);
  return static_cast<int64_t>(std::clamp<__int128>(sum, -INT64_MAX, INT64_MAX));
}

uint64_t zqPolygon::Area() const { return static_cast<uint64_t>(std::abs(SignedDoubleArea() / 2)); }

// The top left corner is an extreme point, so in a loop that doesn't cross itself the turn there
// gives the direction of the whole. Neighbours on the same spot are skipped, since they would show
// no turn; the counters end the search when all coincide.
int32_t zqPolygon::Orientation() const {
  if (IsEmpty()) return 0;
  const int32_t top = TopLeftVertexIndex();
  const zqPoint& corner = *Value(top);
  int32_t prev = PrevIndCirc(top), next = NextIndCirc(top);
  for (int32_t n = Points(); n > 0 && corner == *Value(prev); --n) prev = PrevIndCirc(prev);
  for (int32_t n = Points(); n > 0 && corner == *Value(next); --n) next = NextIndCirc(next);
  return OrientedClockwise(*Value(prev), corner, *Value(next));
}

// 1 when all turns go the same way, -1 when both kinds occur, 0 for two corners or fewer, a flat
// shape or an absent loop. Straight corners don't count.
int32_t zqPolygon::Convexity(int32_t loop) const {
  if (Points() <= 2 || Orientation() == 0) return 0;
  int32_t first = Head();
  while (first >= 0 && Value(first)->loop != loop) first = NextInd(first);
  if (first < 0) return 0;
  int32_t turn = 0, i = first, steps = Points();
  do {
    const int32_t here = PointLineRelation(*Value(i), *Value(PrevIndCirc(i)), *Value(NextIndCirc(i)));
    if (here != 0 && turn != 0 && here != turn) return -1;
    if (here != 0) turn = here;
    i = NextIndCirc(i);
  } while (i != first && --steps > 0);
  return turn != 0;
}

bool zqPolygon::IsConvex(int32_t loop) const {
  // The stored answer serves only canonical polygons, and for a given loop only when there is just
  // one.
  if (m_canonical && m_convex >= 0 && (loop < 0 || m_loops == 1)) return m_convex == 1;
  return Convexity(m_loops > 1 && loop >= 0 ? loop : 0) >= 0;
}

bool zqPolygon::IsOrthogonalRect() const {
  if (Points() != 4) return false;
  const zqPoint &a = *Vertex(0), &b = *Vertex(1), &c = *Vertex(2), &d = *Vertex(3);
  return (a.x == b.x && c.x == d.x && a.y == d.y && b.y == c.y) ||
         (a.y == b.y && c.y == d.y && a.x == d.x && b.x == c.x);
}

int32_t zqPolygon::SelfIntersections() {
  if (!m_canonical) CountSelfIntersections(16);
  return m_selfIntersections;
}

int32_t zqPolygon::CountSelfIntersections(int32_t limit) {
  m_selfIntersections = 0;
  if (Points() < 4 || (m_loops < 2 && Convexity(0) >= 0)) return 0;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    zqEdge a, b;
    GetEdgeByInd(i, a);
    for (int32_t j = NextInd(i); j >= 0; j = NextInd(j)) {
      // Neighbouring edges share a corner, which is no self-intersection. For other pairs a mere
      // touch counts.
      if (NextIndCirc(i) == j || NextIndCirc(j) == i) continue;
      GetEdgeByInd(j, b);
      if (SegmRelationType(a, b) != zqApart && ++m_selfIntersections >= limit) return m_selfIntersections;
    }
  }
  return m_selfIntersections;
}

// 0 on the border, 1 inside, -1 outside. The edges of all loops are counted together, so a point
// in a hole meets an even number and is outside.
int32_t zqPolygon::IsPointIn(const zqPoint& p) const {
  bool inside = false;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    zqEdge e;
    GetEdgeByInd(i, e);
    if (PointLineRelation(p, e) == 0 && PointInsideEdge(p, e) >= 0) return 0;
    // Does a ray to the right cross it? An edge owns its upper end only, so that a corner counts once.
    const bool reachesRow = (e.from->y <= p.y) != (e.to->y <= p.y);
    // For a downward edge, a relation above 0 means that the edge lies right of p: (10,0) to
    // (10,10) with p (5,5) gives 50. For an upward edge the sign is the other way round.
    if (reachesRow && (e.from->y < e.to->y) == (PointLineRelation(p, e) > 0)) inside = !inside;
  }
  return inside ? 1 : -1;
}

// Two empty polygons are not equal. Otherwise corners are compared in step from the top left ones,
// loop numbers included.
bool zqPolygon::operator==(zqPolygon& other) {
  if (IsEmpty() || other.IsEmpty() || m_bound != other.m_bound) return false;
  Canonize();
  other.Canonize();
  if (Points() != other.Points() || m_loops != other.m_loops) return false;
  int32_t i = TopLeftVertexIndex(), j = other.TopLeftVertexIndex();
  for (int32_t n = Points(); n > 0; --n) {
    const zqVertex &v = *Value(i), &w = *other.Value(j);
    if (v.y != w.y || v.x != w.x || v.loop != w.loop) return false;
    i = NextIndCirc(i);
    j = other.NextIndCirc(j);
  }
  return true;
}

// ---- Overlap and containment

bool zqPolygon::operator&(zqPolygon& other) {
  if (IsEmpty() || other.IsEmpty() || !Overlap(m_bound, other.m_bound)) return false;
  Canonize();
  other.Canonize();
  const int32_t top = TopLeftVertexIndex(), othersTop = other.TopLeftVertexIndex();
  const zqPoint &mine = *Value(top), &others = *other.Value(othersTop);
  if (other.IsPointIn(mine) == 1 || IsPointIn(others) == 1) return true;
  // From a common top left corner both run clockwise, so parallel first edges have their areas on
  // the same side, and these overlap.
  if (mine == others) {
    zqEdge a, b;
    GetEdgeByInd(top, a);
    other.GetEdgeByInd(othersTop, b);
    if (Parallel(a, b) || *this == other) return true;
  }
  zqPoint at;
  int32_t i, j;
  return FirstIncomingIntersPoint(other, at, false, &i, &j, zqAnyContact) != zqApart ||
         other.FirstIncomingIntersPoint(*this, at, false, &j, &i, zqAnyContact) != zqApart;
}

bool zqPolygon::operator&(const zqComplex& c) {
  if (IsEmpty() || c.IsEmpty() || !Overlap(m_bound, c.BoundRect())) return false;
  zqPolygon area;
  if (area.Set(c) != zqStatusOK || area.IsEmpty()) return false;
  Canonize();
  zqPoint at;
  int32_t i, j;
  return FirstIncomingIntersPoint(area, at, true, &i, &j, zqCrossing) != zqApart;
}

bool zqPolygon::operator&(const zqRect& r) {
  if (IsEmpty() || !Overlap(m_bound, r)) return false;
  zqPolygon box;
  return box.Set(r) == zqStatusOK && *this & box;
}

bool zqPolygon::ContainsAll(zqPolygon& other) {
  if (IsEmpty() || other.IsEmpty() || !m_bound.Contains(other.m_bound, 100)) return false;
  Canonize();
  other.Canonize();
  const zqRect& box = other.m_bound;
  const bool convex = IsConvex(-1);
  // A convex polygon that holds the four corners of the other's bound holds everything in it.
  if (convex && IsPointIn(box.TopLeft()) >= 0 && IsPointIn(box.TopRight()) >= 0 &&
      IsPointIn(box.BotRight()) >= 0 && IsPointIn(box.BotLeft()) >= 0) {
    return true;
  }
  if (!(*this & other)) return false;
  const int32_t top = other.TopLeftVertexIndex();
  int32_t i = top, steps = other.Points();
  do {
    if (IsPointIn(*other.Value(i)) < 0) return false;
    i = other.NextIndCirc(i);
  } while (i != top && --steps > 0);
  zqPoint at;
  int32_t mine, others;
  // With every corner of other inside, a convex polygon holds its edges too. In a concave one,
  // such as a U, an edge from arm to arm may leave and come back, so a crossing rules containment
  // out.
  return convex || FirstIncomingIntersPoint(other, at, true, &mine, &others, zqCrossing) == zqApart;
}

// ok must not be null; it turns false when the areas can't be compared, as for a polygon that is
// only a boundary or a failed intersection. percent 100 asks for full containment, 0 for any
// overlap; other values are a share of this polygon's own area: 50 in common out of 200 gives 25.
bool zqPolygon::Contains(zqPolygon& other, bool* ok, int32_t percent, int32_t* outPercent) {
  *ok = true;
  if (outPercent) *outPercent = 0;
  if (percent == 100) {
    const bool all = ContainsAll(other);
    if (all && outPercent) *outPercent = 100;
    return all;
  }
  if (percent == 0) {
    if (!(*this & other)) return false;
    if (!outPercent) return true;
  }
  if (m_boundaryOnly || other.m_boundaryOnly) return *ok = false;
  zqPolygon common(*this);
  if ((common &= other) != zqStatusOK) return *ok = false;
  const uint64_t part = common.Area(), whole = Area();
  if (part == 0 || whole == 0) return false;
  const int32_t share = Share(part, whole);
  if (outPercent) *outPercent = share;
  return share >= percent;
}

// Here the share is measured against r, unlike in the polygon form. Corner tests come first
// because they can decide without an intersection.
bool zqPolygon::Contains(const zqRect& r, int32_t percent, int32_t* outPercent) {
  if (outPercent) *outPercent = 0;
  if (IsEmpty() || !r.IsValid()) return false;
  for (const zqPoint& corner : {r.TopLeft(), r.TopRight(), r.BotRight(), r.BotLeft()}) {
    const int32_t place = IsPointIn(corner);
    if (percent == 100 && place < 0) return false;
    if (percent == 0 && place > 0 && !outPercent) return true;
  }
  Canonize();
  if (percent == 100 && IsConvex(-1)) {
    if (outPercent) *outPercent = 100;
    return true;
  }
  zqPolygon common;
  common.Set(r);
  common.TakeKind(*this);
  if ((common &= *this) != zqStatusOK || common.IsEmpty()) return false;
  const int32_t share = Share(common.Area(), r.Area());
  if (outPercent) *outPercent = share;
  // A sliver may come out as a share of 0, so below 1 percent the area itself decides.
  return percent < 1 ? common.Area() > 0 : share >= percent;
}

bool zqPolygon::Contains(const zqComplex& c, bool* ok, int32_t percent, int32_t* outPercent) {
  *ok = true;
  if (outPercent) *outPercent = 0;
  if (!Overlap(m_bound, c.BoundRect())) return false;
  if (percent == 0) return *this & c;
  if (m_boundaryOnly) return *ok = false;
  zqPolygon area;
  return area.Set(c) == zqStatusOK && Contains(area, ok, 100);
}

// ---- Intersection and union

int16_t zqPolygon::operator&=(zqPolygon& other) {
  if (this == &other) return zqStatusOK;
  if (IsEmpty() || other.IsEmpty() || !(*this & other)) {
    Clear();
    return m_status = zqStatusOK;
  }
  // Equal and nested polygons are settled before Combine, which refuses borders that run along
  // each other.
  if (*this == other || other.ContainsAll(*this)) return zqStatusOK;
  if (ContainsAll(other)) return Set(other);
  return Combine(other, true);
}

int16_t zqPolygon::operator+=(zqPolygon& other) {
  if (this == &other || other.IsEmpty()) return m_status;
  if (IsEmpty()) return Set(other);
  if (!Overlap(m_bound, other.m_bound)) return zqStatusImpossible;
  if (ContainsAll(other)) return zqStatusOK;
  if (other.ContainsAll(*this)) return Set(other);
  return Combine(other, false);
}

// Finds a place where the borders meet and lets the walk start there. The result is built apart,
// so a failed walk leaves this polygon's area as it was.
int16_t zqPolygon::Combine(zqPolygon& other, bool intersect) {
  Canonize();
  other.Canonize();
  zqPoint at;
  int32_t i = -1, j = -1;
  if (FirstIncomingIntersPoint(other, at, true, &i, &j, zqCollinear) != zqApart) return zqStatusImpossible;
  // Proper crossings are tried first; only without one may the walk start where a segment ends on
  // the other border.
  if (FirstIncomingIntersPoint(other, at, true, &i, &j, zqCrossing) != zqApart ||
      FirstIncomingIntersPoint(other, at, true, &i, &j, zqPassing) != zqApart) {
    zqPolygon result;
    const int16_t status = WalkOverlappingPoly(other, at, i, j, intersect, result);
    return status == zqStatusOK ? Set(result) : status;
  }
  // The borders do not cross: one lies in the other, or they are apart.
  const bool inOther = other.IsPointIn(*Vertex(0)) == 1, hasOther = IsPointIn(*other.Vertex(0)) == 1;
  // The inner polygon is the intersection, the outer one the union. This polygon stays if it is
  // the one wanted: inside other for an intersection, around it for a union. Otherwise other
  // replaces it.
  if (inOther || hasOther) return inOther == intersect ? zqStatusOK : Set(other);
  if (!intersect) return zqStatusImpossible;
  Clear();
  return m_status = zqStatusOK;
}

int16_t zqPolygon::operator&=(const zqRect& r) {
  zqPolygon box;
  const int16_t status = box.Set(r);
  box.TakeKind(*this);
  return status == zqStatusOK ? *this &= box : status;
}

int16_t zqPolygon::operator&=(const zqComplex& c) {
  zqPolygon area;
  const int16_t status = area.Set(c);
  area.TakeKind(*this);
  return status == zqStatusOK ? *this &= area : status;
}

int16_t zqPolygon::operator+=(const zqRect& r) {
  zqPolygon box;
  const int16_t status = box.Set(r);
  box.TakeKind(*this);
  return status == zqStatusOK ? *this += box : status;
}

int16_t zqPolygon::operator+=(const zqComplex& c) {
  zqPolygon area;
  const int16_t status = area.Set(c);
  return status == zqStatusOK ? *this += area : status;
}

// Joins a rectangle that lies apart by means of a bridge, which is united with r first and then
// with the polygon. When r lies diagonally off, with no common stretch in x or y, the answer is
// zqStatusImpossible.
int16_t zqPolygon::Enclose(const zqRect& r, bool vertical, const zqSegm* limit) {
  if (IsEmpty()) return zqStatusImpossible;
  if (Overlap(m_bound, r)) return *this += r;
  const bool besideX = m_bound.XProj().OverlapSize(r.XProj()) > 0,
             besideY = m_bound.YProj().OverlapSize(r.YProj()) > 0;
  // A single shared projection fixes the direction: common x means that the bridge runs up or
  // down. If both or neither overlap, vertical decides.
  const bool down = besideX == besideY ? vertical : besideX;
  const zqSegm a = down ? m_bound.XProj() : m_bound.YProj(), b = down ? r.XProj() : r.YProj();
  zqSegm span(std::max(a.start, b.start), std::min(a.end, b.end));
  if (span.start >= span.end) return zqStatusImpossible;
  if (down == vertical && limit && limit->OverlapSize(span) > 0) {
    span = {std::max(span.start, limit->start), std::min(span.end, limit->end)};
  }
  span.Shrink(10);

  // The bridge runs from inside r, a little way from its far sides, into the polygon.
  const int32_t inset = (down ? r.Height() : r.Width()) / 10;
  const zqPoint p1 = down ? zqPoint(r.top + inset, span.start) : zqPoint(span.start, r.left + inset);
  const zqPoint p2 = down ? zqPoint(r.bottom - inset, span.end) : zqPoint(span.end, r.right - inset);
  zqPoint q1, q2;
  if (!ClosestRayInters(p1, down, q1, 0) || !ClosestRayInters(p2, down, q2, 0)) return zqStatusImpossible;
  const auto push = [down](zqPoint& q, const zqPoint& p) {
    int32_t& at = down ? q.y : q.x;
    // Goes two units past the border, so that the bridge overlaps the polygon instead of ending on
    // its edge: with r below, a hit at y 200 becomes 198.
    at = zqClampCoord(int64_t{at} + (at < (down ? p.y : p.x) ? -2 : 2));
  };
  push(q1, p1);
  push(q2, p2);
  zqPolygon bridge;
  for (const zqPoint& p : {q1, q2, p2, p1}) bridge.Append(p, 0);
  bridge.TakeKind(*this);
  const int16_t status = bridge += r;
  return status == zqStatusOK ? *this += bridge : status;
}

// The probe runs through p to both sides, one unit beyond the bound or p itself, and the nearest
// crossing wins. The extra unit makes it cross the outermost edges rather than touch them. Hits on
// a corner and edges of other loops don't count.
bool zqPolygon::ClosestRayInters(const zqPoint& p, bool vertical, zqPoint& at, int32_t loop) const {
  const int32_t low = std::min(vertical ? m_bound.top : m_bound.left, vertical ? p.y : p.x);
  const int32_t high = std::max(vertical ? m_bound.bottom : m_bound.right, vertical ? p.y : p.x);
  const int32_t from = zqClampCoord(int64_t{high} + 1), to = zqClampCoord(int64_t{low} - 1);
  const zqPoint probe1 = vertical ? zqPoint(from, p.x) : zqPoint(p.y, from);
  const zqPoint probe2 = vertical ? zqPoint(to, p.x) : zqPoint(p.y, to);
  int64_t closest = INT64_MAX;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    if (Value(i)->loop != loop) continue;
    zqEdge e;
    GetEdgeByInd(i, e);
    zqPoint q;
    if (SegmRelationType(probe1, probe2, *e.from, *e.to) != zqCrossing) continue;
    if (!IntersPt(probe1, probe2, *e.from, *e.to, q)) return false;
    const int64_t distance = std::abs(vertical ? int64_t{q.y} - p.y : int64_t{q.x} - p.x);
    if (distance >= closest) continue;
    closest = distance;
    at = q;
  }
  return closest != INT64_MAX;
}

bool zqPolygon::SelectFirstAngle(const zqEdge& e, const zqPoint& p, const zqPoint& q) {
  const auto a = static_cast<long double>(ScalarProduct(e, p)),
             b = static_cast<long double>(ScalarProduct(e, q));
  if (b <= 0 && a >= 0) return true;
  if (a <= 0 && b >= 0) return false;
  const auto s = static_cast<long double>(ScalarProduct(*e.to, p, *e.to, p));
  const auto t = static_cast<long double>(ScalarProduct(*e.to, q, *e.to, q));
  return t * a * a < s * b * b ? a > 0 : a <= 0;
}

// Prints the corners as they stand, without Canonize, so superfluous ones and a counterclockwise
// order show. The numbers are positions from the head, not list indices.
void zqPolygon::PrintVertices(std::FILE* f, const char* title) {
  const int32_t orientation = Orientation(), convexity = Convexity(0);
  std::fprintf(f, "\n\n %s\n %d vertices%s%s", title, Points(),
               orientation > 0   ? " (CW for Y down)"
               : orientation < 0 ? " (CCW for Y down)"
                                 : " (Collinear)",
               convexity > 0   ? " Convex"
               : convexity < 0 ? " Concave"
                               : "");
  int32_t k = 0;
  for (int32_t i = Head(); i >= 0; i = NextInd(i)) {
    std::fprintf(f, "\n [%3d]  (X,Y)=(%4d,%4d)", k++, Value(i)->x, Value(i)->y);
  }
}
