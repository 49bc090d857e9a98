/*
 * Takes up a document for a run, finds the window of a page, releases what pages hold and keeps
 * the classes made on the way. The constructor settles the tree root and, unless the tree is
 * empty, the role map and whether the document was prepared before. Releasing a page writes
 * waiting stream edits, then frees its content and lastly its nodes. The destructor does this for
 * all windows.
 */
#include "bridge/kvl_server.h"

#include "bridge/empty_elements.h"
#include "bridge/marked_content_manager.h"
#include "bridge/objr_manager.h"
#include "bridge/page_content.h"
#include "bridge/page_loader.h"
#include "bridge/page_marks.h"
#include "bridge/role_map.h"
#include "bridge/struct_kids.h"
#include "host/structure.h"
#include "run/quor_utils.h"
#include "run/session.h"

VylKvlSrv::VylKvlSrv(zqSessionData* session, HostDoc document, bool hasCallbacks,
                     zqStructLibProcessCallbacks* callbacks)
    : m_session(session), m_document(document), m_hasCallbacks(hasCallbacks), m_callbacks(callbacks) {
  if (session == nullptr) {
    m_status = VylInternalFailure;
    return;
  }
  bool empty = false;
  const bool read = HostGuarded([&] {
    if (!HostStructTreeGetRoot(document, &m_treeRoot)) {
      m_treeRoot = HostObjNewNull();
      return;
    }
    empty = HostStructTreeRootGetNumKids(m_treeRoot) == 0;
    // An empty tree is removed from the document, so that it counts as having none. A caller with
    // callbacks keeps it, since its document is not to change here.
    if (!empty || hasCallbacks) return;
    m_treeRoot = HostObjNewNull();
    HostStructTreeRootRemove(document);
  });
  if (!read) {
    m_treeRoot = {};
    m_status = VylBadStructure;
    return;
  }
  // After an empty tree no role map is made, so m_roleMap may be null and its users test for that.
  if (empty) return;
  HostGuarded([&] { m_roleMap = std::make_unique<VylRoleMap>("Doc Rolemap", document); });
  m_setUp = PDDocPreviouslyProcessed(document, m_revision);
}

VylKvlSrv::~VylKvlSrv() {
  // Needed besides the flush, which writes edits only if there is a window to flush.
  WriteStreamEdits();
  FlushAllPages(true);
}

zqPageWindow* VylKvlSrv::Window(int32_t page) const {
  return m_session == nullptr || page < 0 ? nullptr : m_session->m_page.GetPageWindow(page);
}

bool VylKvlSrv::FlushPage(int32_t page, bool resetObjects) {
  zqPageWindow* const window = Window(page);
  if (window == nullptr) {
    m_status = VylInternalFailure;
    return false;
  }
  constexpr const char* label = "FlushCurrentPage (vylarium)";
  StartTiming(label);
  WriteStreamEdits();
  if (window->m_hostPage.page != nullptr && window->m_content != nullptr) {
    // This copy holds the page while its content is being freed.
    const CSmartPDPage held = window->m_hostPage;
    // Cleared in the window before the release, so that a failure or a second flush cannot free
    // the content twice. The root below is handled alike.
    const HostContent content = std::exchange(window->m_content, nullptr);
    const VylTimed timed(*this, "PDPageReleasePDEContent (vylarium)");
    HostGuarded([&] { PDPageFreePDEContent(held.page, content); });
  }
  if (VylNode* const root = std::exchange(window->m_root, nullptr)) {
    HostGuarded([&] {
      if (resetObjects) root->ResetObjects(false);
      delete root;
    });
  }
  FinishTiming(label);
  // Wipes out earlier failures as well; a caller that still needs them must save the status first,
  // as LoadPage does.
  m_status = VylStatusOK;
  return true;
}

bool VylKvlSrv::FlushAllPages(bool resetObjects) {
  if (m_session == nullptr) return false;
  bool done = true;
  for (uint32_t i = 0; i < m_session->m_page.GetCount(); ++i)
    done = FlushPage(m_session->m_page.GetNthPageWindow(i)->m_pageIndex, resetObjects) && done;
  return done;
}

ObxObj VylKvlSrv::GetClassObj(HostAtom name) {
  const auto found = m_classes.find(name);
  return name == kHostNoAtom || found == m_classes.end() ? HostObjNewNull() : found->second;
}

ObxObj VylKvlSrv::CreateClass(HostAtom name, HostObjDoc document) {
  // A name that exists gives its present object, and nothing is marked as new.
  if (name == kHostNoAtom || m_classes.contains(name)) return GetClassObj(name);
  ObxObj made{};
  if (!HostGuarded([&] { made = HostObjNewDict(document, 0, 3); })) return HostObjNewNull();
  // Noted only once the dictionary exists, so each name that UpdateClassMap looks up has an object
  // in m_classes.
  m_newClasses.insert(name);
  return m_classes[name] = made;
}

HostObjDoc VylKvlSrv::GetScratchDoc() const { return ProcessCallsGetObxDoc(m_callbacks); }

KidIndex& VylKvlSrv::Kids() {
  if (m_kids == nullptr) m_kids = std::make_unique<KidIndex>();
  return *m_kids;
}

HostObjDoc ProcessCallsGetObxDoc(const zqStructLibProcessCallbacks* callbacks) {
  if (callbacks == nullptr || callbacks->scratchDocument == nullptr) return nullptr;
  HostObjDoc document = nullptr;
  // The callback is the caller's code and runs guarded; if it raises, document stays null.
  HostGuarded([&] { document = callbacks->scratchDocument(callbacks->client); });
  return document;
}
