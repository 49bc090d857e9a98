/*
 * Turns the elements of a page's content into a tree of nodes. PDELoadContents counts the content,
 * may refuse a complex page, and else runs a PageLoader, which recurses through the containers and
 * appends leaves below load.parent. A container that a structure element owns goes below that
 * element's node, at its place among the kids; others become plain nodes where they stand. Leaves
 * are chained in painting order across parents through load.lastLeaf. Objects, empty elements,
 * annotations and artifacts follow once the content is done; when LoadContent fails, they are left
 * out and the tree stays partial.
 */
#include "bridge/content_loader.h"

#include <algorithm>
#include <utility>

#include "bridge/content_count.h"
#include "bridge/page_content.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "bridge/role_map.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "model/page_element.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

// Kept as a bare pointer in the client data, where PDEElementGetParent finds it.
void setOwner(HostCounted of, HostCounted owner) {
  HostElemSetClientData(of, hostExtension, ContentOwner_K, reinterpret_cast<std::uintptr_t>(owner.object));
}

/// Whether the container says something about the text in it that must not get lost.
bool hasTexts(HostElem container) {
  ObxObj properties;
  if (!HostContainerGetDict(container, &properties, nullptr)) return false;
  for (const HostAtom key :
       {HostAtom{ActualText_K}, HostAtom{AltText_K}, HostAtom{LangText_K}, HostAtom{ExpandText_K}})
    if (ObxDictGetIfKnown(properties, key, nullptr)) return true;
  return false;
}

/// Whether nodes are nested deeper than the tree's users go.
bool isTooDeep(const VylNode& root) {
  // Follows the links of the tree instead of recursing, since its depth is what is in doubt. A kid
  // of the root that has kids of its own already makes the depth 1.
  int32_t depth = 0;
  const zqDblListNode* node = root.m_kids.Head();
  while (node != nullptr) {
    const auto* const at = static_cast<const VylNode*>(node);
    if (at->m_kids.Head() != nullptr) {
      if (++depth >= kDeepestPageNode) return true;
      node = at->m_kids.Head();
      continue;
    }
    const VylNode* up = at;
    while (up != &root && up->Next() == nullptr) {
      up = up->m_parent;
      --depth;
    }
    node = up != &root ? up->Next() : nullptr;
  }
  return false;
}

}  // namespace

HostContent PDPageGrabPDEContent(HostPage page, const zqStructLibProcessCallbacks* callbacks) {
  HostContent content = nullptr;
  if (HostGuarded([&] {
        if (callbacks != nullptr && callbacks->pageContent != nullptr)
          content = callbacks->pageContent(page, callbacks->client);
        if (content != nullptr) {
          PDEContentMarkUserSupplied(content);
          return;
        }
        const ObxObj dict = HostPageGetObj(page);
        content = HostContentFromObj(HostDictGet(dict, Contents_K), GetInheritedResources(dict));
      }))
    return content;
  // Freeing may raise an error too, so it gets a guard of its own.
  HostGuarded([&] { PDPageFreePDEContent(page, content); });
  return nullptr;
}

VylNode* CreateTreeRootForContents(VylCntType type, HostAtom tag, const ObxObj* object,
                                   VylNodeFactoryProc factory, void* client) {
  if (type != VylCntPageRoot && type != VylCntDocRoot) return nullptr;
  VylNode* const root = factory(type, nullptr, kHostNoAtom, VylPDEWhole, 0, 0, client);
  if (root == nullptr) return nullptr;
  root->m_storedRole = tag;
  root->m_contentKind = type;
  if (object != nullptr) root->AttachObxObject(*object, false);
  return root;
}

VylNode* MakeNodeForContents(HostElem element, VylCntType type, HostAtom tag, VylNodeFactoryProc factory,
                             void* client) {
  std::unique_ptr<VylNode> node(factory(type, element, tag, VylPDEWhole, 0, 0, client));
  if (node == nullptr) return nullptr;
  node->m_contentKind = type;
  const bool acquire = tag == Artifact_K || tag == PlacedGraphic_K ||
                       (type == VylCntContainer && tag != OC_K && hasTexts(element));
  node->AttachPDEObject(new VylPDEObj(element), acquire);
  return node.release();
}

HostCounted PDEElementGetParent(HostElem element) {
  HostCounted owner;
  owner.object = reinterpret_cast<void*>(HostElemGetClientData(element, hostExtension, ContentOwner_K));
  return owner;
}

// A type that the map does not know leaves m_mappedRole as it was.
void SetNodeRoles(VylNode& node, HostAtom type, const VylRoleMap* roleMap) {
  node.m_storedRole = type;
  HostAtom standard = kHostNoAtom;
  if (roleMap != nullptr && roleMap->MapToStdElement(type, &standard)) node.m_mappedRole = standard;
}

