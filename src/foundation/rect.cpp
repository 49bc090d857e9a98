/*
 * Does the coordinate arithmetic for points, stretches, rectangles and linked corners. Rectangle
 * methods pass their sides to small helpers that skip the unset marker, work in 64 bits or in
 * double, and clamp the result back to 32 bits. Point operators wrap instead. Measuring methods
 * check validity first, because clipping takes over a missing side from the other rectangle. The
 * link methods keep next and prev of neighbouring links in step, for closed rings and for open
 * chains.
 */
#include "foundation/rect.h"

#include <algorithm>
#include <functional>
#include <new>
#include <utility>

namespace {

// A side that really has the marker's value counts as unset too.
bool IsSet(int32_t v) { return v != zqUnsetCoord; }

// Callers compute in unsigned numbers, where overflow wraps; in signed ones it would be undefined.
int32_t Wrap(uint32_t v) { return static_cast<int32_t>(v); }

void Move(int32_t& side, int64_t by) {
  if (IsSet(side)) side = zqClampCoord(side + by);
}

void Multiply(int32_t& side, double ratio) {
  if (IsSet(side)) side = zqClampCoord(side * ratio);
}

/// Takes v over where the side is unset or where v goes further.
template <class Further>
void Take(int32_t& side, int32_t v, Further further) {
  if (IsSet(v) && (!IsSet(side) || further(v, side))) side = v;
}

// Negative when there is a gap: [0, 10) and [15, 20) give 10 - 15 = -5. Touching stretches give 0.
int64_t Overlap(int32_t aStart, int32_t aEnd, int32_t bStart, int32_t bEnd) {
  return int64_t{std::min(aEnd, bEnd)} - std::max(aStart, bStart);
}

/// Moves [start, end) between low and high, the low border having the last word.
bool Trap(int32_t& start, int32_t& end, int32_t low, int32_t high) {
  if (!IsSet(start) || !IsSet(end) || !IsSet(low) || !IsSet(high)) return false;
  int64_t by = std::min<int64_t>(0, int64_t{high} - end);
  by += std::max<int64_t>(0, low - (start + by));
  // For [5, 25) between 0 and 10 the high border asks for -15, then the low one gives back 10, so
  // the move is -5 and the result [0, 20).
  Move(start, by);
  Move(end, by);
  return by != 0;
}

void Center(int32_t& start, int32_t& end, int32_t onStart, int32_t onEnd) {
  if (!zqRect::IsExtent(start, end) || !zqRect::IsExtent(onStart, onEnd)) return;
  // Rounded up, so that an odd length grows: [0, 5) centred on [10, 20) has half 3 and middle 15
  // and becomes [12, 18).
  const int64_t half = (int64_t{end} - start + 1) / 2;
  const int64_t mid = (int64_t{onStart} + onEnd) / 2;
  start = zqClampCoord(mid - half);
  end = zqClampCoord(mid + half);
}

/// Above 0 when c lies to the left of the way from a to b, below 0 to the right (y pointing up).
int Turn(const zqPoint& a, const zqPoint& b, const zqPoint& c) {
  // A difference of coordinates takes 33 bits with its sign, so the products and their difference
  // can pass 64.
  const auto wide = [](int64_t v) { return static_cast<__int128>(v); };
  const __int128 cross =
      wide(int64_t{b.x} - a.x) * (int64_t{c.y} - a.y) - wide(int64_t{b.y} - a.y) * (int64_t{c.x} - a.x);
  return cross > 0 ? 1 : cross < 0 ? -1 : 0;
}

}  // namespace

// The arguments come horizontal first, the point vertical first. The sum wraps, whereas
// zqRect::Offset sticks to the limits.
void zqPoint::Offset(int32_t dx, int32_t dy) { *this += zqPoint(dy, dx); }

