/*
 * Holds a shape as an area of rectangles, a polygon or both, and answers questions about it and
 * combines it with others in whichever form is at hand. The static switches decide whether a
 * polygon counts at all and whether an area may stay beside it. Queries about the shape pass
 * through ValidatePoly, directly or by way of IsEmpty, which may drop the area even of a const
 * outline. Combining uses polygons where it can and otherwise falls back to ConvertToComplex and
 * AreaOf, which trade a polygon for its bounding rectangle. Remember keeps an outcome in m_status
 * for GetStatus and for calls that return without doing any work.
 */
#include "foundation/outline.h"

#include <algorithm>

#include "foundation/polygon.h"

// These switches are shared by all outlines and are read at each query, so changing allowPolygon
// also changes the answers of outlines already built: a polygon they hold stops counting.
bool zqOutline::allowPolygon = false;
bool zqOutline::eitherComplexOrPoly = false;
bool zqOutline::bPreciseRender = false;
int32_t zqOutline::maxPrecision = 4;
int32_t zqOutline::maxNumSegment = 8;

// Defaulted here and not in the header, because destroying the unique_ptr needs the complete
// zqPolygon, which the header only declares.
zqOutline::zqOutline() = default;
zqOutline::~zqOutline() = default;
zqOutline::zqOutline(zqOutline&&) noexcept = default;
zqOutline& zqOutline::operator=(zqOutline&&) noexcept = default;
zqOutline::zqOutline(const zqRect& r) { Set(r); }
zqOutline::zqOutline(const zqComplex& c) { Set(c); }
zqOutline::zqOutline(const zqOutline& other) { Set(other); }

zqOutline& zqOutline::operator=(const zqOutline& other) {
  Set(other);
  return *this;
}
zqOutline& zqOutline::operator=(const zqRect& r) {
  Set(r);
  return *this;
}
zqOutline& zqOutline::operator=(const zqComplex& c) {
  Set(c);
  return *this;
}
zqOutline& zqOutline::operator=(const zqPolygon& p) {
  Set(p);
  return *this;
}

// Flatness goes back to -1, the value of an unset shape, so a Set that follows has to give its
// own.
void zqOutline::Clear() {
  m_complex.DeleteAllBlocks();
  m_polygon = nullptr;
  m_status = zqStatusOK;
  m_flatness = -1;
}

int16_t zqOutline::Set(const zqRect& r) {
  const int16_t status = m_complex.Set(r);
  m_polygon = nullptr;
  m_flatness = 0;
  return Remember(status);
}

int16_t zqOutline::Set(const zqComplex& c) {
  const int16_t status = m_complex.Set(c);
  m_polygon = nullptr;
  m_flatness = 0;
  return Remember(status);
}

int16_t zqOutline::Set(const zqOutline& other) {
  // Without this test, setting an outline to itself would drop its own polygon before copying it.
  if (this == &other) return m_status;
  if (other.IsEmpty()) {
    Clear();
    return m_status;
  }
  m_polygon = nullptr;
  // The old polygon is already gone, so GetPolygon makes a fresh one and the two outlines share
  // nothing. A polygon that does not count under allowPolygon is not copied.
  if (other.HasPolygon()) GetPolygon().Set(*other.m_polygon);
  m_flatness = other.m_flatness;
  return Remember(m_complex.Set(other.m_complex));
}

int16_t zqOutline::Set(const zqPolygon& p) {
  // While polygons are not allowed, setting one leaves the outline empty, with an OK status.
  if (!allowPolygon) {
    Clear();
    return m_status;
  }
  // Copied before Clear, because p may be the very polygon this outline owns, handed out by
  // GetPolygon; Clear would destroy it first.
  auto copy = std::make_unique<zqPolygon>(p);
  Clear();
  m_polygon = std::move(copy);
  m_flatness = 0;
  return Remember(m_polygon->GetStatus());
}

// Creates an empty polygon on first use. HasPolygon tests for emptiness as well as for the
// pointer, so such a polygon doesn't make the outline count as filled.
zqPolygon& zqOutline::GetPolygon() {
  if (!m_polygon) m_polygon = std::make_unique<zqPolygon>();
  return *m_polygon;
}

bool zqOutline::HasPolygon() const { return allowPolygon && m_polygon && !m_polygon->IsEmpty(); }

// Returns false when the two forms broke the rule set by the switches. With eitherComplexOrPoly
// set, an outline holding both is repaired on the spot by deleting the area, which is why
// m_complex is mutable. While polygons are not allowed it just reports whether a filled one is
// held.
bool zqOutline::ValidatePoly() const {
  if (!allowPolygon) return !m_polygon || m_polygon->IsEmpty();
  if (!eitherComplexOrPoly || !HasPolygon() || m_complex.IsEmpty()) return true;
  m_complex.DeleteAllBlocks();
  return false;
}

