#include "headless/plugin.h"

#include <dlfcn.h>

#include <stdexcept>

#include "headless/calls.h"
#include "headless/viewer/viewer.h"
#include "host/tools.h"

namespace headless {

void dropTableServers();

namespace {

HostExtensionRec* loaded = nullptr;

const char* pluginPath(HostExtension extension) {
  const HostExtensionRec* const one = extension != nullptr ? extension : loaded;
  return one != nullptr ? one->path.c_str() : nullptr;
}

const TablePart<UnixTable> desktop(0x40001, [](auto& table) {
  table.provide(HostPluginGetPath, pluginPath)
      .provide(HostUnixOp14, [](const char*, const char* title) { return title; })
      .provide(HostUnixGetParentWindow, [](HostViewDoc) -> void* { return nullptr; })
      .provide(HostUnixOp24, []() -> void* { return nullptr; });
});

}  // namespace

void* loadedModule() { return loaded != nullptr ? loaded->module : nullptr; }

Plugin::Plugin(const std::string& path) {
  if (loaded != nullptr) throw std::runtime_error("a plug-in is loaded already");
  extension_.path = path;
  extension_.module = ::dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (extension_.module == nullptr)
    throw std::runtime_error(path + ": not a plug-in that can be loaded here");
  loaded = &extension_;
  try {
    start();
  } catch (...) {
    end();
    throw;
  }
}

Plugin::~Plugin() {
  closeAllViews();
  runIdleCalls();
  notify(kHostShutdown, nullptr);
  finishCommands();
  callBack<HostBool>("unloading", handshake_.unload);
  end();
}

void Plugin::start() {
  const auto demand = [&](bool answer, const char* step) {
    if (!answer) throw std::runtime_error(extension_.path + ": " + step + " failed");
  };
  const auto main = reinterpret_cast<HostPluginMain>(::dlsym(extension_.module, "PluginMain"));
  if (main == nullptr) throw std::runtime_error(extension_.path + ": not a plug-in");

  std::uint32_t version = 0;
  HostSetupProc setup = nullptr;
  void* module = extension_.module;
  HostBool answer = 0;
  intoPlugin("the entry", [&] { answer = main(kHostHandshakeVersion, &version, &setup, &module); });
  demand(answer != 0 && version == kHostHandshakeVersion && setup != nullptr, "the entry");

  setup_ = {version, &extension_, findTable("Core", 0), nullptr};
  answer = 0;
  intoPlugin("set-up", [&] { answer = setup(version, &setup_); });
  demand(answer != 0 && setup_.handshake != nullptr, "set-up");

  handshake_.version = version;
  handshake_.hostAtom = atom("Tagwright host");
  handshake_.name = kHostNoAtom;
  demand(callBack<HostBool>("the handshake", setup_.handshake, version, &handshake_) != 0, "the handshake");
  name_ = atomText(handshake_.name);

  demand(callBack<HostBool>("the export of tables", handshake_.exportTables) != 0, "the export of tables");
  demand(callBack<HostBool>("the import of tables", handshake_.importTables) != 0, "the import of tables");
  demand(callBack<HostBool>("initialisation", handshake_.initialize) != 0, "initialisation");
}

void Plugin::end() {
  forgetMenus();
  forgetCommands();
  forgetPanels();
  forgetStrings();
  dropTableServers();
  ::dlclose(extension_.module);
  loaded = nullptr;
}

}  // namespace headless
