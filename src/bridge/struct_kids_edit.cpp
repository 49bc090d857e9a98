/*
 * Edits the kids of structure elements, which stand under "K" as one object or as an array.
 * StructElementInsertKid and Internal_StructElementRemoveKid change only "K"; the functions here
 * that call them set or cut the way back from the kid and drop the page entry with the last one.
 * Whole subtrees go through takeApart, from the bottom up, while dropMarks picks marked content
 * out of one element. The page entry goes last, after the links of the kids are cut.
 */
#include <algorithm>
#include <set>

#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/frame.h"
#include "host/object_read.h"

using namespace SL_Atoms;

namespace {

/// Brings "K" into the form that its number of kids asks for. The page goes with the last kid.
void settleKids(ObxObj element, ObxObj kids) {
  // A lone kid stands directly under "K": [a, b] without b becomes plain a. The page entry is not
  // touched here; StructElementRemoveKid, StructElementRemoveOBJ and dropAllKids see to it.
  const int32_t count = HostArrayGetLength(kids);
  if (count == 0) {
    HostDictRemove(element, PDSKids_K);
  } else if (count == 1) {
    const ObxObj only = HostArrayGet(kids, 0);
    HostArrayRemoveNth(kids, 0);
    HostDictPut(element, PDSKids_K, only);
  }
}

bool canHoldKids(ObxObj parent) {
  const HostAtom type = ObxDictGetTypeEntry(parent);
  return type == StructElem_K || type == StructTreeRoot_K;
}

/// Cuts what leads from the kid back to the element.
void forgetParent(ObxObj element, ObxObj kid) {
  const HostAtom type = ObxDictGetTypeEntry(kid);
  if (type == MCR_K) PDSMCRClearParent(element, kid);
  if (type == OBJR_K) PDSOBJRClearParent(kid, element);
}

/// Goes through the elements below the top one, kids before their parents, and calls leave for each kid once
/// all below it are done; done ends an element. An element met a second time counts as having no kids.
template <class Leave, class Done>
void takeApart(ObxObj top, Leave&& leave, Done&& done) {
  struct Open {
    ObxObj element;
    std::vector<ObxObj> kids;
    std::size_t next = 0;
  };
  std::set<ObxObj, ObxObjLess> seen;
  std::vector<Open> open;
  const auto enter = [&](ObxObj element) {
    if (!hostIs(element, kHostDict) || !seen.insert(element).second) return false;
    Open entered{element, {}, 0};
    // The kids are listed before any callback runs for this element, so leave and done may change
    // or remove "K" without shifting the walk.
    for (int32_t i = 0, count = StructElemCountKids(element); i < count; ++i)
      entered.kids.push_back(PDSElementGetKidPrivate(element, i));
    // An element without kids is not opened: as a kid it still gets leave, but never done, and for
    // such a top element nothing is called at all.
    if (entered.kids.empty()) return false;
    open.push_back(std::move(entered));
    return true;
  };
  enter(top);
  // With A and m3 in the top element T, and m1 and m2 in A, the calls are leave(A, m1), leave(A,
  // m2), done(A), leave(T, A), leave(T, m3), done(T).
  while (!open.empty()) {
    Open& now = open.back();
    if (now.next < now.kids.size()) {
      const ObxObj kid = now.kids[now.next];
      // A successful enter can move the storage of open and leave now dangling, so the loop starts
      // over at once. next stays on this kid until all below it is done.
      if (ObxObjIsPDSElement(kid) && enter(kid)) continue;
      leave(now.element, kid);
      ++now.next;
      continue;
    }
    done(now.element);
    open.pop_back();
    if (open.empty()) return;
    Open& above = open.back();
    leave(above.element, above.kids[above.next++]);
  }
}

void dropAllKids(ObxObj element) {
  HostDictRemove(element, PDSKids_K);
  HostDictRemove(element, PDSPage_K);
}

/// Takes the marked content that picks chooses out of "K", in one go.
template <class Picks>
void dropMarks(ObxObj element, Picks&& picks) {
  ObxObj kids;
  if (!ObxDictGetIfKnown(element, PDSKids_K, &kids)) return;
  const auto drops = [&](ObxObj kid) {
    if (!ObxObjIsPDSMCR(kid) || !picks(kid)) return false;
    PDSMCRClearParent(element, kid);
    return true;
  };
  if (!hostIs(kids, kHostArray)) {
    if (drops(kids)) dropAllKids(element);
    return;
  }
  bool dropped = false;
  // From the end, so that a removal shifts only kids already looked at: in [m1, e, m2], taking out
  // 2 leaves 0 and 1 in place.
  for (int32_t i = HostArrayGetLength(kids) - 1; i >= 0; --i) {
    if (!drops(HostArrayGet(kids, i))) continue;
    HostArrayRemoveNth(kids, i);
    dropped = true;
  }
  if (!dropped) return;
  if (HostArrayGetLength(kids) == 0)
    dropAllKids(element);
  else
    settleKids(element, kids);
}

}  // namespace