bool zqOutline::IsEmpty() const {
  ValidatePoly();
  return m_complex.IsEmpty() && !HasPolygon();
}

bool zqOutline::IsRect() const {
  if (IsEmpty()) return false;
  // IsEmpty has returned false, so an empty area means that there is a polygon to ask. An area is
  // a rectangle when it consists of a single entry.
  return m_complex.IsEmpty() ? m_polygon->IsOrthogonalRect() : m_complex.GetNumberOfEntries() == 1;
}

const zqRect& zqOutline::GetRect() const {
  ValidatePoly();
  return m_complex.IsEmpty() && HasPolygon() ? m_polygon->BoundRect() : m_complex.BoundRect();
}

uint64_t zqOutline::Area() const {
  ValidatePoly();
  return m_complex.IsEmpty() && HasPolygon() ? m_polygon->Area() : m_complex.Area();
}

// A polygon that stands alone gives its vertices, a connected area its traced border, and anything
// else the four corners of the bounding rectangle. Border points are filled x first, unlike
// zqPoint, which takes y first.
std::vector<zqBorderPoint> zqOutline::GetBorder(int32_t* loops) const {
  ValidatePoly();
  if (loops) *loops = 1;
  if (!IsRect() && m_complex.IsEmpty() && HasPolygon()) {
    std::vector<zqBorderPoint> points;
    const int32_t top = m_polygon->TopLeftVertexIndex();
    // steps bounds the walk to the number of vertices, so it ends even if following the loop
    // doesn't lead back to the top left vertex.
    int32_t i = top, steps = m_polygon->Points();
    do {
      const zqPoint& p = *m_polygon->GetVertexByInd(i);
      points.push_back({p.x, p.y, 0});
      i = m_polygon->NextIndCirc(i);
    } while (i != top && --steps > 0);
    return points;
  }
  if (!IsRect() && !m_complex.IsEmpty() && m_complex.IsConnected(true)) {
    zqComplexBorder border;
    if (border.MakeBorder(m_complex, loops) == zqStatusOK) return border.GetPtArray();
    // A failed MakeBorder may have written loops already, and the rectangle returned below is one
    // loop.
    if (loops) *loops = 1;
  }
  const zqRect& r = GetRect();
  return {{r.left, r.top, 0}, {r.right, r.top, 0}, {r.right, r.bottom, 0}, {r.left, r.bottom, 0}};
}

// The outcome goes to the status of the copy, not of this outline. An OK status can come with a
// null copy, so callers must test the pointer.
int16_t zqOutline::GetFilledCopy(std::unique_ptr<zqOutline>& copy) const {
  copy = nullptr;
  if (IsEmpty()) return zqStatusOK;
  copy = std::make_unique<zqOutline>(*this);
  if (copy->m_complex.IsEmpty() && copy->HasPolygon()) return copy->Remember(copy->m_polygon->MakeFill());
  return copy->Remember(copy->m_complex.Fill(false));
}

int16_t zqOutline::Reduce(int16_t shift) { return Remember(m_complex.Reduce(shift)); }

// ---- Questions. A polygon speaks for an outline that has no area.

namespace {

bool RectsOverlap(const zqRect& a, const zqRect& b) { return a.CommonArea(b) > 0; }

zqPolygon BoxOf(const zqComplex& c) {
  zqPolygon box;
  box.Set(c.BoundRect());
  return box;
}

/// The area of an outline, a polygon standing in with its box.
zqComplex AreaOf(const zqOutline& o) {
  if (!o.GetComplex().IsEmpty()) return o.GetComplex();
  zqComplex area;
  area.Set(o.GetRect());
  return area;
}

}  // namespace

bool zqOutline::Adjacent(const zqOutline& other, bool corners) const {
  if (IsEmpty() || other.IsEmpty()) return false;
  if (!HasPolygon() && !other.HasPolygon()) return m_complex.Adjacent(other.m_complex, corners);
  const zqRect &a = other.GetRect(), &b = GetRect();
  return std::max(a.top, b.top) == std::min(a.bottom, b.bottom) ||
         std::max(a.left, b.left) == std::min(a.right, b.right);
}

bool zqOutline::Contains(const zqRect& r, int32_t percent, int32_t* outPercent) const {
  // Set before the early returns, so that a caller who gets false there doesn't read a stale
  // share.
  if (outPercent) *outPercent = 0;
  // With percent 0, bounding rectangles that share no area settle the question before the costlier
  // test of the shape.
  if (IsEmpty() || !r.IsValid() || (percent == 0 && !RectsOverlap(GetRect(), r))) return false;
  return m_complex.IsEmpty() ? m_polygon->Contains(r, percent, outPercent)
                             : m_complex.Contains(r, percent, outPercent);
}

