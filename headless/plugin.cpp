/*
 * Loads plug-ins as shared objects, leads each through its handshake, and takes them down again in
 * reverse order. The constructor loads the first and loadBeside adds others; Module::start makes
 * the calls into the plug-in, and one failed step throws. The modules stay in a list, whose
 * elements never move, because loaded and the set-up data point into them.
 */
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
  // A null extension stands for the first plug-in.
  const HostExtensionRec* const one = extension != nullptr ? extension : loaded;
  return one != nullptr ? one->path.c_str() : nullptr;
}

const TablePart<UnixTable> desktop(0x40001, [](auto& table) {
  table.provide(HostPluginGetPath, pluginPath)
      .provide(HostButtonGetTitle, [](const char*, const char* title) { return title; })
      .provide(HostUnixGetParentWindow, [](HostViewDoc) -> void* { return nullptr; })
      .provide(HostUnixOp24, []() -> void* { return nullptr; });
});

}  // namespace

void* loadedModule() { return loaded != nullptr ? loaded->module : nullptr; }

Plugin::Plugin(const std::string& path) {
  if (loaded != nullptr) throw std::runtime_error("a plug-in is loaded already");
  try {
    loadBeside(path);
  } catch (...) {
    // The destructor does not run for an object whose constructor throws, so the clean-up is done
    // here.
    end();
    throw;
  }
}

void Plugin::loadBeside(const std::string& path) {
  // RTLD_NOW makes a missing symbol fail here and not at its first use; RTLD_LOCAL keeps the
  // plug-in's symbols from later libraries.
  void* const handle = ::dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (handle == nullptr) throw std::runtime_error(path + ": not a plug-in that can be loaded here");
  // One that fails half way stays in memory to the end, like the procedures that it may have registered.
  Module& module = modules_.emplace_back();
  module.extension = {path, handle};
  loaded = &modules_.front().extension;
  module.start();
}

Plugin::~Plugin() {
  // Everything that may still call into a plug-in is finished while its code is loaded. Only then
  // are the modules told to unload, and end() closes them last.
  closeAllViews();
  runIdleCalls();
  notify(kHostShutdown, nullptr);
  finishCommands();
  for (auto module = modules_.rbegin(); module != modules_.rend(); ++module)
    if (module->started) callBack<HostBool>("unloading", module->handshake.unload);
  end();
}

void Plugin::Module::start() {
  const auto demand = [&](bool answer, const char* step) {
    if (!answer) throw std::runtime_error(extension.path + ": " + step + " failed");
  };
  const auto main = reinterpret_cast<HostPluginMain>(::dlsym(extension.module, "PluginMain"));
  if (main == nullptr) throw std::runtime_error(extension.path + ": not a plug-in");

  std::uint32_t version = 0;
  HostSetupProc setUp = nullptr;
  // The plug-in gets the address of a copy, so extension.module keeps the handle that dlclose
  // needs.
  void* module = extension.module;
  HostBool answer = 0;
  intoPlugin("the entry", [&] { answer = main(kHostHandshakeVersion, &version, &setUp, &module); });
  demand(answer != 0 && version == kHostHandshakeVersion && setUp != nullptr, "the entry");

  setup = {version, &extension, findTable("Core", 0), nullptr};
  // Reset, so that the answer of the entry cannot pass for one of set-up.
  answer = 0;
  intoPlugin("set-up", [&] { answer = setUp(version, &setup); });
  demand(answer != 0 && setup.handshake != nullptr, "set-up");

  handshake.version = version;
  handshake.hostAtom = atom("Tagwright host");
  handshake.name = kHostNoAtom;
  demand(callBack<HostBool>("the handshake", setup.handshake, version, &handshake) != 0, "the handshake");
  name = atomText(handshake.name);

  // Its own tables are exported before it looks for tables to import, and both steps come before
  // initialisation.
  demand(callBack<HostBool>("the export of tables", handshake.exportTables) != 0, "the export of tables");
  demand(callBack<HostBool>("the import of tables", handshake.importTables) != 0, "the import of tables");
  demand(callBack<HostBool>("initialisation", handshake.initialize) != 0, "initialisation");
  // Only a plug-in that got this far is asked to unload; end() closes the others all the same.
  started = true;
}

void Plugin::end() {
  // What was registered may point into the modules, so it is forgotten before they are closed.
  forgetMenus();
  forgetCommands();
  forgetPanels();
  forgetStrings();
  dropTableServers();
  for (const Module& module : modules_) ::dlclose(module.extension.module);
  // Lets another Plugin be made.
  loaded = nullptr;
}

}  // namespace headless