void zqPoint::Scale(int32_t xNum, int32_t xDen, int32_t yNum, int32_t yDen) {
  // The added half rounds positive values to the nearest before the clamp truncates: 7 * 1 / 4 +
  // 0.5 = 2.25 gives 2, and 5 * 1 / 2 + 0.5 gives 3.
  x = zqClampCoord(double(x) * xNum / xDen + 0.5);
  y = zqClampCoord(double(y) * yNum / yDen + 0.5);
}

zqPoint zqPoint::operator+(const zqPoint& p) const {
  return {Wrap(uint32_t(y) + uint32_t(p.y)), Wrap(uint32_t(x) + uint32_t(p.x))};
}

zqPoint zqPoint::operator-(const zqPoint& p) const {
  return {Wrap(uint32_t(y) - uint32_t(p.y)), Wrap(uint32_t(x) - uint32_t(p.x))};
}

zqPoint zqPoint::operator*(const zqPoint& p) const {
  return {Wrap(uint32_t(y) * uint32_t(p.y)), Wrap(uint32_t(x) * uint32_t(p.x))};
}

zqPoint zqPoint::operator/(const zqPoint& p) const {
  if (p.y == 0 || p.x == 0) return *this;
  // Divided in 64 bits because INT32_MIN / -1 does not fit in 32; the quotient then wraps back to
  // INT32_MIN.
  return {Wrap(uint32_t(int64_t{y} / p.y)), Wrap(uint32_t(int64_t{x} / p.x))};
}

void zqSegm::Enclose(int32_t v) {
  start = std::min(start, v);
  end = std::max(end, v);
}

void zqSegm::Enclose(const zqSegm& s) {
  Enclose(s.start);
  Enclose(s.end);
}

// A percent of 0 or less changes nothing. Half the new length is truncated: [0, 10) at 50 has half
// 2 and middle 5 and becomes [3, 7).
void zqSegm::Shrink(int32_t percent) {
  if (percent <= 0 || percent == 100) return;
  // Two factors of 32 bits and one more bit still fit.
  const int64_t half = (int64_t{end} - start) * percent / 200;
  const int64_t mid = (int64_t{start} + end + 1) / 2;
  start = zqClampCoord(mid - half);
  end = zqClampCoord(mid + half);
}

bool zqSegm::Contains(const zqSegm& s, int32_t percent, int32_t* outPercent) const {
  // The short way compares borders, so an empty s within them is contained; the way below gives it
  // a share of 0.
  if (percent >= 100 && !outPercent) return start <= s.start && s.end <= end;
  const int64_t overlap = Overlap(start, end, s.start, s.end);
  const int64_t length = int64_t{s.end} - s.start;
  // An overlap of at least 1 implies a length of at least 1, so the division does not meet zero.
  // [5, 20) in [0, 10) gives 500 / 15 = 33.
  const auto share = static_cast<int32_t>(overlap < 1 ? 0 : overlap == length ? 100 : overlap * 100 / length);
  if (outPercent) *outPercent = share;
  return share >= percent;
}

int32_t zqSegm::DistFrom(int32_t v) const {
  return zqClampCoord(v < start ? int64_t{start} - v : v > end ? int64_t{v} - end : 0);
}

int32_t zqSegm::DistFrom(const zqSegm& s) const {
  if (end < s.start) return zqClampCoord(int64_t{s.start} - end);
  if (s.end < start) return zqClampCoord(int64_t{start} - s.end);
  return 0;
}

int32_t zqSegm::OverlapSize(const zqSegm& s) const {
  return zqClampCoord(std::max<int64_t>(0, Overlap(start, end, s.start, s.end)));
}

// Each side is clamped by itself, so a rectangle pushed against the end of the number range loses
// size.
void zqRect::Offset(int32_t dx, int32_t dy) {
  Move(top, dy);
  Move(bottom, dy);
  Move(left, dx);
  Move(right, dx);
}

void zqRect::Inflate(int32_t dx, int32_t dy) {
  // Negated in 64 bits, as -INT32_MIN does not fit in 32. Shrinking by more than half lets the
  // sides cross, and the rectangle is then not valid.
  Move(top, -int64_t{dy});
  Move(bottom, dy);
  Move(left, -int64_t{dx});
  Move(right, dx);
}

