#pragma once
#include <memory>
#include <vector>

#include "bridge/content_loader.h"
#include "bridge/kvl_server.h"

/// A page load at work: turns page content into leaves and containers, and hangs them below nodes of the
/// structure elements that own them. What no element owns stays below the page's root, in painting order.
///
/// Structure elements always start from the page's root, also when their marked content stands inside another
/// container: an element may have content inside and outside of it. What the container says about its content
/// (a layer, a language, a replacement text) then goes along with the content.
///
/// The loader only lives during PDELoadContents. Its operations raise host errors for what makes the whole
/// page unreadable.
class PageLoader {
 public:
  PageLoader(VylKvlSrv& service, _t_VylEnumStruct& load) : m_service(service), m_load(load) {}
  /// False where the page holds something that cannot be loaded, and so could not be written back.
  bool Run();

 private:
  // content_loader.cpp
  bool LoadContent(HostContent content, HostCounted owner, int32_t depth);
  bool LoadText(HostElem text);
  bool LoadLeaf(HostElem element, VylCntType type, HostAtom label);
  bool LoadContainer(HostElem container, int32_t depth);
  VylNode* PlainNode(HostElem container, HostAtom tag, VylNode* parent);
  /// The node that takes the content of structure marked content; null for other containers.
  VylNode* StructNode(HostElem container, HostAtom tag);
  void AppendLeaf(std::unique_ptr<VylNode> leaf, HostAtom label);

  // loader_objects.cpp
  /// The element's node, made with those of its ancestors when it is new.
  VylNode* ElementNode(ObxObj element);
  void LoadPageObjectRefs();
  void AddObjectRefNode(ObxObj object);
  void LoadPageAnnots();
  void LoadAnnot(ObxObj annot);

  // artifact_restore.cpp
  void RestorePageArtifacts();

  VylKvlSrv& m_service;
  _t_VylEnumStruct& m_load;
  VylNode* const m_root = m_load.parent;
  std::vector<HostElem> m_around;  ///< the containers without structure that the walk is inside
  int32_t m_structNodes = 0;       ///< made so far
};

/// Raised when the structure of a page does not hang together, or when a node that must be there was refused.
inline constexpr int32_t kBrokenLoadError = 0x10110003;

/// As deep as nodes of a page may be nested; what works on the trees goes down by recursion.
inline constexpr int32_t kDeepestPageNode = 500;

void SetNodeRoles(VylNode& node, HostAtom type, const VylRoleMap* roleMap);
/// A node for a structure element, with its attributes. Raises when the factory refuses it.
std::unique_ptr<VylNode> MakeElementNode(ObxObj element, HostObjDoc scratch, const VylRoleMap* roleMap,
                                         VylNodeFactoryProc factory, void* client, int32_t first);
/// As CreateNodeFromOBJR, for an object whose place among the kids is known. Annotations that pages have no
/// node for get one of the other type, if there is one.
VylNode* CreateObjectNode(ObxObj object, int32_t place, const VylRoleMap* roleMap, VylNodeFactoryProc factory,
                          void* client, VylCntType other = VylCntNone);
/// What nodes of annotations are made from; VylCntNone for those that get none.
VylCntType AnnotSubtypeContentType(HostAtom subtype);
bool IsAnnotWithoutNode(ObxObj object);
/// Hangs the node into the parent by its place in the structure. Content without one stays where it is.
void AddInOrder(VylNode& parent, VylNode* node);

/// Measures a step for the timing report, however it ends.
class VylTimed {
 public:
  VylTimed(VylStructService& service, const char* label) : m_service(service), m_label(label) {
    m_service.StartTiming(m_label);
  }
  ~VylTimed() { m_service.FinishTiming(m_label); }
  VylTimed(const VylTimed&) = delete;
  VylTimed& operator=(const VylTimed&) = delete;

 private:
  VylStructService& m_service;
  const char* const m_label;
};
