/*
 * Answers how an area relates to a rectangle or to another area: overlap, share covered, contact,
 * equality. It also tells connected parts apart and closes holes. Most queries follow one order:
 * convert the argument while the area is still in its own mode, join the split parts, enter
 * HalfOpen, then search m_rects. Guards may nest, since an inner one finds the mode already
 * changed and leaves the restoring to the outer one. The share queries meet in Judge, the contact
 * queries in ContactOf, and Fill builds on the splitting.
 */
#include <algorithm>

#include "foundation/complex.h"
#include "foundation/complex_halfopen.h"

namespace {

/// The cells around r and r itself: whatever touches r overlaps this.
zqRect WithSurroundings(const zqRect& r) {
  // The sums are made in 64 bits and then clamped, so a rectangle at the end of the coordinate
  // range does not wrap round to the other end.
  return {zqClampCoord(int64_t{r.top} - 1), zqClampCoord(int64_t{r.bottom} + 1),
          zqClampCoord(int64_t{r.left} - 1), zqClampCoord(int64_t{r.right} + 1)};
}

bool BoxesOverlap(const zqRect& a, const zqRect& b) {
  return a.IsValid() && b.IsValid() && zqRectStore::Overlap(a, b);
}

/// Writes the share and judges it; of nothing there is no share.
bool Judge(uint64_t part, uint64_t whole, int32_t percent, int32_t* outPercent) {
  // The product is formed in double because part times 100 could overflow 64 bits. With 30 of 120
  // the share is 25, which meets a percent of 25 but not 26. Below 1 percent the share is not
  // consulted: a single common cell is enough, however little it amounts to.
  const int32_t share = whole ? zqClampCoord(double(part) * 100.0 / double(whole)) : 0;
  if (outPercent) *outPercent = share;
  return percent >= 1 ? share >= percent : part > 0;
}

// The order runs from farthest to closest, and Adjacent relies on it when it keeps the maximum.
enum class Contact { None, Corner, Edge, Overlap };

Contact ContactOf(const zqRect& a, const zqRect& b) {
  // The length the two have in common on each axis: negative is a gap, 0 a shared border line.
  // Rows 0 to 10 and 10 to 20 give down 0; with columns 0 to 5 and 3 to 8 across is 2, so they
  // meet along an edge. With columns 5 to 8 instead, across is 0 too and only the corners meet.
  const int64_t down = int64_t{std::min(a.bottom, b.bottom)} - std::max(a.top, b.top);
  const int64_t across = int64_t{std::min(a.right, b.right)} - std::max(a.left, b.left);
  if (down < 0 || across < 0) return Contact::None;
  if (down > 0 && across > 0) return Contact::Overlap;
  return down > 0 || across > 0 ? Contact::Edge : Contact::Corner;
}

}  // namespace

bool zqComplex::operator&(const zqRect& r) const {
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  HalfOpen mode(*this);
  return m_rects.AnyIn(area);
}

bool zqComplex::operator&(const zqComplex& other) const {
  JoinParts();
  other.JoinParts();
  HalfOpen mode(*this), otherMode(other);
  if (!BoxesOverlap(BoundRect(), other.BoundRect())) return false;
  // Walks the store with fewer rectangles and searches the larger one. std::tie yields references,
  // so neither store is copied.
  const auto& [few, many] = m_rects.Size() < other.m_rects.Size() ? std::tie(m_rects, other.m_rects)
                                                                  : std::tie(other.m_rects, m_rects);
  for (const zqRect& r : few) {
    if (many.AnyIn(r)) return true;
  }
  return false;
}

uint64_t zqComplex::OverlapArea(const zqRect& r) const {
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  HalfOpen mode(*this);
  uint64_t sum = 0;
  if (!area.IsValid()) return sum;
  // Adding up the pieces counts each cell once only as long as the stored rectangles do not
  // overlap one another. The callback returns true to keep the search going.
  m_rects.ForEachIn(area, [&](const zqRect& e) {
    sum += e.CommonArea(area);
    return true;
  });
  return sum;
}