// Truncates without the added half of zqPoint::Scale: a side at 7 scaled by 1/4 goes to 1, a point
// to 2.
void zqRect::Scale(int32_t xNum, int32_t xDen, int32_t yNum, int32_t yDen) {
  const double yRatio = double(yNum) / yDen, xRatio = double(xNum) / xDen;
  Multiply(top, yRatio);
  Multiply(bottom, yRatio);
  Multiply(left, xRatio);
  Multiply(right, xRatio);
}

void zqRect::Enclose(const zqPoint& p) {
  Take(top, p.y, std::less<>());
  Take(left, p.x, std::less<>());
  // The far side is exclusive, so a point lying on it is still outside and moves it: y = 3 in a
  // new rectangle gives rows [3, 4).
  if (!IsSet(bottom) || p.y >= bottom) bottom = zqClampCoord(int64_t{p.y} + 1);
  if (!IsSet(right) || p.x >= right) right = zqClampCoord(int64_t{p.x} + 1);
}

bool zqRect::Intersection(const zqRect& a, const zqRect& b, zqRect& out) {
  // Works on a copy, so out may be a or b itself. It is written even when the answer is false.
  zqRect common = a;
  common.ClipTo(b);
  out = common;
  return out.IsValid();
}

// An unset side takes over that of r. For rectangles that lie apart the sides end up crossed.
bool zqRect::ClipTo(const zqRect& r) {
  const zqRect before = *this;
  Take(top, r.top, std::greater<>());
  Take(bottom, r.bottom, std::less<>());
  Take(left, r.left, std::greater<>());
  Take(right, r.right, std::less<>());
  return *this != before;
}

bool zqRect::TrapInside(const zqRect& bounds) {
  // Both axes are moved before the answers are joined; a direct || would skip the second after a
  // move in the first.
  const bool down = Trap(top, bottom, bounds.top, bounds.bottom);
  const bool across = Trap(left, right, bounds.left, bounds.right);
  return down || across;
}

// The :: reaches the helper above, which the member Center would otherwise hide.
void zqRect::CenterOn(const zqRect& r) {
  ::Center(top, bottom, r.top, r.bottom);
  ::Center(left, right, r.left, r.right);
}

uint64_t zqRect::CommonArea(const zqRect& r) const {
  zqRect common;
  // Validity is checked before clipping: an unset rectangle would take over the sides of r and
  // seem to share its whole area.
  return IsValid() && r.IsValid() && Intersection(*this, r, common) ? common.Area() : 0;
}

int32_t zqRect::MinOverlap(const zqRect& r) const {
  if (!IsValid() || !r.IsValid()) return 0;
  const int64_t down = Overlap(top, bottom, r.top, r.bottom), across = Overlap(left, right, r.left, r.right);
  return zqClampCoord(std::max<int64_t>(0, std::min(down, across)));
}

bool zqRect::Contains(const zqRect& r, int32_t percent, int32_t* outPercent) const {
  const auto answer = [&](int32_t share, bool holds) {
    if (outPercent) *outPercent = share;
    return holds;
  };
  // Touching counts as apart, and that answer is false even for a percent of 0.
  if (top >= r.bottom || r.top >= bottom || left >= r.right || r.left >= right) return answer(0, false);
  if (top <= r.top && r.bottom <= bottom && left <= r.left && r.right <= right) return answer(100, true);
  // The sides have just shown that r is not wholly inside, so no area is needed.
  if (percent == 100 && !outPercent) return false;
  if (!IsValid() || !r.IsValid()) return answer(0, false);
  const uint64_t common = CommonArea(r);
  // In double, because 100 times a 64-bit area can overflow.
  const auto share = static_cast<int32_t>(double(common) * 100.0 / double(r.Area()));
  // Below 1 percent the area decides, not the share: 1 cell of 1000 truncates to 0 percent and
  // still counts.
  return answer(share, percent >= 1 ? share >= percent : common > 0);
}