bool StructElementInsertKid(ObxObj element, ObxObj kid, uint32_t index) {
  ObxObj kids;
  if (!ObxDictGetIfKnown(element, PDSKids_K, &kids) || hostIs(kids, kHostNull)) {
    HostDictPut(element, PDSKids_K, kid);
    return true;
  }
  if (hostIs(kids, kHostArray)) {
    const auto length = static_cast<uint32_t>(HostArrayGetLength(kids));
    // An index past the end appends. So does -1 from StructElementAddKidAt, which arrives here as
    // the largest uint32_t.
    HostArrayInsert(kids, static_cast<int32_t>(std::min(index, length)), kid);
    return true;
  }
  if (!hostIs(kids, kHostDict) && !hostIs(kids, kHostInteger)) return false;
  const ObxObj array = HostObjNewArray(HostObjGetDoc(element), 0, 3);
  HostArrayInsert(array, 0, kids);
  HostArrayInsert(array, 1, kid);
  HostDictPut(element, PDSKids_K, array);
  return true;
}

bool Internal_StructElementRemoveKid(ObxObj element, ObxObj kid) {
  ObxObj kids;
  if (!ObxDictGetIfKnown(element, PDSKids_K, &kids)) return false;
  if (hostIs(kids, kHostArray)) {
    const int32_t before = HostArrayGetLength(kids);
    // The lengths tell whether the kid was there. settleKids runs in either case, so an array of
    // one is dissolved even when nothing was removed.
    HostArrayRemove(kids, kid);
    const bool removed = HostArrayGetLength(kids) < before;
    settleKids(element, kids);
    return removed;
  }
  if (!HostObjEqual(kids, kid)) return false;
  HostDictRemove(element, PDSKids_K);
  return true;
}

void StructElementAddKidAt(ObxObj parent, ObxObj kid, int32_t index) {
  const HostAtom type = ObxDictGetTypeEntry(kid);
  if (type == OBJR_K || !canHoldKids(parent)) return;
  const ObxObj stored =
      type == MCR_K && !ObxObjIsPDSTreeRoot(parent) ? PDSElementOptimiseMCR(kid, parent) : kid;
  if (!StructElementInsertKid(parent, stored, static_cast<uint32_t>(index))) return;
  // The type comes from the kid as it was given, because stored may be a bare number by now.
  if (type == MCR_K) PDSMCRSetParent(stored, parent);
  if (type == StructElem_K) HostDictPut(kid, Parent_K, parent);
}

bool StructElementRemoveKid(ObxObj parent, ObxObj kid) {
  const int32_t before = canHoldKids(parent) ? StructElemCountKids(parent) : 0;
  if (before == 0) return false;
  const bool removed = Internal_StructElementRemoveKid(parent, kid);
  forgetParent(parent, kid);
  if (removed && before == 1) HostDictRemove(parent, PDSPage_K);
  return removed;
}

bool StructElemRemoveNthKid(ObxObj element, int32_t index) {
  const ObxObj kid = StructElemGetNthKid(element, index);
  return !hostIs(kid, kHostNull) && StructElementRemoveKid(element, kid);
}

