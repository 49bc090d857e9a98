// Around in the tree: neighbours, document order, questions for kinds.

#include <algorithm>

#include "model/cso.h"
#include "model/walk.h"
#include "run/page_session.h"

namespace {
// Finds the way around the tree and answers questions about position and kind. Siblings are links
// in a list, and each also carries m_orderIndex, which rises along the list so that Compare need
// not walk it. SetOrderIndex gives a newly placed kid its number, and SetKidOrderIndices spreads
// the numbers of a whole row anew. The searches for a kind scan the kids or walk the tree below,
// and the Has and First forms rest on the Nth ones.
zqCSO* AsObject(zqDblListNode* n) { return static_cast<zqCSO*>(n); }
}  // namespace

bool zqCSO::HasLayers() const { return m_window != nullptr && m_window->HasOptionalContent(); }

// Begins with the object given, so one that is shown comes straight back; null means that the list
// ended.
zqCSO* zqCSO::FindShown(zqCSO* object, bool forward) {
  while (object != nullptr && !object->IsOptionalContentEnabled()) {
    object = AsObject(forward ? object->zqDblListNode::Next() : object->zqDblListNode::Prev());
  }
  return object;
}

uint32_t zqCSO::NumKids(bool all) const {
  // Without layers the list's own count is right, and no kid needs to be asked.
  if (all || !HasLayers()) return m_kids.GetCount();
  uint32_t n = 0;
  for (const zqCSO* kid = AsObject(m_kids.Head()); kid != nullptr;
       kid = AsObject(kid->zqDblListNode::Next())) {
    n += kid->IsOptionalContentEnabled();
  }
  return n;
}

int32_t zqCSO::Depth() const {
  int32_t depth = 0;
  for (const zqCSO* up = Parent(); up != nullptr; up = up->Parent()) ++depth;
  return depth;
}

// Zero or a negative n gives the object itself, which Compare relies on; climbing past the top
// gives null.
zqCSO* zqCSO::Up(int32_t n) const {
  auto* object = const_cast<zqCSO*>(this);
  for (; n > 0 && object != nullptr; --n) object = object->Parent();
  return object;
}

// The search begins at the parent, so the object itself is never the answer.
zqCSO* zqCSO::GetMy(uint32_t typeMask) const {
  zqCSO* up = Parent();
  while (up != nullptr && !up->IsOfType(typeMask)) up = up->Parent();
  return up;
}

// With null it asks whether the climb ends at a root at all.
bool zqCSO::IsInTree(const zqCSO* ancestor) const {
  const zqCSO* object = this;
  for (; !object->IsOfType(zqAnyRoot); object = object->Parent()) {
    // Must come before the comparison: otherwise a null ancestor would match the missing parent of
    // a detached object.
    if (object->Parent() == nullptr) return false;
    if (object->Parent() == ancestor) return true;
  }
  // A root counts as being in its own tree, whereas other objects are not their own ancestors.
  return ancestor == nullptr || ancestor == object;
}

// --- Order

int32_t zqCSO::Compare(const zqCSO& other) const {
  // Two detached objects both have a null parent and are no siblings, hence the first test.
  if (m_parent != nullptr && m_parent == other.m_parent) {  // as most are that get compared
    return this == &other ? 0 : m_orderIndex < other.m_orderIndex ? -1 : 1;
  }
  const int32_t mine = Depth(), theirs = other.Depth();
  const int32_t byDepth = mine == theirs ? 0 : mine < theirs ? -1 : 1;
  if (mine == 0 || theirs == 0) return byDepth;
  // Brings the deeper one up to the level of the other. With depths 5 and 3, a climbs two steps
  // and b, asked for -2, stays where it is.
  const zqCSO* a = Up(mine - theirs);
  const zqCSO* b = other.Up(theirs - mine);
  // One lies above the other, and the one above comes first.
  if (a == b) return byDepth;
  // Both climb in step until they are siblings, whose indices then decide for everything below
  // them.
  while (a->Parent() != b->Parent()) {
    a = a->Parent();
    b = b->Parent();
  }
  return a->m_orderIndex < b->m_orderIndex ? -1 : 1;
}

