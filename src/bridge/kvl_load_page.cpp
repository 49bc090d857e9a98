/*
 * Turns one page into a tree of nodes and removes the traces of an earlier page write from it.
 * LoadPage acquires host page and content, has PDELoadContents fill the tree, and then merges away
 * marks and the page root with this page's label. Each thing acquired goes into the page's window
 * at once, so that any failure can be undone by a single flush. ReadStructure supplies what
 * concerns the whole structure and is kept between pages.
 */
#include <array>
#include <string>
#include <string_view>

#include "bridge/content_loader.h"
#include "bridge/element_map.h"
#include "bridge/empty_elements.h"
#include "bridge/kvl_server.h"
#include "bridge/objr_manager.h"
#include "bridge/page_loader.h"
#include "bridge/page_marks.h"
#include "bridge/parent_tree.h"
#include "bridge/role_map.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "host/structure.h"
#include "run/quor_utils.h"
#include "run/session.h"

using namespace SL_Atoms;

namespace {

/// Dissolves what only stood for the way in which the page was written.
void stripMarks(VylNode& root, const _t_VylEnumStruct& load, const std::string& pageLabel) {
  for (const auto& [marked, owner] : load.markedContent) {
    VylNode* dissolving = marked;
    owner->MergeKid(dissolving);
  }

  for (auto* kid = static_cast<VylNode*>(root.m_kids.Head()); kid != nullptr;) {
    // Taken before the merge, after which kid may be gone from the list.
    auto* const next = static_cast<VylNode*>(kid->Next());
    // The role map has this type stand for another one once a page was written.
    const bool pageRoot = kid->GetLabel(false) == PageRoot_K || kid->GetLabel(true) == PageRoot_K;
    if (pageRoot && hostIs(kid->m_object, kHostDict)) {
      std::array<char, 256> id{};
      const auto length = static_cast<std::size_t>(HostStructElemGetID(kid->m_object, id.data()));
      HostStructElemWillBeReplaced(kid->m_object);
      // An ID longer than the 256 characters of the buffer is not compared. Such a page root, or
      // one with another label, stays in the tree as a node.
      if (length <= id.size() && std::string_view(id.data(), length) == pageLabel) root.MergeKid(kid);
    }
    kid = next;
  }
}

}  // namespace

void VylKvlSrv::ReadStructure() {
  ObxObj root = HostObjNewNull();
  HostGuarded([&] { HostStructTreeGetRoot(m_document, &root); });
  // The same root means that the stored data still holds. The test of m_objectRefs tells a first
  // call from a document without a tree, where both roots are null objects.
  if (m_objectRefs != nullptr && HostObjEqual(root, m_readRoot)) return;
  m_readRoot = root;
  m_emptyElements.reset();
  if (hostIs(root, kHostDict)) {
    // The repair comes first, so that what follows reads the mended tree. Separate guards let the
    // second step run even if the first fails.
    HostGuarded([&] { RepairParentTree(root); });
    HostGuarded([&] { m_emptyElements = std::make_unique<EmptyElements>(root); });
  }
  // Made also without a tree, because LoadPage uses it unasked; m_emptyElements may be null and is
  // tested there.
  m_objectRefs = std::make_unique<OBJRManager>(m_document);
}

VylNode* VylKvlSrv::LoadPage(int32_t page, VylNodeFactoryProc factory, void* client, bool& complex,
                             bool skipComplex) {
  zqPageWindow* const window = Window(page);
  if (window == nullptr) {
    m_status = VylInternalFailure;
    return nullptr;
  }
  WriteStreamEdits();
  // Remembered before the flush, which resets the status.
  const uint32_t before = m_status;
  if (window->m_root != nullptr || window->m_content != nullptr) FlushPage(page, true);
  // The flush must precede the assignment, or it would wipe out the status just set.
  const auto giveUp = [&](uint32_t status) -> VylNode* {
    FlushPage(page, true);
    m_status = status;
    return nullptr;
  };

  ReadStructure();
  ObxObjSet objectRefs;
  m_objectRefs->GetOBJRListForPage(page, objectRefs);

  CSmartPDPage hostPage;
  if (!HostGuarded([&] { hostPage = CSmartPDPage(HostDocAcquirePage(m_document, page)); }) ||
      hostPage.page == nullptr)
    return giveUp(VylBadContents);
  // Stored before the content is acquired: FlushPage releases content only if the window has its
  // host page too.
  window->m_hostPage = hostPage;
  {
    const VylTimed timed(*this, "PDPageAcquirePDEContent (vylarium)");
    window->m_content = PDPageGrabPDEContent(hostPage.page, m_callbacks);
  }
  if (window->m_content == nullptr) return giveUp(VylBadContents);
  HostGuarded([&] {
    window->m_root = CreateTreeRootForContents(VylCntPageRoot, PageRoot_K, nullptr, factory, client);
  });
  if (window->m_root == nullptr) return giveUp(VylBadContents);

  VylElementMap elements;
  _t_VylEnumStruct load;
  load.page = hostPage.page;
  load.pageIndex = page;
  load.parent = window->m_root;
  load.elements = &elements;
  load.roleMap = m_roleMap.get();
  load.content = window->m_content;
  load.objectRefs = &objectRefs;
  load.factory = factory;
  load.client = client;
  load.skipComplex = skipComplex;
  bool loaded = false;
  // If loading raises, complex keeps the value that the caller gave it.
  if (HostGuarded([&] {
        load.pageObject = HostPageGetObj(hostPage.page);
        if (m_emptyElements != nullptr)
          load.emptyElements = m_emptyElements->OfPage(load.pageObject, PageRootLabel(page, m_revision));
        loaded = PDELoadContents(*this, load);
      }))
    complex = load.complex;
  // A page left out for its complexity at the caller's wish is no error, so the earlier status
  // returns unchanged; otherwise VylBadContents is added to it.
  if (!loaded) return giveUp(load.complex && skipComplex ? before : before | VylBadContents);

  const VylTimed timed(*this, "StripPDSMCs (vylarium)");
  // Runs last, as it needs the pairs of marks and owners gathered while loading.
  if (!HostGuarded([&] { stripMarks(*window->m_root, load, PageRootLabel(page, m_revision)); }))
    return giveUp(before | VylBadContents);
  return window->m_root;
}
