/*
 * Makes nodes for structure elements, for objects the structure refers to, and for annotations
 * outside it. An object's node hangs under the node of its element, and ElementNode creates
 * whatever ancestors are missing. The element map is shared by these steps and keeps an element or
 * annotation from getting a second node. LoadPageObjectRefs therefore has to run before
 * LoadPageAnnots, which puts annotations not yet in the map directly under the root.
 */
#include "bridge/annot_helpers.h"
#include "bridge/element_map.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "model/page_element.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

std::unique_ptr<VylNode> MakeElementNode(ObxObj element, HostObjDoc scratch, const VylRoleMap* roleMap,
                                         VylNodeFactoryProc factory, void* client, int32_t first) {
  const HostAtom type = HostStructElemGetType(element);
  std::unique_ptr<VylNode> node(factory(VylCntStructElem, &element, type, VylPDEWhole, first, 0, client));
  // A factory that gives no node for an element ends the load with a host error, so callers need a
  // frame that catches it. For objects, a missing node is merely skipped.
  if (node == nullptr) hostRaise(kBrokenLoadError);
  SetNodeRoles(*node, type, roleMap);
  node->m_nodeKind = VylNodeStruct;
  node->m_contentKind = VylCntStructElem;  // attributes are read by it
  node->AttachObxObject(scratch, element, true);
  return node;
}

// Returns the element's node, building upwards until a known ancestor or the root is met. If A
// lies in B, and B in a known C, nodes for A and B are made, A goes into B, B into C, and A's node
// is returned. The tree owns it.
VylNode* PageLoader::ElementNode(ObxObj element) {
  if (VylNode* const known = m_load.elements->ElementIsKnown(element)) return known;
  const HostObjDoc scratch = m_service.GetScratchDoc();
  const auto make = [&](ObxObj each) {
    auto node = MakeElementNode(each, scratch, m_load.roleMap, m_load.factory, m_load.client, 0);
    m_load.elements->AddElement(node.get(), each);
    return node;
  };
  auto node = make(element);
  VylNode* const asked = node.get();
  while (true) {  // ends: only elements whose parents reach the root get here
    ObxObj parent;
    HostStructElemGetParentOrRoot(element, &parent, nullptr);
    // The key is the element's place among its parent's kids in the structure, since nodes are not
    // made in that order.
    node->m_orderKey = m_service.Kids().Find(parent, element);
    VylNode* const above = ObxObjIsPDSTreeRoot(parent) ? m_root : m_load.elements->ElementIsKnown(parent);
    if (above != nullptr) {
      AddInOrder(*above, node.release());
      return asked;
    }
    auto made = make(parent);
    // This ancestor has just been made for the node below it, so there are no siblings to sort
    // among.
    made->AddToBack(node.release());
    node = std::move(made);
    element = parent;
  }
}

// Objects that the structure refers to.

void PageLoader::LoadPageObjectRefs() {
  if (m_load.objectRefs == nullptr) return;
  for (const ObxObj object : *m_load.objectRefs)
    if (ObxObjRefdInStructure(object)) AddObjectRefNode(object);
}

// Adds a node for an object that an element of the tree really holds. Objects that fail the checks
// are passed over without an error.
void PageLoader::AddObjectRefNode(ObxObj object) {
  ObxObj parent;
  HostStructElemGetParent(object, &parent);
  // An object that no element of the tree holds counts as free, whatever its own key says.
  if (!hostIs(parent, kHostDict) || ObxObjIsPDSTreeRoot(parent) || !PDSElementReachesRoot(parent)) return;
  const int32_t place = m_service.Kids().Find(parent, object);
  // The object names this parent, but the parent does not list it.
  if (place < 0) return;
  if (ObxDictGetIfKnown(object, zqPlaceHolder_K, nullptr)) {
    // It has held the place of an empty element, and brings that back.
    ElementNode(parent);
    // The element now has its node, so the placeholder's reference is taken out of the structure.
    // It gets no node itself.
    StructElementRemoveOBJ(parent, object);
    return;
  }
  VylNode* const node = CreateObjectNode(object, place, m_load.roleMap, m_load.factory, m_load.client);
  if (node == nullptr) return;
  std::unique_ptr<VylNode> held(node);
  // Asked for after the object's own node exists, so that an object without a node does not bring
  // in elements for nothing.
  VylNode* const above = ElementNode(parent);
  AddInOrder(*above, held.release());
  m_load.elements->AddElement(node, object);
}

