/*
 * Writes a page's nodes back to the host, either under a page root element in the structure tree,
 * or straight under the tree root, or as a temporary structure for a callback client. All three
 * ways acquire the content, then pass the root's kids one by one to a node writer through a shared
 * record. The painted order is restored before the content is stored or handed over. When the page
 * itself is stored, the roles and classes gathered on the way go to the document's maps
 * afterwards. Once writing has begun, success and failure both end in EndPageWrite.
 */
#include <utility>

#include "bridge/empty_elements.h"
#include "bridge/kvl_server.h"
#include "bridge/objr_manager.h"
#include "bridge/old_tags.h"
#include "bridge/page_content.h"
#include "bridge/page_generator.h"
#include "bridge/page_loader.h"
#include "bridge/page_marks.h"
#include "bridge/paint_order.h"
#include "bridge/parent_tree.h"
#include "bridge/role_map.h"
#include "bridge/struct_kids.h"
#include "bridge/struct_writer.h"
#include "host/atoms.h"
#include "host/made.h"
#include "host/object_read.h"
#include "model/node.h"
#include "run/quor_utils.h"
#include "run/session.h"

using namespace SL_Atoms;

// Writing pages back. A page's old content and structure go only when the new ones are complete.

namespace {

void setId(ObxObj element, const std::string& id) {
  HostStructElemSetID(element, id.data(), static_cast<int32_t>(id.size()));
}

// The element comes back without a parent and without an ID. The caller has to link it to the root
// and label it.
ObxObj newPageRoot(HostDoc document) {
  ObxObj element;
  HostStructElemNew(document, &element);
  HostStructElemSetType(element, PageRoot_K);
  return element;
}

/// Puts the element where the old one stands among the root's kids.
void takePlace(ObxObj root, ObxObj old, ObxObj element, int32_t index) {
  // The root may hold its kids as an array or as one bare element. The index counts for the array;
  // a single kid is simply overwritten.
  const ObxObj kids = HostDictGet(root, PDSKids_K);
  if (hostIs(kids, kHostArray))
    HostArrayPut(kids, index, element);
  else
    HostDictPut(root, PDSKids_K, element);
  // Both upward links change together: the new element now leads to the root, and the old one,
  // which the root no longer lists, leads nowhere.
  HostDictPut(element, Parent_K, root);
  HostDictRemove(old, Parent_K);
}

/// Writes every kid of the page's root.
template <class Writes>
bool writeKids(_t_CreateStruct& record, const VylNode* root, Writes&& writes) {
  // One record serves all the kids, with just its node exchanged. The loop stops at the first
  // refusal, so after a false result earlier kids may already be written. A root without kids
  // counts as written.
  for (auto* kid = root->m_kids.Head(); kid != nullptr; kid = kid->Next()) {
    record.node = static_cast<VylNode*>(kid);
    if (!writes(record)) return false;
  }
  return true;
}

/// The content of a page while it is written; released in the end.
struct Written : _t_VylPDEPage {
  ~Written() {
    // The content is null when it could not be acquired. The guard keeps a host error from leaving
    // the destructor.
    if (content != nullptr) HostGuarded([&] { HostElemRelease(content); });
  }
};

/// What the nodes ask for besides the content.
struct Used {
  VylRoleEntries roles;
  VylClassSet classes;
};

/// The order in which the page was painted; null when the nodes stand in it already.
std::unique_ptr<PaintOrder> paintOrderOf(const zqPageWindow& window) {
  // Callers take null as "nothing to reorder" and skip Restore.
  if ((window.m_properties & zqPageOrderEnsured) != 0) return nullptr;
  return std::make_unique<PaintOrder>(window.m_content, window.m_root);
}

/// What every way of writing a page's nodes starts from.
_t_CreateStruct recordFor(const zqPageWindow& window, HostDoc document, ObxObj parent, const Written& content,
                          PaintOrder* order, Used& used) {
  // The record borrows its pointers, so content, order and the used sets must outlive it. The
  // content to be written and the content the nodes were loaded from are two different fields. The
  // node is filled in by writeKids, and the object references, replacements or callbacks by the
  // caller that needs them.
  _t_CreateStruct record;
  record.parent = parent;
  record.content = content.content;
  record.loadedContent = window.m_content;
  record.document = document;
  record.page = window.m_hostPage.page;
  record.roles = &used.roles;
  record.classes = &used.classes;
  record.order = order;
  return record;
}

}  // namespace

