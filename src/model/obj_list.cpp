/*
 * Moves, detaches, deletes or flattens the objects of a list, walking the list in its own order
 * while the tree changes object by object. MoveUnder does the most: it hangs the new parent into
 * the tree if need be, finds each object its place by serial number or at the end, and gathers the
 * visible bounds on the way. Two helpers find the place by serial number: a sorted set for many
 * objects, and a search that begins beside the last placed one for few.
 */
#include "model/obj_list.h"

#include <set>
#include <vector>

#include "foundation/ping.h"
#include "model/walk.h"

namespace {

/// Whether the object's layer is shown, or layers do not matter.
bool IsShown(const zqCSO& object) {
  return !object.CheckOptionalContent(true) || object.IsOptionalContentEnabled();
}

/// The kids of an object by the order in which the page painted them.
class KidsBySerial {
 public:
  explicit KidsBySerial(zqCSO& parent) : m_parent(parent) {}
  /// False when the kids stand in another order.
  bool Open() {
    const zqCSO* last = nullptr;
    // Each kid must be strictly later than the one before it; equal serials fail, too. After a
    // false the set is only partly filled and must not be used for placing.
    for (zqCSO* kid = m_parent.FirstKid(); kid != nullptr; last = kid, kid = kid->Next()) {
      if (last != nullptr && last->SerialNumberCompare(*kid) >= 0) return false;
      m_kids.insert(m_kids.end(), kid);
    }
    return true;
  }
  bool Place(zqCSO* object) {
    // The first kid that is not earlier than the object will stand right behind it. Among the
    // serials 3, 7 and 12, an 8 goes before the 12 and a 20 after it. The new kid has to join the
    // set, or later searches would not see it.
    const auto next = m_kids.lower_bound(object);
    const bool placed = next != m_kids.end() ? (*next)->InsertBefore(object)
                        : m_kids.empty()     ? m_parent.Append(object)
                                             : (*m_kids.rbegin())->InsertAfter(object);
    m_kids.insert(next, object);
    return placed;
  }

 private:
  zqCSO& m_parent;
  struct Earlier {
    bool operator()(const zqCSO* a, const zqCSO* b) const { return a->SerialNumberCompare(*b) < 0; }
  };
  std::set<zqCSO*, Earlier> m_kids;
};

/// Puts an object among the kids of parent by painting order; prev was placed just before it.
bool PlaceBySerial(zqCSO* parent, zqCSO* prev, zqCSO* object) {
  // Tries the gap beside prev first. It fits when the kid beyond the gap compares the other way:
  // with prev 5 and object 8, a next kid 12 settles it, while a 6 leads on to the full search.
  if (prev != nullptr) {
    const int32_t side = prev->SerialNumberCompare(*object);
    const zqCSO* next = side < 0 ? prev->Next() : prev->Prev();
    const int32_t beyond = next != nullptr ? next->SerialNumberCompare(*object) : 2;
    if (next == object) return true;
    if (next == nullptr || beyond != side)
      return side < 0 ? prev->InsertAfter(object) : prev->InsertBefore(object);
  }
  zqCSO* front = parent->FirstKid();
  zqCSO* back = parent->LastKid();
  if (front == nullptr) return parent->Append(object);
  // Searches from both ends at once, so the cost is the distance to the nearer end. Among 2, 4, 6
  // and 8, a 7 goes after the 6 in the second round.
  for (; front != nullptr && back != nullptr; front = front->Next(), back = back->Prev()) {
    const int32_t first = front->SerialNumberCompare(*object);
    if (first >= 0) return front->InsertBefore(object);
    const int32_t last = back->SerialNumberCompare(*object);
    if (last <= 0) return back->InsertAfter(object);
  }
  return true;
}

}  // namespace

