#pragma once

#include <algorithm>
#include <cstdint>
#include <new>
#include <utility>
#include <vector>

#include "foundation/status.h"

/// A value in an ArrList and the indexes of its neighbours.
template <class T>
struct ArrLink {
  T value{};
  int32_t prev = -1;
  int32_t next = -1;
};

template <class T>
class zqArrListIterator;

/// A doubly linked list of values whose links stand in one array and know each other by index.
///
/// An index stays good until the list grows: growth puts the k-th element into link k. So reserve room first
/// (EnsureMemReserve), then look indices up. An index of -1 means none.
template <class T>
class ArrList {
 public:
  /// The array always holds a multiple of increment links.
  explicit ArrList(int32_t increment = 32) : m_increment(std::max(1, increment)) {}
  ArrList(const ArrList& other, int32_t increment) : ArrList(increment) { m_status = Set(other); }
  ArrList(const ArrList&) = delete;
  ArrList& operator=(const ArrList&) = delete;
  virtual ~ArrList() = default;

  /// What the last operation that stores its status answered; heirs store theirs too.
  int16_t GetStatus() const { return m_status; }
  int32_t Count() const { return m_count; }
  int32_t Capacity() const { return static_cast<int32_t>(m_links.size()); }
  int32_t Head() const { return m_head; }
  int32_t Tail() const { return m_tail; }

  /// Frees the array.
  void ReleaseMem() {
    std::vector<ArrLink<T>>().swap(m_links);
    m_count = 0;
    m_head = m_tail = m_free = -1;
    m_status = zqStatusOK;
  }
  /// Empties the list and keeps the array.
  void Clear() {
    m_count = 0;
    m_head = m_tail = -1;
    ChainFree(0);
  }
  bool ResetMemIncrement(int32_t n) {
    if (n > 1) m_increment = n;
    return n > 1;
  }
  int64_t MemRequest(int64_t n) const { return (n + m_increment - 1) / m_increment * m_increment; }
  /// Makes room for n more elements.
  int16_t EnsureMemReserve(int32_t n) {
    const int64_t missing = int64_t{m_count} + n - Capacity();
    return missing > 0 ? IncreaseSize(missing) : zqStatusOK;
  }
  int16_t IncreaseSize(int64_t n);

  /// Inserts behind the link with this index, at the front for -1. The index may be one from before a growth
  /// that this very call causes.
  int16_t InsertAfterIndex(int32_t index, T v);
  /// Inserts behind the n-th element, at the front for -1.
  int16_t InsertAfter(int32_t n, T v) {
    if (m_count >= Capacity()) {
      const int16_t grown = IncreaseSize(int64_t{m_count} + 1);
      if (grown != zqStatusOK) return grown;
    }
    return InsertAfterIndex(IndexFromElemNmb(n), std::move(v));
  }
  int16_t Append(T v) { return m_status = InsertAfterIndex(m_tail, std::move(v)); }
  /// Makes v the only element.
  int16_t Set(const T& v) {
    T only = v;
    Clear();
    return m_status = InsertAfterIndex(-1, std::move(only));
  }
  int16_t Set(const ArrList& other);

  /// Takes the links from first to last, in list order, out of the list.
  void RemoveFromList(int32_t first, int32_t last);
  /// Turns the list until this link is the first, keeping the order round the ring.
  void ChangeHeadIndex(int32_t index);
  /// Turns the order round the ring, keeping the first element first: A, B, C becomes A, C, B.
  void Reverse();

  ArrLink<T>* GetLink(int32_t n) { return Link(IndexFromElemNmb(n)); }
  T* GetElem(int32_t n) { return Value(IndexFromElemNmb(n)); }
  const T* GetElem(int32_t n) const { return Value(IndexFromElemNmb(n)); }
  T* GetFirstElem() { return Value(m_head); }
  T* GetLastElem() { return Value(m_tail); }
  const T* GetFirstElem() const { return Value(m_head); }
  const T* GetLastElem() const { return Value(m_tail); }
  /// The element in a link, null for -1.
  T* Value(int32_t index) { return index < 0 ? nullptr : &m_links[index].value; }
  const T* Value(int32_t index) const { return index < 0 ? nullptr : &m_links[index].value; }

