// Moving, deleting, copying, merging and cutting.

#include <vector>

#include "foundation/onedset.h"
#include "model/artifact.h"
#include "model/container.h"
#include "model/cso.h"
#include "model/diagram.h"
#include "model/form_containers.h"
#include "model/obj_list.h"
#include "model/page.h"
#include "model/paragraph.h"
#include "model/region.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

/// Whether the object is the tree's own root, or lies above the place where it would go.
bool WouldCloseACircle(const zqCSO* object, const zqCSO* newParent) {
  // An object without kids, hidden ones included, lies above nothing, so most leaves are spared
  // the climb.
  return object == newParent || (object->FirstKid(true) != nullptr && newParent->IsInTree(object));
}

struct Extent {
  int32_t low, high;
};
// A vertical cut is a position on x and so is compared with left and right; a horizontal one with
// top and bottom.
Extent ExtentOf(const zqCSO& object, bool vertical) {
  const zqRect& r = object.m_visRect;
  return vertical ? Extent{r.left, r.right} : Extent{r.top, r.bottom};
}

}  // namespace

/// The last step of every move.
bool zqCSO::Placed(uint64_t additionsBefore) {
  // Reads the neighbours' indices, so the object must already be linked in its new place.
  SetOrderIndex(false);
  SetModifyType(zqModifyMoved, true);
  // What has no direction leaves those above it without one.
  m_additions = additionsBefore;
  // The counter was just set back to its state before the move, so whatever the steps in between
  // added, a move counts once or not at all.
  if (MayGiveDirection()) ++m_additions;
  return true;
}

// Unlinks without freeing; the caller then has to place the object or delete it. An object without
// a parent succeeds too, which lets the insert methods take new objects.
bool zqCSO::Remove() {
  if (m_parent != nullptr) m_parent->RemoveKid(this);
  return true;
}

bool zqCSO::InsertBefore(zqCSO* object) {
  if (object == this) return true;
  zqCSO* parent = Parent();
  // The target must hang in a tree that ends in a root, or there is no place to insert into.
  if (parent == nullptr || !IsInTree(nullptr)) return false;
  if (WouldCloseACircle(object, parent)) return false;
  // Read before the object is taken out, so that Placed can undo what removing and linking add.
  const uint64_t additions = m_additions;
  return object->Remove() && parent->InsertBeforeKid(this, object) && object->Placed(additions);
}

bool zqCSO::InsertAfter(zqCSO* object) {
  if (object == this) return true;
  zqCSO* parent = Parent();
  if (parent == nullptr || !IsInTree(nullptr)) return false;
  if (WouldCloseACircle(object, parent)) return false;
  const uint64_t additions = m_additions;
  return object->Remove() && parent->InsertAfterKid(this, object) && object->Placed(additions);
}

bool zqCSO::Prepend(zqCSO* object) {
  // Here this object is itself the new parent, so it is the one that must not lie below the
  // object.
  if (!IsInTree(nullptr) || WouldCloseACircle(object, this)) return false;
  const uint64_t additions = m_additions;
  return object->Remove() && AddToFront(object) && object->Placed(additions);
}

bool zqCSO::Append(zqCSO* object) {
  if (!IsInTree(nullptr) || WouldCloseACircle(object, this)) return false;
  const uint64_t additions = m_additions;
  return object->Remove() && AddToBack(object) && object->Placed(additions);
}

// --- Deleting

bool zqCSO::Delete(zqCSO* object, bool quiet) {
  if (object == nullptr || !object->Remove()) return false;
  // Recorded while the object still exists; quiet leaves this record out.
  if (!quiet) object->SetModifyType(zqModifyDeleted, true);
  object->MarkCompressedKidsAsDeleted(quiet);
  delete object;
  return true;
}

bool zqCSO::DeleteTree(zqCSO* object, bool quiet) {
  if (object == nullptr) return false;
  // Works from the bottom up without recursion. After a deletion the walk returns to the parent,
  // whose first kid is then the next sibling, until the parent has none and goes itself.
  for (zqCSO* at = object;;) {
    if (zqCSO* kid = at->FirstKid()) {
      at = kid;
      continue;
    }
    // Parent and end test are taken before Delete, since afterwards the object can no longer be
    // asked.
    zqCSO* parent = at->Parent();
    const bool last = at == object;
    if (!Delete(at, quiet)) return false;
    if (last) return true;
    at = parent;
  }
}

