/*
 * Turns a tree of nodes into structure elements, marked content and object references. The entry
 * functions build a writer for one mode and run it inside HostGuarded, where Write starts the
 * recursion. createStructureForNodes picks the method for the kind of node, then hands the element
 * or content made for it to the node's kids. PDSElementGetInsertPoint gives the place among the
 * parent's kids: the end, except when writing in place, where neighbours already in the tree come
 * first. m_currentContainer and m_lastMark carry state from node to node and are reset where
 * joining must stop.
 */
#include "bridge/struct_writer.h"

#include <algorithm>
#include <set>
#include <utility>

#include "bridge/annot_helpers.h"
#include "bridge/objr_manager.h"
#include "bridge/page_loader.h"
#include "bridge/paint_order.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "foundation/ping.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "model/node.h"
#include "run/page_session.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

// The walk over the nodes, structure elements, object references, and where they go among the kids.

namespace {

VylNode* previousKid(const VylNode* node) { return static_cast<VylNode*>(node->Prev()); }

bool isExistingElement(ObxObj object) {
  return hostIs(object, kHostDict) && ObxDictGetTypeEntry(object) == StructElem_K;
}

/// Where the branch that the element stands on leaves the parent; -1 when it is on none. There can be
/// elements in between that the nodes lack.
int32_t placeOfBranch(ObxObj parent, ObxObj element) {
  // The limit ends the climb where Parent entries form a loop. If the element stands in X and X in
  // the parent, the second round finds the place of X.
  for (int32_t depth = 0; depth < kDeepestPageNode && isExistingElement(element); ++depth) {
    const ObxObj above = HostDictGet(element, Parent_K);
    if (HostObjEqual(above, parent)) return PDSElementGetKidID(parent, element);
    element = above;
  }
  return -1;
}

int32_t pageNumber(ObxObj page) { return hostIs(page, kHostDict) ? HostPageIndexOfObj(page) : -1; }

}  // namespace

bool CreatePageStructureForNodes(const _t_CreateStruct& record, bool inPlace, bool recordArtifacts) {
  return HostGuarded([&] {
    VylStructWriter(record, recordArtifacts, inPlace ? VylWriteInPlace : VylWriteNew).Write(record);
  });
}

bool CreateDocStructureForNodes(const _t_CreateStruct& record) {
  return HostGuarded([&] { VylStructWriter(record, true, VylWriteDocument).Write(record); });
}

VylStructWriter::VylStructWriter(const _t_CreateStruct& record, bool recordArtifacts, VylWriteMode mode)
    : m_roles(record.roles),
      m_classes(record.classes),
      m_objectRefs(record.objectRefs),
      m_order(record.order),
      m_replaced(record.replaced),
      m_notes(record.notes),
      m_document(record.document),
      m_page(record.page) {
  m_state.m_recordArtifacts = recordArtifacts;
  m_state.m_mode = mode;
  m_state.m_loadedContent = record.loadedContent;
  m_state.m_page = record.page;
  if (m_page != nullptr)
    m_objDoc = HostObjGetDoc(HostPageGetObj(m_page));
  else if (m_document != nullptr)
    m_objDoc = HostDocGetObjDoc(m_document);
}

VylStructWriter::~VylStructWriter() {
  if (m_clipWork == nullptr) return;
  // An exception that left the destructor would end the program, so whatever the release raises
  // stops here.
  try {
    hostTry([&] { HostElemRelease(m_clipWork); });
  } catch (...) {
  }
}

void VylStructWriter::Write(const _t_CreateStruct& record) {
  createStructureForNodes(record.node, nullptr, record.parent, record.content);
  // The data of the last path is held back until the path is complete, and no further node comes
  // to complete it.
  endPath();
}

