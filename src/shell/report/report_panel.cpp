/*
 * Offers the host a report panel and loads HTML reports into it. Showing a report enters the
 * active document in sDocSet, from which CanShowForDoc answers, and has the host show the panel.
 * For a new panel view the host calls CreateCustomView, which puts the panel into sPanels, the
 * owner of every panel. GetPanelForActiveDoc finds it there, and UpdateHTMLView loads the report.
 * A panel ends with its HTML view or when Destroy empties the list. Initialize has to run before a
 * report can be shown.
 */
#include "shell/report/report_panel.h"

#include <list>
#include <memory>
#include <set>

#include "shell/report/highlight.h"
#include "shell/report/panel_view.h"

namespace {

using Panel = CAccLogViewerPanel;

HostAtom sPanelName = kHostNoAtom;
std::unique_ptr<HostPanelHandler> sLogPanelHandler;  ///< The host reads it while the plug-in is loaded.
constexpr HostMenu sOptionsMenu = nullptr;           ///< The panel has no options.
std::set<HostViewDoc> sDocSet;                       ///< Those for which a report was shown.
std::list<std::unique_ptr<Panel>> sPanels;

HostBool CanShowForDoc(HostViewDoc document) { return sDocSet.count(document) != 0; }
std::int32_t GetDefaultLocation() { return 1; }
std::int32_t GetDefaultState(std::int32_t) { return 0; }
void IgnoreEvent(HostPanelView) {}
void StateChanged(HostPanelView, std::int32_t, std::int32_t) {}
HostMenu GetMenu(HostPanelView, HostBool) { return HostViewerOp79(sOptionsMenu); }

}  // namespace

void AccLogViewerAlert(StrIDS id) {
  // The record below holds only what text() answers, so these three objects must live until the
  // alert has returned.
  const CQXText title = CQXText::ofId(strID("IDS_ACCLOGVIEWER_ALERT_TITLE")), message = CQXText::ofId(id);
  const CQXText button = CQXText::ofId(strID("IDS_ACCLOGVIEWER_ALERT_OK"));
  HostAlertRecord record{};
  record.size = sizeof record;
  record.title = title.text();
  record.icon = kHostAlertWarning;
  record.message = message.text();
  record.unknown20 = record.unknown24 = 1;
  record.button1 = button.text();
  HostAlertWithParams(&record);
}

void Panel::Initialize(HostAtom name, void* largeIcon, void* smallIcon) {
  sPanelName = name;
  HostPanelHandler& handler = *(sLogPanelHandler = std::make_unique<HostPanelHandler>());
  handler.size = sizeof handler;
  handler.version = 3;
  handler.unused8 = 2;
  handler.name = name;
  // detach leaves the text to the handler, which outlives this function; Destroy frees it, as it
  // does the tooltip.
  handler.title = CQXText::ofId(strID("IDS_ACCLOGVIEWER_PANEL_TITLE")).detach();
  handler.icon = largeIcon;
  handler.panelCreated = hostCallback<IgnoreEvent>();
  handler.panelDestroyed = hostCallback<IgnoreEvent>();
  handler.docChanged = hostCallback<IgnoreEvent>();
  handler.stateChanged = hostCallback<StateChanged>();
  handler.getMenu = hostCallback<GetMenu>();
  handler.getDefaultLocation = hostCallback<GetDefaultLocation>();
  handler.getDefaultState = hostCallback<GetDefaultState>();
  handler.createCustomView = hostCallback<CreateCustomView>();
  handler.canShowForDoc = hostCallback<CanShowForDoc>();
  handler.tooltip = CQXText::ofId(strID("IDS_ACCLOGVIEWER_PANEL_TOOLTIP")).detach();
  handler.smallIcon = smallIcon;
  HostPanelRegisterHandler(&handler);
  CAccLogViewerSelectionServer::Initialize(name);
}

void Panel::Destroy() {
  // The panels go first, while the rest still stands: their destructors unhook them from their
  // views and take their documents out of sDocSet.
  sPanels.clear();
  // The move leaves sLogPanelHandler null. A second Destroy then frees nothing twice, and
  // AccLogViewerPanelShow ignores reports from here on.
  if (const auto handler = std::move(sLogPanelHandler)) {
    for (const HostCallback one :
         {handler->panelCreated, handler->panelDestroyed, handler->docChanged, handler->stateChanged,
          handler->getMenu, handler->getDefaultLocation, handler->getDefaultState, handler->createCustomView,
          handler->canShowForDoc})
      HostCallbackDestroy(one);
    HostTextDestroy(handler->title);
    HostTextDestroy(handler->tooltip);
  }
  CAccLogViewerSelectionServer::Destroy();
  DestroyCallbackMap();
  sDocSet.clear();
}

// The life of one panel.

Panel::CAccLogViewerPanel(HostPanelView panelView, HostView parent)
    : m_panelView(panelView), m_ownDoc(HostPanelViewGetViewDoc(panelView)) {
  SetLinkDoc(m_ownDoc);
  m_html.CreateIn(parent);
  m_htmlHandle = m_html.View();
  m_html.SetHandleHTMLLink(HostProc<HandleHTMLNavigation>::call, this, false);
  // The host gets the bare address of this panel, so the destructor must unregister with the same
  // view, event, entry and address.
  HostViewRegisterCallback(m_htmlHandle, kHostViewDestroyed, hostProc<HTMLViewWillDestroy>().entry, this);
}