uint64_t zqComplex::OverlapArea(const zqComplex& other) const {
  JoinParts();
  other.JoinParts();
  // Both guards must stand before the loop: the inner call takes each rectangle of the other area
  // in this area's mode, so the two modes have to agree.
  HalfOpen mode(*this), otherMode(other);
  uint64_t sum = 0;
  for (const zqRect& r : other.m_rects) sum += OverlapArea(r);
  return sum;
}

bool zqComplex::Contains(const zqRect& r, int32_t percent, int32_t* outPercent) const {
  const zqRect area = ToHalfOpen(r);
  if (outPercent) *outPercent = 0;
  JoinParts();
  HalfOpen mode(*this);
  if (!BoxesOverlap(BoundRect(), area)) return false;
  // When no share is wanted, the first hit settles it and nothing need be summed.
  if (percent == 0 && !outPercent) return *this & area;
  return Judge(OverlapArea(area), area.Area(), percent, outPercent);
}

bool zqComplex::Contains(const zqComplex& other, int32_t percent, int32_t* outPercent) const {
  if (outPercent) *outPercent = 0;
  JoinParts();
  other.JoinParts();
  HalfOpen mode(*this), otherMode(other);
  if (!BoxesOverlap(BoundRect(), other.BoundRect())) return false;
  if (percent == 0 && !outPercent) return *this & other;
  return Judge(OverlapArea(other), other.m_area, percent, outPercent);
}

bool zqComplex::IsContainedBy(const zqRect& r, int32_t percent, int32_t* outPercent) const {
  // The whole is this area and not r, the reverse of Contains: if 40 of its 50 cells lie in r, the
  // share is 80, however large r is.
  const uint64_t inside = OverlapArea(r);  // joins the parts first
  return Judge(inside, m_area, percent, outPercent);
}

int32_t zqComplex::GetPercentBoxOverlap(const zqRect& r) const {
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  HalfOpen mode(*this);
  zqRect hull;
  // Measures the box around the clipped pieces, not the pieces themselves. Two single cells in
  // opposite corners of a 10 by 10 rectangle therefore give 100 percent.
  m_rects.ForEachIn(area, [&](const zqRect& e) {
    zqRect inside;
    if (zqRect::Intersection(e, area, inside)) hull.Enclose(inside);
    return true;
  });
  int32_t share = 0;
  Judge(hull.Area(), area.Area(), 0, &share);
  return share;
}

bool zqComplex::EnclosedWithin(const zqRect& r) const {
  const zqRect& bound = BoundRect();
  // Compares with the bounding box alone, so r may lie in a hole. A shared side already fails, and
  // r is taken as given, in the area's own mode.
  return r.top > bound.top && r.bottom < bound.bottom && r.left > bound.left && r.right < bound.right;
}

// True if the bounding box lies wholly in r and shares at least one side with it. Fill uses this
// to tell gaps open to the outside from holes.
bool zqComplex::TouchesInside(const zqRect& r) const {
  const zqRect& bound = BoundRect();
  if (m_rects.Empty() || !r.Contains(bound, 100)) return false;
  return bound.top == r.top || bound.bottom == r.bottom || bound.left == r.left || bound.right == r.right;
}

bool zqComplex::Adjacent(const zqRect& r, bool corners) const {
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  if (m_rects.Empty()) return false;
  HalfOpen mode(*this);
  Contact closest = Contact::None;
  // The search finds only what overlaps, so it is widened by one cell to catch neighbours that
  // merely share a border or corner. An overlap ends it at once, because nothing found later could
  // make the answer true.
  m_rects.ForEachIn(WithSurroundings(area), [&](const zqRect& e) {
    closest = std::max(closest, ContactOf(e, area));
    return closest != Contact::Overlap;
  });
  return closest == Contact::Edge || (closest == Contact::Corner && corners);
}

