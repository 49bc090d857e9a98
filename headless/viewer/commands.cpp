#include <map>
#include <stdexcept>

#include "headless/calls.h"
#include "headless/viewer/viewer.h"

// Batch commands.

/// A command with its stores, and the document it is to work on.
struct HostCommandRec {
  HostAtom name = kHostNoAtom;
  HostDoc doc = nullptr;
  std::map<std::string, std::unique_ptr<HostCabRec>> stores;
};

namespace headless {

namespace {

struct Handler {
  const HostCommandHandler* record;
  bool ready = false;
};
std::map<HostAtom, Handler>& handlers() {
  static std::map<HostAtom, Handler> all;
  return all;
}

HostCommandRec& of(HostCommand command) {
  if (command == nullptr) raise(kErrorArgument, "no command");
  return *command;
}
const char* keyText(const char* key) {
  if (key == nullptr) raise(kErrorArgument, "no key");
  return key;
}

HostCommand newCommand(HostAtom name) {
  auto command = std::make_unique<HostCommandRec>();
  command->name = name;
  return command.release();
}
void destroyCommand(HostCommand command) { delete command; }

HostCab getStore(HostCommand command, const char* key, HostBool create) {
  auto& stores = of(command).stores;
  const auto found = stores.find(keyText(key));
  if (found != stores.end()) return found->second.get();
  return create != 0 ? (stores[key] = std::make_unique<HostCabRec>()).get() : nullptr;
}

void putStore(HostCommand command, const char* key, HostCab store) {
  std::unique_ptr<HostCabRec> taken(store);
  auto& place = of(command).stores[keyText(key)];
  if (place.get() == taken.get())
    taken.release();  // handed back what it was given
  else if (taken != nullptr)
    place = std::move(taken);
  else
    command->stores.erase(key);
}

void setParams(HostCommand command, HostCab params) {
  of(command).stores["Params"] = params != nullptr ? params->copy() : std::make_unique<HostCabRec>();
}

void getProps(HostCommand command, HostCab out) {
  if (out == nullptr) raise(kErrorArgument, "no property store");
  const HostDoc doc = of(command).doc;
  if (doc == nullptr) return;
  out->entries["PDDoc"] = HostCabRec::Pointer{"PDDoc", doc};
  if (const HostViewDoc view = viewOf(doc)) out->entries["QVDoc"] = HostCabRec::Pointer{"QVDoc", view};
}

void registerHandler(HostAtom name, const HostCommandHandler* handler) {
  if (handler == nullptr) raise(kErrorArgument, "no command handler");
  handlers()[name] = {handler};
}
const HostCommandHandler* findHandler(HostAtom name) {
  const auto found = handlers().find(name);
  return found != handlers().end() ? found->second.record : nullptr;
}

const TablePart<ViewerTable> commands(0x60000, [](auto& table) {
  table.provide(HostCommandNew, guarded<newCommand>)
      .provide(HostCommandDestroy, destroyCommand)
      .provide(HostCommandGetCab, guarded<getStore>)
      .provide(HostCommandPutCab, guarded<putStore>)
      .provide(HostCommandSetParams, guarded<setParams>)
      .provide(HostCommandGetProps, guarded<getProps>)
      .provide(HostCommandRegisterHandler, guarded<registerHandler>)
      .provide(HostCommandHandlerFind, findHandler);
});

}  // namespace

HostCommandStatus runCommand(const std::string& name, HostDoc doc) {
  const auto found = handlers().find(atom(name));
  if (found == handlers().end()) throw std::runtime_error("no plug-in offers the batch command " + name);
  const char* const what = "a batch command";
  const HostCommandHandler& handler = *found->second.record;
  if (!found->second.ready) {
    callBack<HostBool>(what, handler.initialize);
    callBack<HostBool>(what, handler.setUp);
    found->second.ready = true;
  }
  HostCommandRec command;
  command.name = found->first;
  command.doc = doc;
  callBack<HostBool>(what, handler.reset, HostCommand{&command});
  callBack<std::int32_t>(what, handler.prepare, HostCommand{&command});
  const auto status = callBack<std::int32_t>(what, handler.work, HostCommand{&command});
  return status == kHostCommandDone || status == kHostCommandCanceled ? static_cast<HostCommandStatus>(status)
                                                                      : kHostCommandFailed;
}

void finishCommands() {
  for (auto& [name, handler] : handlers())
    if (std::exchange(handler.ready, false)) callBack<void>("a batch command", handler.record->terminate);
}

void forgetCommands() { handlers().clear(); }

}  // namespace headless