// Walks back over kids with greater keys and inserts before the last one met. Kids with negative
// keys are passed over: key 3 among 1, -1, 5 gives 1, -1, 3, 5. An equal key goes behind those
// present, and a node whose own key is negative goes to the end.
void AddInOrder(VylNode& parent, VylNode* node) {
  VylNode* before = nullptr;
  auto* kid = node->m_orderKey >= 0 ? static_cast<VylNode*>(parent.m_kids.Tail()) : nullptr;
  for (; kid != nullptr; kid = static_cast<VylNode*>(kid->Prev())) {
    if (kid->m_orderKey < 0) continue;
    if (kid->m_orderKey <= node->m_orderKey) break;
    before = kid;
  }
  if (before != nullptr)
    parent.InsertBeforeKid(before, node);
  else
    parent.AddToBack(node);
}

bool PDELoadContents(VylKvlSrv& service, _t_VylEnumStruct& load) {
  const VylTimed timed(service, "PDELoadContents (vylarium)");
  if (load.content == nullptr || HostElemGetType(load.content) != kHostElemContent) return false;
  VylContentCount count;
  // An error ends the count early, and the decision then rests on what was counted so far.
  HostGuarded([&] { CountContents(load.content, count); });
  // Set before the refusal, so that the caller can tell why it got false. One path on a page
  // without text is enough.
  load.complex = count.IsComplex();
  if (load.complex && load.skipComplex) return false;
  return PageLoader(service, load).Run();
}

bool PageLoader::Run() {
  if (!LoadContent(m_load.content, m_load.content, 0)) return false;
  LoadPageObjectRefs();
  // Nothing in the content leads to these, so their nodes are asked for here.
  for (const ObxObj element : m_load.emptyElements)
    if (PDSElementReachesRoot(element)) ElementNode(element);
  LoadPageAnnots();
  RestorePageArtifacts();
  // LoadContent limits only how deep containers nest; nodes of structure elements and wrappers add
  // levels of their own.
  return !isTooDeep(*m_root);
}

bool PageLoader::LoadContent(HostContent content, HostCounted owner, int32_t depth) {
  if (depth > kDeepestPageNode) return false;
  for (int32_t i = 0, count = HostContentGetNumElems(content); i < count; ++i) {
    const HostElem element = HostContentGetElem(content, i);
    // For an element the owner is the content that lists it, for that content the container, so
    // owners lead outwards step by step up to the page's content.
    setOwner(element, owner);
    bool loaded = false;
    switch (HostElemGetType(element)) {
      case kHostElemText:
        loaded = LoadText(element);
        break;
      case kHostElemPath:
        loaded = LoadLeaf(element, m_load.complex ? VylCntComplexPath : VylCntPath, zqGraphic_K);
        break;
      case kHostElemImage:
        loaded = LoadLeaf(element, VylCntImage, zqImage_K);
        break;
      case kHostElemForm:
      case kHostElemXObject:
        loaded = LoadLeaf(element, VylCntXObject, zqContainer_K);
        break;
      case kHostElemPostScript:
        loaded = LoadLeaf(element, VylCntPostScript, zqGraphic_K);
        break;
      case kHostElemMark:
        loaded = LoadLeaf(element, VylCntMarkedPoint, zqContainer_K);
        break;
      case kHostElemShading:
        loaded = LoadLeaf(element, VylCntShading, zqShading_K);
        break;
      case kHostElemTransparencyGroup:
        loaded = LoadLeaf(element, VylCntTransGroup, zqGraphic_K);
        break;
      case kHostElemGroup:
        loaded = LoadLeaf(element, VylCntGroup, zqGraphic_K);
        break;
      case kHostElemContainer:
        loaded = LoadContainer(element, depth);
        break;
      // loaded stays false here, so an element of another type ends the load.
      default:
        break;
    }
    if (!loaded) return false;
  }
  return true;
}

// The chain of m_prevContent and m_nextContent ignores the tree: a leaf below one element can
// follow a leaf below another.
void PageLoader::AppendLeaf(std::unique_ptr<VylNode> leaf, HostAtom label) {
  VylNode* const node = leaf.release();
  m_load.parent->AddToBack(node);
  node->m_nodeKind = VylNodeContent;
  node->m_storedRole = label;
  node->m_prevContent = m_load.lastLeaf;
  if (m_load.lastLeaf != nullptr) m_load.lastLeaf->m_nextContent = node;
  m_load.lastLeaf = node;
}

// Makes one leaf for each run. The text element refers to the first run's wrapper only, and the
// others follow as siblings: with three runs, 0 leads to 1 and 1 to 2. A text without runs makes
// no leaf and is no failure.
bool PageLoader::LoadText(HostElem text) {
  VylPDEObj* previous = nullptr;
  for (int32_t run = 0, count = HostTextElemGetNumRuns(text); run < count; ++run) {
    std::unique_ptr<VylNode> leaf(
        m_load.factory(VylCntText, text, kHostNoAtom, VylPDERuns, run, run, m_load.client));
    if (leaf == nullptr) return false;
    leaf->m_contentKind = VylCntText;
    auto* const wrapper = new VylPDEObj(text, run, run, VylPDERuns);
    leaf->AttachPDEObject(wrapper, false);
    if (previous != nullptr)
      previous->SetPageSibling(wrapper);
    else
      HostElemSetClientData(text, hostExtension, PDETextRef_K, reinterpret_cast<std::uintptr_t>(wrapper));
    previous = wrapper;
    AppendLeaf(std::move(leaf), zqTextRun_K);
  }
  return true;
}