bool zqCSO::DeleteFromSplit(zqCSO* object) {
  if (object == nullptr) return false;
  // Type and earlier record are read first: after Delete the object is gone.
  const zqCSOType type = object->m_type;
  zqSessionData* session = zqSession::GetSessionData();
  const bool before = session != nullptr && (session->m_process.GetModifyData(zqModifyDeleted) & type) != 0;
  const bool done = Delete(object, true);
  // If deletions of this type were already on record before the split, that record is left alone.
  if (session != nullptr && !before) session->m_process.SetModifyData(zqModifyDeleted, type, true, false);
  return done;
}

// Removes empty containers, kids before parents, so one that becomes empty through the removal of
// its kids goes in the same pass. The object itself may be among them, so the caller must not rely
// on its pointer afterwards.
bool zqCSO::CleanUpTree(zqCSO* object, bool ignoreSoftKeep, bool quiet) {
  const auto deepest = [](zqCSO* at) {
    while (zqCSO* kid = at->FirstKid()) at = kid;
    return at;
  };
  // Anything but a container stays, which is also what makes the cast in the last test valid.
  // VylNodeKeepEmpty is the soft mark that ignoreSoftKeep overrides; VylNodeKeepAlways holds in
  // any case.
  const auto keeps = [ignoreSoftKeep](const zqCSO& at) {
    // What only a hidden layer holds is no emptiness.
    return !at.IsOfType(zqAnyContainer) || at.NumKids(true) != 0 || (at.m_flags & VylNodeKeepAlways) != 0 ||
           (!ignoreSoftKeep && (at.m_flags & VylNodeKeepEmpty) != 0) ||
           static_cast<const zqContainer&>(at).HasDirectKey(zqKeyAny);
  };
  if (object == nullptr) return true;
  for (zqCSO* at = deepest(object);;) {
    const bool last = at == object;
    // Both ways onward are read before the object may be freed. For the starting object there is
    // no next, so the walk does not stray to its siblings.
    zqCSO* next = last ? nullptr : at->Next();
    zqCSO* parent = at->Parent();
    if (!keeps(*at) && !Delete(at, quiet)) return false;
    if (last) return true;
    at = next != nullptr ? deepest(next) : parent;
  }
}

zqCSO* zqCSO::RemoveDescendentsOfType(uint32_t typeMask, uint32_t depth, const char* aspect) {
  zqTreeWalk walk(this, depth);
  for (zqCSO* object = walk.Next(); object != nullptr;) {
    const bool matches = object->IsOfType(typeMask, aspect);
    // The walk moves on before the deletion. Below a match it does not descend, because what lies
    // there is no longer its concern.
    zqCSO* next = walk.Next(!matches);
    if (matches && object->Remove()) delete object;
    object = next;
  }
  return this;
}

// --- Copying and merging

