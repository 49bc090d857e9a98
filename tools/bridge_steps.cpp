#include <cstdio>
#include <cstring>
#include <exception>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "bridge/kvl_server.h"
#include "bridge/page_marks.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "headless/install.h"
#include "host/atoms.h"
#include "host/frame.h"
#include "host/object_read.h"
#include "model/page_element.h"
#include "run/quor_utils.h"
#include "run/session.h"

// bridge_steps IN.pdf OUT.pdf STEP...: takes a document through the structure bridge alone, without any
// recognition. OUT.pdf may be "-", for nothing.
//
//   load, load:N      prints the tree of each page, or of page N, counted from 0
//   page, page:N      loads each page and writes it back with a structure of its own
//   replace, replace:N  loads each page and writes it back into the structure that is there
//   tree              prints the document's structure as it is loaded after the last page
//   doc               puts the document's structure together from what the pages were written with
//
// A page that is refused is named with the reason, and the exit code is then 1.

namespace {

/// Nodes as the engine's factory makes them, without anything read from the page.
VylNode* makeNode(VylCntType type, void* object, HostAtom tag, uint32_t, int32_t, int32_t, void*) {
  auto* const node = new VylNode;
  node->m_storedRole = tag;
  switch (type) {
    case VylCntContainer:
      node->m_nodeKind = VylNodeInline;
      node->m_flags = VylNodeKeepEmpty;
      if (ObxObj properties;
          tag == SL_Atoms::OC_K && HostContainerGetDict(static_cast<HostElem>(object), &properties, nullptr))
        node->SetOptionalContent(HostOCMDOfObj(properties), true);
      break;
    case VylCntStructElem:
      node->m_flags = VylNodeKeepEmpty;
      break;
    case VylCntPageRoot:
    case VylCntDocRoot:
    case VylCntMCRef:
      break;
    case VylCntXObject:
      node->m_nodeKind = VylNodeGrouping;
      break;
    default:
      node->m_nodeKind = type >= VylCntMarkup && type <= VylCntShape ? VylNodeObjRef : VylNodeContent;
  }
  return node;
}

void printText(const VylPDEObj& text) {
  std::string codes;
  for (int32_t run = text.m_first; run <= text.m_last; ++run) {
    const int32_t size = HostTextElemGetText(text.m_element, kHostByRun, run, nullptr);
    std::vector<char> bytes(static_cast<std::size_t>(size) + 1);
    HostTextElemGetText(text.m_element, kHostByRun, run, bytes.data());
    codes.append(bytes.data(), static_cast<std::size_t>(size));
  }
  std::printf(" \"");
  for (const char c : codes) {
    const auto code = static_cast<unsigned char>(c);
    std::printf(code >= ' ' && code < 127 ? "%c" : "\\%02x", code);
  }
  std::printf("\"");
}

void print(const VylNode& node, int depth) {
  std::printf("%*s%s", 2 * depth, "", hostAtomText(node.GetLabel(false)));
  if (node.m_mappedRole != kHostNoAtom && node.m_mappedRole != node.m_storedRole)
    std::printf(" as %s", hostAtomText(node.m_mappedRole));
  if (node.m_nodeKind == VylNodeInline) std::printf(" (inline)");
  if (hostIs(node.m_object, kHostDict)) std::printf(" object %d", HostObjGetID(node.m_object));
  if (node.m_contentKind == VylCntText && node.m_element != nullptr) printText(*node.m_element);
  for (int32_t i = 0; i < node.AttrObjs().GetCount(); ++i) {
    const HostAtom owner = *node.AttrObjs().Key(i);
    std::printf(" %s", owner == kHostNoAtom ? "with texts" : hostAtomText(owner));
  }
  std::printf("\n");
  for (const auto* kid = node.m_kids.Head(); kid != nullptr; kid = kid->Next())
    print(static_cast<const VylNode&>(*kid), depth + 1);
}

/// Marked content that nothing is painted in has no node. Here it gets one, so that the structure stays
/// whole.
class EmptyMarks {
 public:
  EmptyMarks(VylNode& root, HostContent content, ObxObj page) : m_page(page) {
    read(content, nullptr, 0);
    if (m_empty.empty()) return;
    note(root);
    for (const HostElem mark : m_empty) {
      const auto owner = m_nodes.find(OwnerOf(page, PDSMCGetMCID(mark)));
      const int32_t place = owner == m_nodes.end() ? -1 : PDSMCGetKidID(owner->first, mark, page);
      if (place < 0) continue;
      auto* const node = new VylNode;
      node->m_nodeKind = VylNodeContent;
      node->m_flags = VylNodeOwnContainer;
      node->m_storedRole = HostContainerGetTag(mark);
      node->m_orderKey = place;
      VylNode& parent = *owner->second;
      auto* behind = static_cast<VylNode*>(parent.m_kids.Head());
      while (behind != nullptr && placeOf(*behind, owner->first) < place)
        behind = static_cast<VylNode*>(behind->Next());
      if (behind != nullptr)
        parent.InsertBeforeKid(behind, node);
      else
        parent.AddToBack(node);
    }
  }

