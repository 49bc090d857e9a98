#include "foundation/dbllist.h"

#include <utility>

zqDblList::~zqDblList() { zqDblList::DeleteAll(); }

void zqDblList::Join(zqDblListNode* before, zqDblListNode* after) {
  if (before)
    before->SetNext(after);
  else
    m_head = after;
  if (after)
    after->SetPrev(before);
  else
    m_tail = before;
}

zqDblList& zqDblList::Prepend(zqDblListNode* n) {
  Join(n, m_head);
  Join(nullptr, n);
  ++m_count;
  return *this;
}

zqDblList& zqDblList::Append(zqDblListNode* n) {
  Join(m_tail, n);
  Join(n, nullptr);
  ++m_count;
  return *this;
}

zqDblList& zqDblList::Insert(zqDblListNode* n, zqDblListNode* after) {
  if (!after) return Prepend(n);
  if (after == m_tail) return Append(n);
  Join(n, after->Next());
  Join(after, n);
  ++m_count;
  return *this;
}

// Looks from both ends at once: new nodes mostly belong near one of them. Among equals the end that decides
// first says on which side of them the node goes.
zqDblList& zqDblList::InsertSorted(zqDblListNode* n) {
  zqDblListNode *front = m_head, *back = m_tail;
  for (; front && back; front = front->Next(), back = back->Prev()) {
    if (n->IsLessThan(front)) return Insert(n, front->Prev());
    if (back->IsLessThan(n)) return Insert(n, back);
  }
  return Append(n);
}

zqDblList& zqDblList::Swap(zqDblListNode* a, zqDblListNode* b) {
  if (!a || !b || a == b) return *this;
  if (b->Next() == a) std::swap(a, b);
  zqDblListNode *prevA = a->Prev(), *nextA = a->Next(), *prevB = b->Prev(), *nextB = b->Next();
  Join(prevA, b);
  Join(b, nextA == b ? a : nextA);
  if (nextA != b) Join(prevB, a);
  Join(a, nextB);
  return *this;
}

zqDblList& zqDblList::Detach(zqDblListNode* n) {
  Join(n->Prev(), n->Next());
  --m_count;
  return *this;
}

zqDblList& zqDblList::Delete(zqDblListNode* n) {
  if (!n) return *this;
  Detach(n);
  delete n;
  return *this;
}

zqDblList& zqDblList::Replace(zqDblListNode* old, zqDblListNode* n) {
  if (!old || !n) return *this;
  Insert(n, old);
  return Delete(old);
}

zqDblList& zqDblList::DetachAll() {
  while (m_head) Detach(m_head);
  return *this;
}

zqDblList& zqDblList::DeleteAll() {
  while (m_head) Delete(m_head);
  return *this;
}

std::int32_t zqDblList::GetIndexOf(const zqDblListNode* n) const {
  const zqDblListNode *front = m_head, *back = m_tail;
  for (std::uint32_t i = 0; i < (m_count + 1) / 2; ++i, front = front->Next(), back = back->Prev()) {
    if (front == n) return static_cast<std::int32_t>(i);
    if (back == n) return static_cast<std::int32_t>(m_count - 1 - i);
  }
  return -1;
}

zqDblListNode* zqDblList::GetNode(std::uint32_t index) const {
  if (index >= m_count) return nullptr;
  const bool fromHead = index < m_count / 2;
  zqDblListNode* n = fromHead ? m_head : m_tail;
  for (std::uint32_t steps = fromHead ? index : m_count - 1 - index; steps; --steps)
    n = fromHead ? n->Next() : n->Prev();
  return n;
}

bool zqDblList::Contains(const zqDblListNode* n) const {
  for (const zqDblListNode* p = m_head; p; p = p->Next())
    if (p == n) return true;
  return false;
}
