/*
 * Shows a rectangle on a page by making it the document's selection. Initialize has to come first,
 * since it sets the name under which SetHighlight hands a record over, and registers the callbacks
 * that work on it. A record holds its page view, page and rectangle; the device coordinates are
 * worked out anew at each use, because scrolling moves them. LosingSelection ends the record's
 * life.
 */
#include "shell/report/highlight.h"

#include <memory>
#include <string>

namespace {

using Selection = CAccLogViewerSelectionServer;

constexpr std::int32_t kScrollMargin = 10;  // pixels

HostAtom sServerName = kHostNoAtom;
std::unique_ptr<HostSelectionServer>
    sQVDocSelectionServer;  ///< The host reads it while the plug-in is loaded.

// The constructor uses the document and the page view without a check of its own, so SetHighlight
// asks this first.
bool CanHighlightInDoc(HostViewDoc view) {
  if (view == nullptr || HostViewDocGetDoc(view) == nullptr) return false;
  const HostPageView pages = HostViewDocGetPageView(view);
  return pages != nullptr && !HostPageViewForbidsHighlight(pages);
}

}  // namespace

void Selection::Initialize(HostAtom panelName) {
  sServerName = HostAtomFromString((std::string(HostAtomGetString(panelName)) + "SelectionServer").c_str());
  HostSelectionServer& server = *(sQVDocSelectionServer = std::make_unique<HostSelectionServer>());
  server.size = sizeof server;
  server.getType = hostCallback<GetType>();
  server.getting = hostCallback<GettingSelection>();
  server.losing = hostCallback<LosingSelection>();
  server.highlight = hostCallback<HighlightSelection>();
  HostSelectionServerRegister(&server);
}

void Selection::Destroy() {
  // Moving the pointer out leaves the static empty, so a second call does nothing; the structure
  // itself is freed on return, after its callbacks.
  const auto server = std::move(sQVDocSelectionServer);
  if (server == nullptr) return;
  for (const HostCallback one : {server->getType, server->getting, server->losing, server->highlight})
    HostCallbackDestroy(one);
}

Selection::CAccLogViewerSelectionServer(HostViewDoc view, std::int32_t page, const HostRect& rect)
    : m_pageView(HostViewDocGetPageView(view)), m_rect(rect) {
  HostPageViewShowPage(m_pageView, page);
  m_page = CSmartPDPage(HostDocAcquirePage(HostViewDocGetDoc(view), page));
}

bool Selection::SetHighlight(HostViewDoc view, std::int32_t page, const HostRect& rect) {
  bool set = false;
  hostTry([&] {
    if (page < 0 || !CanHighlightInDoc(view)) return;
    std::unique_ptr<Selection> record(new Selection(view, page, rect));
    HostViewDocSetSelection(view, sServerName, record.get(), 1);  // an error means that it was not taken
    // Ownership passes only once the host has returned without an error; until then the unique_ptr
    // holds the record, and set stays false.
    set = record.release() != nullptr;
  });
  return set;
}

void Selection::ClearHighlight(HostViewDoc view) {
  hostTry([&] {
    if (CanHighlightInDoc(view)) HostViewDocClearSelection(view, 1);
  });
}

bool Selection::IsShown() const {
  return m_page.page != nullptr && HostPageViewHasOnScreen(m_pageView, HostPageGetNumber(m_page.page));
}

HostDeviceRect Selection::OnScreen() const {
  HostDeviceRect device{};
  HostPageViewRectToDevice(m_pageView, &m_rect, &device);
  return device;
}

/// A view may show several pages; it draws on the one that it is told.
template <class Draw>
void Selection::OnItsPage(Draw draw) const {
  if (!IsShown()) return;
  // The previous page is put back even when draw fails, because hostTry keeps the error from
  // skipping the last line.
  const std::int32_t before = HostPageViewSetDrawnPage(m_pageView, HostPageGetNumber(m_page.page));
  hostTry([&] { draw(OnScreen()); });
  HostPageViewSetDrawnPage(m_pageView, before);
}

HostAtom Selection::GetType() { return sServerName; }

void Selection::GettingSelection(HostViewDoc view, void* record, HostBool highlight) {
  const auto* const self = static_cast<const Selection*>(record);
  if (self == nullptr || !highlight || HostViewDocGetPageView(view) != self->m_pageView || !self->IsShown())
    return;
  // These coordinates serve the scroll only: it can move the rectangle, so HighlightSelection
  // works them out again.
  const HostDeviceRect device = self->OnScreen();
  HostPageViewScrollToRect(self->m_pageView, &device, 1, 1, kScrollMargin);
  HighlightSelection(view, record);
}

void Selection::HighlightSelection(HostViewDoc, void* record) {
  if (const auto* const self = static_cast<const Selection*>(record))
    self->OnItsPage(
        [&](const HostDeviceRect& device) { HostPageViewInvertRect(self->m_pageView, &device, 1); });
}

void Selection::LosingSelection(HostViewDoc, void* record, HostBool highlight) {
  // The record is taken over first, so that it is deleted on return even when highlight is 0 and
  // nothing has to be repainted.
  const std::unique_ptr<const Selection> self(static_cast<const Selection*>(record));
  if (self != nullptr && highlight)
    self->OnItsPage(
        [&](const HostDeviceRect& device) { HostPageViewInvalidateRect(self->m_pageView, &device); });
}
