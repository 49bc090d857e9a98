/*
 * Builds the document's structure as a tree of nodes, without reading page content. LoadDocument
 * prepares the window, makes the root and gives each top element to one loader, which descends
 * through elements, marks and object references. A node gets the loaded flag just before its
 * parent takes it over. A document without a tree gives null with no failure reported, while a
 * tree that cannot be read sets VylBadStructure.
 */
#include <set>

#include "bridge/content_loader.h"
#include "bridge/kvl_server.h"
#include "bridge/page_loader.h"
#include "bridge/role_map.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "model/page_element.h"
#include "run/quor_utils.h"
#include "run/session.h"

using namespace SL_Atoms;

namespace {

/// Reads the structure tree without any page content. The pages are written by then, so nothing in an old,
/// broken tree may end the run: what cannot be read is left out, and where elements run in a circle, or are
/// nested beyond all sense, their kids are.
class StructureLoader {
 public:
  StructureLoader(const VylRoleMap* roleMap, VylNodeFactoryProc factory, void* client)
      : m_roleMap(roleMap), m_factory(factory), m_client(client) {}

  // Answers a node in any case; only its kids depend on the limit and on the first visit. If A
  // holds B and B holds A, the result is A, B, A, and the second A has no kids.
  std::unique_ptr<VylNode> Load(ObxObj element, int32_t depth) {
    auto node = MakeElementNode(element, nullptr, m_roleMap, m_factory, m_client, -1);
    constexpr int32_t deepest = 1000;
    // The depth is tested first, so an element that lies too deep is not recorded as seen and can
    // still be read with its kids from a shallower place.
    if (depth <= deepest && m_seen.insert(element).second) LoadStructureKids(element, *node, depth);
    return node;
  }

 private:
  void LoadStructureKids(ObxObj element, VylNode& parent, int32_t depth) {
    int32_t count = StructElemGetNumKids(element);
    for (int32_t i = 0; i < count; ++i) {
      ObxObj kid{};
      HostAtom kind = kHostNoAtom;
      // A kid whose kind cannot be read is passed over and its siblings still load.
      if (hostTry([&] { kind = PDSElementGetStructKid(element, i, &kid, nullptr); }) != 0) continue;
      std::unique_ptr<VylNode> node;
      if (kind == StructElem_K) {
        node = Load(kid, depth + 1);
      } else if (kind == MC_K) {
        node = MarkedContent(element, kid);
      } else if (kind == OBJR_K) {
        const ObxObj object = HostDictGet(kid, Object_K);
        // Reading changes the document here: a placeholder leaves the structure for good. With
        // three kids and the placeholder at 1, count becomes 2 and the loop comes to 1 again,
        // where the former third kid now is. If the removal fails, the object gets a node like
        // others.
        if (ObxDictGetIfKnown(object, zqPlaceHolder_K, nullptr) && StructElementRemoveOBJ(element, object)) {
          --count;  // the next kid stands in its place now
          --i;
          continue;
        }
        node.reset(CreateObjectNode(object, i, m_roleMap, m_factory, m_client, VylCntObject));
      }
      // Null for a kind that is none of the three, or when no node was made for the object.
      if (node == nullptr) continue;
      node->m_flags |= VylNodeLoaded;
      parent.AddToBack(node.release());
    }
  }

  std::unique_ptr<VylNode> MarkedContent(ObxObj element, ObxObj kid) {
    std::unique_ptr<VylNode> node(
        m_factory(VylCntMCRef, nullptr, HostStructElemGetType(element), VylPDEWhole, -1, 0, m_client));
    if (node == nullptr) hostRaise(kBrokenLoadError);
    // The structure may name a mark by its bare number. It gets a full reference, so that code
    // such as pageOf finds one form: 5 becomes a dictionary of type MCR with MCID 5 and the
    // element's page, if it has one. The element itself keeps the number.
    if (hostIs(kid, kHostInteger)) {
      const HostObjDoc document = HostObjGetDoc(element);
      const ObxObj reference = HostObjNewDict(document, 1, 3);
      HostDictPut(reference, Type_K, HostObjNewName(document, 0, MCR_K));
      HostDictPut(reference, MCID_K, kid);
      if (ObxObj page; ObxDictGetIfKnown(element, PDSPage_K, &page)) HostDictPut(reference, PDSPage_K, page);
      kid = reference;
    }
    node->m_contentKind = VylCntMCRef;
    node->m_nodeKind = VylNodeStruct;
    node->AttachObxObject(kid, false);
    return node;
  }

  const VylRoleMap* const m_roleMap;
  const VylNodeFactoryProc m_factory;
  void* const m_client;
  // Shared by all top elements of a load, so an element reached again from another branch is
  // caught as well.
  std::set<ObxObj, ObxObjLess> m_seen;
};

}  // namespace

VylNode* VylKvlSrv::LoadDocument(VylNodeFactoryProc factory, void* client) {
  int32_t pages = -1;
  HostGuarded([&] { pages = HostDocGetPageCount(m_document); });
  // Pages count from 0, so the page count is the index of the document's own window: 10 for a
  // document of 10 pages.
  zqPageWindow* const window = pages >= 0 ? Window(pages) : nullptr;
  if (window == nullptr || m_hasCallbacks) {
    m_status = VylInternalFailure;
    return nullptr;
  }
  if (window->m_root != nullptr) FlushPage(pages, true);
  bool known = false;
  HostGuarded([&] {
    known = HostStructTreeGetRoot(m_document, &m_treeRoot) != 0;
    // Brought up to date before any node is made, since the loader is given this map for its
    // types.
    if (known && m_roleMap != nullptr) m_roleMap->Refresh(m_document);
  });
  if (!known) return nullptr;

  HostGuarded([&] {
    window->m_root = CreateTreeRootForContents(VylCntDocRoot, TreeRoot_K, &m_treeRoot, factory, client);
  });
  if (window->m_root == nullptr) {
    m_status = VylBadStructure;
    return nullptr;
  }
  window->m_root->m_flags |= VylNodeLoaded;

  const VylTimed timed(*this, "PDSElementLoadStructOnly (vylarium)");
  const bool loaded = HostGuarded([&] {
    StructureLoader loader(m_roleMap.get(), factory, client);
    for (int32_t i = 0, count = HostStructTreeRootGetNumKids(m_treeRoot); i < count; ++i) {
      ObxObj kid;
      HostStructTreeRootGetKid(m_treeRoot, i, &kid);
      if (!hostIs(kid, kHostDict)) continue;
      auto node = loader.Load(kid, 1);
      node->m_flags |= VylNodeLoaded;
      window->m_root->AddToBack(node.release());
    }
  });
  // What was attached before the failure stays in the window, and the next flush frees it.
  if (!loaded) {
    m_status |= VylBadStructure;
    return nullptr;
  }
  return window->m_root;
}
