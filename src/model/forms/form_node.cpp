#include "model/forms/form_node.h"

#include <utility>

zqFormNode& zqFormNode::operator=(const zqFormNode& other) {
  m_type = other.m_type;
  m_temp = other.m_temp;
  return *this;
}

zqFormNode::~zqFormNode() {
  while (zqFormNode* kid = FirstKid()) delete kid;
  Remove();
}

bool zqFormNode::IsLessThan(zqDblListNode* other) {
  return other != nullptr && Compare(*static_cast<zqFormNode*>(other)) < 0;
}

// --- Editing

void zqFormNode::Link(zqFormNode& node, zqFormNode* after) {
  m_kids.Insert(&node, after);
  node.m_parent = this;
  node.SetOrder();
}

void zqFormNode::Append(zqFormNode& node) {
  node.Remove();
  Link(node, LastKid());
}

void zqFormNode::Prepend(zqFormNode& node) {
  node.Remove();
  Link(node, nullptr);
}

void zqFormNode::InsertBefore(zqFormNode& node) {
  if (m_parent == nullptr || &node == this) return;
  node.Remove();
  m_parent->Link(node, PrevSibling());
}

void zqFormNode::InsertAfter(zqFormNode& node) {
  if (m_parent == nullptr || &node == this) return;
  node.Remove();
  m_parent->Link(node, this);
}

void zqFormNode::Remove() {
  if (m_parent != nullptr) m_parent->m_kids.Detach(this);
  m_parent = nullptr;
  SetPrev(nullptr);
  SetNext(nullptr);
}

void zqFormNode::Swap(zqFormNode& a, zqFormNode& b) {
  if (&a == &b) return;
  m_kids.Swap(&a, &b);
  std::swap(a.m_order, b.m_order);
}

void zqFormNode::SetOrder() {
  const uint64_t before = PrevSibling() != nullptr ? PrevSibling()->m_order : 0;
  const uint64_t after = NextSibling() != nullptr ? NextSibling()->m_order : UINT32_MAX;
  const uint64_t between = (before + after) / 2;
  if (before < between && between < after) {
    m_order = static_cast<uint32_t>(between);
  } else if (m_parent != nullptr) {
    m_parent->InitOrder();
  }
}

void zqFormNode::InitOrder() {
  const uint32_t step = UINT32_MAX / (NumKids() + 1);
  uint32_t order = 0;
  for (zqFormNode* kid = FirstKid(); kid != nullptr; kid = kid->NextSibling()) kid->m_order = order += step;
}

// --- Places

int32_t zqFormNode::Depth() const {
  int32_t depth = 0;
  for (const zqFormNode* up = m_parent; up != nullptr; up = up->m_parent) ++depth;
  return depth;
}

zqFormNode* zqFormNode::Up(int32_t n) const {
  auto* node = const_cast<zqFormNode*>(this);
  for (; node != nullptr && n > 0; --n) node = node->m_parent;
  return node;
}

int zqFormNode::Compare(const zqFormNode& other) const {
  const int32_t mine = Depth(), theirs = other.Depth();
  const zqFormNode *a = Up(mine - theirs), *b = other.Up(theirs - mine);
  if (mine == 0 || theirs == 0 || a == b) return mine == theirs ? 0 : mine < theirs ? -1 : 1;
  for (; a->m_parent != nullptr; a = a->m_parent, b = b->m_parent) {
    if (a->m_parent == b->m_parent) return a->m_order < b->m_order ? -1 : 1;
  }
  return 0;
}

bool zqFormNode::HasAsc(const zqFormNode& node, uint32_t levels) const {
  for (const zqFormNode* up = m_parent; up != nullptr && levels > 0; up = up->m_parent, --levels) {
    if (up == &node) return true;
  }
  return false;
}

// --- Asking for kinds

zqFormNode* zqFormNode::AscNodeOfType(uint32_t mask, uint32_t levels) const {
  for (zqFormNode* up = m_parent; up != nullptr && levels > 0; up = up->m_parent, --levels) {
    if (up->IsOfType(mask)) return up;
  }
  return nullptr;
}

zqFormNode* zqFormNode::PrevNodeOfType(uint32_t mask) const {
  zqFormNode* node = PrevSibling();
  while (node != nullptr && !node->IsOfType(mask)) node = node->PrevSibling();
  return node;
}

zqFormNode* zqFormNode::NextNodeOfType(uint32_t mask) const {
  zqFormNode* node = NextSibling();
  while (node != nullptr && !node->IsOfType(mask)) node = node->NextSibling();
  return node;
}

zqFormNode* zqFormNode::SibNodeOfType(uint32_t mask) const {
  zqFormNode* const before = PrevNodeOfType(mask);
  return before != nullptr ? before : NextNodeOfType(mask);
}

zqFormNode* zqFormNode::FirstDescNodeOfType(uint32_t mask, uint32_t levels) const {
  for (zqFormNode* kid = FirstKid(); kid != nullptr && levels > 0; kid = kid->NextSibling()) {
    if (kid->IsOfType(mask)) return kid;
    if (zqFormNode* below = kid->FirstDescNodeOfType(mask, levels - 1)) return below;
  }
  return nullptr;
}

zqFormNode* zqFormNode::LastDescNodeOfType(uint32_t mask, uint32_t levels) const {
  for (zqFormNode* kid = LastKid(); kid != nullptr && levels > 0; kid = kid->PrevSibling()) {
    if (zqFormNode* below = kid->LastDescNodeOfType(mask, levels - 1)) return below;
    if (kid->IsOfType(mask)) return kid;
  }
  return nullptr;
}

uint32_t zqFormNode::NumDescOfType(uint32_t mask, uint32_t levels) const {
  uint32_t count = 0;
  for (const zqFormNode* kid = FirstKid(); kid != nullptr && levels > 0; kid = kid->NextSibling())
    count += (kid->IsOfType(mask) ? 1 : 0) + kid->NumDescOfType(mask, levels - 1);
  return count;
}

void zqFormNode::ForEachBelow(const std::function<void(zqFormNode&)>& act) {
  for (zqFormNode* kid = FirstKid(); kid != nullptr; kid = kid->NextSibling()) {
    act(*kid);
    kid->ForEachBelow(act);
  }
}

bool zqFormNode::IsValid(bool deep) const {
  const zqFormNode *before = PrevSibling(), *after = NextSibling();
  const bool linkedBefore = before != nullptr ? before->Next() == this && before->m_parent == m_parent
                                              : m_parent == nullptr || m_parent->FirstKid() == this;
  const bool linkedAfter = after != nullptr ? after->Prev() == this && after->m_parent == m_parent
                                            : m_parent == nullptr || m_parent->LastKid() == this;
  uint32_t count = 0;
  for (const zqFormNode* kid = FirstKid(); kid != nullptr; kid = kid->NextSibling(), ++count) {
    if (kid->m_parent != this || (deep && !kid->IsValid(true))) return false;
    if (kid->PrevSibling() != nullptr && kid->PrevSibling()->m_order >= kid->m_order) return false;
  }
  return linkedBefore && linkedAfter && count == NumKids();
}