VylNode* CreateNodeFromOBJR(ObxObj object, ObxObj parent, VylRoleMap* roleMap, VylNodeFactoryProc factory,
                            void* client) {
  int32_t place = -1;
  if (!HostGuarded([&] { place = OBJRGetKidID(parent, object); })) return nullptr;
  return CreateObjectNode(object, place, roleMap, factory, client);
}

// Picks type and tag, then has the factory make the node, which the caller owns. An annotation is
// judged by its subtype, and "other" is the fallback for subtypes without a content type: a Popup
// gives null if that is VylCntNone too. Another dictionary is tagged with its own Type name, or
// with OBJR_K if it has none.
VylNode* CreateObjectNode(ObxObj object, int32_t place, const VylRoleMap* roleMap, VylNodeFactoryProc factory,
                          void* client, VylCntType other) {
  std::unique_ptr<VylNode> node;
  const bool made = HostGuarded([&] {
    VylCntType type = VylCntObject;
    HostAtom tag = OBJR_K;
    if (ObxObjIsValidAnnot(object)) {
      tag = ObxAnnotGetType(object);
      type = AnnotSubtypeContentType(tag);
      if (type == VylCntNone) type = other;
      if (type == VylCntNone) return;
    } else if (hostIs(object, kHostDict)) {
      const HostAtom own = hostName(HostDictGet(object, Type_K));
      if (own != kHostNoAtom) tag = own;
    }
    node.reset(factory(type, &object, tag, VylPDEWhole, 0, 0, client));
    if (node == nullptr) return;
    node->m_orderKey = place;
    SetNodeRoles(*node, tag, roleMap);
    node->m_contentKind = type;
    node->m_nodeKind = VylNodeObjRef;
    node->AttachObxObject(object, false);
  });
  // Null stands for a host error, for a type without a node and for a factory that made nothing
  // alike.
  return made ? node.release() : nullptr;
}

// Annotations that are not in the structure yet.

VylCntType AnnotSubtypeContentType(HostAtom subtype) {
  // The VylCntNone entries are needed: a subtype missing from this table counts as
  // VylCntOtherAnnot and would get a node.
  const std::pair<HostAtom, VylCntType> types[] = {
      {Line_K, VylCntShape},          {Popup_K, VylCntNone},        {TrapNet_K, VylCntNone},
      {Watermark_K, VylCntNone},      {PrinterMark_K, VylCntNone},  {Square_K, VylCntShape},
      {Circle_K, VylCntShape},        {Polygon_K, VylCntShape},     {Polyline_K, VylCntShape},
      {Highlight_K, VylCntMarkup},    {Squiggly_K, VylCntMarkup},   {Underline_K, VylCntMarkup},
      {StrikeOut_K, VylCntStrikeOut}, {FreeText_K, VylCntFreeText}, {Widget_K, VylCntWidget},
      {Link_K, VylCntLink},           {Caret_K, VylCntCaret},
  };
  for (const auto& [known, type] : types)
    if (known == subtype) return type;
  return VylCntOtherAnnot;
}

bool IsAnnotWithoutNode(ObxObj object) {
  return ObxObjIsValidAnnot(object) && AnnotSubtypeContentType(ObxAnnotGetType(object)) == VylCntNone;
}

void PageLoader::LoadPageAnnots() {
  int32_t count = 0;
  // A host error leaves the count at 0, and no annotation is loaded. Below, each annotation has
  // its own guard, so a damaged one does not stop the rest.
  HostGuarded([&] { count = HostPageGetAnnotCount(m_load.page); });
  for (int32_t i = 0; i < count; ++i)
    HostGuarded([&] { LoadAnnot(HostAnnotGetObj(HostPageGetAnnot(m_load.page, i))); });
}

void PageLoader::LoadAnnot(ObxObj annot) {
  const HostAtom subtype = ObxAnnotGetType(annot);
  const VylCntType type = AnnotSubtypeContentType(subtype);
  if (type == VylCntNone) return;
  // An annotation already reached through the structure keeps that node, but still goes on to the
  // page entry below.
  if (m_load.elements->ElementIsKnown(annot) == nullptr) {
    std::unique_ptr<VylNode> node(m_load.factory(type, &annot, subtype, VylPDEWhole, 0, 0, m_load.client));
    if (node == nullptr) return;
    node->m_contentKind = type;
    node->m_nodeKind = VylNodeObjRef;
    node->AttachObxObject(annot, false);
    m_load.elements->AddElement(node.get(), annot);
    m_root->AddToBack(node.release());
  }
  // Fills in a missing page entry and leaves an existing one alone. With callbacks the annotation
  // is not changed.
  if (m_service.Callbacks() == nullptr && !ObxDictGetIfKnown(annot, Page_K, nullptr))
    HostDictPut(annot, Page_K, m_load.pageObject);
}
