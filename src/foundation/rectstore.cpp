/*
 * Keeps rectangles in one of three shapes by their number: one in m_single, up to kFew in the
 * sorted m_row, more in groups of leaves with bounding boxes. Above kFew the row and the groups
 * stand for the same rectangles, and at least one of them is current: LineUp makes the row from
 * the groups, MakeGroups the groups from the row. Insert and Remove then work on the groups and
 * may leave the row to be remade, while searches skip boxes that miss the area.
 */
#include "foundation/rectstore.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

const zqRect& BoxOf(const zqRect& r) { return r; }
template <class Node>
const zqRect& BoxOf(const Node& node) {
  return node.box;
}

void Widen(zqRect& box, const zqRect& r) {
  box.top = std::min(box.top, r.top);
  box.bottom = std::max(box.bottom, r.bottom);
  box.left = std::min(box.left, r.left);
  box.right = std::max(box.right, r.right);
}

template <class Items>
zqRect BoxAround(const Items& items) {
  zqRect box = BoxOf(items.front());
  for (const auto& item : items) Widen(box, BoxOf(item));
  return box;
}

int64_t Height(const zqRect& r) { return int64_t{r.bottom} - r.top; }
int64_t Width(const zqRect& r) { return int64_t{r.right} - r.left; }

bool Holds(const zqRect& box, const zqRect& r) {
  return box.top <= r.top && r.bottom <= box.bottom && box.left <= r.left && r.right <= box.right;
}

/// How much height and width a box must gain to take r in.
int64_t Growth(const zqRect& box, const zqRect& r) {
  const auto past = [](int32_t a, int32_t b) { return std::max<int64_t>(0, int64_t{a} - b); };
  return past(box.top, r.top) + past(r.bottom, box.bottom) + past(box.left, r.left) +
         past(r.right, box.right);
}

/// The number of the node that has to grow least to take r in.
template <class Nodes>
size_t BestFor(const Nodes& nodes, const zqRect& r) {
  size_t best = 0;
  int64_t least = INT64_MAX;
  for (size_t i = 0; i < nodes.size() && least > 0; ++i) {
    const int64_t growth = Growth(nodes[i].box, r);
    if (growth >= least) continue;
    least = growth;
    best = i;
  }
  return best;
}

/// Moves half of a node's items to a new one, cutting across the direction in which they lie most apart.
template <class Node>
Node SplitOff(Node& node) {
  // The extent of the box is weighed against the summed sizes of its items. A box of 100 by 100
  // with ten items 5 high and 50 wide gives 100 * 501 > 100 * 51, so it is cut into an upper and a
  // lower half. Starting at 1 keeps items without extent from making a sum zero.
  double heights = 1, widths = 1;
  for (const auto& item : node.items) {
    heights += static_cast<double>(Height(BoxOf(item)));
    widths += static_cast<double>(Width(BoxOf(item)));
  }
  const bool down =
      static_cast<double>(Height(node.box)) * widths > static_cast<double>(Width(node.box)) * heights;
  const auto place = [down](const auto& item) {
    const zqRect& r = BoxOf(item);
    return down ? int64_t{r.top} + r.bottom : int64_t{r.left} + r.right;
  };
  const auto middle = node.items.begin() + static_cast<std::ptrdiff_t>(node.items.size() / 2);
  std::nth_element(node.items.begin(), middle, node.items.end(),
                   [&](const auto& a, const auto& b) { return place(a) < place(b); });
  Node second;
  second.items.assign(std::make_move_iterator(middle), std::make_move_iterator(node.items.end()));
  node.items.erase(middle, node.items.end());
  second.box = BoxAround(second.items);
  node.box = BoxAround(node.items);
  return second;
}

}  // namespace

void zqRectStore::LineUp() const {
  m_row.clear();
  m_row.reserve(m_size);
  for (const Group& group : m_groups) {
    for (const Leaf& leaf : group.items) m_row.insert(m_row.end(), leaf.items.begin(), leaf.items.end());
  }
  std::sort(m_row.begin(), m_row.end());
  m_inRow = true;
}