Panel::~CAccLogViewerPanel() {
  // An error from the host must not leave a destructor. The erase below stands outside and so
  // happens in either case; the host is then told no for this document until a report is shown for
  // it again.
  hostTry([this] {
    m_html.SetHandleHTMLLink(nullptr, nullptr, false);
    HostViewUnregisterCallback(m_htmlHandle, kHostViewDestroyed, hostProc<HTMLViewWillDestroy>().entry, this);
  });
  sDocSet.erase(m_ownDoc);
}

HostView Panel::CreateCustomView(HostPanelView panelView, HostView parent) {
  if (panelView == nullptr || parent == nullptr) return nullptr;
  // The constructor is private, which std::make_unique could not reach.
  sPanels.push_back(std::unique_ptr<Panel>(new Panel(panelView, parent)));
  HostPanelViewSetClientData(panelView, sPanels.back().get());
  return sPanels.back()->m_htmlHandle;
}

void Panel::HTMLViewWillDestroy(std::int32_t, HostView view, void* panel) {
  // Both the address and the view must match, so the end of some other view removes nothing.
  // Removal runs the destructor, and the panel must not be touched after this.
  sPanels.remove_if([&](const auto& one) { return one.get() == panel && one->m_htmlHandle == view; });
}

void Panel::ForgetDoc(HostDoc document) {
  for (const auto& panel : sPanels) {
    if (panel->m_linkDoc != document) continue;
    // With no link view left, the next page link opens its file instead of reaching for the closed
    // document. The highlight is only forgotten, not cleared, as its document is going.
    panel->SetLinkDoc(nullptr);
    panel->m_lastLink.clear();
  }
}

// Showing a report.

Panel* Panel::GetPanelForActiveDoc() {
  const HostViewDoc document = HostAppGetActiveDoc();
  if (document == nullptr) return nullptr;
  // This must come before HostPanelShow, because CanShowForDoc refuses a document that is not in
  // the set.
  sDocSet.insert(document);
  if (!HostPanelIsVisible(document, sPanelName)) HostPanelShow(document, sPanelName);
  const HostPanelView panelView = HostPanelFind(document, sPanelName);
  if (panelView == nullptr) return nullptr;
  // The panel view keeps the address of a panel that has ended with its HTML view.
  const void* const kept = HostPanelViewGetClientData(panelView);
  // The kept address is only compared, never followed, since its panel may be gone. A new panel
  // may have got the same address, so the panel view has to match too.
  for (const auto& panel : sPanels)
    if (panel.get() == kept && panel->m_panelView == panelView) return panel.get();
  return nullptr;
}

void Panel::ShowHTMLLog(const char* location) {
  const std::int32_t error = hostTry([&] {
    if (Panel* const panel = GetPanelForActiveDoc()) panel->UpdateHTMLView(location);
  });
  // The alert has its own hostTry, so an error while showing it does not reach the caller. When
  // there is no panel, nothing is shown and no alert appears.
  if (error != 0) hostTry([] { AccLogViewerAlert(strID("IDS_ACCLOGVIEWER_ALERT_HTML_OPEN_ERROR")); });
}

void Panel::UpdateHTMLView(const char* location) {
  ResetHighlight();
  HostPanelViewWillLoadReport(m_panelView);
  m_html.Show(false);
  // The error is held back until the view is visible again and the host has heard that loading is
  // over. Only then is it raised, for ShowHTMLLog to report.
  const std::int32_t error = hostTry([&] { m_html.GoToURL(location); });
  m_html.Show(true);  // with the report before, when this one cannot be read
  HostPanelViewDidLoadReport(m_panelView);
  if (error != 0) hostRaise(error);
}

void Panel::ShowPanel(bool show) {
  if (show)
    HostPanelShow(m_ownDoc, sPanelName);
  else
    HostPanelHide(m_ownDoc, sPanelName);
}

// What the rest of the shell calls.

void AccLogViewerPanelInit(HostAtom name, void* largeIcon, void* smallIcon) {
  Panel::Initialize(name, largeIcon, smallIcon);
}

void AccLogViewerPanelDestroy() { Panel::Destroy(); }

void AccLogViewerPanelShow(const char* report) {
  if (report != nullptr && sLogPanelHandler != nullptr) Panel::ShowHTMLLog(report);
}

void AccLogViewerPanelForgetDoc(HostDoc document) { Panel::ForgetDoc(document); }

// The name is tested here because the map's std::string key cannot be made from null.
HostBool AccLogViewerPanelRegisterCallback(const char* name, AccLogCallback procedure, void* data) {
  return name != nullptr && Panel::RegisterCallback(name, procedure, data);
}

HostBool AccLogViewerPanelUnregisterCallback(const char* name) {
  return name != nullptr && Panel::UnregisterCallback(name);
}
