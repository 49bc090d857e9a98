#pragma once
#include <cstdint>

/// An object that can hang in one zqDblList at a time. The links are its own, so linking allocates nothing.
class zqDblListNode {
 public:
  zqDblListNode() = default;
  virtual ~zqDblListNode() = default;
  /// The order of sorted insertion.
  virtual bool IsLessThan(zqDblListNode* other) { return true; }

  zqDblListNode* Prev() const { return m_prev; }
  zqDblListNode* Next() const { return m_next; }
  // These set one link only; the list does not hear of it.
  zqDblListNode* SetPrev(zqDblListNode* n) { return m_prev = n, this; }
  zqDblListNode* SetNext(zqDblListNode* n) { return m_next = n, this; }

 private:
  zqDblListNode* m_prev = nullptr;
  zqDblListNode* m_next = nullptr;
};

/// A list of objects linked through themselves. Detach only unlinks, and leaves the node's own links
/// standing, so that a walk can step on from it; Delete, Replace and the list's end destroy nodes.
class zqDblList {
 public:
  zqDblList() = default;
  zqDblList(const zqDblList&) = delete;
  zqDblList& operator=(const zqDblList&) = delete;
  virtual ~zqDblList();

  virtual zqDblList& Prepend(zqDblListNode* n);
  virtual zqDblList& Append(zqDblListNode* n);
  virtual zqDblList& Swap(zqDblListNode* a, zqDblListNode* b);
  virtual zqDblList& Insert(zqDblListNode* n, zqDblListNode* after);  ///< null is before the head
  virtual zqDblList& InsertSorted(zqDblListNode* n);
  virtual zqDblList& Detach(zqDblListNode* n);
  virtual zqDblList& Delete(zqDblListNode* n);
  virtual zqDblList& Replace(zqDblListNode* old, zqDblListNode* n);
  virtual zqDblList& DetachAll();
  virtual zqDblList& DeleteAll();

  std::uint32_t GetCount() const { return m_count; }
  zqDblListNode* Head() const { return m_head; }
  zqDblListNode* Tail() const { return m_tail; }
  std::int32_t GetIndexOf(const zqDblListNode* n) const;
  zqDblListNode* GetNode(std::uint32_t index) const;
  bool Contains(const zqDblListNode* n) const;

 private:
  void Join(zqDblListNode* before, zqDblListNode* after);

  zqDblListNode* m_head = nullptr;
  zqDblListNode* m_tail = nullptr;
  std::uint32_t m_count = 0;
};