/// Cuts the page into bands, the bands into leaves, and groups what follows each other.
void zqRectStore::MakeGroups() const {
  constexpr size_t kGoodSize = kFew * 3 / 4;
  // With 4800 rectangles this makes 11 bands of up to 437, each cut into leaves of 48 and a
  // shorter last one. Leaves start below kFew so that some inserts fit before a split.
  const auto bands = static_cast<size_t>(std::sqrt(static_cast<double>(m_size) / kGoodSize)) + 1;
  const size_t perBand = (m_size + bands - 1) / bands;
  // A copy, because the bands are sorted by left side while m_row must keep its own order.
  std::vector<zqRect> rects = m_row;
  for (size_t from = 0; from < rects.size(); from += perBand) {
    const auto band = rects.begin() + static_cast<std::ptrdiff_t>(from);
    const auto bandEnd = band + static_cast<std::ptrdiff_t>(std::min(perBand, rects.size() - from));
    std::sort(band, bandEnd, [](const zqRect& a, const zqRect& b) { return a.left < b.left; });
    for (auto at = band; at != bandEnd;) {
      const auto to = at + std::min(static_cast<std::ptrdiff_t>(kGoodSize), bandEnd - at);
      if (m_groups.empty() || m_groups.back().items.size() >= kGoodSize) m_groups.emplace_back();
      Leaf& leaf = m_groups.back().items.emplace_back();
      leaf.items.assign(at, to);
      leaf.box = BoxAround(leaf.items);
      at = to;
    }
  }
  for (Group& group : m_groups) group.box = BoxAround(group.items);
}

zqRect zqRectStore::Bound() const {
  if (m_size == 0) return {};
  if (m_size == 1) return m_single;
  return m_groups.empty() ? BoxAround(m_row) : BoxAround(m_groups);
}

// Groups() has to run before m_groups is used, as it may have to build it. The remembered numbers
// can be stale after a removal, hence the range checks. The last leaf is taken again if its box
// grows by at most twice the height plus width of r, which is 100 for one of 20 by 30; otherwise
// the least growth decides, first among the groups, then among the leaves of the chosen one.
void zqRectStore::InsertInGroup(const zqRect& r) {
  // What comes in the order of the page mostly goes where the last one went.
  const bool near = m_lastGroup < Groups().size() && m_lastLeaf < m_groups[m_lastGroup].items.size() &&
                    Growth(m_groups[m_lastGroup].items[m_lastLeaf].box, r) <= 2 * (Height(r) + Width(r));
  if (!near) {
    m_lastGroup = static_cast<uint32_t>(BestFor(m_groups, r));
    m_lastLeaf = static_cast<uint32_t>(BestFor(m_groups[m_lastGroup].items, r));
  }
  Group& group = m_groups[m_lastGroup];
  Widen(group.box, r);
  Leaf& leaf = group.items[m_lastLeaf];
  Widen(leaf.box, r);
  leaf.items.push_back(r);
  if (leaf.items.size() <= kFew) return;
  Leaf second = SplitOff(leaf);
  // The push may move the leaves in memory, so the reference leaf must not be used after it.
  group.items.push_back(std::move(second));
  if (group.items.size() <= kFew) return;
  Group other = SplitOff(group);
  m_groups.push_back(std::move(other));
}

void zqRectStore::Insert(const zqRect& r) {
  if (m_size == 0) {
    m_single = r;
  } else if (m_size < kFew) {
    if (m_size == 1) m_row.push_back(m_single);
    m_row.insert(std::lower_bound(m_row.begin(), m_row.end(), r), r);
  } else {
    InsertInGroup(r);
    // This has to follow InsertInGroup, which may build the groups from m_row and would otherwise
    // take r in twice. The row stays current only if r comes strictly after its last rectangle.
    m_inRow = m_inRow && m_row.back() < r;
    if (m_inRow) m_row.push_back(r);
  }
  ++m_size;
}

