#pragma once
#include <map>
#include <vector>

#include "bridge/bridge_types.h"
#include "bridge/objr_manager.h"

class VylElementMap;
class VylKvlSrv;
class VylRoleMap;

/// One page load, from its start to the finished tree.
struct _t_VylEnumStruct {
  HostPage page = nullptr;
  int32_t pageIndex = -1;
  ObxObj pageObject{};
  VylNode* parent = nullptr;    ///< where the walk appends; at first the page's root
  VylNode* lastLeaf = nullptr;  ///< the last one in painting order
  VylElementMap* elements = nullptr;
  VylRoleMap* roleMap = nullptr;  ///< may be null
  HostContent content = nullptr;
  std::vector<VylNode*> artifacts;
  std::map<VylNode*, VylNode*> markedContent;  ///< node of structure marked content to node of its element
  const ObxObjSet* objectRefs = nullptr;  ///< objects of the page that the structure refers to; may be null
  std::vector<ObxObj> emptyElements;      ///< without content, and yet to be loaded with this page
  VylNodeFactoryProc factory = nullptr;
  void* client = nullptr;
  bool complex = false;  ///< out: the page has too many parts
  bool skipComplex = false;
};

/// The page's content, for the load and for comparing with it later; null when it cannot be read. Host errors
/// are recorded.
HostContent PDPageGrabPDEContent(HostPage page, const zqStructLibProcessCallbacks* callbacks);
/// The root of a page's tree (VylCntPageRoot) or of the document's (VylCntDocRoot); null for any other type.
VylNode* CreateTreeRootForContents(VylCntType type, HostAtom tag, const ObxObj* object,
                                   VylNodeFactoryProc factory, void* client);
/// Fills the tree below load.parent. On false the tree is incomplete and must not be used.
bool PDELoadContents(VylKvlSrv& service, _t_VylEnumStruct& load);
/// A node for a whole page element; null when the factory gives none.
VylNode* MakeNodeForContents(HostElem element, VylCntType type, HostAtom tag, VylNodeFactoryProc factory,
                             void* client);
/// A node for an object that a structure element refers to; null when the object gets none.
VylNode* CreateNodeFromOBJR(ObxObj object, ObxObj parent, VylRoleMap* roleMap, VylNodeFactoryProc factory,
                            void* client);
/// The content, or container, that held the element when the page was loaded; null for a new element.
HostCounted PDEElementGetParent(HostElem element);