bool zqComplex::Adjacent(const zqComplex& other, bool corners) const {
  JoinParts();
  other.JoinParts();
  if (m_rects.Empty() || other.m_rects.Empty()) return false;
  HalfOpen mode(*this), otherMode(other);
  // Overlap has to be ruled out for the areas as a whole. The test below looks at one rectangle at
  // a time and would accept one that touches while another one overlaps.
  if (ContactOf(BoundRect(), other.BoundRect()) == Contact::None || *this & other) return false;
  const bool otherHasFewer = other.m_rects.Size() < m_rects.Size();
  const zqComplex& few = otherHasFewer ? other : *this;
  const zqComplex& many = otherHasFewer ? *this : other;
  return std::any_of(few.m_rects.begin(), few.m_rects.end(),
                     [&](const zqRect& r) { return many.Adjacent(r, corners); });
}

bool zqComplex::IsPointIn(const zqPoint& p) const {
  return BoundRect().IsPointIn(p) &&
         m_rects.AnyIn({p.y, zqClampCoord(int64_t{p.y} + 1), p.x, zqClampCoord(int64_t{p.x} + 1)});
}

bool zqComplex::EqualComplexes(const zqComplex& a, const zqComplex& b) {
  // The sizes are compared first because std::equal, given only the start of the second range,
  // would read past the end of a shorter one.
  if (a.Rects().Size() != b.Rects().Size() || a.m_parts.size() != b.m_parts.size()) return false;
  return std::equal(a.begin(), a.end(), b.begin()) &&
         std::equal(a.m_parts.begin(), a.m_parts.end(), b.m_parts.begin(),
                    [](const auto& p, const auto& q) { return EqualComplexes(*p, *q); });
}

// ---- Connected parts

/// Numbers the part of each rectangle, by its first rectangle; the area is in canonical form. There, runs of
/// one row never touch, so contacts are between a lower border and an upper one at the same height.
std::vector<int32_t> zqComplex::PartNumbers(bool diagonal, int32_t& parts) const {
  const std::vector<zqRect> rects(m_rects.begin(), m_rects.end());
  const auto count = static_cast<int32_t>(rects.size());
  // leader holds a forest: each rectangle points towards the lowest index of its group, and a root
  // points to itself.
  std::vector<int32_t> byBottom(rects.size()), leader(rects.size());
  for (int32_t i = 0; i < count; ++i) byBottom[i] = leader[i] = i;
  std::sort(byBottom.begin(), byBottom.end(), [&](int32_t a, int32_t b) {
    return rects[a].bottom != rects[b].bottom ? rects[a].bottom < rects[b].bottom
                                              : rects[a].left < rects[b].left;
  });
  // Follows the pointers to the root and shortens the path on the way, which keeps later lookups
  // quick.
  const auto find = [&](int32_t i) {
    while (leader[i] != i) i = leader[i] = leader[leader[i]];
    return i;
  };
  for (int32_t i = 0; i < count; ++i) {
    const zqRect& r = rects[i];
    // Skips what ends above r, then what ends at its upper border but lies wholly to the left. The
    // search is valid because runs of one row are apart, so sorting by left also sorts by right.
    auto above = std::partition_point(byBottom.begin(), byBottom.end(), [&](int32_t j) {
      return rects[j].bottom != r.top ? rects[j].bottom < r.top : rects[j].right < r.left;
    });
    for (; above != byBottom.end() && rects[*above].bottom == r.top && rects[*above].left <= r.right;
         ++above) {
      // The bounds of the walk include equality, so corner contacts get this far and are dropped
      // here unless diagonal is set.
      if (!diagonal && ContactOf(rects[*above], r) == Contact::Corner) continue;
      const int32_t a = find(*above), b = find(i);
      // The smaller index always becomes the root, which the numbering below depends on.
      leader[std::max(a, b)] = std::min(a, b);
    }
  }
  std::vector<int32_t> part(rects.size());
  parts = 0;
  // A root comes before the other members of its group, so its number is already there when they
  // ask for it. With rectangles 0 and 2 joined, the leaders 0, 1, 0 give the parts 0, 1, 0.
  for (int32_t i = 0; i < count; ++i) part[i] = find(i) == i ? parts++ : part[find(i)];
  return part;
}