bool zqRectStore::RemoveFromGroup(const zqRect& r) {
  for (auto group = Groups().begin(); group != m_groups.end(); ++group) {
    if (!Holds(group->box, r)) continue;
    for (auto leaf = group->items.begin(); leaf != group->items.end(); ++leaf) {
      if (!Holds(leaf->box, r)) continue;
      const auto found = std::find(leaf->items.begin(), leaf->items.end(), r);
      // Boxes may overlap, so a miss here does not rule out the other leaves and groups.
      if (found == leaf->items.end()) continue;
      *found = leaf->items.back();
      leaf->items.pop_back();
      // Boxes are exact, so that their union is the bound.
      const auto reaches = [&r](const zqRect& box) {
        return r.top == box.top || r.bottom == box.bottom || r.left == box.left || r.right == box.right;
      };
      const bool shrinks = reaches(group->box);
      // A box is worked out again only if r reached one of its sides: taking 40 to 60 out of 0 to
      // 100 cannot shrink it. Emptied leaves and groups are erased, because BoxAround needs at
      // least one item.
      if (leaf->items.empty())
        group->items.erase(leaf);
      else if (reaches(leaf->box))
        leaf->box = BoxAround(leaf->items);
      if (group->items.empty())
        m_groups.erase(group);
      else if (shrinks)
        group->box = BoxAround(group->items);
      return true;
    }
  }
  return false;
}

bool zqRectStore::Remove(const zqRect& r) {
  if (m_size > kFew) {
    if (!RemoveFromGroup(r)) return false;
    m_inRow = false;
    if (--m_size > kFew) return true;
    // Going from 65 to 64 the store returns to the plain row, which must be read out of the groups
    // before they are cleared.
    LineUp();
    m_groups.clear();
    return true;
  }
  const zqRect* const at = std::lower_bound(begin(), end(), r);
  if (at == end() || *at != r) return false;
  if (m_size > 1) m_row.erase(m_row.begin() + (at - begin()));
  --m_size;
  KeepSingle();
  return true;
}

void zqRectStore::KeepSingle() {
  if (m_size != 1) return;
  m_single = m_row.front();
  m_row.clear();
}

void zqRectStore::Clear() {
  m_row.clear();
  m_groups.clear();
  m_size = 0;
  m_inRow = true;
}

void zqRectStore::MoveFarSides(int32_t by) {
  const auto move = [by](zqRect& r) {
    r.bottom = zqClampCoord(int64_t{r.bottom} + by);
    r.right = zqClampCoord(int64_t{r.right} + by);
  };
  // The groups may hold the only current copy, so the row is made before they are dropped. Their
  // boxes would no longer fit after the move.
  Row();
  m_groups.clear();
  if (m_size == 1) move(m_single);
  std::for_each(m_row.begin(), m_row.end(), move);
}

// The order is not checked here, and the binary searches in Insert and Remove depend on it.
void zqRectStore::Assign(std::vector<zqRect> sorted) {
  m_groups.clear();
  m_row = std::move(sorted);
  m_size = static_cast<uint32_t>(m_row.size());
  m_inRow = true;
  KeepSingle();
}

bool zqRectStore::ListIn(const zqRect& area, std::vector<zqRect>& found) const {
  found.clear();
  const bool all = ForEachIn(area, [&found](const zqRect& r) {
    found.push_back(r);
    // The 64th find ends the walk and gives false even if there are no more, so a complete answer
    // holds at most 63.
    return found.size() < kFew;
  });
  if (all && m_size > kFew) std::sort(found.begin(), found.end());
  return all;
}

bool zqRectStore::FirstIn(const zqRect& area, zqRect& first) const {
  if (m_size <= kFew) {
    const zqRect* const found =
        std::find_if(begin(), end(), [&](const zqRect& r) { return Overlap(r, area); });
    if (found == end()) return false;
    first = *found;
    return true;
  }
  bool any = false;
  // A box whose top left corner comes after that of first cannot hold an earlier rectangle: with
  // first at top 40, left 10, a box at top 40, left 11 is passed over. With equal corners it is
  // still searched, since bottom and right may decide.
  const auto mayHold = [&](const zqRect& box) {
    return Overlap(box, area) &&
           !(any && (first.top < box.top || (first.top == box.top && first.left < box.left)));
  };
  for (const Group& group : Groups()) {
    if (!mayHold(group.box)) continue;
    for (const Leaf& leaf : group.items) {
      if (!mayHold(leaf.box)) continue;
      for (const zqRect& r : leaf.items) {
        if (!Overlap(r, area) || (any && !(r < first))) continue;
        first = r;
        any = true;
      }
    }
  }
  return any;
}
