#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/rect.h"

/// Valid rectangles in their order (top, left, bottom, right), with quick access to those near a place.
///
/// They stand in blocks of neighbours, each with its bounding box, so a search passes over whole blocks that lie
/// elsewhere. Pointers and positions are good until the next change.
class zqRectStore {
 public:
  zqRectStore() = default;
  zqRectStore(const zqRectStore&) = default;
  zqRectStore& operator=(const zqRectStore&) = default;
  zqRectStore(zqRectStore&& other) noexcept { *this = std::move(other); }
  zqRectStore& operator=(zqRectStore&& other) noexcept {
    m_blocks = std::exchange(other.m_blocks, {});
    m_size = std::exchange(other.m_size, 0);
    m_cachedBlock = m_cachedFirst = 0;
    return *this;
  }

  struct Position {
    uint32_t block = 0;
    uint32_t index = 0;
    bool operator==(const Position&) const = default;
  };

  /// Walks the rectangles in order.
  class Iterator {
   public:
    using value_type = zqRect;
    using difference_type = std::ptrdiff_t;
    Iterator() = default;
    Iterator(const zqRectStore* store, Position at) : m_store(store), m_at(at) {}
    const zqRect& operator*() const { return m_store->m_blocks[m_at.block].rects[m_at.index]; }
    const zqRect* operator->() const { return &**this; }
    Iterator& operator++() {
      if (++m_at.index == m_store->m_blocks[m_at.block].rects.size()) m_at = {m_at.block + 1, 0};
      return *this;
    }
    Iterator operator++(int) {
      Iterator before = *this;
      ++*this;
      return before;
    }
    bool operator==(const Iterator& other) const { return m_at == other.m_at; }

   private:
    const zqRectStore* m_store = nullptr;
    Position m_at;
  };

  Iterator begin() const { return {this, {}}; }
  Iterator end() const { return {this, {static_cast<uint32_t>(m_blocks.size()), 0}}; }

  uint32_t Size() const { return m_size; }
  bool Empty() const { return m_size == 0; }
  /// The n-th rectangle, null when there is none. Asking for neighbours one after the other is cheap.
  const zqRect* At(uint32_t n) const;
  /// All sides unset when empty.
  zqRect Bound() const;

  void Insert(const zqRect& r);
  /// Removes one rectangle with these sides.
  bool Remove(const zqRect& r);
  void Clear();
  /// Moves every right and bottom side by one and the same distance.
  void MoveFarSides(int32_t by);
  /// Takes rectangles that are in order already.
  void Assign(const std::vector<zqRect>& sorted);

  /// Calls visit with each rectangle that shares a cell with area, in order, until it answers false. Nothing may
  /// change meanwhile. False when visit ended the walk.
  template <class Visit>
  bool ForEachIn(const zqRect& area, Visit visit) const {
    for (const Block& block : m_blocks) {
      if (block.box.top >= area.bottom) break;
      if (!Overlap(block.box, area)) continue;
      for (const zqRect& r : block.rects) {
        if (r.top >= area.bottom) break;
        if (Overlap(r, area) && !visit(r)) return false;
      }
    }
    return true;
  }

  static bool Overlap(const zqRect& a, const zqRect& b) {
    return a.top < b.bottom && b.top < a.bottom && a.left < b.right && b.left < a.right;
  }

 private:
  struct Block {
    zqRect box;
    std::vector<zqRect> rects;
  };

  /// The first place whose rectangle is not less than r.
  Position Find(const zqRect& r) const;

  std::vector<Block> m_blocks;  ///< none is empty
  uint32_t m_size = 0;
  mutable uint32_t m_cachedBlock = 0;  ///< the block that At found last, and the number of its first rectangle
  mutable uint32_t m_cachedFirst = 0;
};
