#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "headless/calls.h"
#include "headless/files.h"
#include "headless/viewer/viewer.h"

// Panels and the views in them. Nothing is drawn: a report that a panel shows is told to the user.

namespace headless {

namespace {

std::map<HostAtom, const HostPanelHandler*>& handlers() {
  static std::map<HostAtom, const HostPanelHandler*> all;
  return all;
}
std::set<HostView>& living() {
  static std::set<HostView> all;
  return all;
}

struct IdleCall {
  HostCallback procedure;
  void* data;
};
std::vector<IdleCall> idleCalls;

HostViewRec& of(HostView view) {
  if (view == nullptr) raise(kErrorArgument, "no view");
  return *view;
}

void registerPanel(const HostPanelHandler* handler) {
  if (handler == nullptr) raise(kErrorArgument, "no panel handler");
  handlers()[handler->name] = handler;
}

HostPanelView findPanel(HostViewDoc view, HostAtom name) {
  if (view == nullptr) return nullptr;
  for (auto& panel : view->panels)
    if (panel.handler->name == name) return &panel;
  return nullptr;
}

void showPanel(HostViewDoc view, HostAtom name) {
  if (view == nullptr) return;
  HostPanelView panel = findPanel(view, name);
  if (panel == nullptr) {
    const auto found = handlers().find(name);
    if (found == handlers().end()) raise(kErrorArgument, "no panel has that name");
    const HostPanelHandler* const handler = found->second;
    if (handler->canShowForDoc != nullptr && !callBack<HostBool>("a panel", handler->canShowForDoc, view))
      return;
    panel = &view->panels.emplace_back();
    panel->view = view;
    panel->handler = handler;
    callBack<void>("a panel", handler->panelCreated, panel);
    panel->content = callBack<HostView>("a panel", handler->createCustomView, panel, HostView{&panel->frame});
  }
  panel->visible = true;
}

void hidePanel(HostViewDoc view, HostAtom name) {
  if (const HostPanelView panel = findPanel(view, name)) panel->visible = false;
}
HostBool isPanelVisible(HostViewDoc view, HostAtom name) {
  const HostPanelView panel = findPanel(view, name);
  return panel != nullptr && panel->visible;
}
void setClientData(HostPanelView panel, void* data) {
  if (panel != nullptr) panel->data = data;
}
void* clientData(HostPanelView panel) { return panel != nullptr ? panel->data : nullptr; }
HostViewDoc panelDocument(HostPanelView panel) { return panel != nullptr ? panel->view : nullptr; }

// Views.

void registerCallback(HostView view, std::int32_t event, HostCallback procedure, void* data) {
  if (event == kHostViewDestroyed) of(view).whenDestroyed.push_back({procedure, data});
}
void unregisterCallback(HostView view, std::int32_t event, HostCallback procedure, void* data) {
  if (event != kHostViewDestroyed || living().count(view) == 0) return;
  auto& all = view->whenDestroyed;
  const auto found = std::find_if(all.begin(), all.end(), [&](const HostViewRec::Callback& one) {
    return one.procedure == procedure && one.data == data;
  });
  if (found != all.end()) all.erase(found);
}

/// Sends an HTML view somewhere. Only what lies on this machine is a report.
void goTo(HostView view, const char* location) {
  of(view).location = location != nullptr ? location : "";
  std::error_code none;
  if (!std::filesystem::is_regular_file(view->location, none))
    raise(kErrorArgument, "no report at " + view->location);
  user().report(view->location);
}
void goToFile(HostView view, HostFileSys, HostPath path) {
  goTo(view, path != nullptr ? path->text.c_str() : "");
}
void goToStream(HostView view, HostStream) { of(view).location.clear(); }
void setLinkProc(HostView view, HostLinkProc procedure, void* data, HostBool) {
  of(view).follow = procedure;
  view->followData = data;
}
HostView newHtmlView(HostView parent, void*) {
  auto view = std::make_unique<HostViewRec>();
  view->parent = parent;
  living().insert(view.get());
  return view.release();
}

const HostHTMLViewProcs* htmlProcs() {
  static const HostHTMLViewProcs procs = {guarded<setLinkProc>, guarded<goTo>, guarded<goToFile>,
                                          guarded<goToStream>, guarded<newHtmlView>};
  return &procs;
}

void noRect(HostView, HostDeviceRect* out) {
  if (out != nullptr) *out = {};
}
void nothing(HostView) {}
HostBool no(HostView) { return 0; }
void show(HostView view, HostBool on) { of(view).visible = on != 0; }
HostBool isSetVisible(HostView view) { return of(view).visible; }
HostBool isVisible(HostView view) {
  return of(view).visible && (view->parent == nullptr || view->parent->visible);
}
void enable(HostView view, HostBool on) { of(view).enabled = on != 0; }
HostBool isSetEnabled(HostView view) { return of(view).enabled; }
HostBool isEnabled(HostView view) {
  return of(view).enabled && (view->parent == nullptr || view->parent->enabled);
}
void select(HostView view, HostBool on) { of(view).selected = on != 0; }
HostBool isSelected(HostView view) { return of(view).selected; }
HostView parentOf(HostView view) { return of(view).parent; }
void reparent(HostView view, HostView parent, const HostDeviceRect*) { of(view).parent = parent; }
void getText(HostView view, HostText out) {
  if (out != nullptr) out->set(std::u16string(of(view).text));
}
void setText(HostView view, HostText text) {
  of(view).text = text != nullptr ? text->units : std::u16string();
}

const HostBaseViewProcs* baseProcs() {
  static const HostBaseViewProcs procs = {
      [](HostView, const HostDeviceRect*) {},
      noRect,
      noRect,
      guarded<show>,
      guarded<isSetVisible>,
      guarded<isVisible>,
      guarded<enable>,
      guarded<isEnabled>,
      guarded<isSetEnabled>,
      guarded<select>,
      guarded<isSelected>,
      no,
      no,
      [](HostView, HostBool, HostBool) {},
      guarded<reparent>,
      [](HostView, std::int32_t, std::int32_t, std::int32_t, std::int32_t) {},
      [](HostView, std::int32_t, std::int32_t) {},
      guarded<parentOf>,
      no,
      nullptr,
      [](HostView, std::int32_t) {},
      noRect,
      nothing,
      no,
      no,
      [](HostView, std::int8_t) -> HostView { return nullptr; },
      [](HostView, HostView) {},
      [](HostView, HostCallback, void*) {},
      guarded<getText>,
      guarded<setText>,
  };
  return &procs;
}

const TablePart<ViewerUITable> panels(0x60000, [](auto& table) {
  table.provide(HostPanelRegisterHandler, guarded<registerPanel>)
      .provide(HostPanelViewSetClientData, setClientData)
      .provide(HostPanelViewGetClientData, clientData)
      .provide(HostPanelViewGetViewDoc, panelDocument)
      .provide(HostPanelFind, findPanel)
      .provide(HostPanelShow, guarded<showPanel>)
      .provide(HostPanelHide, hidePanel)
      .provide(HostPanelIsVisible, isPanelVisible)
      .provide(HostBaseViewGetProcs, baseProcs)
      .provide(HostHTMLViewGetProcs, htmlProcs)
      .provide(HostViewRegisterCallback, guarded<registerCallback>)
      .provide(HostViewUnregisterCallback, unregisterCallback)
      .provide(HostUIGetIconByName, [](const char*) -> void* { return nullptr; })
      .provide(HostPanelViewWillLoadReport, [](HostPanelView) {})
      .provide(HostPanelViewDidLoadReport, [](HostPanelView) {})
      .provide(HostUIOp319, [](HostViewDoc, std::int32_t) {})
      .provide(HostUIOp571, [](HostViewDoc) -> std::int32_t { return 0; })
      .provide(HostUIOp572, [](HostViewDoc, std::int32_t) {})
      .provide(HostUIOp625, [](HostViewDoc, std::int32_t, std::int32_t) {})
      .provide(HostUIRegisterIdleProc,
               [](HostCallback procedure, void* data) {
                 idleCalls.push_back({procedure, data});
               })
      .provide(HostUIGetDecimalSeparator, [] { return "."; })
      .provide(HostUIIsMirrored, []() -> HostBool { return 0; });
});

}  // namespace

void destroyView(HostView view) {
  if (living().count(view) == 0) return;
  // The last one first; each may unregister itself and others. One that stays is not called again.
  std::vector<HostViewRec::Callback> called;
  const auto next = [&] {
    return std::find_if(
        view->whenDestroyed.rbegin(), view->whenDestroyed.rend(), [&](const HostViewRec::Callback& one) {
          return std::none_of(called.begin(), called.end(), [&](const HostViewRec::Callback& before) {
            return before.procedure == one.procedure && before.data == one.data;
          });
        });
  };
  for (auto one = next(); one != view->whenDestroyed.rend(); one = next()) {
    const HostViewRec::Callback callback = *one;
    called.push_back(callback);
    callBack<void>("a view's end", callback.procedure, kHostViewDestroyed, view, callback.data);
  }
  living().erase(view);
  delete view;
}

bool follow(HostView view, const std::string& link) {
  if (view == nullptr || view->follow == nullptr) return false;
  std::string target = link;
  const auto colon = link.find(':');
  if (colon == std::string::npos || link.find_first_of("/#?") < colon) {
    const std::string shown = fileUrl(view->location);
    target =
        link.empty() || link.front() == '#' ? shown + link : shown.substr(0, shown.rfind('/') + 1) + link;
  }
  return callBack<HostBool>("a link", reinterpret_cast<HostCallback>(view->follow), target.c_str(),
                            view->followData);
}

void runIdleCalls() {
  while (!idleCalls.empty()) {
    const auto calls = std::exchange(idleCalls, {});
    for (const IdleCall& call : calls) callBack<void>("an idle procedure", call.procedure, call.data);
  }
}

void forgetPanels() {
  handlers().clear();
  idleCalls.clear();
}

}  // namespace headless
