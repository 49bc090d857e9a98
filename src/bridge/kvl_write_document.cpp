#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "bridge/form_marks.h"
#include "bridge/kvl_server.h"
#include "bridge/page_marks.h"
#include "bridge/paint_order.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "bridge/struct_writer.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "model/node.h"
#include "run/quor_utils.h"
#include "run/session.h"

using namespace SL_Atoms;

// Writing the document's structure back. It gets a new tree, made from the nodes; pages that this program
// could not write keep their part of the old one.

namespace {

const NameAtom Document_K{"Document"};

using Elements = std::set<ObxObj, ObxObjLess>;

/// Finds what is left of the old tree: elements that still own content or objects of the given pages.
class Leftovers {
 public:
  explicit Leftovers(ObxObj oldRoot) : m_oldRoot(oldRoot) {}

  void AddPage(HostPage page) {
    for (const ObxObj owner : OwnersOf(HostPageGetObj(page))) Add(owner);
    for (int32_t i = 0, count = HostPageGetAnnotCount(page); i < count; ++i) {
      ObxObj element = HostObjNewNull();
      HostStructElemGetParent(HostAnnotGetObj(HostPageGetAnnot(page, i)), &element);
      Add(element);
    }
  }

  /// Hangs them into the new "Document", in page order.
  void MoveTo(ObxObj document) {
    if (m_elements.empty()) return;
    for (const ObxObj element : m_elements) Prune(element);
    std::vector<ObxObj> tops;
    for (int32_t i = 0, count = StructElemGetNumKids(m_oldRoot); i < count; ++i)
      if (const ObxObj kid = PDSElementGetKidPrivate(m_oldRoot, i); m_elements.contains(kid))
        AddTop(kid, tops);

    std::vector<int32_t> pages;  // the furthest page up to each kid of the new element
    for (int32_t i = 0, count = StructElemGetNumKids(document); i < count; ++i)
      pages.push_back(std::max(PDSElementGetFirstPageNum(PDSElementGetKidPrivate(document, i)),
                               pages.empty() ? -1 : pages.back()));
    int32_t moved = 0;
    for (const ObxObj top : tops) {
      const int32_t page = PDSElementGetFirstPageNum(top);
      const auto before = std::upper_bound(pages.begin(), pages.end(), page == -1 ? INT32_MAX : page);
      HostStructElemAddKid(document, top, static_cast<int32_t>(before - pages.begin()) + moved++ - 1);
    }
    for (const ObxObj element : m_elements)
      if (const auto id = hostString(HostDictGet(element, ID_K)))
        HostStructElemSetID(element, std::string(*id).data(), static_cast<int32_t>(id->size()));
  }

 private:
  /// With all that is above it, when that leads to the old root.
  void Add(ObxObj element) {
    std::vector<ObxObj> chain;
    Elements seen;
    while (hostIs(element, kHostDict) && !m_elements.contains(element)) {
      if (HostObjEqual(element, m_oldRoot)) break;
      if (!seen.insert(element).second) return;
      chain.push_back(element);
      element = HostDictGet(element, Parent_K);
    }
    if (hostIs(element, kHostDict)) m_elements.insert(chain.begin(), chain.end());
  }

  /// An old "Document" gives way to the new one, unless it has content of its own.
  void AddTop(ObxObj element, std::vector<ObxObj>& tops) {
    std::vector<ObxObj> kids;
    for (int32_t i = 0, count = StructElemGetNumKids(element); i < count; ++i)
      kids.push_back(PDSElementGetKidPrivate(element, i));
    if (HostStructElemGetType(element) != Document_K || !std::ranges::all_of(kids, ObxObjIsPDSElement)) {
      tops.push_back(element);
      return;
    }
    tops.insert(tops.end(), kids.begin(), kids.end());
    m_elements.erase(element);
  }

  /// Leaves the element those kids that nobody else has now.
  void Prune(ObxObj element) {
    const ObxObj ownPage = HostDictGet(element, PDSPage_K);
    const auto stays = [&](ObxObj kid) {
      if (ObxObjIsPDSOBJR(kid)) {
        ObxObj owner = HostObjNewNull();
        HostStructElemGetParent(HostDictGet(kid, Object_K), &owner);
        return HostObjEqual(owner, element) != 0;
      }
      if (!ObxObjIsPDSMCR(kid)) return m_elements.contains(kid);
      if (PDSMCRIsOfStream(kid)) return true;
      ObxObj page;
      if (!ObxDictGetIfKnown(kid, PDSPage_K, &page)) page = ownPage;
      return HostObjEqual(OwnerOf(page, PDSMCRGetMCID(kid)), element) != 0;
    };
    const ObxObj kids = HostDictGet(element, PDSKids_K);
    if (!hostIs(kids, kHostArray)) {
      if (!hostIs(kids, kHostNull) && !stays(kids)) HostDictRemove(element, PDSKids_K);
      return;
    }
    for (int32_t i = HostArrayGetLength(kids) - 1; i >= 0; --i)
      if (!stays(HostArrayGet(kids, i))) HostArrayRemoveNth(kids, i);
  }

