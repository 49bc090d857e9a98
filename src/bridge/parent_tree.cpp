/*
 * Keeps the parent tree, the ID tree and the restore tree in step with the structure tree. Most
 * functions start from some object of the document, find the tree root through it and then look up
 * a number or ID stored in a dictionary. An entry and the key that leads to it belong together, so
 * the functions that remove both deal with the tree first, while the key can still be read. Array
 * entries are set to null instead of being taken out, because marked content finds its owner by
 * index.
 */
#include "bridge/parent_tree.h"

#include <algorithm>
#include <map>
#include <set>

#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

/// The first key behind all that are in the tree and not below the one stated.
std::int32_t nextFreeKey(ObxObj tree, ObxObj root) {
  // The larger of the stored next key and the highest key plus one wins: with 5 stored and keys up
  // to 7 the answer is 8. A missing or negative stored value counts as 0. The sum is made in 64
  // bits, since the highest key may be INT32_MAX, and is cut back to that at the end.
  std::int64_t next = std::max(hostInteger(HostDictGet(root, ParentTreeNextKey_K)).value_or(0), 0);
  HostNumTreeEnum(
      tree,
      [](ObxObj key, ObxObj, void* data) -> HostBool {
        std::int64_t& free = *static_cast<std::int64_t*>(data);
        free = std::max<std::int64_t>(free, std::int64_t{HostObjGetInteger(key)} + 1);
        return 1;
      },
      &next);
  return static_cast<std::int32_t>(std::min<std::int64_t>(next, INT32_MAX));
}

// Where the source has no such entry, the target keeps its own.
void moveEntry(ObxObj target, ObxObj source, HostAtom key) {
  ObxObj value;
  if (!ObxDictGetIfKnown(source, key, &value)) return;
  HostDictRemove(source, key);
  HostDictPut(target, key, value);
}

/// The page's elements by the number of their marked content, or the null object.
ObxObj ownersOnPage(ObxObj page) {
  const ObxObj owners = GetParentTreeEntryForContainer(page, StructParents_K);
  return hostIs(owners, kHostArray) ? owners : HostObjNewNull();
}

/// The same for whatever holds the marked content: the page, or a form XObject drawn on it.
ObxObj ownersAround(ObxObj reference, ObxObj page) {
  // Marked content in a form XObject is numbered by that stream's own StructParents, not by the
  // page's.
  const ObxObj stream = PDSMCRGetStream(reference);
  return ownersOnPage(hostIs(stream, kHostStreamObj) ? HostStreamGetDict(stream) : page);
}

/// The elements below a root. Each one is followed upwards once.
class Living {
 public:
  explicit Living(ObxObj root) : m_known{{root, true}} {}

  // Follows Parent until it meets an element already known, then notes the answer for the whole
  // chain. New elements are entered as false first, so a circle runs into its own entry and ends
  // as not living, as does a chain that stops short of the root. Once one kid has been asked
  // about, its siblings need a single step to their parent.
  bool Has(ObxObj element) {
    std::vector<ObxObj> chain;
    bool lives = false;
    while (hostIs(element, kHostDict)) {
      const auto [found, isNew] = m_known.emplace(element, false);
      lives = found->second;
      if (!isNew) break;
      chain.push_back(element);
      element = HostDictGet(element, Parent_K);
    }
    for (const ObxObj each : chain) m_known[each] = lives;
    return lives;
  }

 private:
  std::map<ObxObj, bool, ObxObjLess> m_known;
};

}  // namespace

// Without a tree root the next key is not written, so callers have to give it a value beforehand.
// With a root but no usable tree it becomes 0.
ObxObj GetParentTree(ObxObj object, std::int32_t* nextKey) {
  ObxObj root, tree;
  if (!PDSElementGetRootObj(object, &root)) return HostObjNewNull();
  const bool known = ObxDictGetIfKnown(root, ParentTree_K, &tree) && hostIs(tree, kHostDict);
  if (known) tree = HostNumTreeFromObj(tree);
  if (nextKey != nullptr) *nextKey = known ? nextFreeKey(tree, root) : 0;
  return known ? tree : HostObjNewNull();
}