// The result covers the node and all below it. In VylWriteDocument the kids are deleted before the
// return, so a caller must not keep pointers to them.
bool VylStructWriter::createStructureForNodes(VylNode* node, VylNode*, ObxObj parent, HostContent content) {
  if (node == nullptr) return false;
  zqIterCB::Ping(false);
  bool made = false;
  HostContent inner = content;
  ObxObj kidParent = parent;
  switch (node->m_nodeKind) {
    case VylNodeInline:
      m_currentContainer = nullptr;
      made = createInlinedNode(node, parent, content, inner);
      break;
    case VylNodeStruct:
      kidParent = createElementNode(node, parent);
      // createElementNode gives null only for a node without kids, so the loop below never writes
      // under a null parent.
      made = !hostIs(kidParent, kHostNull);
      m_currentContainer = m_lastMark = nullptr;
      // An element that stays where it is needs nothing to lead the document pass there.
      if (made && (node->m_flags & VylNodeNeedsPlace) != 0 && m_state.m_mode == VylWriteNew &&
          m_page != nullptr) {
        const ObxObj page = HostPageGetObj(m_page);
        // A small dictionary with the page and a marker stands in as an object kid of the new
        // element. It is noted with the object references, by which the document pass can find the
        // place.
        const ObxObj place = HostObjNewDict(m_objDoc, 1, 3);
        HostDictPut(place, PDSPage_K, page);
        HostDictPut(place, zqPlaceHolder_K, HostObjNewBoolean(m_objDoc, 0, 1));
        // The insert point names the kid to go before, while the host call takes the kid to go
        // after: to append behind three kids, 3 becomes 2.
        HostStructElemAddKidObj(kidParent, page, place, PDSElementGetInsertPoint(kidParent, node) - 1);
        if (m_objectRefs != nullptr) m_objectRefs->AddOBJR(place, HostPageGetNumber(m_page));
      }
      break;
    case VylNodeContent:
      made = createContainedNode(node, parent, content, inner);
      break;
    case VylNodeObjRef: {
      m_currentContainer = m_lastMark = nullptr;
      ObxObj object = HostObjNewNull();
      made = createOBJNode(node, &object);
      if (m_objectRefs == nullptr || hostIs(object, kHostNull)) break;
      // The object's own page comes first, then the page being written; with neither, the
      // reference is not noted.
      const ObxObj page = HostDictGet(object, Page_K);
      if (hostIs(page, kHostDict))
        m_objectRefs->AddOBJR(object, HostPageIndexOfObj(page));
      else if (m_page != nullptr)
        m_objectRefs->AddOBJR(object, HostPageGetNumber(m_page));
      break;
    }
    case VylNodePlaceholder:
      m_currentContainer = nullptr;
      break;
    default:
      break;
  }
  VylNode* previous = nullptr;
  for (VylNode* kid = firstKid(node); kid != nullptr; kid = nextKid(kid)) {
    made |= createStructureForNodes(kid, previous, kidParent, inner);
    previous = kid;
  }
  if (node->m_nodeKind == VylNodeInline) endMerging();
  // What follows this element must not continue a container that belongs to something inside it.
  if (node->m_nodeKind == VylNodeStruct) m_currentContainer = nullptr;
  // The nodes of all pages are the largest thing that a run holds: what is written makes room for the new
  // tree.
  if (m_state.m_mode == VylWriteDocument)
    while (VylNode* kid = firstKid(node)) delete kid;
  return made;
}

void VylStructWriter::noteRole(VylNode* node) {
  if (m_roles != nullptr && node->m_mappedRole != kHostNoAtom && node->m_mappedRole != node->m_storedRole)
    m_roles->emplace(node->m_storedRole, node->m_mappedRole);
}

ObxObj VylStructWriter::createElementNode(VylNode* node, ObxObj parent) {
  if (firstKid(node) == nullptr && (node->m_flags & VylNodeKeepEmpty) == 0) {
    // Marked content of the document's tree, whose page was written before.
    if (ObxDictGetTypeEntry(node->m_object) == MCR_K)
      StructElementAddKidAt(parent, node->m_object, PDSElementGetInsertPoint(parent, node));
    return HostObjNewNull();
  }
  noteRole(node);
  ObxObj element = node->m_object;
  if (isExistingElement(element)) {
    if (m_state.m_mode == VylWriteInPlace) {
      HostDictRemove(element, Revision_K);
      return element;
    }
    PDSElementClone(&element, node->m_object, m_document);
    // The pair is noted while the node still has the old element, before RemoveObxObject.
    if (m_replaced != nullptr) m_replaced->emplace_back(node->m_object, element);
    node->RemoveObxObject(false);
  } else {
    HostStructElemNew(m_document, &element);
  }
  if (node->GetNumClasses() > 0) moveClasses(node, element);
  const HostAtom type = node->GetLabel(false);
  HostStructElemSetType(element, type);
  if (m_notes != nullptr && type == Note_K) m_notes->push_back(element);
  moveAttributes(node, element);
  // Asked before the element is added, so that it does not count itself among the parent's kids.
  const int32_t place = PDSElementGetInsertPoint(parent, node);
  if (ObxObjIsPDSTreeRoot(parent))
    HostStructTreeRootInsertKid(parent, element, place - 1);
  else
    HostStructElemAddKid(parent, element, place - 1);
  // From here on the node stands for the element just written: createOBJNode adds to the object of
  // the parent node, and placeOf looks up siblings by theirs.
  node->RemoveObxObject(true);
  node->m_contentKind = VylCntStructElem;
  node->AttachObxObject(element, false);
  HostDictRemove(element, Revision_K);
  return element;
}