  int32_t IndexFromElemNmb(int32_t n) const;
  int32_t NextInd(int32_t index) const { return index < 0 ? -1 : m_links[index].next; }
  int32_t PrevInd(int32_t index) const { return index < 0 ? -1 : m_links[index].prev; }
  int32_t NextIndCircular(int32_t index) const {
    return index == m_tail && index >= 0 ? m_head : NextInd(index);
  }
  int32_t PrevIndCircular(int32_t index) const {
    return index == m_head && index >= 0 ? m_tail : PrevInd(index);
  }

  zqArrListIterator<T> initIterator() { return zqArrListIterator<T>(this); }

 protected:
  int16_t m_status = zqStatusOK;

 private:
  ArrLink<T>* Link(int32_t index) { return index < 0 ? nullptr : &m_links[index]; }
  void Glue(int32_t a, int32_t b) {
    if (a >= 0) m_links[a].next = b;
    if (b >= 0) m_links[b].prev = a;
  }
  /// Links everything from index on into the list of free links, in order.
  void ChainFree(int32_t index) {
    const int32_t capacity = Capacity();
    m_free = index < capacity ? index : -1;
    for (int32_t i = index; i < capacity; ++i) {
      m_links[i].prev = i > index ? i - 1 : -1;
      m_links[i].next = i + 1 < capacity ? i + 1 : -1;
    }
  }
  /// Chains the links 0 to count - 1 as the list, the others as free.
  void Compact(int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
      m_links[i].prev = i - 1;
      m_links[i].next = i + 1 < count ? i + 1 : -1;
    }
    m_count = count;
    m_head = count ? 0 : -1;
    m_tail = count - 1;
    ChainFree(count);
  }

  std::vector<ArrLink<T>> m_links;
  int32_t m_count = 0;
  int32_t m_head = -1;
  int32_t m_tail = -1;
  int32_t m_free = -1;
  int32_t m_increment;
};

/// Walks an array list by index, in one of two ways that do not mix: `while (T* e = it++)`, which stands on
/// the successor of what it returned, or `for (e = it.current(); e; e = ++it)`, which stands on the element
/// itself. DeleteCurrentAndContinue removes the link it stands on.
template <class T>
class zqArrListIterator {
 public:
  explicit zqArrListIterator(ArrList<T>* list) : m_list(list) { restart(); }

  void restart() { startAtIndex(m_list->Head()); }
  void startAtIndex(int32_t index) { m_position = m_current = index; }
  void startAtEnd() { startAtIndex(m_list->Tail()); }

  T* operator++(int) { return Step(m_list->NextInd(m_position)); }
  T* operator--(int) { return Step(m_list->PrevInd(m_position)); }
  /// Null on the last element, and stays there.
  T* operator++() {
    if (m_position < 0 || m_position == m_list->Tail()) return nullptr;
    startAtIndex(m_list->NextInd(m_position));
    return current();
  }

  T* current() const { return m_list->Value(m_current); }
  T* next() const { return m_list->Value(GetNextInd()); }
  T* prev() const { return m_list->Value(GetPrevInd()); }
  T* GetCurLink() const { return m_list->Value(m_position); }
  int32_t GetCurInd() const { return m_current; }
  int32_t GetNextInd() const { return m_list->NextInd(m_current); }
  int32_t GetPrevInd() const { return m_list->PrevInd(m_current); }

  /// Removes the link at the position and goes on with what followed the current element.
  T* DeleteCurrentAndContinue() {
    if (m_current < 0) return nullptr;
    int32_t following = GetNextInd();
    if (following == m_position) following = m_list->NextInd(m_position);
    m_list->RemoveFromList(m_position, m_position);
    startAtIndex(following);
    return current();
  }