bool zqOutline::Contains(const zqComplex& c, int32_t percent, int32_t* outPercent) const {
  if (outPercent) *outPercent = 0;
  if (IsEmpty() || c.IsEmpty()) return false;
  bool ok;
  return m_complex.IsEmpty() ? m_polygon->Contains(c, &ok, percent, outPercent)
                             : m_complex.Contains(c, percent, outPercent);
}

bool zqOutline::Contains(const zqOutline& other, int32_t percent, int32_t* outPercent) const {
  if (outPercent) *outPercent = 0;
  if (IsEmpty() || other.IsEmpty() || (percent == 0 && !RectsOverlap(GetRect(), other.GetRect())))
    return false;
  if (!HasPolygon() && !other.HasPolygon()) return m_complex.Contains(other.m_complex, percent, outPercent);
  bool ok = true, holds;
  if (!HasPolygon()) {
    // An area that holds the whole bounding rectangle of the polygon also holds the polygon, so no
    // polygon test is needed.
    if (m_complex.Contains(other.GetRect(), 100)) return true;
    holds = BoxOf(m_complex).Contains(*other.m_polygon, &ok, percent, outPercent);
  } else if (other.HasPolygon()) {
    holds = m_polygon->Contains(*other.m_polygon, &ok, percent, outPercent);
  } else {
    holds = m_polygon->Contains(other.m_complex, &ok, percent, outPercent);
  }
  // When ok comes back false, the polygon's answer is dropped and the two areas are compared for
  // full containment.
  return ok ? holds : AreaOf(*this).Contains(AreaOf(other), 100);
}

bool zqOutline::IsContainedBy(const zqRect& r, int32_t percent, int32_t* outPercent) const {
  if (outPercent) *outPercent = 0;
  // The bounding rectangle is tested first because it is cheap; just the outlines that pass cost a
  // temporary outline of r.
  return !IsEmpty() && r.Contains(GetRect(), percent) && zqOutline(r).Contains(*this, percent, outPercent);
}

bool zqOutline::IsContainedBy(const zqComplex& c, int32_t percent, int32_t* outPercent) const {
  if (outPercent) *outPercent = 0;
  if (IsEmpty() || !c.BoundRect().Contains(GetRect(), percent)) return false;
  return HasPolygon() ? zqOutline(c).Contains(*this, percent, outPercent)
                      : c.Contains(m_complex, percent, outPercent);
}

bool zqOutline::operator&(const zqOutline& other) const {
  if (IsEmpty() || other.IsEmpty()) return false;
  // The mixed test has the polygon on its left, so the operands change places when the polygon
  // belongs to the other outline.
  if (HasPolygon()) return other.HasPolygon() ? *m_polygon & *other.m_polygon : *m_polygon & other.m_complex;
  return other.HasPolygon() ? *other.m_polygon & m_complex : m_complex & other.m_complex;
}

bool zqOutline::operator&(const zqRect& r) const {
  return !IsEmpty() && (HasPolygon() ? *m_polygon & r : m_complex & r);
}

bool zqOutline::operator&(const zqComplex& c) const {
  return !IsEmpty() && (HasPolygon() ? *m_polygon & c : m_complex & c);
}

// ---- Combining

namespace {

// An approximated part makes the whole approximated; otherwise the coarser value counts. So 0 and
// -1 give -1, and 2 and 5 give 5.
int32_t CommonFlatness(int32_t a, int32_t b) { return a < 0 || b < 0 ? -1 : std::max(a, b); }

}  // namespace

int16_t zqOutline::operator&=(const zqOutline& other) {
  if (IsEmpty()) return zqStatusOK;
  if (other.IsEmpty()) {
    Clear();
    return zqStatusOK;
  }
  // A single rectangle that covers this outline can't cut anything off, so the shape, its polygon
  // and its flatness stay as they are.
  if (!other.HasPolygon() && other.IsRect() && other.GetRect().Contains(GetRect(), 100)) return zqStatusOK;
  if (HasPolygon() || other.HasPolygon()) {
    int16_t status = zqStatusOK;
    if (!m_complex.IsEmpty() && !other.m_complex.IsEmpty()) status = m_complex &= other.m_complex;
    if (status == zqStatusOK && HasPolygon()) {
      status = other.HasPolygon() ? * m_polygon &= * other.m_polygon : * m_polygon &= other.m_complex;
    } else if (status == zqStatusOK) {
      // Reached only when this outline has no polygon, so the other must have one. That one is
      // const, hence the cut is made on a copy.
      zqPolygon common(*other.m_polygon);
      status = common &= m_complex;
      if (status == zqStatusOK && !common.IsEmpty()) GetPolygon().Set(common);
    }
    // The polygons could not be combined, so both sides continue as areas, with bounding
    // rectangles in place of polygons.
    if (status == zqStatusImpossible) {
      ConvertToComplex();
      status = m_complex &= AreaOf(other);
    }
    Remember(status);
  } else {
    Remember(m_complex &= other.m_complex);
  }
  if (m_status == zqStatusOK) m_flatness = CommonFlatness(m_flatness, other.m_flatness);
  return m_status;
}