std::unique_ptr<zqCSO> zqCSO::Copy(bool exact) const {
  // Leaves are never copied, and a root only exactly; callers must expect null.
  if (IsOfType(zqAnyLeaf) || (IsOfType(zqAnyRoot) && !exact)) return nullptr;
  // The null pointer carries nothing but the type to construct. The cast relies on m_type naming
  // the object's real class.
  const auto copy = [this]<class T>(T*) -> std::unique_ptr<zqCSO> {
    return std::make_unique<T>(static_cast<const T&>(*this));
  };
  std::unique_ptr<zqCSO> made;
  switch (m_type) {
    case zqTypeDocument:
      made = copy(static_cast<zqDoc*>(nullptr));
      break;
    case zqTypePage:
      made = copy(static_cast<zqPage*>(nullptr));
      break;
    case zqTypeTextLine:
      made = copy(static_cast<zqTextLine*>(nullptr));
      break;
    case zqTypeContainer:
      made = copy(static_cast<zqContainer*>(nullptr));
      break;
    case zqTypeParagraph:
      made = copy(static_cast<zqParagraph*>(nullptr));
      break;
    case zqTypeFigure:
      made = copy(static_cast<zqFigure*>(nullptr));
      break;
    case zqTypeTable:
      made = copy(static_cast<zqTable*>(nullptr));
      break;
    case zqTypeTableRow:
      made = copy(static_cast<zqTableRow*>(nullptr));
      break;
    case zqTypeTableCell:
      made = copy(static_cast<zqTableCell*>(nullptr));
      break;
    case zqTypeArtifact:
      made = copy(static_cast<zqArtifact*>(nullptr));
      break;
    case zqTypeRegion:
      made = copy(static_cast<zqRegion*>(nullptr));
      break;
    case zqTypeID:
      made = copy(static_cast<zqID*>(nullptr));
      break;
    case zqTypeName:
      made = copy(static_cast<zqName*>(nullptr));
      break;
    case zqTypeInstruction:
      made = copy(static_cast<zqInstruction*>(nullptr));
      break;
    case zqTypeField:
      made = copy(static_cast<zqField*>(nullptr));
      break;
    case zqTypeFieldGroup:
      made = copy(static_cast<zqFieldGroup*>(nullptr));
      break;
    case zqTypeSection:
      made = copy(static_cast<zqSection*>(nullptr));
      break;
    default:
      return nullptr;
  }
  if (exact) {
    // Making the copy used up a serial number. The counter is set back by one because the copy
    // takes over the numbers of its source.
    zqSession::ResetSerialNum(zqSerialNode, zqSession::SerialNumCount(zqSerialNode) - 1);
    made->m_serial = m_serial;
    made->m_origSerial = m_origSerial;
    made->m_partNum = m_partNum;
  }
  return made;
}

bool zqCSO::Combine(zqCSO& other, bool reorder) {
  if (&other == this || m_type != other.m_type) return false;
  zqObjList<zqCSO> kids;
  // The kids are listed first, since moving them would change the links this loop follows.
  for (zqCSO* kid = other.FirstKid(true); kid != nullptr; kid = kid->Next(true)) kids.add(*kid);
  // The emptied other is unlinked but not deleted; it stays with the caller, unlike in
  // SimpleMerge.
  if (!kids.MoveUnder(this, false, false) || !other.Remove()) return false;
  return !reorder || Reorder();
}

bool zqCSO::SimpleMerge(zqCSO* other) {
  if (other == nullptr || other == this) return false;
  // Each Append takes the first kid away, so the loop ends when none is left, and the kids keep
  // their order.
  while (zqCSO* kid = other->FirstKid(true)) {
    if (!Append(kid)) return false;
  }
  if (!Delete(other, false)) return false;
  CalculateBounds(false, zqDefaultShift);
  return true;
}

// --- Cutting

bool zqCSO::CanSplit(int32_t at, bool vertical) {
  const auto misses = [=](const zqCSO& object) {
    const Extent e = ExtentOf(object, vertical);
    // An edge that is just touched counts as hit: for an object from 100 to 200, a cut at 200 does
    // not miss and one at 201 does.
    return at > e.high || at < e.low;
  };
  if (misses(*this)) return true;
  if (FirstKid() == nullptr) return false;
  zqTreeWalk walk(this);
  for (zqCSO* object = walk.Next(); object != nullptr;) {
    const bool free = misses(*object);
    if (!free && object->FirstKid() == nullptr) return false;
    // What lies below an object that is missed is skipped; only objects that are hit are looked
    // into.
    object = walk.Next(!free);
  }
  return true;
}

bool zqCSO::SplitOK(OneDSet& free, bool vertical, int32_t margin) {
  const Extent own = ExtentOf(*this, vertical);
  // Begins with the whole extent and takes away each leaf, widened by the margin. With an extent
  // of 0 to 100, leaves at 0 to 40 and 60 to 100 and a margin of 5, the stretch from 45 to 55
  // remains.
  free = zqSegm(own.low, own.high);
  zqTreeWalk walk(this);
  while (zqCSO* object = walk.Next()) {
    if (!object->IsOfType(zqAnyLeaf)) continue;
    const Extent e = ExtentOf(*object, vertical);
    OneDSet taken(zqSegm(zqClampCoord(int64_t{e.low} - margin), zqClampCoord(int64_t{e.high} + margin)));
    if (object->IsOfType(zqTypeTextRun)) {
      OneDSet gaps;
      // The gaps inside a text run are open to a cut, so they are not taken away.
      if (static_cast<zqTextRun*>(object)->GetSplitRunSet(&gaps, nullptr, vertical, margin)) taken -= gaps;
    }
    free -= taken;
  }
  return free.Size() > 0;
}