ObxObj GetParentTreeEntryForContainer(ObxObj dict, HostAtom key) {
  const auto number = hostInteger(HostDictGet(dict, key));
  ObxObj entry;
  if (!number) return HostObjNewNull();
  const ObxObj tree = GetParentTree(dict);
  return HostNumTreeIsValid(tree) && HostNumTreeGet(tree, *number, &entry) ? entry : HostObjNewNull();
}

bool RemoveEmptyNumTreeEntry(ObxObj dict, HostAtom key) {
  const ObxObj value = HostDictGet(dict, key);
  if (hostIs(value, kHostNull)) return false;
  const auto number = hostInteger(value);
  const ObxObj tree = number ? GetParentTree(dict) : HostObjNewNull();
  ObxObj entry;
  const bool found = HostNumTreeIsValid(tree) && HostNumTreeGet(tree, *number, &entry);
  if (found) {
    // An entry for StructParents is an array of owners, and one that is not null keeps both key
    // and entry. For StructParent a dictionary does so. A key whose value is no integer has no
    // entry and is simply removed.
    if (key == StructParents_K) {
      for (std::int32_t i = hostArrayLength(entry) - 1; i >= 0; --i)
        if (!hostIs(HostArrayGet(entry, i), kHostNull)) return false;
    } else if (key == StructParent_K && hostIs(entry, kHostDict)) {
      return false;
    }
    HostNumTreeRemove(tree, *number);
  }
  HostDictRemove(dict, key);
  return true;
}

ObxObj OwnerOf(ObxObj page, std::int32_t mcid) {
  const ObxObj owners = ownersOnPage(page);
  if (mcid < 0 || mcid >= hostArrayLength(owners)) return HostObjNewNull();
  const ObxObj owner = HostArrayGet(owners, mcid);
  return hostIs(owner, kHostDict) ? owner : HostObjNewNull();
}

std::vector<ObxObj> OwnersOf(ObxObj page) {
  std::vector<ObxObj> owners;
  // An element may own several numbers: the array A, B, A gives A and B.
  std::set<ObxObj, ObxObjLess> seen;
  const ObxObj all = ownersOnPage(page);
  for (std::int32_t i = 0, count = hostArrayLength(all); i < count; ++i)
    if (const ObxObj owner = HostArrayGet(all, i); hostIs(owner, kHostDict) && seen.insert(owner).second)
      owners.push_back(owner);
  return owners;
}

bool PDSElementReachesRoot(ObxObj element) {
  // One walk goes twice as fast as the other: in a circle they meet.
  ObxObj slow = element;
  // The slow walk moves in every second round. With two elements that name each other as parent,
  // both walks stand on the second one after three rounds, and the answer is false.
  for (bool step = false; hostIs(element, kHostDict); step = !step) {
    const ObxObj type = HostDictGet(element, Type_K);
    if (hostName(type) == StructTreeRoot_K) return true;
    // An element without a Type is let through, but a Type other than StructElem ends the search.
    if (!hostIs(type, kHostNull) && hostName(type) != StructElem_K) return false;
    element = HostDictGet(element, Parent_K);
    if (step) slow = HostDictGet(slow, Parent_K);
    if (HostObjEqual(element, slow)) return false;
  }
  return false;
}

bool PDEContainerIsValidPDSMC(ObxObj page, HostElem container) {
  const std::int32_t mcid = PDSMCGetMCID(container);
  if (mcid < 0) return false;
  const ObxObj owners = GetParentTreeEntryForContainer(page, StructParents_K);
  if (!hostIs(owners, kHostArray)) {
    HostDictRemove(page, StructParents_K);
    ObxObj properties;
    if (HostContainerGetDict(container, &properties, nullptr)) HostDictRemove(properties, MCID_K);
    return false;
  }
  bool valid = false;
  // A host error on the way up counts as not valid. The flag is read after the guard has returned,
  // which the order around && ensures.
  return HostGuarded([&] {
           valid = mcid < HostArrayGetLength(owners) && PDSElementReachesRoot(HostArrayGet(owners, mcid));
         }) &&
         valid;
}

void PDSMCRSetParent(ObxObj reference, ObxObj element) {
  const ObxObj owners = ownersAround(reference, PDSMCRGetPage(reference, element));
  const std::int32_t mcid = PDSMCRGetMCID(reference);
  // A number beyond the page's own is a mistake in the file: it must not fill the array up to there.
  if (mcid >= 0 && mcid < hostArrayLength(owners)) HostArrayPut(owners, mcid, element);
}