int16_t zqOutline::operator&=(const zqRect& r) {
  if (IsEmpty()) return zqStatusOK;
  if (!r.IsValid()) {
    Clear();
    return zqStatusOK;
  }
  // A polygon that can't be cut is emptied, since leaving it whole would keep parts outside r.
  if (HasPolygon() && (*m_polygon &= r) != zqStatusOK) m_polygon->Clear();
  return Remember(m_complex &= r);
}

int16_t zqOutline::operator&=(const zqComplex& c) {
  if (IsEmpty()) return zqStatusOK;
  if (c.IsEmpty()) {
    Clear();
    return zqStatusOK;
  }
  if (HasPolygon() && (*m_polygon &= c) != zqStatusOK) m_polygon->Clear();
  return Remember(m_complex &= c);
}

int16_t zqOutline::operator+=(const zqRect& r) {
  // Widens a flat rectangle, since it has no area to add: top and bottom both 5 become 5 to 6.
  // Unset sides stay unset. The sum is made in 64 bits so that the largest coordinate can't
  // overflow before it is clamped.
  zqRect area = r;
  if (area.top == area.bottom && area.top != zqUnsetCoord)
    area.bottom = zqClampCoord(int64_t{area.bottom} + 1);
  if (area.left == area.right && area.left != zqUnsetCoord)
    area.right = zqClampCoord(int64_t{area.right} + 1);
  m_polygon = nullptr;
  return Remember(m_complex += area);
}

int16_t zqOutline::operator+=(const zqComplex& c) {
  if (c.IsEmpty()) return m_status;
  if (IsEmpty()) return Set(c);
  ConvertToComplex();
  return Remember(m_complex += c);
}

int16_t zqOutline::operator+=(const zqOutline& other) {
  // Adding an outline to itself changes nothing. Leaving early also keeps ConvertToComplex from
  // changing other while it is still being read.
  if (this == &other || other.IsEmpty()) return m_status;
  if (IsEmpty()) return Set(other);
  if (HasPolygon() || other.HasPolygon()) {
    // Starts as a failure so that an outline without a polygon goes straight to merging the areas
    // below.
    int16_t status = zqStatusImpossible;
    if (HasPolygon())
      status = other.HasPolygon() ? * m_polygon += * other.m_polygon : * m_polygon += other.m_complex;
    if (status != zqStatusOK) {
      ConvertToComplex();
      Remember(m_complex += AreaOf(other));
    }
  } else {
    Remember(m_complex += other.m_complex);
  }
  m_flatness = CommonFlatness(m_flatness, other.m_flatness);
  return m_status;
}

int16_t zqOutline::operator^=(const zqRect& r) {
  // The exclusive or works on areas, so a polygon is first replaced by its bounding rectangle.
  ConvertToComplex();
  return m_complex ^= r;
}

int16_t zqOutline::operator^=(const zqComplex& c) {
  ConvertToComplex();
  return m_complex ^= c;
}

int16_t zqOutline::operator^=(const zqOutline& other) {
  ConvertToComplex();
  return other.HasPolygon() ? m_complex ^= AreaOf(other) : m_complex ^= other.m_complex;
}

// ---- The polygon form

int16_t zqOutline::ConvertToPoly() {
  if (m_complex.IsEmpty()) return zqStatusImpossible;
  // An area in several parts can't be followed as one border, so the polygon becomes its bounding
  // rectangle and the area stays beside it. A connected area is handed over to the polygon and
  // then deleted.
  if (!m_complex.IsConnected(true)) return Remember(GetPolygon().Set(m_complex.BoundRect()));
  Remember(GetPolygon().Set(m_complex));
  m_complex.DeleteAllBlocks();
  return m_status;
}

int16_t zqOutline::ConvertToComplex() {
  // The bounding rectangle replaces whatever area was held beside the polygon, and it must be read
  // before the polygon is released. Without a polygon the area stays untouched.
  if (HasPolygon() && m_polygon->BoundRect().IsValid()) Remember(m_complex.Set(m_polygon->BoundRect()));
  m_polygon = nullptr;
  return m_status;
}