// Only text runs sort themselves in a way of their own, so everything between is walked here instead of by
// calls that go as deep as the tree.
bool zqCSO::SplitAmong(int32_t at, bool vertical, bool atWordGap, zqObjList<zqCSO>* straddling,
                       zqObjList<zqCSO>* before, zqObjList<zqCSO>* after) {
  zqTreeWalk walk(this);
  for (zqCSO* object = this; object != nullptr;) {
    if (object != this && object->IsOfType(zqTypeTextRun)) {
      // The run may be replaced by its pieces, so the walk goes past it first.
      zqCSO* next = walk.Next(false);
      if (!object->SplitAmong(at, vertical, atWordGap, straddling, before, after)) return false;
      object = next;
      continue;
    }
    const Extent e = ExtentOf(*object, vertical);
    // Unlike in CanSplit, touching is no cut here: for 100 to 200, a cut at 200 puts the object
    // before, at 100 after, and at 150 among the straddling.
    const bool cut = at < e.high && at > e.low;
    (cut ? straddling : at >= e.high ? before : after)->add(*object);
    // There is nothing below it to share out, so the object cannot be divided.
    if (cut && object->NumKids(true) == 0) return false;
    // An object that is not cut goes to its side with everything in it. If that is the starting
    // object, the work is done.
    object = object == this && !cut ? nullptr : walk.Next(cut);
  }
  return true;
}

zqCSO* zqCSO::Split(int32_t at, bool vertical, bool kidsAsIs, bool atWordGap) {
  const Extent own = ExtentOf(*this, vertical);
  // The cut must lie strictly inside, or one part would be empty.
  if (at >= own.high || at <= own.low) return nullptr;
  if (!kidsAsIs && !FlattenKids()) return nullptr;
  zqObjList<zqCSO> before, after, straddling;
  for (zqCSO *kid = FirstKid(), *next; kid != nullptr; kid = next) {
    // Read ahead, because a text run may be replaced by its pieces.
    next = kid->Next();
    if (!kid->SplitAmong(at, vertical, atWordGap, &straddling, &before, &after)) return nullptr;
  }
  if (before.isEmpty() || after.isEmpty()) return nullptr;

  std::unique_ptr<zqCSO> copy = Copy(false);
  // The copy is released only once the tree holds it; until then a failure frees it.
  if (copy == nullptr || !InsertAfter(copy.get())) return nullptr;
  zqCSO* second = copy.release();
  // The lists are in document order, so appending one object after the other keeps that order in
  // both parts.
  for (auto it = before.initIterator(); zqCSO* object = it++;) {
    if (!Append(object)) return nullptr;
  }
  for (auto it = after.initIterator(); zqCSO* object = it++;) {
    if (!second->Append(object)) return nullptr;
  }
  for (auto it = straddling.initIterator(); zqCSO* object = it++;) {
    if (!Prepend(object)) return nullptr;
    // What is left in it belongs to hidden layers, and stays with the first part.
    while (zqCSO* hidden = object->LastKid(true)) {
      if (!object->InsertAfter(hidden)) return nullptr;
    }
  }
  // A round of its own, since a straddling object may still sit inside another until the loop
  // above has gone through the list.
  for (auto it = straddling.initIterator(); zqCSO* object = it++;) {
    if (!DeleteFromSplit(object)) return nullptr;
  }
  CalculateBounds(false, zqDefaultShift);
  second->CalculateBounds(false, zqDefaultShift);
  return second;
}

bool zqCSO::FlattenKids() {
  // Collected before anything moves, because moving leaves would upset the walk.
  std::vector<zqCSO*> leaves;
  zqTreeWalk walk(this, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (object->IsOfType(zqAnyLeaf)) leaves.push_back(object);
  }
  for (zqCSO* leaf : leaves) {
    // Leaves that already are direct kids move too, so all end up behind the shells in document
    // order: P(a, b), c becomes P, a, b, c.
    if (!Append(leaf)) return false;
  }
  const zqCSO* first = leaves.empty() ? nullptr : leaves.front();
  while (zqCSO* shell = FirstKid(true)) {
    // From the first leaf on there are no more shells. Without any leaf, first is null and every
    // kid goes.
    if (shell == first) break;
    delete shell;
  }
  return true;
}
