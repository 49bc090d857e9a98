#pragma once

#include <cstdint>

/// Marks a side or coordinate that nobody has set yet.
inline constexpr int32_t zqUnsetCoord = static_cast<int32_t>(0xDEADBEEFu);

/// The nearest 32-bit coordinate: geometry at the edge of the number range sticks to it instead of wrapping.
constexpr int32_t zqClampCoord(int64_t v) {
  return v < INT32_MIN ? INT32_MIN : v > INT32_MAX ? INT32_MAX : static_cast<int32_t>(v);
}
/// The same for a real number, truncated toward zero; 0 for "not a number".
constexpr int32_t zqClampCoord(double v) {
  return v != v               ? 0
         : v <= -2147483648.0 ? INT32_MIN
         : v >= 2147483647.0  ? INT32_MAX
                              : static_cast<int32_t>(v);
}

/// A point in engine units (600 to the inch, y grows downward). The vertical coordinate always comes first,
/// except in Offset and Scale.
struct zqPoint {
  int32_t y = 0;
  int32_t x = 0;

  zqPoint() = default;
  zqPoint(int32_t y, int32_t x) : y(y), x(x) {}

  void Set(const zqPoint& p) { *this = p; }
  void Offset(int32_t dx, int32_t dy);
  void Scale(int32_t xNum, int32_t xDen, int32_t yNum, int32_t yDen);

  bool operator==(const zqPoint&) const = default;

  // Arithmetic is by component and wraps at 32 bits. Dividing by 0, in either component, changes nothing.
  zqPoint operator+(const zqPoint& p) const;
  zqPoint operator-(const zqPoint& p) const;
  zqPoint operator*(const zqPoint& p) const;
  zqPoint operator/(const zqPoint& p) const;
  zqPoint operator+(int32_t n) const { return *this + zqPoint(n, n); }
  zqPoint operator-(int32_t n) const { return *this - zqPoint(n, n); }
  zqPoint operator*(int32_t n) const { return *this * zqPoint(n, n); }
  zqPoint operator/(int32_t n) const { return *this / zqPoint(n, n); }
  zqPoint& operator+=(const zqPoint& p) { return *this = *this + p; }
  zqPoint& operator-=(const zqPoint& p) { return *this = *this - p; }
  zqPoint& operator*=(const zqPoint& p) { return *this = *this * p; }
  zqPoint& operator/=(const zqPoint& p) { return *this = *this / p; }
  zqPoint& operator+=(int32_t n) { return *this = *this + n; }
  zqPoint& operator-=(int32_t n) { return *this = *this - n; }
  zqPoint& operator*=(int32_t n) { return *this = *this * n; }
  zqPoint& operator/=(int32_t n) { return *this = *this / n; }
};

/// A stretch of one axis, half-open: [start, end). It knows no unset ends; the projection of a rectangle with
/// unset sides carries the marker as a plain number.
struct zqSegm {
  int32_t start = 0;
  int32_t end = 0;

  zqSegm() = default;
  zqSegm(int32_t start, int32_t end) : start(start), end(end) {}

  bool operator==(const zqSegm&) const = default;

  bool IsValInside(int32_t v) const { return start <= v && v < end; }
  /// Grows until v is a border: the value itself becomes the end, so it need not lie inside afterwards.
  void Enclose(int32_t v);
  void Enclose(const zqSegm& s);
  /// Keeps the given share of the length around the middle; above 100 the segment grows.
  void Shrink(int32_t percent);
  /// Tells whether at least this share of s lies in here; outPercent, if given, receives the share.
  bool Contains(const zqSegm& s, int32_t percent, int32_t* outPercent = nullptr) const;
  /// 0 inside and on both borders.
  int32_t DistFrom(int32_t v) const;
  int32_t DistFrom(const zqSegm& s) const;
  int32_t OverlapSize(const zqSegm& s) const;
};

/// An axis-aligned rectangle, half-open: rows top <= y < bottom, columns left <= x < right.
///
/// Any side may be unset, and a new rectangle has no side set. Three rules go with that: growing, clipping
/// and moving skip unset sides; measuring takes the rectangle as not valid; corners, projections and the
/// order use the raw numbers.
struct zqRect {
  int32_t top = zqUnsetCoord;
  int32_t bottom = zqUnsetCoord;
  int32_t left = zqUnsetCoord;
  int32_t right = zqUnsetCoord;

  zqRect() = default;
  zqRect(int32_t top, int32_t bottom, int32_t left, int32_t right)
      : top(top), bottom(bottom), left(left), right(right) {}

  static bool IsExtent(int32_t from, int32_t to) {
    return from != zqUnsetCoord && to != zqUnsetCoord && from < to;
  }

