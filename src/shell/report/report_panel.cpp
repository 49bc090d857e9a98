#include "shell/report/report_panel.h"

#include <map>
#include <memory>
#include <set>
#include <string>

#include "host/frame.h"
#include "host/viewer_ui.h"
#include "shell/support/host_text.h"

namespace {

struct LinkCallback {
  AccLogCallback procedure;
  void* data;
};

std::unique_ptr<HostPanelHandler> handler;  ///< The host reads it as long as the plug-in is loaded.
std::set<HostViewDoc> documents;            ///< Those for which a report was shown.
std::map<std::string, LinkCallback> linkCallbacks;

/// The panel's only part is the host's own view for HTML; the panel keeps it as its data.
HostView CreateCustomView(HostPanelView panel, HostView parent) {
  if (panel == nullptr || parent == nullptr) return nullptr;
  const HostView view = HostHTMLViewGetProcs()->create(parent, nullptr);
  HostPanelViewSetClientData(panel, view);
  return view;
}
void PanelDestroyed(HostPanelView panel) { documents.erase(HostPanelViewGetViewDoc(panel)); }
HostBool CanShowForDoc(HostViewDoc document) { return documents.count(document) != 0; }
std::int32_t GetDefaultLocation() { return 1; }
std::int32_t GetDefaultState(std::int32_t) { return 0; }
void nothing(HostPanelView) {}
void StateChanged(HostPanelView, std::int32_t, std::int32_t) {}
HostMenu GetMenu(HostPanelView, HostBool) { return HostViewerOp79(nullptr); }

template <auto Procedure>
HostCallback callback() {
  return HostCallbackCreate(hostProc<Procedure>(), hostExtension);
}

void showUnreadable() {
  CQXText title, message, button;
  title.set(strID("IDS_ACCLOGVIEWER_ALERT_TITLE"));
  message.set(strID("IDS_ACCLOGVIEWER_ALERT_HTML_OPEN_ERROR"));
  button.set(strID("IDS_ACCLOGVIEWER_ALERT_OK"));
  HostAlertRecord record{};
  record.size = sizeof record;
  record.title = title.text();
  record.icon = kHostAlertWarning;
  record.message = message.text();
  record.unused20 = record.unused24 = 1;
  record.button1 = button.text();
  HostAlertWithParams(&record);
}

}  // namespace

void AccLogViewerPanelInit(HostAtom name, void* largeIcon, void* smallIcon) {
  CQXText title, tooltip;
  title.set(strID("IDS_ACCLOGVIEWER_PANEL_TITLE"));
  tooltip.set(strID("IDS_ACCLOGVIEWER_PANEL_TOOLTIP"));
  handler = std::make_unique<HostPanelHandler>();
  handler->size = sizeof *handler;
  handler->version = 3;
  handler->unused8 = 2;
  handler->name = name;
  handler->title = title.detach();
  handler->icon = largeIcon;
  handler->panelCreated = callback<nothing>();
  handler->panelDestroyed = callback<PanelDestroyed>();
  handler->docChanged = callback<nothing>();
  handler->stateChanged = callback<StateChanged>();
  handler->getMenu = callback<GetMenu>();
  handler->getDefaultLocation = callback<GetDefaultLocation>();
  handler->getDefaultState = callback<GetDefaultState>();
  handler->createCustomView = callback<CreateCustomView>();
  handler->canShowForDoc = callback<CanShowForDoc>();
  handler->tooltip = tooltip.detach();
  handler->smallIcon = smallIcon;
  HostPanelRegisterHandler(handler.get());
}

void AccLogViewerPanelDestroy() {
  if (handler != nullptr) {
    for (const HostCallback one :
         {handler->panelCreated, handler->panelDestroyed, handler->docChanged, handler->stateChanged,
          handler->getMenu, handler->getDefaultLocation, handler->getDefaultState, handler->createCustomView,
          handler->canShowForDoc})
      HostCallbackDestroy(one);
    HostTextDestroy(handler->title);
    HostTextDestroy(handler->tooltip);
    handler.reset();
  }
  linkCallbacks.clear();
  documents.clear();
}

void AccLogViewerPanelShow(const char* report) {
  if (report == nullptr || handler == nullptr) return;
  const std::int32_t error = hostTry([&] {
    const HostViewDoc document = HostAppGetActiveDoc();
    if (document == nullptr) return;
    documents.insert(document);
    if (!HostPanelIsVisible(document, handler->name)) HostPanelShow(document, handler->name);
    const HostPanelView panel = HostPanelFind(document, handler->name);
    const HostView view =
        panel != nullptr ? static_cast<HostView>(HostPanelViewGetClientData(panel)) : nullptr;
    if (view == nullptr) return;
    HostUIOp85(panel);
    HostBaseViewGetProcs()->show(view, 0);
    HostHTMLViewGetProcs()->goTo(view, report);
    HostBaseViewGetProcs()->show(view, 1);
    HostUIOp86(panel);
  });
  if (error != 0) hostTry(showUnreadable);
}

HostBool AccLogViewerPanelRegisterCallback(const char* name, AccLogCallback procedure, void* data) {
  if (name == nullptr || procedure == nullptr) return 0;
  linkCallbacks[name] = {procedure, data};
  return 1;
}
HostBool AccLogViewerPanelUnregisterCallback(const char* name) {
  return name != nullptr && linkCallbacks.erase(name) != 0;
}
