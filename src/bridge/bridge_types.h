#pragma once
#include <cstdint>
#include <map>
#include <set>

#include "host/content.h"
#include "model/node.h"

// What several files of the bridge speak of.

/// Makes the node for one thing that was found on a page or in the structure tree; null when there is to be
/// none. The object is a HostElem for page elements and a pointer to an ObxObj for annotations, structure
/// elements and other objects. Flags, first and last are those of the page element's wrapper (VylPDEObj).
using VylNodeFactoryProc = VylNode* (*)(VylCntType type, void* object, HostAtom tag, uint32_t flags,
                                        int32_t first, int32_t last, void* client);

using VylRoleEntries =
    std::map<HostAtom, HostAtom>;  ///< structure type to the standard type that it stands for
using VylClassSet = std::set<HostAtom>;

/// Why the bridge's last operation failed.
enum VylStatus : uint32_t {
  VylStatusOK = 0,
  VylBadContents = 0x1,
  VylBadStructure = 0x2,
  VylInternalFailure = 0x8,
};

/// One kid of a structure element. The object of an object reference is what it refers to. The container only
/// stands for the marked content, for HostStructElemRemoveKidMC.
struct VylKid {
  HostAtom kind = kHostNoAtom;  ///< "StructElem", "MC" or "OBJR"
  ObxObj object{};
  HostElem container = nullptr;
  ObxObj page{};
};

/// Procedures of a caller who wants a page's structure in memory instead of in the document. The order is
/// fixed: callers hand the record in. Positions are always -1, after the last kid.
struct zqStructLibProcessCallbacks {
  HostObjDoc (*scratchDocument)(void* client);  ///< may be null
  HostElem (*currentContainer)(const ObxObj* element, void* client);
  void (*addContainer)(const ObxObj* element, HostElem container, int32_t position, void* client);
  void (*addObject)(const ObxObj* element, const ObxObj* object, int32_t position, void* client);
  void (*addElement)(const ObxObj* parent, const ObxObj* element, int32_t position, void* client);
  /// The source is the element that the new one replaces, or the null object.
  ObxObj (*makeElement)(HostAtom type, const ObxObj* source, void* client);
  ObxObj (*pageParent)(void* client);
  void (*setAttribute)(const ObxObj* element, HostAtom key, HostAtom owner, const ObxObj* value,
                       void* client);  ///< may be null
  void (*takeStreams)(const ObxObj* contents, const ObxObj* resources, void* client);
  HostContent (*pageContent)(HostPage page, void* client);  ///< may be null, and may answer null
  void (*takeContent)(HostPage page, HostContent content, void* client);
  void (*unused)();
  void* client;
};
