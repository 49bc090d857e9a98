/*
 * Changes structure and marked content that the document already has: retypes nodes, turns a
 * subtree into artifacts, joins neighbouring marks and strips artifact IDs. Where marks in the
 * page content are concerned, one shared manager first reads the page's streams and is then told
 * what to change by number. Renames and artifacts wait in its memory until WriteStreamEdits, while
 * joining and stripping write at once. Host calls run inside HostGuarded, so a failure ends the
 * guarded block and comes back as false.
 */
#include <algorithm>
#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "bridge/kvl_server.h"
#include "bridge/marked_content_manager.h"
#include "bridge/page_loader.h"
#include "bridge/parent_tree.h"
#include "bridge/stream_parser.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

// Changes of structure that exists already, without a page write.

using namespace SL_Atoms;

namespace {

VylNode* nodeOf(zqDblListNode* each) { return static_cast<VylNode*>(each); }

// LoadDocument sets the loaded flag on what it reads from the tree. StructNodeToArtifact goes by
// it to drop nodes that have nothing in the document to convert.
bool standsForStructure(const VylNode& node) {
  return node.m_nodeKind == VylNodeStruct && (node.m_flags & VylNodeLoaded) != 0;
}

bool isMark(ObxObj object) { return ObxDictGetTypeEntry(object) == MCR_K; }

ObxObj elementAbove(const VylNode& node) {
  return node.m_parent == nullptr ? HostObjNewNull() : node.m_parent->m_object;
}

/// The page of a node's marked content, which may be named by the element above; -1 when nobody names it.
int32_t pageOf(const VylNode& node) { return PDSMCRGetPageNum(node.m_object, elementAbove(node)); }

/// The node and all below it, each before its kids.
std::vector<VylNode*> subtreeOf(VylNode* top) {
  // An explicit stack instead of recursion, so that depth costs heap and not call stack.
  std::vector<VylNode*> nodes, open{top};
  while (!open.empty()) {
    VylNode* const node = open.back();
    open.pop_back();
    nodes.push_back(node);
    // Pushed from last to first, so that the first kid is popped next. With kids A and B, and a
    // below A, the answer is top, A, a, B.
    for (zqDblListNode* kid = node->m_kids.Tail(); kid != nullptr; kid = kid->Prev())
      open.push_back(nodeOf(kid));
  }
  return nodes;
}

/// Makes artifacts with the properties of the page's marked content, of neighbours one.
void rewriteAsArtifacts(MarkedContentManager& content, const std::set<int32_t>& mcids,
                        const char* properties) {
  constexpr const char* tag = "/Artifact";
  // Sorted by place in the content and not by number, as only neighbours can combine. If 7 and 8
  // have places 2 and 3, and 0 has place 5, the order of work is 7, 8, 0. Numbers without a place
  // are left out.
  std::vector<std::pair<int32_t, int32_t>> byOrder;
  for (const int32_t mcid : mcids)
    if (const int32_t order = content.GetPCOrderForMCID(mcid); order >= 0) byOrder.emplace_back(order, mcid);
  std::sort(byOrder.begin(), byOrder.end());
  int32_t last = -1;  // the number that gathers its followers
  for (const auto& [order, mcid] : byOrder) {
    // While combining succeeds, last stays and gathers the next one too. When it fails, the
    // finished run becomes an artifact and mcid opens a new one: if only 7 and 8 combine, 7 is
    // replaced here and 0 after the loop.
    if (last != -1 && content.CombinePDSMCs(last, mcid)) continue;
    if (last != -1) content.ReplacePDSMC(last, tag, properties);
    last = mcid;
  }
  // The final run has no follower to close it. With no marks found, last is still -1 and nothing
  // happens.
  if (last != -1) content.ReplacePDSMC(last, tag, properties);
}

/// Joins what follows at once, of the page's marked content that the element holds. Answers the numbers that
/// are gone.
std::set<int32_t> joinKids(ObxObj element, ObxObj page, const std::function<bool(int32_t, int32_t)>& join) {
  std::set<int32_t> gone;
  int32_t last = -1;
  for (int32_t i = 0, count = StructElemGetNumKids(element); i < count; ++i) {
    const ObxObj kid = PDSElementGetKidPrivate(element, i);
    // An element, an object or a mark of another page gives -1, which then becomes last and breaks
    // the run: in 4, element, 5 the join of 4 and 5 is not tried.
    const int32_t mcid = ObxObjIsPDSMCR(kid) && PDSMCRIsOfPage(kid, element, page) ? PDSMCRGetMCID(kid) : -1;
    // A successful join keeps last, so 4, 5, 6 are tried as (4, 5) and (4, 6) and the answer is
    // {5, 6}. The element's kids stay untouched here, which keeps the indices of this loop valid.
    if (last >= 0 && mcid >= 0 && join(last, mcid))
      gone.insert(mcid);
    else
      last = mcid;
  }
  return gone;
}

}  // namespace