  /// All sides set and not empty.
  bool IsValid() const { return IsExtent(top, bottom) && IsExtent(left, right); }
  int32_t Height() const { return IsExtent(top, bottom) ? zqClampCoord(int64_t{bottom} - top) : 0; }
  int32_t Width() const { return IsExtent(left, right) ? zqClampCoord(int64_t{right} - left) : 0; }
  /// 0 when not valid. Areas are 64 bits wide everywhere: a page-wide object reaches past 32.
  uint64_t Area() const {
    return IsValid()
               ? static_cast<uint64_t>(int64_t{bottom} - top) * static_cast<uint64_t>(int64_t{right} - left)
               : 0;
  }

  bool operator==(const zqRect&) const = default;
  /// By top, left, bottom, right: the order in which every union keeps its rectangles.
  bool operator<(const zqRect& r) const {
    if (top != r.top) return top < r.top;
    if (left != r.left) return left < r.left;
    if (bottom != r.bottom) return bottom < r.bottom;
    return right < r.right;
  }

  void Offset(int32_t dx, int32_t dy);
  /// Moves every side outwards; negative values shrink.
  void Inflate(int32_t dx, int32_t dy);
  void Scale(int32_t xNum, int32_t xDen, int32_t yNum, int32_t yDen);

  void Enclose(const zqRect& r) {
    if (r.top != zqUnsetCoord && (top == zqUnsetCoord || r.top < top)) top = r.top;
    if (r.bottom != zqUnsetCoord && (bottom == zqUnsetCoord || r.bottom > bottom)) bottom = r.bottom;
    if (r.left != zqUnsetCoord && (left == zqUnsetCoord || r.left < left)) left = r.left;
    if (r.right != zqUnsetCoord && (right == zqUnsetCoord || r.right > right)) right = r.right;
  }
  /// Grows over the cell of the point, so the far sides end one past it.
  void Enclose(const zqPoint& p);

  /// Clips to the set sides of r; the result may be empty.
  void Intersection(const zqRect& r) { ClipTo(r); }
  /// Writes what a and b share; false when that is not a valid rectangle.
  static bool Intersection(const zqRect& a, const zqRect& b, zqRect& out);
  /// Like Intersection; tells whether a side changed.
  bool ClipTo(const zqRect& r);
  /// For other callers: moves the rectangle into bounds without resizing it; one that is too large ends at
  /// the top left.
  bool TrapInside(const zqRect& bounds);
  /// Centres on r, each axis on its own; an odd extent grows by one.
  void CenterOn(const zqRect& r);

  uint64_t CommonArea(const zqRect& r) const;
  /// The smaller of the vertical and the horizontal overlap; 0 when apart.
  int32_t MinOverlap(const zqRect& r) const;
  /// Tells whether at least this share of r's area lies in here. 0 asks whether any does, 100 without an
  /// output whether all does. outPercent receives the truncated share.
  bool Contains(const zqRect& r, int32_t percent, int32_t* outPercent = nullptr) const;
  bool IsPointIn(const zqPoint& p) const;
  /// -1 outside, 0 on the outermost row or column of cells, 1 further inside.
  int32_t WhereIsPoint(const zqPoint& p) const;

  // The far corners lie one past the last covered cell.
  zqPoint TopLeft() const { return {top, left}; }
  zqPoint TopRight() const { return {top, right}; }
  zqPoint BotLeft() const { return {bottom, left}; }
  zqPoint BotRight() const { return {bottom, right}; }
  /// A coordinate is unset where its axis has no extent.
  zqPoint Center() const;
  zqSegm XProj() const { return {left, right}; }
  zqSegm YProj() const { return {top, bottom}; }
};

/// One corner of a ring of points. Links are allocated one by one and own nothing. For other callers: shapes
/// in this code are polygons and sets of rectangles.
struct zqPointLink : zqPoint {
  zqPointLink* next = nullptr;
  zqPointLink* prev = nullptr;

  using zqPoint::zqPoint;

  /// Both return the new link, null when out of memory.
  zqPointLink* AddAfter(int32_t y, int32_t x);
  zqPointLink* AddBefore(int32_t y, int32_t x);
  /// Makes link the successor; the neighbours that lose their partner end there.
  void Connect(zqPointLink* link);
  void SeperateAfter();
  void Detach();
  /// Detaches and deletes this link.
  void Destroy();
  /// Reverses the direction of the whole ring.
  void Invert();
  /// Tells whether the position of link lies within the angle that the ring forms here, on its left side.
  bool TestInclude(const zqPointLink* link) const;
};