 private:
  /// Whether anything belongs to the marked content around it.
  bool read(HostContent content, HostElem mark, int depth) {
    bool painted = false;
    for (int32_t i = 0, count = HostContentGetNumElems(content); i < count; ++i) {
      const HostElem element = HostContentGetElem(content, i);
      m_marks[element] = mark;
      if (HostElemGetType(element) != kHostElemContainer) {
        painted = true;
        continue;
      }
      if (depth > 200) return true;
      const HostContent inside = HostContainerGetContent(element);
      if (PDSMCGetMCID(element) < 0)
        painted |= read(inside, mark, depth + 1);
      else if (!read(inside, element, depth + 1))
        m_empty.push_back(element);
    }
    return painted;
  }

  void note(VylNode& node) {
    if (node.m_contentKind == VylCntStructElem) m_nodes.emplace(node.m_object, &node);
    for (auto* kid = node.m_kids.Head(); kid != nullptr; kid = kid->Next()) note(static_cast<VylNode&>(*kid));
  }

  int32_t placeOf(const VylNode& kid, ObxObj element) const {
    if (kid.m_orderKey >= 0 || kid.m_element == nullptr) return kid.m_orderKey;
    const auto mark = m_marks.find(kid.m_element->m_element);
    return mark == m_marks.end() || mark->second == nullptr ? -1
                                                            : PDSMCGetKidID(element, mark->second, m_page);
  }

  ObxObj m_page;
  std::map<HostElem, HostElem> m_marks;  ///< of each page element, the numbered container around it
  std::vector<HostElem> m_empty;
  std::map<ObxObj, VylNode*, ObxObjLess> m_nodes;
};

/// Which element each new one stands for.
///
/// Page by page the structure is written anew, with copies of what is above it; in the engine the knowledge
/// sources then build the document from that. Here nothing is recognised, so every element goes back to where
/// the document had it: parts of one paragraph, or of the whole document, become one again, and elements that
/// have no content keep their place between the others.
class Origins {
 public:
  /// The structure elements below the page's root, in the order in which they will be written.
  static std::vector<ObxObj> Of(const VylNode& root) {
    std::vector<ObxObj> elements;
    collect(root, elements);
    return elements;
  }

  void PageWritten(const std::vector<ObxObj>& old, ObxObj pageRoot) {
    std::vector<ObxObj> elements;
    collect(pageRoot, elements);
    if (elements.size() != old.size()) return;
    for (std::size_t i = 0; i < old.size(); ++i)
      if (hostIs(old[i], kHostDict)) m_old[elements[i]] = old[i];
  }

  /// Dissolves the page roots of the document's tree.
  void Assemble(VylNode& root) {
    m_nodes.clear();
    std::vector<VylNode*> pages, others;
    for (VylNode* kid = first(root); kid != nullptr; kid = next(*kid))
      if (kid->GetLabel(false) == SL_Atoms::PageRoot_K)
        pages.push_back(kid);
      else
        others.push_back(kid), note(*kid);
    for (VylNode* page : pages) {
      join(root, *page);
      delete page;
    }
    if (!m_old.empty()) return;
    // Nothing is known of the pages: what was not written with one goes.
    for (const VylNode* other : others) delete other;
  }