int32_t zqComplex::NumberConnectedComplexs(bool diagonal) const {
  // After a split this object holds one part itself and m_parts the others, hence the 1.
  if (!m_parts.empty()) return 1 + static_cast<int32_t>(m_parts.size());
  if ((!m_canonical && Update() != zqStatusOK) || m_rects.Size() < 2) return 1;
  HalfOpen mode(*this);
  int32_t parts = 1;
  PartNumbers(diagonal, parts);
  return parts;
}

int16_t zqComplex::SplitDisconnectedComplexs(bool diagonal) {
  if (!m_parts.empty()) return zqStatusOK;
  if (!m_canonical) {
    const int16_t status = Update();
    if (status != zqStatusOK) return status;
  }
  if (m_rects.Size() < 2) return zqStatusOK;
  HalfOpen mode(*this);
  int32_t parts = 1;
  const std::vector<int32_t> part = PartNumbers(diagonal, parts);
  if (parts < 2) return zqStatusOK;
  std::vector<std::vector<zqRect>> shares(static_cast<size_t>(parts));
  // The numbers run in step with m_rects, so the store must stay untouched until this loop is
  // done. Only then does Replace cut it down to the first part.
  auto number = part.begin();
  for (const zqRect& r : m_rects) shares[static_cast<size_t>(*number++)].push_back(r);
  Replace(std::move(shares[0]));
  for (size_t i = 1; i < shares.size(); ++i) {
    m_parts.push_back(std::make_unique<zqComplex>());
    m_parts.back()->Replace(std::move(shares[i]));
  }
  return zqStatusOK;
}

std::unique_ptr<zqComplex> zqComplex::RemoveDisconnectedComplex(bool diagonal) {
  if (!m_canonical) Update();
  // m_split records that splitting has succeeded, so an area in one piece is not examined again on
  // every call. diagonal matters only to the call that does the splitting. One part stays in this
  // object, and null means that no others are left.
  if (m_parts.empty() && !m_split) m_split = SplitDisconnectedComplexs(diagonal) == zqStatusOK;
  if (m_parts.empty()) return nullptr;
  auto part = std::move(m_parts.front());
  m_parts.erase(m_parts.begin());
  return part;
}

int16_t zqComplex::Fill(bool diagonal) {
  // A hole needs a rectangle on each of its four sides.
  if (GetNumberOfEntries() <= 3) return zqStatusOK;
  HalfOpen mode(*this);
  const zqRect box = BoundRect();
  zqComplex gaps;
  gaps.Set(box);
  int16_t status = gaps -= *this;
  if (status != zqStatusOK) return status;
  if (gaps.IsEmpty()) return zqStatusRefused;
  status = gaps.SplitDisconnectedComplexs(diagonal);
  if (status != zqStatusOK) return status;
  if (gaps.m_parts.empty()) return gaps.TouchesInside(box) ? zqStatusOK : *this += gaps;
  // The split left one gap in gaps itself. It is copied into the list so that the loop sees them
  // all.
  gaps.m_parts.push_back(std::make_unique<zqComplex>());
  gaps.m_parts.back()->Replace({gaps.m_rects.begin(), gaps.m_rects.end()});
  for (const auto& gap : gaps.m_parts) {
    if (gap->TouchesInside(box)) continue;
    // Nothing stands in a gap, so its rectangles can go in as they are.
    for (const zqRect& r : gap->m_rects) Put(r);
  }
  return m_canonical ? zqStatusOK : Update();
}
