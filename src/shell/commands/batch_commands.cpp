/*
 * Registers three commands with the host and runs each as a job on the document that the host puts
 * into the command's properties. Handler makes one record of procedures for each BatchCommand:
 * set-up, properties and work are its own, the rest are shared. Parameters travel as stores of
 * keys and values, measured against a default store that has no entries. The default and common
 * stores are shared by the commands, made on first need and given up in BatchCmdTerminate, after
 * which they can be made again.
 */
#include "shell/commands/batch_commands.h"

#include <memory>

#include "shell/commands/job.h"
#include "shell/commands/view_pause.h"
#include "shell/shell_atoms.h"
#include "shell/support/host_text.h"

namespace {

// Destroys a store when its owner goes. The call is under hostTry because a host error must not
// leave a destructor.
struct DestroyStore {
  void operator()(HostCab store) const {
    hostTry([&] { HostCabDestroy(store); });
  }
};
using Store = std::unique_ptr<HostCabRec, DestroyStore>;

constexpr const char* kParams = "Params";
constexpr const char* kParamsDesc = "ParamsDesc";

// Shared by the three commands. Plain handles: at the end of the process there may be no host to give them
// to.
HostCab defaultParams = nullptr;
HostCab commonProps = nullptr;

/// The host may end one command, and with it the store, while another is still in use.
HostCab Defaults() {
  static constexpr HostCabEntry kNone[] = {{}};
  // The table holds nothing but its end mark, so the store is empty: the commands have no
  // parameters.
  if (defaultParams == nullptr) defaultParams = HostCabFromTable(kNone);
  return defaultParams;
}

HostBool BatchCmdInitialize() {
  Defaults();
  return 1;
}

void BatchCmdTerminate() {
  // The shared pointers are cleared before the stores are destroyed, so a second call finds null,
  // and Defaults or BatchCmdAddCommonProps builds a new store when one is needed again.
  const Store params(std::exchange(defaultParams, nullptr)), props(std::exchange(commonProps, nullptr));
}

HostBool BatchCmdSetUp(HostAtom name) {
  if (HostCommandHandlerFind(name) == nullptr) HostCommandDestroy(HostCommandNew(name));
  return 1;
}

HostBool BatchCmdReset(HostCommand command) {
  // The temporary store lives until the call has returned and is then destroyed here;
  // BatchCmdSetParams likewise keeps a duplicate, not the store it is given.
  HostCommandSetParams(command, Store(HostCabNew()).get());
  return 1;
}

void BatchCmdNoOp() {}

// Hands the store over to the command, which is why it is released and not destroyed here. The
// description is cleared with it, so that BatchCmdGetProps makes a new one when it is next asked.
void BatchCmdStoreParams(HostCommand command, Store params) {
  HostCommandPutCab(command, kParams, params.release());
  HostCommandPutCab(command, kParamsDesc, nullptr);
}

HostBool BatchCmdSetParams(HostCommand command, HostCab params) {
  Store known(HostCabDup(params));
  // First the keys that the defaults lack are dropped, then those still missing are added, so the
  // command ends up with just the keys of the defaults. All this is done on a duplicate, and the
  // caller's store stays as it was.
  HostCabMerge(known.get(), Defaults(), kHostCabKeepCommon);
  HostCabMerge(known.get(), Defaults(), kHostCabAddMissing);
  BatchCmdStoreParams(command, std::move(known));
  return 1;
}

HostBool BatchCmdGetParams(HostCommand command, HostCab out) {
  HostCabMakeEmpty(out);
  // The command's own values go in first; the defaults then fill only the gaps and cannot override
  // them.
  HostCabMerge(out, HostCommandGetCab(command, kParams, 1), kHostCabReplace);
  HostCabMerge(out, Defaults(), kHostCabAddMissing);
  return 1;
}

// Size bounds the text that is read from the string table. The buffer starts as an empty string,
// so it can be used even if nothing is written to it.
template <std::size_t Size>
void PutText(HostCab store, const char* key, StrIDS id) {
  char text[Size] = "";
  mdGetString(id, text, Size);
  HostCabPutText(store, key, CQXText::ofUser(text).text());
}

void BatchCmdAddCommonProps(HostCab props) {
  static constexpr HostCabEntry kCommon[] = {{"CanBatch", kHostCabBool, 1},
                                             {"CanShowDialog", kHostCabBool, 0},
                                             {"CanDescribeParams", kHostCabBool, 0},
                                             {}};
  if (commonProps == nullptr) {
    // The store is published in commonProps only when its title is in. A failure before that
    // leaves commonProps null, and the next call starts afresh.
    Store made(HostCabFromTable(kCommon));
    PutText<50>(made.get(), "GroupTitle", strID("IDS_GROUP"));
    commonProps = made.release();
  }
  HostCabMerge(props, commonProps, kHostCabReplaceAll);
}

/// An empty store asks for all properties, any other for those that it has a key for.
HostBool BatchCmdGetProps(HostCommand command, HostCab props, StrIDS title) {
  // Must be read before the common properties go in: after that the store is no longer empty, and
  // a request for everything would look like one for a few keys.
  const bool all = HostCabCount(props) == 0;
  BatchCmdAddCommonProps(props);
  for (const char* const key : {"GenericTitle", "Title"})
    if (all || HostCabKnown(props, key)) PutText<512>(props, key, title);
  if (all || HostCabKnown(props, kParamsDesc)) {
    if (HostCommandGetCab(command, kParamsDesc, 0) == nullptr)
      HostCommandPutCab(command, kParamsDesc, HostCabNew());
    // The properties get a duplicate, since the command goes on holding its own description.
    HostCabPutCab(props, kParamsDesc, HostCabDup(HostCommandGetCab(command, kParamsDesc, 0)));
  }
  return 1;
}

std::int32_t BatchCmdProc9(HostCommand command) {
  HostCommandGetCab(command, kParams, 1);
  return kHostCommandReady;
}

// Adds defaults to parameters that the command already has; a command without any is left alone.
void CompleteParams(HostCommand command) {
  if (const HostCab params = HostCommandGetCab(command, kParams, 0))
    HostCabMerge(params, Defaults(), kHostCabAddMissing);
}
std::int32_t BatchCmdProc11(HostCommand command) {
  CompleteParams(command);
  return kHostCommandCanceled;
}
std::int32_t BatchCmdProc12(HostCommand command) {
  CompleteParams(command);
  return kHostCommandReady;
}

/// What sets one command apart.
struct BatchCommand {
  const NameAtom& name;
  StrIDS title;
  std::uint32_t flags;
  bool (*job)(HostDoc, StructLibCallerOptions*);
};

// Page -1 stands for the whole document in all three jobs.
constexpr BatchCommand kTagging = {
    TGW_Atoms::TGW_K, strID("IDS_MENU_BATCH_TAGS"), kTaggingFlags,
    [](HostDoc document, StructLibCallerOptions* options) { return TagwrightInt(document, -1, options); }};
constexpr BatchCommand kFinding = {TGW_Atoms::FF_K, strID("IDS_MENU_BATCH_FORM"), kFormFlags,
                                   [](HostDoc document, StructLibCallerOptions* options) {
                                     return FindFormFieldsInt(document, -1, nullptr, options);
                                   }};
constexpr BatchCommand kOrdering = {TGW_Atoms::AF_K, strID("IDS_MENU_BATCH_ORDER"), kFormFlags,
                                    [](HostDoc document, StructLibCallerOptions* options) {
                                      return OrderFormFieldsInt(document, -1, nullptr, nullptr, options);
                                    }};

std::int32_t BatchCmdWork(HostCommand command, const BatchCommand& which) {
  // Stays the answer unless the job succeeds: a host error, properties without a document and a
  // job that answers false all end as failed.
  std::int32_t status = kHostCommandFailed;
  hostTry([&] {
    const Store props(HostCabNew());
    HostCommandGetProps(command, props.get());
    const auto document = static_cast<HostDoc>(HostCabGetPointer(props.get(), "PDDoc", "PDDoc"));
    if (document == nullptr) return;
    // Declared after props and alive until the job is over, so the pause ends before the store
    // that the view came from is destroyed.
    const ViewPause pause(static_cast<HostViewDoc>(HostCabGetPointer(props.get(), "QVDoc", "QVDoc")));
    // Zeroed, so the report path is empty and no procedures of a caller are set. Callbacks are
    // found through callerKind and callerData, and warnings go to the command instead of a report.
    StructLibCallerOptions options{};
    options.length = sizeof options;
    options.flags = which.flags;
    options.callerKind = kCallerCommand;
    options.callerData = command;
    if (which.job(document, &options)) status = kHostCommandDone;
  });
  return status;
}

/// The host tells its procedures nothing but the command, so each of the three has its own.
template <const BatchCommand& Which>
struct Handler {
  static HostBool SetUp() { return BatchCmdSetUp(Which.name); }
  static HostBool GetProps(HostCommand command, HostCab props) {
    return BatchCmdGetProps(command, props, Which.title);
  }
  static std::int32_t Work(HostCommand command) { return BatchCmdWork(command, Which); }

  static void Register() {
    // Static, so that its address stays good after Register has returned.
    static const HostCommandHandler record = {sizeof record,
                                              hostProc<BatchCmdInitialize>().entry,
                                              hostProc<BatchCmdTerminate>().entry,
                                              hostProc<SetUp>().entry,
                                              hostProc<BatchCmdReset>().entry,
                                              hostProc<BatchCmdNoOp>().entry,
                                              hostProc<BatchCmdSetParams>().entry,
                                              hostProc<BatchCmdGetParams>().entry,
                                              hostProc<GetProps>().entry,
                                              hostProc<BatchCmdProc9>().entry,
                                              hostProc<Work>().entry,
                                              hostProc<BatchCmdProc11>().entry,
                                              hostProc<BatchCmdProc12>().entry,
                                              {}};
    HostCommandRegisterHandler(Which.name, &record);
  }
};

}  // namespace

void Connect() {
  Handler<kTagging>::Register();
  Handler<kFinding>::Register();
  Handler<kOrdering>::Register();
}

void Disconnect() {}