void PDSMCRClearParent(ObxObj element, ObxObj reference) {
  ObxObj page;
  // The page named in the reference goes before the one of the element.
  if (!ObxDictGetIfKnown(reference, PDSPage_K, &page)) page = HostDictGet(element, PDSPage_K);
  if (!hostIs(page, kHostDict)) return;
  const ObxObj owners = ownersAround(reference, page);
  const std::int32_t mcid = PDSMCRGetMCID(reference);
  // If the number has passed to another element by now, that one stays.
  if (mcid >= 0 && mcid < hostArrayLength(owners) && HostObjEqual(HostArrayGet(owners, mcid), element))
    HostArrayPut(owners, mcid, HostObjNewNull());
}

void PDSOBJRSetParent(ObxObj reference, ObxObj element) {
  const ObxObj object = HostDictGet(reference, Object_K);
  if (HostDictKnown(object, StructParent_K) || HostDictKnown(object, StructParents_K)) return;
  std::int32_t nextKey = 0;
  const ObxObj tree = GetParentTree(object, &nextKey);
  if (!HostNumTreeIsValid(tree)) return;
  // Gaps are used first. With the keys 0, 1 and 3 and next key 4, the object gets 2 and the root
  // stays as it is; with 0 to 3 taken it gets 4, and the root's next key becomes 5.
  std::int32_t key = PDNumTreeGetFreeSlot(tree, nextKey);
  ObxObj root;
  if (key < 0 && PDSElementGetRootObj(object, &root)) {
    key = nextKey;
    HostDictPut(root, ParentTreeNextKey_K, HostObjNewInteger(HostObjGetDoc(root), 0, nextKey + 1));
  }
  HostNumTreePut(tree, key, element);
  HostDictPut(object, StructParent_K, HostObjNewInteger(HostObjGetDoc(object), 0, key));
}

void PDSOBJRClearParent(ObxObj reference, ObxObj element) {
  const ObxObj object = HostDictGet(reference, Object_K);
  const HostAtom key = HostDictKnown(object, StructParent_K) ? StructParent_K : StructParents_K;
  if (!HostDictKnown(object, key)) return;
  const ObxObj entry = GetParentTreeEntryForContainer(object, key);
  // A key without an entry is just dropped. Otherwise the entry must lead to this element, and it
  // goes before the key, since its number is read from the object.
  if (!hostIs(entry, kHostNull)) {
    if (!HostObjEqual(entry, element)) return;
    HostNumTreeRemove(GetParentTree(object), HostObjGetInteger(HostDictGet(object, key)));
  }
  HostDictRemove(object, key);
}

std::int32_t PDNumTreeGetFreeSlot(ObxObj tree, std::int32_t bound) {
  ObxObj entry;
  // A key whose entry is null counts as free too.
  for (std::int32_t key = 0; key < bound; ++key)
    if (!HostNumTreeGet(tree, key, &entry) || hostIs(entry, kHostNull)) return key;
  return -1;
}

ObxObj GetIDTree(ObxObj object) {
  ObxObj root;
  return PDSElementGetRootObj(object, &root) ? HostNumTreeFromObj(HostDictGet(root, IDTree_K))
                                             : HostObjNewNull();
}

bool PDSElementRemoveID(ObxObj element) {
  bool removed = false;
  const bool done = HostGuarded([&] {
    ObxObj id, owner;
    if (!ObxDictGetIfKnown(element, ID_K, &id)) return;
    // Another element may have the same ID, and then the tree's entry is left to it. An ID that is
    // not a string is taken from the element alone.
    if (const auto bytes = hostString(id)) {
      const ObxObj tree = GetIDTree(element);
      const auto length = static_cast<std::int32_t>(bytes->size());
      if (HostNumTreeIsValid(tree) && HostNameTreeGet(tree, bytes->data(), length, &owner) &&
          HostObjEqual(owner, element))
        HostNameTreeRemove(tree, bytes->data(), length);
    }
    HostDictRemove(element, ID_K);
    // Set last, so that neither an element without ID nor a host error halfway gives true.
    removed = true;
  });
  return done && removed;
}

