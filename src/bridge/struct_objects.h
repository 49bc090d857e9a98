#pragma once
#include "host/content.h"
#include "host/dict_access.h"
#include "host/structure.h"

// Structure elements as PDF objects. Host errors pass to the caller's frame unless a line says otherwise.

/// The error raised for structure that lacks a page or an object that it needs.
inline constexpr std::int32_t kBadStructureError = 0x40110001;

/// False for a document without a structure tree; a host error is recorded and counts as none.
bool ObxDocGetStructTreeRoot(HostObjDoc document, ObxObj* root);
/// The root of the tree in the object's document.
bool PDSElementGetRootObj(ObxObj element, ObxObj* root);
bool PDSElementIsTreeRoot(ObxObj object);
/// The root's first kid of the structure type, or the null object.
ObxObj PDSTreeRootFindLabelledKid(ObxObj root, HostAtom type);

/// The element's attributes of one owner.
bool PDSElementFindAttrObj(ObxObj element, HostAtom owner, ObxObj* attributes);
/// Copies the value under the key, with all it holds; true also when there is none. Host errors are recorded.
bool CopyDictEntry(ObxObj to, ObxObj from, HostAtom key, HostObjDoc document);
/// A new element with the classes and the ID of another, but neither its type nor its kids. The ID tree leads
/// to the new one from then on.
bool PDSElementClone(ObxObj* element, ObxObj source, HostDoc document);

/// Where a dump of page elements can be hooked in while debugging; nothing happens here.
inline void PDEObjectDumper(std::uint32_t) {}
inline void PDEObjectDumper(HostElem, std::uint32_t, std::int32_t) {}
