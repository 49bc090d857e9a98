#include <algorithm>

#include "headless/calls.h"
#include "headless/viewer/viewer.h"
#include "host/doc_model.h"

// Menus, notifications, and the state of the application that commands ask for.

namespace headless {

namespace {

struct Registration {
  std::int32_t event;
  HostExtension extension;
  HostCallback procedure;
  void* data;
  bool operator==(const Registration&) const = default;
};

struct Application {
  Application() {
    editor.name = "VSEditor";
    editor.execute = reinterpret_cast<HostCallback>(+[](void* count) { ++*static_cast<int*>(count); });
    editor.executeData = &editorOpenings;
    editor.menu = &menubar.menus.back();
  }
  HostMenuItemRec editor;
  int editorOpenings = 0;
  HostMenubarRec menubar{{{"Accessibility", {}}, {"Tools", {&editor}}}};
  std::vector<Registration> registrations;
  void* state = nullptr;  ///< The word of HostAppSetState.
};
Application& application() {
  static Application one;
  return one;
}

HostMenuItemRec& of(HostMenuItem item) {
  if (item == nullptr) raise(kErrorArgument, "no menu item");
  return *item;
}
HostMenuRec& of(HostMenu menu) {
  if (menu == nullptr) raise(kErrorArgument, "no menu");
  return *menu;
}

HostMenubar menubar() { return &application().menubar; }

HostMenu findMenu(HostMenubar bar, const char* name) {
  if (bar == nullptr || name == nullptr) return nullptr;
  for (auto& menu : bar->menus)
    if (menu.name == name) return &menu;
  return nullptr;
}

HostMenuItem findItem(HostMenubar bar, const char* name) {
  if (bar == nullptr || name == nullptr) return nullptr;
  for (auto& menu : bar->menus)
    for (const HostMenuItem item : menu.items)
      if (item->name == name) {
        ++item->references;
        return item;
      }
  return nullptr;
}

std::int32_t itemIndex(HostMenu menu, HostMenuItem item) {
  const auto& items = of(menu).items;
  const auto found = std::find(items.begin(), items.end(), item);
  return found == items.end() ? -1 : static_cast<std::int32_t>(found - items.begin());
}

void addItem(HostMenu menu, HostMenuItem item, std::int32_t position) {
  auto& items = of(menu).items;
  if (of(item).menu != nullptr) raise(kErrorArgument, "the menu item is in a menu already");
  const auto at = std::clamp<std::int64_t>(position, 0, static_cast<std::int64_t>(items.size()));
  items.insert(items.begin() + at, item);
  item->menu = menu;
  ++item->references;
}

HostMenuItem newItem(const char* title, const char* name, HostMenu, HostBool, char, std::int16_t, void*,
                     HostExtension) {
  auto item = std::make_unique<HostMenuItemRec>();
  item->title = title != nullptr ? title : "";
  item->name = name != nullptr ? name : "";
  return item.release();
}

void releaseItem(HostMenuItem item) {
  if (item != nullptr && --item->references == 0) delete item;
}

void setExecute(HostMenuItem item, HostCallback procedure, void* data) {
  of(item).execute = procedure;
  item->executeData = data;
}
void setEnabled(HostMenuItem item, HostCallback procedure, const char* data) {
  of(item).enabled = procedure;
  item->enabledData = data;
}
void setShown(HostMenuItem item, HostCallback procedure, const char* data) {
  of(item).shown = procedure;
  item->shownData = data;
}
HostBool isMarked(HostMenuItem) { return 0; }
void execute(HostMenuItem item) { choose(item); }
HostMenu menuOf(HostMenuItem item) { return of(item).menu; }
void releaseMenu(HostMenu) {}
HostMenu noMenu(HostMenu) { return nullptr; }

void registerNotification(std::int32_t event, HostExtension extension, HostCallback procedure, void* data) {
  application().registrations.push_back({event, extension, procedure, data});
}
void unregisterNotification(std::int32_t event, HostExtension extension, HostCallback procedure, void* data) {
  auto& all = application().registrations;
  const auto found = std::find(all.begin(), all.end(), Registration{event, extension, procedure, data});
  if (found != all.end()) all.erase(found);
}

void* valueOfNumber(std::int32_t number) {
  return reinterpret_cast<void*>(static_cast<std::intptr_t>(number));
}
void setState(void* value) { application().state = value; }
void* state() { return application().state; }

const TablePart<ViewerTable> menus(0x60000, [](auto& table) {
  table.provide(HostAppGetMenubar, menubar)
      .provide(HostMenubarFindMenu, findMenu)
      .provide(HostMenubarFindItem, findItem)
      .provide(HostViewerOp79, noMenu)
      .provide(HostMenuRelease, releaseMenu)
      .provide(HostMenuGetItemIndex, guarded<itemIndex>)
      .provide(HostMenuAddItem, guarded<addItem>)
      .provide(HostMenuItemNew, guarded<newItem>)
      .provide(HostMenuItemRelease, releaseItem)
      .provide(HostMenuItemSetExecuteProc, guarded<setExecute>)
      .provide(HostMenuItemSetEnabledProc, guarded<setEnabled>)
      .provide(HostMenuItemSetProperty, guarded<setShown>)
      .provide(HostMenuItemIsMarked, isMarked)
      .provide(HostMenuItemExecute, execute)
      .provide(HostMenuItemGetParentMenu, guarded<menuOf>)
      .provide(HostNotificationRegister, guarded<registerNotification>)
      .provide(HostNotificationUnregister, guarded<unregisterNotification>)
      .provide(HostAppFindState, valueOfNumber)
      .provide(HostAppSetState, setState)
      .provide(HostAppGetState, state);
});

}  // namespace

HostMenuItem menuItem(const std::string& name) {
  for (auto& menu : application().menubar.menus)
    for (const HostMenuItem item : menu.items)
      if (item->name == name) return item;
  return nullptr;
}

int editorOpenings() { return application().editorOpenings; }

bool isShown(HostMenuItem item) {
  return item->shown == nullptr ||
         callBack<HostBool>("the menu's question", item->shown, item->shownData) != 0;
}
bool isEnabled(HostMenuItem item) {
  return item->enabled == nullptr ||
         callBack<HostBool>("the menu's question", item->enabled, item->enabledData) != 0;
}

bool choose(HostMenuItem item) {
  if (item == nullptr || item->execute == nullptr || !isEnabled(item)) return false;
  const auto procedure = reinterpret_cast<void (*)(void*)>(item->execute);
  return intoPlugin("the menu command", [&, data = item->executeData] { procedure(data); });
}

void notify(HostNotification event, void* first, void* second) {
  // A procedure may register and unregister others, or itself.
  const auto all = application().registrations;
  for (const Registration& one : all) {
    const auto& now = application().registrations;
    if (one.event == event && std::find(now.begin(), now.end(), one) != now.end())
      callBack<void>("a notification", one.procedure, first, second, one.data);
  }
}

void forgetMenus() {
  for (auto& menu : application().menubar.menus) {
    std::erase_if(menu.items, [](HostMenuItem item) {
      if (item == &application().editor) return false;
      item->menu = nullptr;
      releaseItem(item);
      return true;
    });
  }
  application().registrations.clear();
}

}  // namespace headless
