#pragma once
#include <memory>

#include "bridge/kvl_server.h"
#include "host/object_read.h"
#include "model/page_element.h"
#include "run/session.h"
#include "tests/bridge/tagged_pdf.h"

/// A run over a tagged document, with nodes that hold nothing but what the bridge puts into them.
class BridgeRun : public TaggedPdf {
 public:
  explicit BridgeRun(const std::vector<std::pair<int, std::string>>& others = {})
      : TaggedPdf(others), session(zqSession::NewSession(m_id, m_previous)) {
    service = std::make_unique<VylKvlSrv>(session, doc, false, nullptr);
  }
  ~BridgeRun() {
    service.reset();
    zqSession::FreeSession(m_id, 0);
  }

  static VylNode* MakeNode(VylCntType type, void*, HostAtom tag, uint32_t, int32_t, int32_t, void* refused) {
    if (refused != nullptr && *static_cast<VylCntType*>(refused) == type) return nullptr;
    auto* const node = new VylNode;
    node->m_storedRole = tag;
    return node;
  }

  /// Loads the page, after letting go of the one before.
  VylNode* Load(int32_t page, bool skipComplex = false, VylCntType* refused = nullptr) {
    Window(page);
    return service->LoadPage(page, &MakeNode, refused, complex, skipComplex);
  }
  VylNode* LoadDocument() {
    Window(HostDocGetPageCount(doc));
    return service->LoadDocument(&MakeNode, nullptr);
  }
  std::string Loaded(int32_t page) { return Text(Load(page)); }

  /// The tree in one line: P("begins") is an element with text, (Span) a container of marked content, @7 an
  /// object, #0 a reference to marked content.
  static std::string Text(const VylNode* node) {
    if (node == nullptr) return "refused";
    std::string text;
    if (node->m_contentKind == VylCntText) {
      const VylPDEObj& run = *node->m_element;
      const int32_t size = HostTextElemGetText(run.m_element, kHostByRun, run.m_first, nullptr);
      std::string codes(static_cast<std::size_t>(size) + 1, '\0');
      HostTextElemGetText(run.m_element, kHostByRun, run.m_first, codes.data());
      text = '"' + std::string(codes.c_str()) + '"';
    } else if (node->m_nodeKind == VylNodeObjRef) {
      text = "@" + std::to_string(HostObjGetID(node->m_object));
    } else if (node->m_contentKind == VylCntMCRef) {
      text = "#" + std::to_string(PDSMCRGetMCID(node->m_object));
    } else {
      text = hostAtomText(node->GetLabel(false));
      if (node->m_nodeKind == VylNodeInline) text = "<" + text + ">";
    }
    std::string kids;
    for (const auto* kid = node->m_kids.Head(); kid != nullptr; kid = kid->Next())
      kids += (kids.empty() ? "" : " ") + Text(static_cast<const VylNode*>(kid));
    return kids.empty() ? text : text + "(" + kids + ")";
  }

 private:
  uint32_t m_id = 0, m_previous = 0;

  void Window(int32_t page) {
    if (const zqPageWindow* const held = session->m_page.GetFirstPageWindow()) {
      const int32_t old = held->m_pageIndex;
      service->ReleasePage(old);
      session->m_page.ReleaseWindow(old);
    }
    session->m_page.AcquireWindow(page, "");
  }

 public:
  zqSessionData* const session;
  std::unique_ptr<VylKvlSrv> service;
  bool complex = false;
};