// Gives each page a root element that can be found by its label. A tree that had to be created
// here is filled even if m_setUp is already true, because a new tree has no page elements yet.
void VylKvlSrv::SetUpStructureForPages() {
  const VylTimed timed(*this, "SetUpStructureForPages (vylarium)");
  if (!HostStructTreeGetRoot(m_document, &m_treeRoot))
    HostStructTreeRootCreate(m_document, &m_treeRoot);
  else if (m_setUp)
    return;
  // Missing page elements go behind the kids already there: with three kids and two pages without
  // an element, the places are 3 and 4.
  int32_t end = HostStructTreeRootGetNumKids(m_treeRoot);
  std::set<ObxObj, ObxObjLess> swept;
  for (int32_t page = 0, count = HostDocGetPageCount(m_document); page < count; ++page) {
    hostTry([&] {  // a damaged page stops no other
      const CSmartPDPage held(HostDocAcquirePage(m_document, page));
      RemoveDeadKeys(HostPageGetObj(held.page), swept);
    });
    // The label depends on page and revision. A page whose label is found keeps its element, so a
    // second run adds nothing for it.
    const std::string label = PageRootLabel(page, m_revision);
    ObxObj known;
    if (HostStructTreeRootFindByID(m_treeRoot, label.data(), static_cast<int32_t>(label.size()), &known))
      continue;
    const ObxObj element = newPageRoot(m_document);
    setId(element, label);
    HostStructTreeRootInsertKid(m_treeRoot, element, end++);
  }
}

// Sets the old tags aside and drops them at once, so there is no way back. UpdatePage keeps these
// two steps apart to be able to undo the first.
void VylKvlSrv::ScrubPageStructure(HostPage page) {
  const VylTimed timed(*this, "ScrubPageStructure (vylarium)");
  OldTags tags;
  tags.SetAside(page, m_objectRefs.get());
  tags.Drop(Kids());
}

bool VylKvlSrv::EndPageWrite(int32_t page, bool done) {
  FlushPage(page, !done);
  if (!done) m_status = VylInternalFailure;
  return done;
}

bool VylKvlSrv::AcquireForWriting(HostPage page, _t_VylPDEPage& content) {
  const VylTimed timed(*this, "PDPageAcquirePDEPage (vylarium)");
  return PDPageAcquirePDEPage(page, &content, true, m_callbacks);
}

bool VylKvlSrv::StorePage(HostPage page, const _t_VylPDEPage& written, const PaintOrder* order) {
  const VylTimed timed(*this, "PDPageSetFromPDEPage (vylarium)");
  // The order is restored first, and a host error there skips the store, so the page keeps its old
  // content.
  return (order == nullptr || HostGuarded([&] { order->Restore(written.content); })) &&
         PDPageSetFromPDEPage(page, written);
}