int32_t zqCSO::SerialNumberCompare(const zqCSO& other) const {
  if (m_origSerial != other.m_origSerial) return m_origSerial < other.m_origSerial ? -1 : 1;
  return m_partNum == other.m_partNum ? 0 : m_partNum < other.m_partNum ? -1 : 1;
}

// Kids of hidden layers are numbered with the others: with an index of its own each keeps its place when its
// layer comes back.
void zqCSO::SetKidOrderIndices(bool recurse) {
  const auto number = [](const zqCSO& parent) {
    // One part more than there are kids leaves room behind the last and avoids a division by zero.
    // Three kids get 1073741823, 2147483646 and 3221225469.
    const uint64_t step = 0xFFFFFFFF / (uint64_t{parent.NumKids(true)} + 1);
    uint64_t index = 0;
    for (zqCSO* kid = parent.FirstKid(true); kid != nullptr; kid = kid->Next(true))
      kid->m_orderIndex = index += step;
  };
  number(*this);
  if (!recurse) return;
  zqTreeWalk walk(this, zqAnyDepth, true);
  while (const zqCSO* object = walk.Next()) number(*object);
}

void zqCSO::SetOrderIndex(bool recurse) {
  constexpr uint64_t kEnd = 0xFFFFFFFF, kStep = 0x10000;
  const zqCSO* prev = Prev(true);
  const zqCSO* next = Next(true);
  const uint64_t a = prev != nullptr ? prev->m_orderIndex : 0;
  // Never less than a, so the unsigned difference cannot wrap when the previous index already lies
  // beyond kEnd.
  const uint64_t b = next != nullptr ? next->m_orderIndex : std::max(kEnd, a);
  // Halfway between the neighbours: 100 and 200 give 150.
  m_orderIndex = a + (b - a) / 2;
  if (next == nullptr && b - a < kStep) {
    // Halving what is left would soon use it up. Beyond the end there is room for any number of kids that
    // come one after the other.
    m_orderIndex = a + kStep;
  } else if (b <= a) {
    if (Parent() != nullptr) Parent()->SetKidOrderIndices(false);
  } else if (m_orderIndex == a) {
    // No room is left. Only as many followers move apart as it takes to find some, and the more they are, the
    // more they must find: numbering all anew would be done again a few kids later.
    uint64_t count = 1;
    const zqCSO* end = next;
    // With a = 10 and followers at 11, 12 and 40, the limits are 14, 19 and 26. The first two are
    // taken in, and 40 becomes the end with count at 3.
    for (; end != nullptr && end->m_orderIndex <= a + (count + 1) * (count + 1); end = end->Next(true))
      ++count;
    // In the example (40 - 10) / 4 = 7 gives 17, 24 and 31. The limit above makes the step at
    // least count + 1, so room remains between them.
    const uint64_t step = end != nullptr ? (end->m_orderIndex - a) / (count + 1) : kStep;
    uint64_t index = a;
    for (zqCSO* each = this; each != end; each = each->Next(true)) each->m_orderIndex = index += step;
  }
  if (recurse) SetKidOrderIndices(true);
}

bool zqCSO::CheckKidOrderIndices(bool recurse) const {
  const auto ascend = [](const zqCSO& parent) {
    const zqCSO* prev = nullptr;
    for (const zqCSO* kid = parent.FirstKid(); kid != nullptr; prev = kid, kid = kid->Next()) {
      // Equal indices fail as well, since Compare could not tell such kids apart.
      if (prev != nullptr && prev->m_orderIndex >= kid->m_orderIndex) return false;
    }
    return true;
  };
  if (!ascend(*this)) return false;
  for (const zqCSO* kid = recurse ? FirstKid() : nullptr; kid != nullptr; kid = kid->Next()) {
    if (!ascend(*kid)) return false;
  }
  return true;
}

