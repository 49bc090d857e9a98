#include "model/forms/form_iter.h"

#include <utility>

zqFormIter::zqFormIter(const zqFormObject& root, uint32_t include, uint32_t exclude, bool forward,
                       int32_t depth)
    : m_root(&root), m_depth(depth), m_include(include), m_exclude(exclude) {
  restart(forward);
}

zqFormIter::zqFormIter(const zqFormObject& root, Filter filter, void* data, bool forward, int32_t depth)
    : m_root(&root), m_depth(depth), m_filter(filter), m_filterData(data) {
  restart(forward);
}

void zqFormIter::restart(bool forward) {
  m_current = forward ? GetNextNode(m_root) : nullptr;
  for (zqFormNode* kid = m_root->LastKid(); !forward && kid != nullptr && m_current == nullptr;
       kid = kid->PrevSibling())
    m_current = GetLastNode(kid);
}

zqFormObject* zqFormIter::forward(zqFormObject* object, int32_t steps) {
  for (m_current = object; m_current != nullptr && steps > 0; --steps) ++*this;
  return m_current;
}

zqFormObject* zqFormIter::backward(zqFormObject* object, int32_t steps) {
  for (m_current = object; m_current != nullptr && steps > 0; --steps) --*this;
  return m_current;
}

zqFormObject* zqFormIter::operator++(int) { return std::exchange(m_current, GetNextNode(m_current)); }
zqFormObject* zqFormIter::operator--(int) { return std::exchange(m_current, GetPrevNode(m_current)); }

int32_t zqFormIter::count(bool forward) const {
  int32_t count = 0;
  for (const zqFormObject* at = m_current; at != nullptr; at = forward ? GetNextNode(at) : GetPrevNode(at))
    ++count;
  return count;
}

bool zqFormIter::WithinReach(const zqFormNode* node) const {
  return node == m_root ||
         node->HasAsc(*m_root, m_depth > 0 ? static_cast<uint32_t>(m_depth) : zqFormNode::kAnyDepth);
}

zqFormIterResponse zqFormIter::TestNode(const zqFormNode* node) const {
  if (node->IsOfType(m_exclude) || !WithinReach(node)) return zqFormIterPrune;
  if (!node->IsOfType(m_include)) return zqFormIterSkip;
  return m_filter != nullptr ? m_filter(static_cast<const zqFormObject*>(node), m_filterData)
                             : zqFormIterTake;
}

zqFormObject* zqFormIter::GetNextNode(const zqFormNode* from) const {
  for (bool enter = true; from != nullptr;) {
    zqFormNode* next = enter ? from->FirstKid() : nullptr;
    for (; next == nullptr; from = from->Parent()) {
      if (from == nullptr || from == m_root) return nullptr;
      next = from->NextSibling();
    }
    const zqFormIterResponse response = TestNode(next);
    if (response == zqFormIterTake) return static_cast<zqFormObject*>(next);
    enter = response == zqFormIterSkip;
    from = next;
  }
  return nullptr;
}

zqFormObject* zqFormIter::GetLastNode(zqFormNode* top) const {
  const zqFormIterResponse response = TestNode(top);
  if (response == zqFormIterPrune) return nullptr;
  for (zqFormNode* kid = top->LastKid(); kid != nullptr; kid = kid->PrevSibling()) {
    if (zqFormObject* last = GetLastNode(kid)) return last;
  }
  return response == zqFormIterTake ? static_cast<zqFormObject*>(top) : nullptr;
}

zqFormObject* zqFormIter::GetPrevNode(const zqFormNode* from) const {
  while (from != nullptr && from != m_root) {
    for (zqFormNode* before = from->PrevSibling(); before != nullptr; before = before->PrevSibling()) {
      if (zqFormObject* last = GetLastNode(before)) return last;
    }
    zqFormNode* const parent = from->Parent();
    if (parent != nullptr && parent != m_root && TestNode(parent) == zqFormIterTake)
      return static_cast<zqFormObject*>(parent);
    from = parent;
  }
  return nullptr;
}