 private:
  static VylNode* first(const VylNode& node) { return static_cast<VylNode*>(node.m_kids.Head()); }
  static VylNode* next(const VylNode& node) { return static_cast<VylNode*>(node.Next()); }

  static void collect(const VylNode& node, std::vector<ObxObj>& elements) {
    for (const VylNode* kid = first(node); kid != nullptr; kid = next(*kid)) {
      if (kid->m_nodeKind == VylNodeStruct) elements.push_back(kid->m_object);
      collect(*kid, elements);
    }
  }
  static void collect(ObxObj element, std::vector<ObxObj>& elements) {
    for (int32_t i = 0, count = StructElemGetNumKids(element); i < count; ++i) {
      const ObxObj kid = PDSElementGetKidPrivate(element, i);
      if (!ObxObjIsPDSElement(kid)) continue;
      elements.push_back(kid);
      collect(kid, elements);
    }
  }

  void note(VylNode& node) {
    if (node.m_contentKind == VylCntStructElem) m_nodes[node.m_object] = &node;
    for (VylNode* kid = first(node); kid != nullptr; kid = next(*kid)) note(*kid);
  }

  /// The node of the element that this one stands for, when it hangs below the parent.
  VylNode* home(const VylNode& node, const VylNode& parent) const {
    if (node.m_contentKind != VylCntStructElem) return nullptr;
    auto old = m_old.find(node.m_object);
    for (auto older = old; older != m_old.end(); older = m_old.find(old->second)) old = older;
    const auto found = old != m_old.end() ? m_nodes.find(old->second) : m_nodes.end();
    return found != m_nodes.end() && found->second->m_parent == &parent ? found->second : nullptr;
  }

  /// Moves the kids of a part to the whole: elements to their place, the rest beside them.
  void join(VylNode& whole, VylNode& part) {
    VylNode* last = nullptr;
    for (VylNode *kid = first(part), *after = nullptr; kid != nullptr; kid = after) {
      after = next(*kid);
      if (VylNode* const known = home(*kid, whole)) {
        join(*known, *kid);
        delete kid;
        last = known;
        continue;
      }
      VylNode* before = nullptr;
      for (const VylNode* other = after; last == nullptr && before == nullptr && other != nullptr;
           other = next(*other))
        before = home(*other, whole);
      if (last != nullptr)
        whole.InsertAfterKid(last, kid);
      else if (before != nullptr)
        whole.InsertBeforeKid(before, kid);
      else
        whole.AddToBack(kid);
      last = kid;
    }
  }

  std::map<ObxObj, ObxObj, ObxObjLess> m_old;
  std::map<ObxObj, VylNode*, ObxObjLess> m_nodes;  ///< of the old structure
};

class Steps {
 public:
  explicit Steps(const char* path) : m_document(headless::openDocument(path)) {
    uint32_t previous = 0;
    m_session = zqSession::NewSession(m_id, previous);
    m_service = std::make_unique<VylKvlSrv>(m_session, m_document, false, nullptr);
    m_pages = HostDocGetPageCount(m_document);
    if (m_service->Status() != 0) fail("the document's structure cannot be read");
  }
  ~Steps() {
    m_service.reset();
    zqSession::FreeSession(m_id, 0);
    headless::closeDocument(m_document);
  }
  Steps(const Steps&) = delete;
  Steps& operator=(const Steps&) = delete;

