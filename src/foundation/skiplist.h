#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <new>

/// The order of the elements of a skip list. Specialise it beside a class that has no such operators.
template <class T>
struct zqOrder {
  static bool Less(const T& a, const T& b) { return a < b; }
  static bool Equal(const T& a, const T& b) { return a == b; }
};

/// Says whether removing an element from a list also destroys it.
struct TShouldDelete {
  enum DeleteType {
    KeepElements,    ///< elements outlive their place in the list
    ListDefault,     ///< as an argument: what the list itself says; for detach: destroy
    DeleteElements,  ///< elements die with their place in the list
  };
  DeleteType deleteType = DeleteElements;
};

template <class T>
class zqSkipList;

/// The place of one element in a zqSkipList: links ahead on up to twelve levels, one link back.
template <class T>
struct zqSkipNode {
  static constexpr int kLevels = 12;

  std::array<zqSkipNode*, kLevels> next{};
  zqSkipNode* prev = nullptr;
  T* element = nullptr;  ///< null in the two ends of a list
  void (*release)(void*) = nullptr;

  void DestroyElement() {
    if (release)
      release(element);
    else
      delete element;
  }
};

/// Walks a list in its order. The element just returned may be removed; the one that comes next may not.
template <class T>
class zqSkipListIterator {
 public:
  explicit zqSkipListIterator(const zqSkipList<T>* list, bool fromFirst = true)
      : m_head(&list->m_head), m_tail(&list->m_tail) {
    restart(fromFirst);
  }

  /// The element at the position, null at either end.
  T* current() const { return m_node->element; }
  /// Returns the element at the position and moves past it.
  T* operator++(int) {
    if (m_node == m_tail) return nullptr;
    T* element = m_node->element;
    m_node = m_node->next[0];
    return element;
  }
  /// Whether it stands on an element.
  explicit operator bool() const { return m_node != m_head && m_node != m_tail; }
  explicit operator int() const { return static_cast<bool>(*this); }
  void restart(bool fromFirst = true) { m_node = fromFirst ? m_head->next[0] : m_tail->prev; }
  /// Moves to this very object; stays when it is not in the list.
  void reset(const T* target);

 private:
  const zqSkipNode<T>* m_head;
  const zqSkipNode<T>* m_tail;
  const zqSkipNode<T>* m_node;
};

/// An ordered list of pointers with quick search, insertion and removal, and cheap access by number to
/// neighbours of the element asked for last.
///
/// Elements are found by value: of several equal ones the newest stands first and is the one found and
/// removed. A new list does not own its elements; set deleteType to change that.
template <class T>
class zqSkipList : public TShouldDelete {
 public:
  explicit zqSkipList(int maxLevel = 7, bool sorted = true, bool duplicates = true)
      : m_maxLevel(std::clamp(maxLevel, 0, Node::kLevels - 1)), m_sorted(sorted), m_duplicates(duplicates) {
    deleteType = KeepElements;
    init();
  }
  zqSkipList(const zqSkipList&) = delete;
  virtual ~zqSkipList() { freeList(ListDefault); }

  /// Takes over the elements of other, in its order, without owning them.
  zqSkipList& operator=(const zqSkipList& other);

  /// False when out of memory, or when the list refuses duplicates and holds an equal element. release, if
  /// given, destroys the element in place of its destructor.
  bool insert(T& e, void (*release)(void*) = nullptr);
  bool add(T& e, void (*release)(void*) = nullptr) { return insert(e, release); }
  /// Removes the first element equal to e.
  bool deleteNode(const T& e) { return Remove(e, deleteType == DeleteElements); }
  /// Removes the first element equal to e and destroys it unless d is KeepElements, whatever the list says.
  void detach(const T& e, DeleteType d) { Remove(e, d != KeepElements); }
  void destroy(const T& e) { detach(e, ListDefault); }
  void freeList(DeleteType d);
  void flush(DeleteType d) { freeList(d); }

  T* search(const T& e) const;
  /// The n-th element, null when there is none.
  T* GetEntry(int32_t n);
  T& operator[](int32_t n) { return *GetEntry(n); }
  int32_t Count() const { return m_count; }
  bool isEmpty() const { return m_count == 0; }

  zqSkipListIterator<T> initIterator(bool fromFirst = true) const {
    return zqSkipListIterator<T>(this, fromFirst);
  }
  /// A second walk from where the first one stands.
  zqSkipListIterator<T> initIterator(const zqSkipListIterator<T>& it) const { return it; }

  // The levels of the nodes come from a generator of the list's own, so equal work builds equal lists.
  void InitRandomNum(uint32_t seed) {
    m_randomLeft = 0;
    m_randomState = seed;
  }
  int randomLevel();
  bool RandomOneInE();

 private:
  friend class zqSkipListIterator<T>;
  using Node = zqSkipNode<T>;
  using Order = zqOrder<T>;

  void init();
  /// The last node of each level that stands before e.
  std::array<Node*, Node::kLevels> Before(const T& e) const;
  bool Remove(const T& e, bool destroyIt);

  Node m_head, m_tail;
  std::array<Node*, Node::kLevels> m_last;  ///< of each level; lists are mostly filled in order
  Node* m_cached = nullptr;                 ///< the element that GetEntry found last
  int32_t m_cachedIndex = 0;
  int32_t m_count = 0;
  int m_maxLevel;
  int m_level = 0;
  bool m_sorted;
  bool m_duplicates;
  int m_randomLeft = 0;
  uint32_t m_randomState = 0;
  uint32_t m_randomBits = 0;
};

