#include <cstdio>
#include <cstring>
#include <exception>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "bridge/kvl_server.h"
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
        node->SetOptionalContent(HostModelOp427(properties), true);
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
  for (int32_t i = 0; i < node.m_attributes.GetCount(); ++i) {
    const HostAtom owner = *node.m_attributes.Key(i);
    std::printf(" %s", owner == kHostNoAtom ? "with texts" : hostAtomText(owner));
  }
  std::printf("\n");
  for (const auto* kid = node.m_kids.Head(); kid != nullptr; kid = kid->Next())
    print(static_cast<const VylNode&>(*kid), depth + 1);
}

/// What was not written with a page goes, and the pages' structure follows one after the other.
void keepPageRoots(VylNode& root) {
  for (auto *kid = static_cast<VylNode*>(root.m_kids.Head()), *next = kid; kid != nullptr; kid = next) {
    next = static_cast<VylNode*>(kid->Next());
    if (kid->GetLabel(false) == SL_Atoms::PageRoot_K)
      root.MergeKid(kid);
    else
      delete kid;
  }
}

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
         [this](int32_t page, VylNode&) {
           if (!m_service->UpdatePage(page, 0)) fail("page " + std::to_string(page + 1) + " is left as it was");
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
        keepPageRoots(root);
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