  /// False for an unknown step.
  bool Run(const std::string& step) {
    const std::size_t colon = step.find(':');
    const std::string name = step.substr(0, colon);
    const int32_t only = colon == std::string::npos ? -1 : std::atoi(step.c_str() + colon + 1);
    const std::map<std::string, std::function<void(int32_t page, VylNode & root)>> pageSteps{
        {"load",
         [](int32_t page, VylNode& root) {
           std::printf("page %d\n", page + 1);
           print(root, 1);
         }},
        {"page",
         [this](int32_t page, VylNode& root) {
           const zqPageWindow& window = *m_session->m_page.GetPageWindow(page);
           hostTry([&] { EmptyMarks(root, window.m_content, HostPageGetObj(window.m_hostPage.page)); });
           const std::vector<ObxObj> elements = Origins::Of(root);
           if (m_service->UpdatePage(page, 0))
             m_origins.PageWritten(elements, pageRoot(page));
           else
             fail("page " + std::to_string(page + 1) + " is left as it was");
         }},
        {"replace",
         [this](int32_t page, VylNode&) {
           if (!m_service->ReplacePage(page)) fail("page " + std::to_string(page + 1) + " is left as it was");
         }},
    };
    if (const auto found = pageSteps.find(name); found != pageSteps.end()) {
      for (int32_t page = 0; page < m_pages; ++page)
        if (only < 0 || only == page) onPage(page, found->second);
      return true;
    }
    if (name == "tree") {
      onDocument([](VylNode& root) { print(root, 0); });
      return true;
    }
    if (name == "doc") {
      onDocument([this](VylNode& root) {
        m_origins.Assemble(root);
        if (!m_service->UpdateDocument(true)) fail("the document's structure is incomplete");
      });
      return true;
    }
    return false;
  }

  void Save(const char* path) { headless::saveDocument(m_document, path); }
  bool Failed() const { return m_failed; }

 private:
  void fail(const std::string& what) {
    char reason[256] = "";
    const int32_t code = QuorUtils::GetQuorvelErrorCode(reason);
    std::fprintf(stderr, "%s (status %u)%s%s\n", what.c_str(), m_service->Status(), code != 0 ? ": " : "",
                 reason);
    QuorUtils::ClearQuorvelError();
    m_failed = true;
  }

  ObxObj pageRoot(int32_t page) const {
    ObxObj root, element = HostObjNewNull();
    if (!HostStructTreeGetRoot(m_document, &root)) return element;
    for (const uint32_t revision : {uint32_t{0}, kNewStructureRevision}) {
      const std::string label = PageRootLabel(page, revision);
      if (HostStructTreeRootFindByID(root, label.data(), static_cast<int32_t>(label.size()), &element)) break;
    }
    return element;
  }

  void onPage(int32_t page, const std::function<void(int32_t, VylNode&)>& step) {
    zqPageSession& windows = m_session->m_page;
    windows.AcquireWindow(page, "");
    bool complex = false;
    QuorUtils::ClearQuorvelError();
    if (VylNode* const root = m_service->LoadPage(page, &makeNode, nullptr, complex, false))
      step(page, *root);
    else
      fail("page " + std::to_string(page + 1) + " is refused");
    m_service->ReleasePage(page);
    windows.ReleaseWindow(page);
  }

  void onDocument(const std::function<void(VylNode&)>& step) {
    zqPageSession& windows = m_session->m_page;
    windows.AcquireWindow(m_pages, "");
    QuorUtils::ClearQuorvelError();
    if (VylNode* const root = m_service->LoadDocument(&makeNode, nullptr))
      step(*root);
    else if (m_service->Status() != 0)
      fail("the document's structure is refused");
    m_service->ReleasePage(m_pages);
    windows.ReleaseWindow(m_pages);
  }

  const HostDoc m_document;
  uint32_t m_id = 0;
  zqSessionData* m_session = nullptr;
  std::unique_ptr<VylKvlSrv> m_service;
  int32_t m_pages = 0;
  Origins m_origins;
  bool m_failed = false;
};

}  // namespace

int main(int count, char** arguments) {
  if (count < 4) {
    std::fprintf(stderr, "usage: bridge_steps IN.pdf OUT.pdf STEP...\n");
    return 2;
  }
  headless::installTables();
  try {
    VylQXAtomsInit();
    Steps steps(arguments[1]);
    for (int i = 3; i < count; ++i) {
      if (!steps.Run(arguments[i])) {
        std::fprintf(stderr, "no such step: %s\n", arguments[i]);
        return 2;
      }
    }
    if (std::strcmp(arguments[2], "-") != 0) steps.Save(arguments[2]);
    return steps.Failed() ? 1 : 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
    return 2;
  }
}