// --- Kinds

bool zqCSO::HasKidsOfType(uint32_t typeMask, const char* aspect) const {
  return FirstKidOfType(typeMask, aspect) != nullptr;
}

uint32_t zqCSO::NumKidsOfType(uint32_t typeMask, const char* aspect) const {
  uint32_t n = 0;
  for (zqCSO* kid = FirstKid(); kid != nullptr; kid = kid->Next()) n += kid->IsOfType(typeMask, aspect);
  return n;
}

// n counts from 0 and goes down only on a match, because the type is tested first: with n = 1 the
// first match is passed over and the second returned.
zqCSO* zqCSO::NthKidOfType(uint32_t typeMask, uint32_t n, const char* aspect) const {
  zqCSO* kid = FirstKid();
  while (kid != nullptr && !(kid->IsOfType(typeMask, aspect) && n-- == 0)) kid = kid->Next();
  return kid;
}

zqCSO* zqCSO::FirstKidOfType(uint32_t typeMask, const char* aspect) const {
  return NthKidOfType(typeMask, 0, aspect);
}

zqCSO* zqCSO::LastKidOfType(uint32_t typeMask, const char* aspect) const {
  zqCSO* kid = LastKid();
  while (kid != nullptr && !kid->IsOfType(typeMask, aspect)) kid = kid->Prev();
  return kid;
}

zqCSO* zqCSO::NextSiblingOfType(uint32_t typeMask, const char* aspect) const {
  zqCSO* next = Next();
  while (next != nullptr && !next->IsOfType(typeMask, aspect)) next = next->Next();
  return next;
}

zqCSO* zqCSO::PrevSiblingOfType(uint32_t typeMask, const char* aspect) const {
  zqCSO* prev = Prev();
  while (prev != nullptr && !prev->IsOfType(typeMask, aspect)) prev = prev->Prev();
  return prev;
}

bool zqCSO::HasDescendentsOfType(uint32_t typeMask, uint32_t depth, const char* aspect) const {
  return FirstDescendentOfType(typeMask, depth, aspect) != nullptr;
}

uint32_t zqCSO::NumDescendentsOfType(uint32_t typeMask, uint32_t depth, const char* aspect) const {
  uint32_t n = 0;
  zqTreeWalk walk(this, depth);
  while (zqCSO* object = walk.Next()) n += object->IsOfType(typeMask, aspect);
  return n;
}

zqCSO* zqCSO::NthDescendentOfType(uint32_t typeMask, uint32_t n, uint32_t depth, const char* aspect) const {
  zqTreeWalk walk(this, depth);
  zqCSO* object = walk.Next();
  while (object != nullptr && !(object->IsOfType(typeMask, aspect) && n-- == 0)) object = walk.Next();
  return object;
}

zqCSO* zqCSO::FirstDescendentOfType(uint32_t typeMask, uint32_t depth, const char* aspect) const {
  return NthDescendentOfType(typeMask, 0, depth, aspect);
}

// Goes backwards from the last kid and tests an object before what lies in it. If a last paragraph
// and the run inside it both match, the paragraph is returned.
zqCSO* zqCSO::LastDescendentOfType(uint32_t typeMask, uint32_t depth, const char* aspect) const {
  const zqCSO* at = this;
  for (uint32_t level = 0;;) {
    // level is the distance from the starting object, so depth 1 looks at its kids and no deeper.
    zqCSO* step = level < depth ? at->LastKid() : nullptr;
    if (step != nullptr) {
      ++level;
    } else {
      // Climbs until there is a sibling further back. It stops at the starting object, so the
      // search never leaves its tree.
      for (; at != this && (step = at->Prev()) == nullptr; --level) at = at->Parent();
      if (step == nullptr) return nullptr;
    }
    if (step->IsOfType(typeMask, aspect)) return step;
    at = step;
  }
}