  ObxObj m_oldRoot;
  Elements m_elements;
};

/// The element that stands round all others: some readers fail when the root has several kids.
ObxObj newDocumentElement(HostDoc document, ObxObj root) {
  ObxObj element;
  HostStructElemNew(document, &element);
  HostStructElemSetType(element, Document_K);
  HostStructTreeRootInsertKid(root, element, -1);
  return element;
}

/// What goes into it. An old "Document" gives way to the new one.
std::vector<VylNode*> topNodes(const VylNode& root) {
  std::vector<VylNode*> nodes;
  for (VylNode* node = firstKid(&root); node != nullptr; node = nextKid(node)) {
    if (node->GetLabel(false) != Document_K) {
      nodes.push_back(node);
      continue;
    }
    for (VylNode* inner = firstKid(node); inner != nullptr; inner = nextKid(inner)) nodes.push_back(inner);
  }
  return nodes;
}

/// Readers find a note by its ID.
void nameNotes(const std::vector<ObxObj>& notes, ObxObj root) {
  int32_t number = 0;
  for (const ObxObj note : notes) {
    if (HostDictKnown(note, ID_K)) continue;
    std::string id;
    ObxObj other;
    do id = "Note" + std::to_string(++number);
    while (HostStructTreeRootFindByID(root, id.data(), static_cast<int32_t>(id.size()), &other));
    HostStructElemSetID(note, id.data(), static_cast<int32_t>(id.size()));
  }
}

}  // namespace

bool VylKvlSrv::UpdateDocument(bool removePageRootMapping) {
  int32_t pages = -1;
  HostGuarded([&] { pages = HostDocGetPageCount(m_document); });
  zqPageWindow* const window = Window(pages);
  if (window == nullptr || m_hasCallbacks || window->m_root == nullptr) {
    m_status = VylInternalFailure;
    return false;
  }
  // A page that still shows what the tree no longer has would be left without sense.
  if (!WriteStreamEdits()) {
    m_status = VylInternalFailure;
    return false;
  }
  m_status = VylStatusOK;
  const ObxObj old = m_treeRoot;
  StartTiming("StructTreeRootMerge (vylarium)");
  ObxObj top = HostObjNewNull();
  bool done = HostGuarded([&] {
    HostStructTreeRootRemove(m_document);
    HostStructTreeRootCreate(m_document, &m_treeRoot);
    StructTreeRootMerge(m_treeRoot, old);
    top = newDocumentElement(m_document, m_treeRoot);
  });
  FinishTiming("StructTreeRootMerge (vylarium)");
  Kids().Clear();

  StartTiming("CreateDocStructureForNodes (vylarium)");
  VylRoleEntries roles;
  VylClassSet classes;
  _t_CreateStruct record;
  record.parent = top;
  record.document = m_document;
  record.roles = &roles;
  record.classes = &classes;
  std::vector<ObxObj> notes;
  record.notes = &notes;
  for (VylNode* node : topNodes(*window->m_root)) {
    record.node = node;
    done = CreateDocStructureForNodes(record) && done;
  }
  FinishTiming("CreateDocStructureForNodes (vylarium)");
  UpdateClassMap(classes);
  UpdateRoleMap(roles, removePageRootMapping);

  Leftovers leftovers(old);
  const bool complete = done;
  std::vector<ObxObj> written;
  m_writtenPages.clear();
  for (int32_t i = 0; i < pages; ++i) {
    done &= HostGuarded([&] {
      const CSmartPDPage page(HostDocAcquirePage(m_document, i));
      uint32_t revision = 0;
      if (!complete || !PDPagePreviousProcessed(page.page, revision)) {
        leftovers.AddPage(page.page);
      } else {
        written.push_back(HostPageGetObj(page.page));
        m_writtenPages.push_back(i);
      }
      RemoveEmptyNumTreeEntry(HostPageGetObj(page.page), StructParents_K);
      PDPageRemovePieceInfo(page.page, Tagwright_K);
      HostPageNotifyContentsChanged(page.page, 0);
    });
  }
  done &= HostGuarded([&] {
    leftovers.MoveTo(top);
    if (StructElemGetNumKids(top) == 0) HostStructTreeRootRemoveKid(m_treeRoot, top);
    nameNotes(notes, m_treeRoot);
  });
  if (done) done = HostGuarded([&] { ForgetDeadOwners(m_treeRoot); });
  if (done) RemoveDeadFormMarks(written);
  FlushPage(pages, !done);
  if (!done) m_status = VylInternalFailure;
  return done;
}