MarkedContentManager& VylKvlSrv::MarkedContent() {
  if (m_markedContent == nullptr) m_markedContent = std::make_unique<MarkedContentManager>(m_document);
  return *m_markedContent;
}

// True also when no manager was ever made, since nothing waits then.
bool VylKvlSrv::WriteStreamEdits() {
  return m_markedContent == nullptr || HostGuarded([&] { m_markedContent->Write(); });
}

// An element is retyped in the tree at once, a mark only in the manager's copy of the page
// content. The node's stored role takes the new type in either case.
bool VylKvlSrv::StructNodeRename(VylNode* node, HostAtom type) {
  if (node == nullptr || type == kHostNoAtom) return false;
  constexpr const char* label = "StructNodeRename (vylarium)";
  StartTiming(label);
  HostGuarded([&] {
    if (node->m_nodeKind != VylNodeStruct || !hostIs(node->m_object, kHostDict)) return;
    if (node->m_contentKind == VylCntStructElem) HostStructElemSetType(node->m_object, type);
    if (node->m_contentKind != VylCntMCRef || !isMark(node->m_object) || PDSMCRIsOfStream(node->m_object))
      return;
    const int32_t page = pageOf(*node);
    if (page < 0) return;
    // Numbers of marked content repeat from page to page, so the manager must be on this page
    // before it is given one.
    MarkedContent().ProcessPageStreams(page);
    MarkedContent().RenamePDSMC(PDSMCRGetMCID(node->m_object), StreamName(hostAtomText(type)));
  });
  node->m_storedRole = type;
  FinishTiming(label);
  return true;
}