 private:
  T* Step(int32_t to) {
    if (m_position < 0) return nullptr;
    m_current = m_position;
    m_position = to;
    return current();
  }

  ArrList<T>* m_list;
  int32_t m_position = -1;
  int32_t m_current = -1;
};

template <class T>
int16_t ArrList<T>::IncreaseSize(int64_t n) {
  const int64_t capacity = MemRequest(Capacity() + n);
  if (capacity <= 0) return m_status = zqStatusRefused;
  if (capacity > INT32_MAX) return m_status = zqStatusNoMemory;
  try {
    std::vector<ArrLink<T>> links(static_cast<size_t>(capacity));
    int32_t to = 0;
    for (int32_t from = m_head; from >= 0; from = m_links[from].next)
      links[to++].value = std::move(m_links[from].value);
    m_links.swap(links);
  } catch (const std::bad_alloc&) {
    return m_status = zqStatusNoMemory;
  }
  Compact(m_count);
  return m_status = zqStatusOK;
}

template <class T>
int16_t ArrList<T>::InsertAfterIndex(int32_t index, T v) {
  if (m_free < 0) {
    int32_t number = -1;
    for (int32_t i = index; i >= 0; i = m_links[i].prev) ++number;
    const int16_t grown = IncreaseSize(int64_t{m_count} + 1);
    if (grown != zqStatusOK) return grown;
    index = number;
  }
  const int32_t link = m_free;
  m_free = m_links[link].next;
  if (m_free >= 0) m_links[m_free].prev = -1;
  m_links[link].value = std::move(v);
  const int32_t successor = index < 0 ? m_head : m_links[index].next;
  Glue(index, link);
  Glue(link, successor);
  if (index < 0) m_head = link;
  if (successor < 0) m_tail = link;
  ++m_count;
  return zqStatusOK;
}

template <class T>
int16_t ArrList<T>::Set(const ArrList& other) {
  if (this == &other) return zqStatusOK;
  if (Capacity() < other.m_count) {
    const int16_t grown = IncreaseSize(int64_t{other.m_count} - Capacity() + 1);
    if (grown != zqStatusOK) return grown;
  }
  int32_t to = 0;
  for (int32_t from = other.m_head; from >= 0; from = other.m_links[from].next)
    m_links[to++].value = other.m_links[from].value;
  Compact(to);
  return zqStatusOK;
}

template <class T>
void ArrList<T>::RemoveFromList(int32_t first, int32_t last) {
  if (first < 0 || last < 0) return;
  const int32_t before = m_links[first].prev, behind = m_links[last].next;
  int32_t removed = 1;
  for (int32_t i = first; i != last; i = m_links[i].next) ++removed;
  Glue(before, behind);
  if (before < 0) m_head = behind;
  if (behind < 0) m_tail = before;
  m_count -= removed;
  m_links[first].prev = -1;
  m_links[last].next = m_free;
  m_free = first;
}

template <class T>
void ArrList<T>::ChangeHeadIndex(int32_t index) {
  if (index < 0 || index == m_head) return;
  const int32_t last = m_links[index].prev;
  Glue(m_tail, m_head);
  m_links[index].prev = -1;
  m_links[last].next = -1;
  m_head = index;
  m_tail = last;
}

template <class T>
void ArrList<T>::Reverse() {
  if (m_count < 2) return;
  const int32_t first = m_head;
  for (int32_t i = m_head; i >= 0; i = m_links[i].prev) std::swap(m_links[i].prev, m_links[i].next);
  std::swap(m_head, m_tail);
  ChangeHeadIndex(first);
}

template <class T>
int32_t ArrList<T>::IndexFromElemNmb(int32_t n) const {
  if (n < 0 || n >= m_count) return -1;
  if (n == m_count - 1) return m_tail;
  int32_t index = m_head;
  while (n-- > 0) index = m_links[index].next;
  return index;
}
