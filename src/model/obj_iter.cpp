/*
 * Walks the objects below a root, parents before kids or in exactly the reverse order, and hands
 * out those that fit an include pattern, while subtrees that fit an exclude pattern are passed
 * over. TestNode judges an object, GetNextNode and GetPrevNode look for the following or preceding
 * fit, and the operators move m_current through them. Null in m_current means that the walk has
 * ended; stepping further does nothing until it is placed anew. Overloads at the top hide how the
 * two kinds of tree give their links.
 */
#include "model/obj_iter.h"

#include <limits>
#include <type_traits>
#include <vector>

#include "foundation/ping.h"
#include "model/cso.h"
#include "model/quark.h"

namespace {

// What differs between the two trees that are walked this way.

bool Matches(zqCSO* object, uint32_t mask, const char* aspect) { return object->IsOfType(mask, aspect); }
// A quark is judged by its kind alone; the aspect has no effect here.
bool Matches(zqCSQ* quark, uint32_t mask, const char*) { return (quark->m_type & mask) != 0; }

bool HasBelow(zqCSO* object, uint32_t mask, const char* aspect) {
  return object->HasDescendentsOfType(mask, zqAnyDepth, aspect);
}
bool HasBelow(zqCSQ* quark, uint32_t mask, const char* aspect) {
  return quark->HasDescendentsOfType(mask, -1, aspect);
}

// Spares the walk the way into objects that cannot have the wanted kinds below them. Quarks cannot
// tell, so they are entered.
bool MayHold(const zqCSO* object, uint32_t mask) { return object->AllowedKids(mask); }
bool MayHold(const zqCSQ*, uint32_t) { return true; }

zqCSO* ParentOf(const zqCSO* o) { return o->Parent(); }
zqCSO* NextOf(const zqCSO* o) { return o->Next(); }
zqCSO* PrevOf(const zqCSO* o) { return o->Prev(); }
zqCSO* FirstOf(const zqCSO* o) { return o->FirstKid(); }
zqCSO* LastOf(const zqCSO* o) { return o->LastKid(); }
zqCSQ* ParentOf(const zqCSQ* q) { return q->m_parent; }
zqCSQ* NextOf(const zqCSQ* q) { return q->m_next; }
zqCSQ* PrevOf(const zqCSQ* q) { return q->m_prev; }
zqCSQ* FirstOf(const zqCSQ* q) { return q->m_firstKid; }
zqCSQ* LastOf(const zqCSQ* q) { return q->m_lastKid; }

}  // namespace

template <class T>
zqObjBag_It<T>::zqObjBag_It(T& root, uint32_t includeMask, uint32_t excludeMask, bool forward, int32_t depth,
                            Filter filter, void* data)
    : zqObjBag_It(root, includeMask, nullptr, 0, nullptr, excludeMask, nullptr, 0, nullptr, forward, depth,
                  filter, data) {}

template <class T>
zqObjBag_It<T>::zqObjBag_It(T& root, uint32_t includeMask, const char* includeAspect,
                            uint32_t includeDescMask, const char* includeDescAspect, uint32_t excludeMask,
                            const char* excludeAspect, uint32_t excludeDescMask,
                            const char* excludeDescAspect, bool forward, int32_t depth, Filter filter,
                            void* data)
    : m_root(&root),
      m_depth(depth),
      m_include{includeMask, includeAspect, includeDescMask, includeDescAspect},
      m_exclude{excludeMask, excludeAspect, excludeDescMask, excludeDescAspect},
      m_filter(filter),
      m_data(data),
      m_byKindOnly(depth == 0 && filter == nullptr && !m_include.NeedsMore() && !m_exclude.NeedsMore()) {
  // Needs the members above, m_byKindOnly too, to be set. The direction serves for this first
  // placing and is not remembered.
  restart(forward);
}

template <class T>
bool zqObjBag_It<T>::Match(T* object, const Pattern& pattern) const {
  return Matches(object, pattern.mask, pattern.aspect) &&
         (pattern.descMask == 0 || HasBelow(object, pattern.descMask, pattern.descAspect));
}

// Climbs at most m_depth parents. With a depth of 2, kids and grandkids of the root reach it,
// while a great-grandkid gets just as far as a kid.
template <class T>
bool zqObjBag_It<T>::WithinReach(T* object) const {
  if (object == m_root) return true;
  const T* up = object;
  for (int32_t i = 0; i < m_depth && up != nullptr; ++i) {
    up = ParentOf(up);
    if (up == m_root) return true;
  }
  return false;
}

template <class T>
zqFilterResponse zqObjBag_It<T>::TestNode(T* object) const {
  zqIterCB::Ping(false);
  // Exclusion is asked first, so an object that fits both patterns is pruned with its subtree. A
  // depth of 0 sets no limit.
  if ((m_depth != 0 && !WithinReach(object)) || Match(object, m_exclude)) return zqFilterPrune;
  // Skipped means not handed out, but its kids are still looked at.
  if (!Match(object, m_include)) return zqFilterSkip;
  return m_filter != nullptr ? m_filter(object, m_data) : zqFilterTake;
}