bool StructElementRemoveAllKids(ObxObj element, const std::function<void(ObxObj, ObxObj)>& visit) {
  bool removed = false;
  takeApart(
      element,
      [&](ObxObj parent, ObxObj kid) {
        // The kid still stands in the parent's "K" here; that entry goes only when all the
        // parent's kids are through.
        if (visit && !hostIs(kid, kHostNull)) visit(parent, kid);
        forgetParent(parent, kid);
        removed = true;
      },
      dropAllKids);
  return removed;
}

void PDSElementDetachContent(ObxObj element) {
  takeApart(
      element, [](ObxObj, ObxObj) {}, [](ObxObj each) { dropMarks(each, [](ObxObj) { return true; }); });
}

void PDSElementDeleteKids(ObxObj element, bool viaHost) {
  takeApart(
      element,
      [&](ObxObj parent, ObxObj kid) {
        const HostAtom type = ObxDictGetTypeEntry(kid);
        if (type == MCR_K || type == OBJR_K || hostIs(kid, kHostNull)) {
          forgetParent(parent, kid);
        } else {
          // Read before the host takes the kid out, since that may change the Parent entry.
          const bool own = HostObjEqual(HostDictGet(kid, Parent_K), parent) != 0;
          if (viaHost) HostStructElemRemoveKid(parent, kid);  // the host also forgets its ID
          if (own) HostObjDestroy(kid);                       // in a broken tree it may stand elsewhere too
        }
      },
      dropAllKids);
}

void PDSElementsDropPageContent(const std::vector<ObxObj>& elements, ObxObj page) {
  for (const ObxObj element : elements)
    dropMarks(element, [&](ObxObj kid) { return PDSMCRIsOfPage(kid, element, page); });
}

void PDSElementDropMarks(ObxObj element, ObxObj page, const std::set<int32_t>& mcids) {
  dropMarks(element, [&](ObxObj kid) {
    // The number alone is not enough, because MCIDs can repeat from page to page.
    return mcids.contains(PDSMCRGetMCID(kid)) && PDSMCRIsOfPage(kid, element, page);
  });
}

ObxObj PDSElementOptimiseMCR(ObxObj reference, ObxObj element) {
  ObxObj page, own;
  if (!ObxDictGetIfKnown(reference, PDSPage_K, &page) || PDSMCRIsOfStream(reference)) return reference;
  // An element without a page takes over that of the reference. With page P and MCID 4, the
  // reference is then stored as plain 4; a later one of page Q stays a dictionary, since a bare
  // number counts as on the element's page.
  if (!ObxDictGetIfKnown(element, PDSPage_K, &own)) HostDictPut(element, PDSPage_K, own = page);
  return HostObjEqual(own, page) && PDSMCRGetMCID(reference) >= 0 ? HostDictGet(reference, MCID_K)
                                                                  : reference;
}

bool StructElementRemoveOBJ(ObxObj object) {
  ObxObj parent;
  if (hostTry([&] { HostStructElemGetParent(object, &parent); }) != 0) parent = HostObjNewNull();
  return StructElementRemoveOBJ(parent, object);
}

bool StructElementRemoveOBJ(ObxObj parent, ObxObj object) {
  const bool orphan = hostIs(parent, kHostNull);
  const int32_t before = orphan ? 0 : StructElemCountKids(parent);
  if (!orphan && (ObxDictGetTypeEntry(parent) != StructElem_K || before == 0)) return false;
  const ObxObj reference = orphan ? parent : OBJGetOBJR(parent, object);
  // Without a parent, or with one that has no reference to the object, only the object's own entry
  // is left to remove.
  if (hostIs(reference, kHostNull)) {
    HostDictRemove(object, StructParent_K);
    return true;
  }
  if (!Internal_StructElementRemoveKid(parent, reference)) return false;
  PDSOBJRClearParent(reference, parent);
  if (before == 1) HostDictRemove(parent, PDSPage_K);
  return true;
}