bool PageLoader::LoadLeaf(HostElem element, VylCntType type, HostAtom label) {
  std::unique_ptr<VylNode> leaf(
      MakeNodeForContents(element, type, kHostNoAtom, m_load.factory, m_load.client));
  if (leaf == nullptr) return false;
  AppendLeaf(std::move(leaf), label);
  return true;
}

bool PageLoader::LoadContainer(HostElem container, int32_t depth) {
  const HostAtom tag = HostContainerGetTag(container);
  VylNode* const outside = m_load.parent;
  // Structure has precedence; a plain node is made only when StructNode declines. Both null means
  // that the factory gave no node.
  VylNode* const structural = StructNode(container, tag);
  VylNode* const plain = structural == nullptr ? PlainNode(container, tag, outside) : nullptr;
  if (structural == nullptr && plain == nullptr) return false;
  if (plain != nullptr) {
    // Only plain containers are remembered: StructNode repeats what they say around structure
    // content inside them.
    m_around.push_back(container);
    if (tag == Artifact_K) m_load.artifacts.push_back(plain);
  }
  HostElemSetClientData(container, hostExtension, StaleContent_K, 1);

  const int32_t before = m_structNodes;
  const HostContent content = HostContainerGetContent(container);
  bool loaded = true;
  if (content != nullptr) {
    setOwner(content, container);
    m_load.parent = structural != nullptr ? structural : plain;
    loaded = LoadContent(content, content, depth + 1);
    m_load.parent = outside;
  }

  if (plain != nullptr) {
    m_around.pop_back();
    // All that it held went to structure elements, and took along what it said.
    if (m_structNodes > before && plain->m_kids.Head() == nullptr) {
      // The list would otherwise keep a pointer to the deleted node.
      std::erase(m_load.artifacts, plain);
      delete plain;
    }
  }
  // Starts at the innermost wrapper and drops those left without kids. The structure container's
  // own node has another content kind and ends the loop, so it stays even when empty.
  for (VylNode* said = structural; said != nullptr && said->m_contentKind == VylCntContainer;) {
    VylNode* const above = said->m_parent;
    if (said->m_kids.Head() != nullptr) break;
    delete said;  // about nothing
    said = above;
  }
  return loaded;
}

VylNode* PageLoader::PlainNode(HostElem container, HostAtom tag, VylNode* parent) {
  VylNode* const node = MakeNodeForContents(container, VylCntContainer, tag, m_load.factory, m_load.client);
  if (node == nullptr) return nullptr;
  parent->AddToBack(node);
  if (node->GetLabel(true) == kHostNoAtom) node->m_storedRole = zqContainer_K;
  node->m_nodeKind = VylNodeInline;
  return node;
}

VylNode* PageLoader::StructNode(HostElem container, HostAtom tag) {
  if (!PDEContainerIsValidPDSMC(m_load.pageObject, container)) return nullptr;
  ObxObj element;
  HostStructElemOfContainer(m_load.pageObject, container, &element);
  const int32_t place = m_service.Kids().Find(element, m_load.pageObject, PDSMCGetMCID(container));
  if (place < 0) return nullptr;  // the element does not know of it, so no reader finds it there

  VylNode* const owner = ElementNode(element);
  auto* const marked = new VylNode;
  // The order of the structure decides, not that of painting: if kid 1 of an element is painted
  // before kid 0, AddInOrder still puts the node of kid 0 in front.
  marked->m_orderKey = place;
  AddInOrder(*owner, marked);
  SetNodeRoles(*marked, tag, m_load.roleMap);
  marked->m_nodeKind = VylNodeInline;
  marked->m_contentKind = VylCntStructContainer;
  marked->AttachPDEObject(new VylPDEObj(container), false);
  m_load.markedContent.emplace(marked, owner);
  ++m_structNodes;

  // This node dissolves once the page is loaded; what is said about its content stays around that.
  VylNode* inner = marked;
  const auto keep = [&](HostElem around, HostAtom as) {
    if (VylNode* const node = PlainNode(around, as, inner)) inner = node;
  };
  // m_around runs from the outermost container inwards, so the wrappers nest as the containers do.
  // A container tagged OC_K is kept even without texts, an artifact not even with them.
  for (const HostElem around : m_around) {
    const HostAtom aroundTag = HostContainerGetTag(around);
    if (aroundTag == OC_K || (aroundTag != Artifact_K && hasTexts(around))) keep(around, aroundTag);
  }
  if (hasTexts(container)) keep(container, Span_K);
  // The caller appends to the innermost wrapper, or to the marked node when there is none.
  return inner;
}