template <class T>
template <class Test>
T* zqObjBag_It<T>::Find(T* from, Test test) const {
  // The kids of the starting object come first, so fits inside a fit are found too.
  T* next = from != nullptr ? FirstOf(from) : nullptr;
  for (T* at = from;;) {
    for (; next == nullptr; at = ParentOf(at)) {
      // The root is tested before its neighbour is read, which keeps the walk inside. From the
      // last kid of A, a first kid of the root, it climbs to A and goes on with A's neighbour.
      if (at == nullptr || at == m_root) return nullptr;
      next = NextOf(at);
      if (next != nullptr) break;
    }
    at = next;
    const zqFilterResponse response = test(at);
    if (response == zqFilterTake) return at;
    next = response == zqFilterSkip ? FirstOf(at) : nullptr;
    if (next != nullptr && !MayHold(at, m_include.mask)) next = nullptr;
  }
}

template <class T>
T* zqObjBag_It<T>::GetNextNode(T* from) const {
  if (!m_byKindOnly) return Find(from, [this](T* object) { return TestNode(object); });
  // With masks alone, two bit tests do, exclusion first as in TestNode.
  return Find(from, [include = m_include.mask, exclude = m_exclude.mask](const T* object) {
    if ((object->m_type & exclude) != 0) return zqFilterPrune;
    return (object->m_type & include) != 0 ? zqFilterTake : zqFilterSkip;
  });
}

// Looks for the last fit in the subtree, the starting object included. An object is judged when
// its frame is opened but handed out after its kids: in A with kids B and C, where D is below C
// and all fit, D comes first. The frames replace recursion.
template <class T>
T* zqObjBag_It<T>::GetLastNode(T* from) const {
  struct Frame {
    T* object;
    T* kid;
    bool take;
  };
  const auto open = [this](T* object) -> Frame {
    const zqFilterResponse response = TestNode(object);
    const bool enter = response != zqFilterPrune && MayHold(object, m_include.mask);
    return {object, enter ? LastOf(object) : nullptr, response == zqFilterTake};
  };
  std::vector<Frame> frames{open(from)};
  for (;;) {
    if (T* kid = frames.back().kid) {
      // Noted before the push, after which back() is the new frame.
      frames.back().kid = PrevOf(kid);
      frames.push_back(open(kid));
      continue;
    }
    if (frames.back().take) return frames.back().object;
    frames.pop_back();
    if (frames.empty()) return nullptr;
  }
}

template <class T>
T* zqObjBag_It<T>::GetPrevNode(T* from) const {
  for (T* at = from; at != nullptr;) {
    if (T* prev = PrevOf(at)) {
      // The whole subtree of the previous neighbour precedes this object, so its last fit comes
      // first; without one, the search goes on from that neighbour.
      if (T* found = GetLastNode(prev)) return found;
      at = prev;
      continue;
    }
    at = ParentOf(at);
    if (at == nullptr || at == m_root) return nullptr;
    // A parent comes up after its first kid has been passed, as it stands before its kids in
    // forward order.
    if (TestNode(at) == zqFilterTake) return at;
  }
  return nullptr;
}

template <class T>
void zqObjBag_It<T>::restart(bool forward) {
  m_current = forward ? GetNextNode(m_root) : GetLastNode(m_root);
  // GetLastNode also judges the object it starts from, so it answers the root when that fits and
  // nothing below does. The root is not part of the walk.
  if (m_current == m_root) m_current = nullptr;
}

template <class T>
T* zqObjBag_It<T>::operator++(int) {
  T* object = m_current;
  if (object != nullptr) m_current = GetNextNode(object);
  return object;
}

template <class T>
T* zqObjBag_It<T>::operator--(int) {
  T* object = m_current;
  if (object != nullptr) m_current = GetPrevNode(object);
  return object;
}

template <class T>
T* zqObjBag_It<T>::operator++() {
  (*this)++;
  return m_current;
}

template <class T>
T* zqObjBag_It<T>::operator--() {
  (*this)--;
  return m_current;
}

template <class T>
T* zqObjBag_It<T>::current(zqPostOp op) {
  if (op == zqPostForward) return (*this)++;
  return op == zqPostBackward ? (*this)-- : m_current;
}

template <class T>
T* zqObjBag_It<T>::forward(T* object, int32_t n) {
  // From A with n of 2 the walk passes A and B and ends on C, or on null if the objects run out.
  for (reset(object); n > 0 && m_current != nullptr; --n) (*this)++;
  return m_current;
}

template <class T>
T* zqObjBag_It<T>::backward(T* object, int32_t n) {
  for (reset(object); n > 0 && m_current != nullptr; --n) (*this)--;
  return m_current;
}

// Counts the current object too: on the third of five the answer is 3 either way. The position is
// put back.
template <class T>
int32_t zqObjBag_It<T>::count(bool forwards) {
  T* const position = m_current;
  int32_t n = 0;
  while (current(forwards ? zqPostForward : zqPostBackward) != nullptr) ++n;
  m_current = position;
  return n;
}

template <class T>
bool zqObjBag_It<T>::Contains(T* object, bool forwards, bool fromStart) {
  if (!forwards && !fromStart) return false;
  // The search moves m_current itself, so the place is kept here and put back. Null is not found,
  // since it ends the walk.
  T* const position = m_current;
  if (forwards && fromStart) restart(true);
  T* at = nullptr;
  do {
    at = current(forwards ? zqPostForward : zqPostBackward);
  } while (at != nullptr && at != object);
  m_current = position;
  return at != nullptr;
}

// The members are defined here, so each tree that is walked needs its own line, and overloads like
// those above.
template class zqObjBag_It<zqCSO>;
template class zqObjBag_It<zqCSQ>;