// Works in a fixed order: collect the nodes, check that they share a page, read its streams,
// detach marks from their owners, empty the elements, rewrite the tags. An early return inside the
// guard comes before any change to the document and leaves the answer false.
bool VylKvlSrv::StructNodeToArtifact(VylNode* node, const char* properties) {
  constexpr const char* label = "StructNodeToArtifact (vylarium)";
  StartTiming(label);
  bool converted = false;
  const bool done = HostGuarded([&] {
    std::vector<VylNode*> nodes = subtreeOf(node);
    std::erase_if(nodes, [](VylNode* each) { return !standsForStructure(*each); });
    if (nodes.empty()) return;

    // What the nodes stand for is converted, and not what their elements hold: the analysis moves content
    // from paragraph to paragraph.
    int32_t page = -1;
    std::vector<VylNode*> marks;
    for (VylNode* const each : nodes) {
      if (!isMark(each->m_object)) continue;
      const int32_t own = pageOf(*each);
      // Only one page's streams are worked on, so a mark without a page, or marks on pages 3, 3
      // and 4, refuse the whole conversion.
      if (own < 0 || (page >= 0 && own != page)) return;
      page = own;
      if (!PDSMCRIsOfStream(each->m_object)) marks.push_back(each);
    }
    // Read before anything changes: a page that cannot be read keeps its structure.
    if (!marks.empty()) MarkedContent().ProcessPageStreams(page);

    std::set<int32_t> mcids;
    for (const VylNode* const each : marks) {
      const int32_t mcid = PDSMCRGetMCID(each->m_object);
      // Several nodes may stand for the same number; it is detached and rewritten once.
      if (mcid < 0 || !mcids.insert(mcid).second) continue;
      // The owner is looked up by page and number, because the node above may be another element
      // than the one that holds the mark in the document.
      const ObxObj owner = OwnerOf(PDSMCRGetPage(each->m_object, elementAbove(*each)), mcid);
      if (!hostIs(owner, kHostNull)) PDSMCRClearParent(owner, each->m_object);
    }
    for (const VylNode* const each : nodes)
      if (!isMark(each->m_object)) StructElementRemoveAllKids(each->m_object);
    if (!mcids.empty()) rewriteAsArtifacts(MarkedContent(), mcids, properties);
    converted = true;
  });
  // Set for failed host calls only. A refusal, as for marks on two pages, shows in the answer
  // alone.
  if (!done) m_status |= VylInternalFailure;

  node->RemoveObxObject(true);
  node->m_contentKind = VylCntNone;
  node->m_storedRole = Artifact_K;
  node->m_nodeKind = VylNodeGrouping;
  // A kid is unlinked before it is deleted, so that Head moves on to the next one and not to freed
  // memory.
  while (VylNode* const kid = nodeOf(node->m_kids.Head())) {
    node->RemoveKid(kid);
    delete kid;
  }
  FinishTiming(label);
  return converted;
}

void VylKvlSrv::JoinMarkedContent() {
  const VylTimed timed(*this, "JoinMarkedContent (vylarium)");
  for (const int32_t index : m_writtenPages) {
    const bool done = HostGuarded([&, index] {
      const CSmartPDPage held(HostDocAcquirePage(m_document, index));
      const ObxObj page = HostPageGetObj(held.page);
      // Streams are read when a pair turns up, so a page whose elements hold no neighbouring marks
      // is not parsed.
      const auto join = [&, index](int32_t first, int32_t second) {
        MarkedContent().ProcessPageStreams(index);
        return MarkedContent().JoinPDSMCs(first, second);
      };
      // Collected first and applied after the write, so no element loses kids while the page's
      // owners are still being searched.
      std::vector<std::pair<ObxObj, std::set<int32_t>>> joined;
      for (const ObxObj element : OwnersOf(page))
        if (std::set<int32_t> gone = joinKids(element, page, join); !gone.empty())
          joined.emplace_back(element, std::move(gone));
      if (joined.empty()) return;
      MarkedContent().Write();  // the structure follows the page that is there
      for (const auto& [element, gone] : joined) PDSElementDropMarks(element, page, gone);
      HostPageNotifyContentsChanged(held.page, 0);
    });
    // Joins that were not completed are given up, so they do not wait in memory for a later write.
    if (!done) MarkedContent().Reset();
  }
}

void VylKvlSrv::RemoveArtifactIDs(int32_t page) {
  // Stays 0 when the count cannot be read: a page number is then refused, and -1 loops over
  // nothing.
  int32_t count = 0;
  HostGuarded([&] { count = HostDocGetPageCount(m_document); });
  if (page < -1 || page >= count) return;
  // Page 4 runs from 4 to 5, page -1 from 0 to the count. Each page has its own guard and write,
  // so one that fails does not stop the rest.
  for (int32_t i = page < 0 ? 0 : page, end = page < 0 ? count : page + 1; i < end; ++i)
    HostGuarded([&] {
      MarkedContent().ProcessPageStreams(i);
      MarkedContent().RemoveArtifactIDs();
      MarkedContent().Write();
    });
}