// Builds the new page root beside the old structure, stores the content, and only then exchanges
// the two. Until the content is stored, a failure can be undone.
bool VylKvlSrv::UpdatePage(int32_t page, uint32_t flags) {
  zqPageWindow* const window = Window(page);
  // With callbacks the page is not written here; UpdatePageInMem serves that case and insists on
  // them.
  if (window == nullptr || m_hasCallbacks || window->m_root == nullptr ||
      window->m_hostPage.page == nullptr || window->m_content == nullptr) {
    m_status = VylInternalFailure;
    return false;
  }
  WriteStreamEdits();
  const bool prepared = HostGuarded([&] { SetUpStructureForPages(); });
  m_setUp = true;
  if (!prepared) return EndPageWrite(page, false);
  // A window whose root is not a page root has nothing to write in this way; that counts as
  // success.
  if (window->m_root->GetLabel(true) != PageRoot_K) return EndPageWrite(page, true);

  const CSmartPDPage held = window->m_hostPage;
  const std::string label = PageRootLabel(page, m_revision);
  OldTags tags;
  Used used;
  VylReplaced replaced;
  ObxObj pageRoot = HostObjNewNull();
  bool stored = false;
  const bool written = HostGuarded([&] {
    Written content;
    if (!AcquireForWriting(held.page, content)) return;
    // The content is acquired before this, so a failure there finds no tags set aside and pageRoot
    // still null. From here on the tags wait for Drop or PutBack.
    tags.SetAside(held.page, m_objectRefs.get());
    pageRoot = newPageRoot(m_document);
    // The new element points up to the root, but the root does not list it until the content is
    // stored.
    HostDictPut(pageRoot, Parent_K, m_treeRoot);

    const auto order = paintOrderOf(*window);
    _t_CreateStruct record = recordFor(*window, m_document, pageRoot, content, order.get(), used);
    record.objectRefs = m_objectRefs.get();
    record.replaced = &replaced;
    const VylTimed timed(*this, "CreatePageStructureForNodes (vylarium)");
    stored = writeKids(record, window->m_root,
                       [&](const _t_CreateStruct& each) {
                         return CreatePageStructureForNodes(each, false, flags == 0);
                       }) &&
             StorePage(held.page, content, order.get());
  });
  // Undoes the attempt: the new kids go first, then the page's restore entry, then the old tags
  // return. Each step has its own guard, so that a host error in one does not stop the next.
  if (!written || !stored) {
    HostGuarded([&] {
      if (hostIs(pageRoot, kHostDict)) PDSElementDeleteKids(pageRoot, true);
    });
    HostGuarded([&] {
      if (ObxObj places; PDSTreeRootGetRestoreTree(m_treeRoot, &places, false))
        PDSRestoreTreeDeleteEntryForPage(places, page);
    });
    HostGuarded([&] { tags.PutBack(); });
    for (const auto& [element, made] : replaced)
      HostGuarded([&, element = element] {
        // The ID is set again from the old element's own dictionary, so that it leads to this
        // element and not to the one made for it.
        if (const auto id = hostString(HostDictGet(element, ID_K))) setId(element, std::string(*id));
      });
    return EndPageWrite(page, false);
  }

  // The new content is stored by now. A host error from here on is reported as a failure, but the
  // page is not rolled back.
  const bool tidied = HostGuarded([&] {
    const VylTimed timed(*this, "ScrubPageStructure (vylarium)");
    // Kids of empty elements move to the new elements first, because Drop gives up the old tags.
    if (m_emptyElements != nullptr)
      for (const auto& [element, made] : replaced) m_emptyElements->MoveKids(element, made, held.page);
    tags.Drop(Kids());
    ObxObj old;
    int32_t place = -1;
    if (HostStructTreeRootFindByID(m_treeRoot, label.data(), static_cast<int32_t>(label.size()), &old)) {
      // After pages were inserted or deleted it may be another page's.
      const int32_t first = PDSElementGetFirstPageNum(old);
      // A first page of -1 means that the element names no page, and it may be replaced. If page 4
      // finds its label on an element that starts on page 5, place stays -1, that element is left
      // alone and the new root is added as a further kid.
      if (first == -1 || first == page) place = Kids().Find(m_treeRoot, old);
    }
    if (place >= 0) {
      takePlace(m_treeRoot, old, pageRoot, place);
      // Keeps the remembered kid places in step with the exchange that takePlace has just made in
      // the tree.
      Kids().Exchange(m_treeRoot, old, pageRoot);
      PDSElementDeleteKids(old, true);
    } else {
      HostStructTreeRootInsertKid(m_treeRoot, pageRoot, HostStructTreeRootGetNumKids(m_treeRoot));
    }
    // The label is set after the search above, which could otherwise find the new element instead
    // of the old one.
    setId(pageRoot, label);
    if (m_roleMap == nullptr) m_roleMap = std::make_unique<VylRoleMap>();
    // The mapping is entered twice: in the role map this object keeps, and in the entries that
    // UpdateRoleMap receives below.
    m_roleMap->AddToMap(PageRoot_K, Part_K);
    used.roles.emplace(PageRoot_K, Part_K);
  });
  UpdateClassMap(used.classes);
  UpdateRoleMap(used.roles, false);
  // Leaves the revision on the page as private data. ReplacePage and UpdateDocument take this mark
  // off again. A host error here does not change the result, which is already settled in tidied.
  HostGuarded([&] {
    PDPageUpdatePieceInfoLastModified(held.page, Tagwright_K);
    const HostObjDoc objects = HostDocGetObjDoc(m_document);
    PDPageUpdatePieceInfoPrivate(held.page, Tagwright_K,
                                 HostObjNewInteger(objects, 0, static_cast<int32_t>(m_revision)));
  });
  return EndPageWrite(page, tidied);
}