template <class T>
void zqSkipListIterator<T>::reset(const T* target) {
  using Order = zqOrder<T>;
  const zqSkipNode<T>* start = m_node;
  const bool atHead = start == m_head, atTail = start == m_tail;
  const bool before = !atHead && !atTail && Order::Less(*target, *start->element);
  const bool behind = !atHead && !atTail && Order::Less(*start->element, *target);
  if (!atTail && !before) {
    for (const auto* node = start; node != m_tail; node = node->next[0]) {
      if (node->element == target) {
        m_node = node;
        return;
      }
      if (node != m_head && Order::Less(*target, *node->element)) break;
    }
  }
  if (!atHead && !behind) {
    for (const auto* node = start; node != m_head; node = node->prev) {
      if (node->element == target) {
        m_node = node;
        return;
      }
      if (node != m_tail && Order::Less(*node->element, *target)) break;
    }
  }
}

template <class T>
void zqSkipList<T>::init() {
  m_head.next.fill(&m_tail);
  m_tail.prev = &m_head;
  m_last.fill(&m_head);
  m_count = 0;
  m_cached = nullptr;
}

template <class T>
zqSkipList<T>& zqSkipList<T>::operator=(const zqSkipList& other) {
  if (this == &other) return *this;
  freeList(KeepElements);
  m_level = 0;
  m_sorted = other.m_sorted;
  m_duplicates = other.m_duplicates;
  m_maxLevel = other.m_maxLevel;
  deleteType = KeepElements;
  for (const Node* node = other.m_head.next[0]; node != &other.m_tail; node = node->next[0])
    insert(*node->element);
  return *this;
}

template <class T>
bool zqSkipList<T>::RandomOneInE() {
  if (--m_randomLeft < 0) {
    m_randomState = m_randomState * 1103515245u + 12345u;
    m_randomBits = ((m_randomState >> 16) & 0x7FFF) | 1;
    m_randomLeft = 13;
  }
  const bool one = (m_randomBits & 7) < 3;
  m_randomBits >>= 1;
  return one;
}

template <class T>
int zqSkipList<T>::randomLevel() {
  int level = 0;
  while (RandomOneInE()) ++level;
  return std::min(level, m_maxLevel);
}

template <class T>
auto zqSkipList<T>::Before(const T& e) const -> std::array<Node*, Node::kLevels> {
  if (m_count != 0 && (!m_sorted || Order::Less(*m_tail.prev->element, e))) return m_last;
  std::array<Node*, Node::kLevels> before{};
  Node* node = const_cast<Node*>(&m_head);
  for (int level = m_level; level >= 0; --level) {
    while (node->next[level] != &m_tail && (!m_sorted || Order::Less(*node->next[level]->element, e))) {
      node = node->next[level];
    }
    before[level] = node;
  }
  return before;
}

template <class T>
bool zqSkipList<T>::insert(T& e, void (*release)(void*)) {
  if (!m_duplicates && search(e)) return false;
  auto before = Before(e);
  int level = randomLevel();
  if (level > m_level) {
    level = ++m_level;
    before[level] = &m_head;
  }
  auto* node = new (std::nothrow) Node;
  if (!node) return false;
  node->element = &e;
  node->release = release;
  for (; level >= 0; --level) {
    node->next[level] = before[level]->next[level];
    before[level]->next[level] = node;
    if (node->next[level] == &m_tail) m_last[level] = node;
  }
  node->prev = before[0];
  node->next[0]->prev = node;
  ++m_count;
  m_cached = nullptr;
  return true;
}

template <class T>
T* zqSkipList<T>::search(const T& e) const {
  if (!m_sorted) {
    for (const Node* node = m_head.next[0]; node != &m_tail; node = node->next[0]) {
      if (Order::Equal(*node->element, e)) return node->element;
    }
    return nullptr;
  }
  const Node* node = Before(e)[0]->next[0];
  return node != &m_tail && Order::Equal(*node->element, e) ? node->element : nullptr;
}

template <class T>
bool zqSkipList<T>::Remove(const T& e, bool destroyIt) {
  const auto before = Before(e);
  Node* node = before[0]->next[0];
  if (node == &m_tail || !Order::Equal(*node->element, e)) return false;
  for (int level = 0; level <= m_level && before[level]->next[level] == node; ++level) {
    before[level]->next[level] = node->next[level];
    if (m_last[level] == node) m_last[level] = before[level];
  }
  node->next[0]->prev = node->prev;
  --m_count;
  m_cached = nullptr;
  while (m_level > 0 && m_head.next[m_level] == &m_tail) --m_level;
  if (destroyIt) node->DestroyElement();
  delete node;
  return true;
}

template <class T>
void zqSkipList<T>::freeList(DeleteType d) {
  const bool destroyThem = d == DeleteElements || (d == ListDefault && deleteType == DeleteElements);
  Node* node = m_head.next[0];
  init();
  while (node != &m_tail) {
    Node* next = node->next[0];
    if (destroyThem) node->DestroyElement();
    delete node;
    node = next;
  }
}

template <class T>
T* zqSkipList<T>::GetEntry(int32_t n) {
  if (n < 0 || n >= m_count) return nullptr;
  // Walk from the nearest of the first element, the cached one and the last.
  const int32_t last = m_count - 1;
  if (!m_cached || n < m_cachedIndex / 2 || n > m_cachedIndex + (last - m_cachedIndex) / 2) {
    const bool fromFirst = m_cached ? n < m_cachedIndex : n < last / 2;
    m_cached = fromFirst ? m_head.next[0] : m_tail.prev;
    m_cachedIndex = fromFirst ? 0 : last;
  }
  for (; m_cachedIndex < n; ++m_cachedIndex) m_cached = m_cached->next[0];
  for (; m_cachedIndex > n; --m_cachedIndex) m_cached = m_cached->prev;
  return m_cached->element;
}
