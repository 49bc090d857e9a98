#pragma once

#include <algorithm>
#include <cstdint>

#include "foundation/skiparray.h"

/// Pointers by position. Positions and slots never move; T is a pointer type.
template <class T>
class zqSkipRefTree {
 public:
  zqSkipRefTree() = default;
  virtual ~zqSkipRefTree() = default;

  /// Forgets the pointers.
  void Free() { m_slots.Free(); }

  bool Add(const T* src, uint32_t n) { return m_slots.Add(src, n); }
  bool Add(const T& v) { return m_slots.Add(v); }

  /// The slot of a position, null behind the last.
  T* GetPtr(uint32_t i) const { return m_slots.Get(i); }
  /// The pointer at a position, null behind the last.
  T Get(uint32_t i) const {
    const T* slot = GetPtr(i);
    return slot ? *slot : nullptr;
  }
  uint32_t Num() const { return m_slots.Num(); }

 private:
  zqSkipArray<T> m_slots;
};

/// The same with the objects in its care, when it is told to own them.
template <class T>
class zqSkipPtrTree : public zqSkipRefTree<T> {
 public:
  explicit zqSkipPtrTree(bool owns) : m_owns(owns) {}
  ~zqSkipPtrTree() override { Free(); }

  void Free() {
    if (m_owns) Delete(0, this->Num());
    zqSkipRefTree<T>::Free();
  }

  /// Empties slots, destroying what they hold when owned; the positions stay. False when one of them was
  /// empty already or lies behind the last; the others are emptied all the same.
  bool Delete(uint32_t first, uint32_t n) {
    const uint32_t count = this->Num();
    if (first >= count) return n == 0;
    bool all = n <= count - first;
    for (const uint32_t end = first + std::min(n, count - first); first < end; ++first) {
      T& slot = *this->GetPtr(first);
      if (!slot) all = false;
      if (m_owns) delete slot;
      slot = nullptr;
    }
    return all;
  }

 private:
  bool m_owns;
};