// Writes the kids directly under the tree root, without a page element. The old structure is
// scrubbed before the new one is written, so unlike in UpdatePage a failure does not bring it
// back.
bool VylKvlSrv::ReplacePage(int32_t page) {
  zqPageWindow* const window = Window(page);
  if (window == nullptr || window->m_root == nullptr || window->m_hostPage.page == nullptr ||
      window->m_content == nullptr) {
    m_status = VylInternalFailure;
    return false;
  }
  bool hasTree = false;
  HostGuarded([&] { hasTree = HostStructTreeGetRoot(m_document, &m_treeRoot) != 0; });
  if (!hasTree || window->m_root->GetLabel(true) != PageRoot_K) return false;
  WriteStreamEdits();

  const CSmartPDPage held = window->m_hostPage;
  Used used;
  bool stored = false, scrubbed = false;
  const bool written = HostGuarded([&] {
    Written content;
    if (!AcquireForWriting(held.page, content)) return;
    const auto order = paintOrderOf(*window);
    // Content and paint order are ready before the scrub, so a failure in either leaves the old
    // structure alone. The flag tells the failure branch below whether the scrub had begun.
    scrubbed = true;
    ScrubPageStructure(held.page);
    _t_CreateStruct record = recordFor(*window, m_document, m_treeRoot, content, order.get(), used);
    record.objectRefs = m_objectRefs.get();
    const VylTimed timed(*this, "CreatePageStructureForNodes (vylarium)");
    stored = writeKids(
                 record, window->m_root,
                 [](const _t_CreateStruct& each) { return CreatePageStructureForNodes(each, true, true); }) &&
             StorePage(held.page, content, order.get());
  });
  // The tree may have changed even in a failed attempt, so the remembered kid places are dropped
  // in both cases.
  Kids().Clear();
  if (!written || !stored) {
    // The old content is whole, but the elements were changed where they stand: none may name it any more.
    if (scrubbed) HostGuarded([&] { ScrubPageStructure(held.page); });
    return EndPageWrite(page, false);
  }
  UpdateClassMap(used.classes);
  UpdateRoleMap(used.roles, false);
  HostGuarded([&] { PDPageRemovePieceInfo(held.page, Tagwright_K); });
  return EndPageWrite(page, true);
}

// Builds the structure under a parent that the client supplies and hands the results over through
// callbacks. The page is not stored, and the roles and classes collected in used end with the
// call.
bool VylKvlSrv::UpdatePageInMem(int32_t page) {
  zqPageWindow* const window = Window(page);
  if (window == nullptr || !m_hasCallbacks || m_callbacks == nullptr || window->m_root == nullptr ||
      window->m_hostPage.page == nullptr || window->m_content == nullptr) {
    m_status = VylInternalFailure;
    return false;
  }
  m_treeRoot = HostObjNewNull();
  const CSmartPDPage held = window->m_hostPage;
  Used used;
  bool done = false;
  const bool written = HostGuarded([&] {
    Written content;
    if (!AcquireForWriting(held.page, content)) return;
    const auto order = paintOrderOf(*window);
    _t_CreateStruct record = recordFor(*window, m_document, m_callbacks->pageParent(m_callbacks->client),
                                       content, order.get(), used);
    record.callbacks = *m_callbacks;
    {
      const VylTimed timed(*this, "CreateTempPageStructureForNodes (vylarium)");
      if (!writeKids(record, window->m_root, CreateTempPageStructureForNodes)) return;
    }
    // Comes before both callbacks, so that the stream and the content they receive are in painted
    // order.
    if (order != nullptr) order->Restore(content.content);
    if (m_callbacks->takeStreams != nullptr) {
      const VylTimed timed(*this, "ObxStreamFromPDEPage (vylarium)");
      ObxObj stream, resources;
      if (!ObxStreamFromPDEPage(content, &stream, &resources)) return;
      // The client gets pointers to local variables, which are good for the duration of the call.
      m_callbacks->takeStreams(&stream, &resources, m_callbacks->client);
    }
    // Either callback may be absent. The content is released when this block ends, after the
    // client has seen it.
    if (m_callbacks->takeContent != nullptr)
      m_callbacks->takeContent(held.page, content.content, m_callbacks->client);
    done = true;
  });
  return EndPageWrite(page, written && done);
}

// Gives the null object when the write fails. After a success m_callbacks is certainly set, since
// UpdatePageInMem refuses to run without it.
ObxObj VylKvlSrv::GetTableRoot(int32_t page) {
  ObxObj root = HostObjNewNull();
  if (UpdatePageInMem(page)) HostGuarded([&] { root = m_callbacks->pageParent(m_callbacks->client); });
  return root;
}