bool zqObjList<zqCSO>::MoveUnder(zqCSO* parent, bool keepBounds, bool bySerial) {
  if (isEmpty()) return true;
  // A parent without kids starts with fresh bounds, so that they cover just what is moved in.
  if (!keepBounds && parent->NumKids() == 0) {
    *parent->GetRect(zqPathVisible) = zqRect();
    parent->GetOutline(zqPathVisible)->Clear();
  }
  if (!parent->IsInTree(nullptr)) {
    // The parent must take its place while the first object still stands at its old one. If that
    // object hangs nowhere either, there is no place to take and nothing is moved.
    zqCSO* first = GetEntry(0);
    if (!first->IsInTree(nullptr) || !first->InsertBefore(parent)) return false;
  }
  // Among many kids each search would take as long as there are kids.
  constexpr int32_t kMany = 16;
  KidsBySerial kids(*parent);
  // Open is asked last because it walks all kids. Where it finds them out of order, PlaceBySerial
  // does the work.
  const bool sorted = bySerial && Count() >= kMany && kids.Open();
  // The exact outline of crossing rules has a piece for each crossing, so many drawings get their rectangle.
  constexpr int32_t kMostExactDrawings = 256;
  int32_t drawings = 0;
  for (auto it = initIterator(); const zqCSO* object = it++;) drawings += object->IsOfType(zqAnyDrawing);
  // Settled before the first move, as the loop depends on it: 256 drawings still add up their
  // outlines, 257 do not.
  const bool exact = drawings <= kMostExactDrawings;
  zqCSO* prev = nullptr;
  for (auto it = initIterator(); zqCSO* object = it++;) {
    const bool placed = sorted     ? kids.Place(object)
                        : bySerial ? PlaceBySerial(parent, prev, object)
                                   : parent->Append(object);
    if (!placed) return false;
    prev = object;
    // An object on a hidden layer is moved like the others but does not widen the visible bounds.
    if (keepBounds || !IsShown(*object)) continue;
    parent->GetRect(zqPathVisible)->Enclose(*object->GetRect(zqPathVisible));
    if (exact) *parent->GetOutline(zqPathVisible) += *object->GetOutline(zqPathVisible);
  }
  // Has to wait until the rectangle has taken in the last object.
  if (!keepBounds && !exact) parent->SetOutline(*parent->GetRect(zqPathVisible), zqPathVisible);
  parent->SetKidOrderIndices(false);
  return true;
}

bool zqObjList<zqCSO>::MoveBefore(zqCSO* target) {
  if (isEmpty()) return true;
  if (!target->IsInTree(nullptr)) return false;
  // The target stays the same, which keeps the list order: A, then A B, then A B C in front of it.
  for (auto it = initIterator(); zqCSO* object = it++;) target->InsertBefore(object);
  return true;
}

bool zqObjList<zqCSO>::MoveAfter(zqCSO* target) {
  if (isEmpty()) return true;
  if (!target->IsInTree(nullptr)) return false;
  for (auto it = initIterator(); zqCSO* object = it++;) {
    target->InsertAfter(object);
    // The next object goes behind this one; with a fixed target, A B C would end up as C B A.
    target = object;
  }
  return true;
}

bool zqObjList<zqCSO>::Detach() {
  for (auto it = initIterator(); zqCSO* object = it++;) {
    // The list keeps its entries, so the caller can still reach the detached objects through it.
    if (!object->Remove()) return false;
  }
  return true;
}

bool zqObjList<zqCSO>::Delete(bool quiet) {
  // From the last to the first: an object may lie below another one of the list.
  std::vector<zqCSO*> objects;
  // Copied first, since the list must not be read once its objects are gone. With P and its
  // descendant K listed in this order, K is deleted before P.
  for (auto it = initIterator(); zqCSO* object = it++;) objects.push_back(object);
  for (auto it = objects.rbegin(); it != objects.rend(); ++it) {
    if (!zqCSO::Delete(*it, quiet)) return false;
  }
  return true;
}

bool zqObjList<zqCSO>::FlattenTree(zqCSO* parent) {
  zqObjList<zqCSO> moved;
  for (auto it = initIterator(); zqCSO* object = it++;) {
    // The descendants go into a list of their own, so that this walk does not run into them. They
    // land under parent before the object itself.
    if (!moved.FlattenKids(object, parent) || !parent->Append(object)) return false;
  }
  for (auto it = moved.initIterator(); zqCSO* object = it++;) add(*object);
  return true;
}

bool zqObjList<zqCSO>::FlattenKids(zqCSO* object, zqCSO* parent) {
  zqIterCB::Ping(false);
  const auto deepest = [](zqCSO* at) {
    while (zqCSO* kid = at->FirstKid()) at = kid;
    return at;
  };
  for (zqCSO* at = deepest(object); at != object;) {
    // Both links are read before Append changes them. Going up happens only after the last
    // sibling, when the node above has no kids left. For kids A (with a1, a2) and B the order is
    // a1, a2, A, B. The new parent must not be the object or lie below it, or the walk would meet
    // what it has just moved.
    zqCSO* next = at->Next();
    zqCSO* up = at->Parent();
    if (!parent->Append(at)) return false;
    add(*at);
    at = next != nullptr ? deepest(next) : up;
  }
  return true;
}
