/*
 * Runs the batch commands that plug-ins offer. A plug-in registers a handler under a name;
 * BatchSequence looks it up, starts it on first use, creates a command and asks the handler
 * whether it can run in a batch. Each run() then lends a document to the command and calls
 * prepare, work, and either worked or canceled. Registration, lookup and shutdown share one map of
 * handlers, so finishCommands() has to come before forgetCommands() if started handlers are to be
 * terminated.
 */
#include <map>
#include <stdexcept>

#include "headless/calls.h"
#include "headless/viewer/viewer.h"

// Batch commands.

/// A command with its stores, and the document it is to work on.
struct HostCommandRec {
  HostAtom name = kHostNoAtom;
  // Set by run() for the length of one document; while it is null, getProps adds nothing.
  HostDoc doc = nullptr;
  std::map<std::string, std::unique_ptr<HostCabRec>> stores;
};

namespace headless {

namespace {

struct Handler {
  // Not owned: the plug-in's record has to stay in place as long as it is registered.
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

// The command keeps the ownership. The pointer ends when the store is replaced or erased, or the
// command destroyed.
HostCab getStore(HostCommand command, const char* key, HostBool create) {
  auto& stores = of(command).stores;
  const auto found = stores.find(keyText(key));
  if (found != stores.end()) return found->second.get();
  return create != 0 ? (stores[key] = std::make_unique<HostCabRec>()).get() : nullptr;
}

// Takes over the store, so the caller must not delete it afterwards. Null for a key that holds a
// store erases that store.
void putStore(HostCommand command, const char* key, HostCab store) {
  std::unique_ptr<HostCabRec> taken(store);
  auto& place = of(command).stores[keyText(key)];
  // The command already owns this very store, so the second owner lets go; otherwise it would be
  // deleted twice.
  if (place.get() == taken.get())
    taken.release();  // handed back what it was given
  else if (taken != nullptr)
    place = std::move(taken);
  else
    command->stores.erase(key);
}

// Stores a copy, so the caller keeps its own. The copy is made before the old store is freed, so
// the command's own "Params" may be passed; null gives an empty store.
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
  // This sets ready back to false, so a handler registered again under the name is started at its
  // next use.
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

constexpr const char* kWhat = "a batch command";

/// The handler, started if this is its first use.
const HostCommandHandler& readyHandler(const std::string& name) {
  const auto found = handlers().find(atom(name));
  if (found == handlers().end()) throw std::runtime_error("no plug-in offers the batch command " + name);
  const HostCommandHandler& handler = *found->second.record;
  // Marked before the calls, so a handler that leads back here while it starts up is not started
  // twice.
  if (!std::exchange(found->second.ready, true)) {
    callBack<HostBool>(kWhat, handler.initialize);
    callBack<HostBool>(kWhat, handler.setUp);
  }
  return handler;
}

}  // namespace

BatchSequence::BatchSequence(const std::string& name, HostCab parameters)
    : handler_(readyHandler(name)), command_(newCommand(atom(name))) {
  callBack<HostBool>(kWhat, handler_.reset, command_.get());
  if (parameters != nullptr) callBack<HostBool>(kWhat, handler_.setParams, command_.get(), parameters);
  HostCabRec properties;
  // Preset to true, so a handler that says nothing about it is accepted; false or a value of
  // another type is refused below.
  properties.entries["CanBatch"] = true;
  askProperties(properties);
  const bool* const can = std::get_if<bool>(&properties.entries["CanBatch"]);
  if (can == nullptr || !*can) throw std::runtime_error("the command " + name + " cannot run in a batch");
}

BatchSequence::~BatchSequence() { callBack<void>(kWhat, handler_.slot5); }

// A cancellation sticks: later documents are turned away without a call to the handler. Work that
// returns neither done nor canceled counts as canceled if the user has canceled, and as failed
// otherwise. Work that returns done stays done even if the user canceled meanwhile.
HostCommandStatus BatchSequence::run(HostDoc doc) {
  canceled_ = canceled_ || user().canceled();
  if (canceled_) return kHostCommandCanceled;
  const HostCommand command = command_.get();
  command->doc = doc;
  callBack<std::int32_t>(kWhat, handler_.prepare, command);
  const auto status = callBack<std::int32_t>(kWhat, handler_.work, command);
  // Work that was broken off only says that it did not succeed.
  canceled_ = status == kHostCommandCanceled || (status != kHostCommandDone && user().canceled());
  callBack<std::int32_t>(kWhat, canceled_ ? handler_.canceled : handler_.worked, command);
  command->doc = nullptr;
  return canceled_                    ? kHostCommandCanceled
         : status == kHostCommandDone ? kHostCommandDone
                                      : kHostCommandFailed;
}

std::unique_ptr<HostCabRec> BatchSequence::parameters() const {
  auto store = std::make_unique<HostCabRec>();
  callBack<HostBool>(kWhat, handler_.getParams, command_.get(), store.get());
  return store;
}

void BatchSequence::askProperties(HostCabRec& store) const {
  callBack<HostBool>(kWhat, handler_.getProps, command_.get(), &store);
}

// The temporary sequence ends after run(), and its destructor then calls slot5.
HostCommandStatus runCommand(const std::string& name, HostDoc doc) { return BatchSequence(name).run(doc); }

void finishCommands() {
  // Handlers that were never started are passed over. Clearing ready makes a second call harmless
  // and lets a later use start the handler afresh.
  for (auto& [name, handler] : handlers())
    if (std::exchange(handler.ready, false)) callBack<void>("a batch command", handler.record->terminate);
}

void forgetCommands() { handlers().clear(); }

}  // namespace headless