bool zqRect::IsPointIn(const zqPoint& p) const {
  return IsValid() && top <= p.y && p.y < bottom && left <= p.x && p.x < right;
}

int32_t zqRect::WhereIsPoint(const zqPoint& p) const {
  if (!IsPointIn(p)) return -1;
  // In rows [0, 3) only row 1 is further inside; an extent of one or two has no such row.
  return top < p.y && p.y < bottom - 1 && left < p.x && p.x < right - 1;
}

zqPoint zqRect::Center() const {
  zqPoint middle(zqUnsetCoord, zqUnsetCoord);
  if (IsExtent(top, bottom)) middle.y = static_cast<int32_t>((int64_t{top} + bottom) / 2);
  if (IsExtent(left, right)) middle.x = static_cast<int32_t>((int64_t{left} + right) / 2);
  return middle;
}

// When memory runs out the chain stays as it was. The new link copies next before that is
// overwritten.
zqPointLink* zqPointLink::AddAfter(int32_t y, int32_t x) {
  auto* link = new (std::nothrow) zqPointLink(y, x);
  if (!link) return nullptr;
  link->prev = this;
  link->next = next;
  if (next) next->prev = link;
  next = link;
  return link;
}

zqPointLink* zqPointLink::AddBefore(int32_t y, int32_t x) {
  auto* link = new (std::nothrow) zqPointLink(y, x);
  if (!link) return nullptr;
  link->next = this;
  link->prev = prev;
  if (prev) prev->next = link;
  prev = link;
  return link;
}

// The old partners are cut off first, while the pointers to them are still there; link must not be
// null.
void zqPointLink::Connect(zqPointLink* link) {
  if (next) next->prev = nullptr;
  if (link->prev) link->prev->next = nullptr;
  next = link;
  link->prev = this;
}

void zqPointLink::SeperateAfter() {
  if (next) next->prev = nullptr;
  next = nullptr;
}

// The neighbours are joined to each other, so a ring stays closed without this link.
void zqPointLink::Detach() {
  if (next) next->prev = prev;
  if (prev) prev->next = next;
  next = prev = nullptr;
}

// The link must come from new and must not be used afterwards.
void zqPointLink::Destroy() {
  Detach();
  delete this;
}

void zqPointLink::Invert() {
  zqPointLink* link = this;
  do {
    std::swap(link->next, link->prev);
    link = link->prev;  // the old successor
  } while (link && link != this);
  // Back at the start means a closed ring, fully turned. Otherwise next now holds the old
  // predecessor: starting at b in a, b, c, the loop above turned b and c, and a remains.
  if (link) return;
  // An open chain: what lay before this link is still to be turned.
  for (link = next; link; link = link->next) std::swap(link->next, link->prev);
}

bool zqPointLink::TestInclude(const zqPointLink* link) const {
  // Neighbours at the same position give no direction, so the search goes on to the first one that
  // differs, on either side.
  const zqPointLink* before = prev;
  while (before && before != this && static_cast<const zqPoint&>(*before) == *this) before = before->prev;
  const zqPointLink* after = next;
  while (after && after != this && static_cast<const zqPoint&>(*after) == *this) after = after->next;
  if (!before || !after || before == this || after == this) return true;  // no angle here
  const int corner = Turn(*before, *this, *after);
  const bool leftOfWayIn = Turn(*before, *this, *link) >= 0, leftOfWayOut = Turn(*this, *after, *link) >= 0;
  // A left turn or straight way needs the point to the left of both ways; a right turn opens more
  // than half the plane, so one is enough. With y up and x first, on the way (0, 0), (10, 0), (10,
  // 10) the point (5, 5) is inside and (15, 5) is not.
  return corner >= 0 ? leftOfWayIn && leftOfWayOut : leftOfWayIn || leftOfWayOut;
}
