#pragma once
#include <set>
#include <vector>

#include "bridge/struct_objects.h"

// The trees beside the structure tree. The parent tree leads from marked content and objects to their
// elements, the ID tree from IDs to elements, and the restore tree keeps where artifacts stood before they
// left the structure. Host errors pass to the caller's frame unless a line says otherwise.

/// The parent tree of the object's document, or the null object. The next key is free, and so are all above
/// it.
ObxObj GetParentTree(ObxObj object, std::int32_t* nextKey = nullptr);
/// What the parent tree holds for the dictionary's "StructParent" or "StructParents"; the null object for
/// nothing.
ObxObj GetParentTreeEntryForContainer(ObxObj dict, HostAtom key);
/// Removes key and entry when the entry leads nowhere, and a key that has no entry.
bool RemoveEmptyNumTreeEntry(ObxObj dict, HostAtom key);

/// The element that owns the page's marked content of this number, or the null object.
ObxObj OwnerOf(ObxObj page, std::int32_t mcid);
/// All elements that own marked content of the page, each once, in the order of their first number.
std::vector<ObxObj> OwnersOf(ObxObj page);
/// Whether the container's number leads to an element whose parents reach the tree's root. A page without any
/// entry loses its key, and the container its number.
bool PDEContainerIsValidPDSMC(ObxObj page, HostElem container);
/// Whether the parents of the element reach the root of its tree.
bool PDSElementReachesRoot(ObxObj element);

// Marked content (a number or a dictionary) and object references, in the parent tree.
void PDSMCRSetParent(ObxObj reference, ObxObj element);
void PDSMCRClearParent(ObxObj element, ObxObj reference);
/// Does nothing for an object that has a parent, or where there is no parent tree.
void PDSOBJRSetParent(ObxObj reference, ObxObj element);
/// Element is the one that loses the reference; an object that has moved on to another keeps its parent.
void PDSOBJRClearParent(ObxObj reference, ObxObj element);
/// The first key below the bound without an entry; -1 for none.
std::int32_t PDNumTreeGetFreeSlot(ObxObj tree, std::int32_t bound);

/// Makes the parent tree lead back to every element that lists marked content or an object. Some programs
/// write tags without it, or lose it: readers that go down the structure tree find the tags all the same.
void RepairParentTree(ObxObj root);
/// Takes from a page, its annotations and its XObjects the keys for which the parent tree has no entry. They
/// are left from tags that are gone, and would lead to somebody else's elements once new keys are given out.
/// Seen gathers the XObjects and their lists, which many pages share.
void RemoveDeadKeys(ObxObj page, std::set<ObxObj, ObxObjLess>& seen);
/// Marked content and objects whose element is no longer below the root have no element then. Otherwise the
/// parent tree would keep the whole old structure in the file.
void ForgetDeadOwners(ObxObj root);

ObxObj GetIDTree(ObxObj object);
/// Also from the ID tree, when it leads to this element. Host errors are recorded and give false.
bool PDSElementRemoveID(ObxObj element);

/// Moves parent tree, role map and class map from one tree root to another.
void StructTreeRootMerge(ObxObj target, ObxObj source);

bool PDSTreeRootGetRestoreTree(ObxObj root, ObxObj* tree, bool create);
/// The page's entries: parent element and position, in turn.
bool PDSRestoreTreeGetEntryForPage(ObxObj tree, std::int32_t page, ObxObj* entry);
bool PDSRestoreTreeDeleteEntryForPage(ObxObj tree, std::int32_t page);
/// Answers the index of the entry, which the artifact keeps as its "ID".
std::int32_t PDSRestoreTreeAddEntry(ObxObj tree, std::int32_t page, ObxObj parent, ObxObj position);