bool VylStructWriter::createOBJNode(VylNode* node, ObxObj* out) {
  const bool referred = node->m_parent != nullptr && node->m_parent->m_nodeKind == VylNodeStruct;
  const ObxObj object = referred ? node->m_object : HostObjNewNull();
  if (out != nullptr) *out = object;
  if (!hostIs(object, kHostDict) && !hostIs(object, kHostStreamObj)) return false;
  const ObxObj element = node->m_parent->m_object;
  if (!hostIs(element, kHostDict)) return false;

  // The page is sought in the object, then in the reference that the old parent holds, then in the
  // writer. This has to come before the removal below, which takes that old reference away.
  ObxObj page = HostDictGet(object, Page_K), old = HostObjNewNull();
  const bool known = ObxObjRefdInStructure(object);
  if (known) HostStructElemGetParent(object, &old);
  if (!hostIs(page, kHostDict) && hostIs(old, kHostDict))
    page = HostDictGet(OBJGetOBJR(old, object), PDSPage_K);
  if (!hostIs(page, kHostDict) && m_page != nullptr) page = HostPageGetObj(m_page);
  if (!hostIs(page, kHostDict)) return false;  // what refers to it now is better than nothing
  // The old reference goes first, so that the object does not end up in two places. The insert
  // point is worked out afterwards, because the removal can shift the kids of the same parent.
  if (known) StructElementRemoveOBJ(object);
  HostStructElemAddKidObj(element, page, object, PDSElementGetInsertPoint(element, node) - 1);
  return true;
}

bool VylStructWriter::validatePDSElement(ObxObj object) { return ObxObjIsPDSElement(object); }

int32_t VylStructWriter::placeOf(ObxObj parent, VylNode* sibling) {
  switch (sibling->m_nodeKind) {
    case VylNodeStruct:
      return placeOfBranch(parent, sibling->m_object);
    case VylNodeObjRef:
      return hostIs(sibling->m_object, kHostNull) ? -1 : OBJRGetKidID(parent, sibling->m_object);
    case VylNodeInline:
    case VylNodeContent: {
      const auto found = m_containers.find(sibling);
      return found == m_containers.end() || m_page == nullptr
                 ? -1
                 : PDSMCGetKidID(parent, found->second, HostPageGetObj(m_page));
    }
    default:
      return -1;
  }
}

int32_t VylStructWriter::PDSElementGetInsertPoint(ObxObj parent, VylNode* node) {
  const int32_t count = StructElemGetNumKids(parent);
  if (m_state.m_mode != VylWriteInPlace || count == 0) return count;
  // The nearest neighbour with a known place decides, earlier ones first: behind a sibling at 0
  // the node goes to 1. If only a later sibling is known, at 2, the node takes 2 and pushes it
  // back.
  for (VylNode* each = previousKid(node); each != nullptr; each = previousKid(each))
    if (const int32_t place = placeOf(parent, each); place >= 0) return place + 1;
  for (VylNode* each = nextKid(node); each != nullptr; each = nextKid(each))
    if (const int32_t place = placeOf(parent, each); place >= 0) return place;

  if (node->m_window == nullptr) return count;
  // With no neighbour to go by, the node goes before the first kid of its own page or a later one.
  // For kids on pages 0, 2 and 5, a node of page 3 gets index 2. A kid without a page, or one that
  // cannot be read, stays at -1 and is passed over.
  for (int32_t i = 0; i < count; ++i) {
    int32_t page = -1;
    HostGuarded([&] {
      const VylKid kid = PDSElementReadKid(parent, i);
      page = kid.kind == StructElem_K ? PDSElementGetFirstPageNum(kid.object) : pageNumber(kid.page);
    });
    if (page >= node->m_window->m_pageIndex) return i;
  }
  return count;
}

int32_t PDSElementGetFirstPageNum(ObxObj element) {
  // In the order of reading. An element met again, as in a broken tree, adds nothing.
  std::set<ObxObj, ObxObjLess> seen{element};
  // The first page met counts, not the lowest: content on page 7 followed by content on page 3
  // gives 7.
  std::vector<std::pair<ObxObj, int32_t>> open{{element, 0}};
  while (!open.empty()) {
    auto& [inside, next] = open.back();
    if (next >= StructElemGetNumKids(inside)) {
      open.pop_back();
      continue;
    }
    VylKid kid;
    int32_t page = -1;
    HostGuarded([&, from = inside, index = next] {
      kid = PDSElementReadKid(from, index);
      if (kid.kind != StructElem_K) page = pageNumber(kid.page);
    });
    // Stepped on before emplace_back, which can move the storage that inside and next refer to. A
    // kid that raised an error is skipped in the same way.
    ++next;
    if (page >= 0) return page;
    if (kid.kind == StructElem_K && seen.insert(kid.object).second) open.emplace_back(kid.object, 0);
  }
  return -1;
}