void StructTreeRootMerge(ObxObj target, ObxObj source) {
  if (ObxObj tree; ObxDictGetIfKnown(source, ParentTree_K, &tree)) {
    // The target's own parent tree is replaced, not joined with this one. The next key has to be
    // worked out before ParentTreeNextKey leaves the source, because nextFreeKey reads it there.
    moveEntry(target, source, ParentTree_K);
    const std::int32_t next = nextFreeKey(HostNumTreeFromObj(tree), source);
    HostDictRemove(source, ParentTreeNextKey_K);
    HostDictPut(target, ParentTreeNextKey_K, HostObjNewInteger(HostObjGetDoc(target), 0, next));
  }
  moveEntry(target, source, RoleMap_K);
  moveEntry(target, source, ClassMap_K);
}

void ForgetDeadOwners(ObxObj root) {
  const ObxObj tree = GetParentTree(root);
  if (!HostNumTreeIsValid(tree)) return;
  // One Living serves the whole sweep, so parents shared by many elements are followed once.
  struct Sweep {
    Living living;
    std::vector<ObxObj> dead;  ///< that refer to objects
  } sweep{Living(root), {}};
  HostNumTreeEnum(
      tree,
      [](ObxObj, ObxObj owners, void* data) -> HostBool {
        Sweep& now = *static_cast<Sweep*>(data);
        // Dead owners of objects are only gathered here. Clearing them removes entries from the
        // tree, which must wait until the enumeration is over.
        if (hostIs(owners, kHostDict) && !now.living.Has(owners)) now.dead.push_back(owners);
        for (std::int32_t i = hostArrayLength(owners) - 1; i >= 0; --i)
          if (const ObxObj owner = HostArrayGet(owners, i);
              hostIs(owner, kHostDict) && !now.living.Has(owner))
            HostArrayPut(owners, i, HostObjNewNull());
        return 1;
      },
      &sweep);
  for (const ObxObj element : sweep.dead)
    for (std::int32_t i = StructElemGetNumKids(element) - 1; i >= 0; --i)
      if (const ObxObj kid = PDSElementGetKidPrivate(element, i); ObxObjIsPDSOBJR(kid))
        PDSOBJRClearParent(kid, element);
}

bool PDSTreeRootGetRestoreTree(ObxObj root, ObxObj* tree, bool create) {
  if (!hostIs(root, kHostDict)) return false;
  ObxObj dict;
  // With create set, an entry that is not a dictionary is replaced. When the answer is false, the
  // caller's tree is not written.
  if (!ObxDictGetIfKnown(root, RestoreTree_K, &dict) || !hostIs(dict, kHostDict)) {
    if (!create) return false;
    const HostObjDoc document = HostObjGetDoc(root);
    dict = HostObjNewDict(document, 1, 5);
    HostDictPut(dict, Type_K, HostObjNewName(document, 0, RestoreTree_K));
    HostDictPut(root, RestoreTree_K, dict);
  }
  *tree = HostNumTreeFromObjEx(dict);
  return true;
}

bool PDSRestoreTreeGetEntryForPage(ObxObj tree, std::int32_t page, ObxObj* entry) {
  if (HostNumTreeIsValid(tree) && HostNumTreeGet(tree, page, entry)) return true;
  *entry = HostObjNewNull();
  return false;
}

bool PDSRestoreTreeDeleteEntryForPage(ObxObj tree, std::int32_t page) {
  HostNumTreeRemove(tree, page);
  return true;
}

std::int32_t PDSRestoreTreeAddEntry(ObxObj tree, std::int32_t page, ObxObj parent, ObxObj position) {
  const HostObjDoc document = HostObjGetDoc(HostNumTreeFromRestoreObj(tree));
  ObxObj entries;
  if (!PDSRestoreTreeGetEntryForPage(tree, page, &entries) || !hostIs(entries, kHostArray)) {
    entries = HostObjNewArray(document, 0, 4);
    HostNumTreePut(tree, page, entries);
    // Fetched again, so that the entries are added to the array as the tree gives it back.
    HostNumTreeGet(tree, page, &entries);
  }
  // Each entry takes two slots, so the indices are even: with two entries present the length is 4,
  // and the third has its parent at 4 and its position at 5. Entries are known by index, so new
  // ones may only go to the end.
  const std::int32_t index = HostArrayGetLength(entries);
  HostArrayInsert(entries, index, HostObjIsIndirect(parent) ? parent : HostObjCopy(parent, document, 1));
  HostArrayInsert(entries, index + 1, position);
  return index;
}
