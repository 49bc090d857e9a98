#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/rect.h"

/// Valid rectangles in their order (top, left, bottom, right), with quick access to those near a place.
///
/// Most stores hold a single one, which needs no memory of its own. A few simply stand in a row. Many are
/// also kept in leaves of neighbours on the page, and the leaves in groups, each with its bounding box, so
/// that a search passes over all that lies elsewhere. Both the row and the leaves are made when somebody
/// needs them. Pointers are good until the next change.
class zqRectStore {
 public:
  zqRectStore() = default;
  zqRectStore(const zqRectStore&) = default;
  zqRectStore& operator=(const zqRectStore&) = default;
  zqRectStore(zqRectStore&& other) noexcept { *this = std::move(other); }
  zqRectStore& operator=(zqRectStore&& other) noexcept {
    m_single = other.m_single;
    m_row = std::exchange(other.m_row, {});
    m_groups = std::exchange(other.m_groups, {});
    m_size = std::exchange(other.m_size, 0);
    m_inRow = std::exchange(other.m_inRow, true);
    return *this;
  }

  const zqRect* begin() const { return m_size == 1 ? &m_single : Row().data(); }
  const zqRect* end() const { return begin() + m_size; }

  uint32_t Size() const { return m_size; }
  bool Empty() const { return m_size == 0; }
  /// The n-th rectangle, null when there is none.
  const zqRect* At(uint32_t n) const { return n < m_size ? begin() + n : nullptr; }
  /// All sides unset when empty.
  zqRect Bound() const;

  void Insert(const zqRect& r);
  /// Removes one rectangle with these sides.
  bool Remove(const zqRect& r);
  void Clear();
  /// Moves every right and bottom side by one and the same distance.
  void MoveFarSides(int32_t by);
  /// Takes rectangles that are in order already.
  void Assign(std::vector<zqRect> sorted);

  /// Calls visit with each rectangle that shares a cell with area, in no order, until it answers false.
  /// Nothing may change meanwhile. False when visit ended the walk.
  template <class Visit>
  bool ForEachIn(const zqRect& area, Visit visit) const {
    if (m_size <= kFew) return Visited(begin(), end(), area, visit);
    for (const Group& group : Groups()) {
      if (!Overlap(group.box, area)) continue;
      for (const Leaf& leaf : group.items) {
        const zqRect* const first = leaf.items.data();
        if (Overlap(leaf.box, area) && !Visited(first, first + leaf.items.size(), area, visit)) return false;
      }
    }
    return true;
  }
  bool AnyIn(const zqRect& area) const {
    return !ForEachIn(area, [](const zqRect&) { return false; });
  }
  /// Lists what shares a cell with area, in order. False when that is too much for a short list.
  bool ListIn(const zqRect& area, std::vector<zqRect>& found) const;
  /// The first in order that shares a cell with area.
  bool FirstIn(const zqRect& area, zqRect& first) const;

  static bool Overlap(const zqRect& a, const zqRect& b) {
    // One jump instead of four: most of what a search looks at lies elsewhere, in no foreseeable direction.
    return static_cast<bool>((a.top < b.bottom) & (b.top < a.bottom) & (a.left < b.right) &
                             (b.left < a.right));
  }

 private:
  template <class T>
  struct Node {
    zqRect box;
    std::vector<T> items;
  };
  using Leaf = Node<zqRect>;
  using Group = Node<Leaf>;

  static constexpr size_t kFew = 64;  ///< also the most that a leaf or group holds

  template <class Visit>
  static bool Visited(const zqRect* from, const zqRect* to, const zqRect& area, Visit& visit) {
    for (; from != to; ++from) {
      if (Overlap(*from, area) && !visit(*from)) return false;
    }
    return true;
  }

  const std::vector<zqRect>& Row() const {
    if (!m_inRow) LineUp();
    return m_row;
  }
  void LineUp() const;
  /// To be called when the number may have come down to one.
  void KeepSingle();
  std::vector<Group>& Groups() const {
    if (m_groups.empty()) MakeGroups();
    return m_groups;
  }
  void MakeGroups() const;
  void InsertInGroup(const zqRect& r);
  bool RemoveFromGroup(const zqRect& r);

  zqRect m_single;  ///< the only one; the row is empty then
  mutable std::vector<zqRect> m_row;
  mutable std::vector<Group> m_groups;       ///< none when they are few, or when nobody has searched yet
  uint32_t m_lastGroup = 0, m_lastLeaf = 0;  ///< where the last one went, if it still exists
  uint32_t m_size = 0;
  mutable bool m_inRow = true;
};
