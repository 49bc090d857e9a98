#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/objects.h"
#include "host/plugin.h"
#include "host/support.h"
#include "host/tables.h"
#include "host/texts.h"
#include "host/viewer_ui.h"

// A plug-in that tells the user of every step, and offers a menu item for each way in which a command can
// end.

namespace {

HostExtension extension;
void* module;

void tell(const std::string& text, std::int32_t icon = kHostAlertNotice) {
  HostAlertRecord record{};
  record.size = sizeof record;
  record.icon = icon;
  record.message = HostTextFromEncoded(text.c_str(), HostAppGetLanguageEncoding());
  HostAlertWithParams(&record);
  HostTextDestroy(record.message);
}

/// A text of the string table below, as the user sees it.
std::string textOf(const char* key) {
  void* before = nullptr;
  const HostResourceContext context = HostResourceGetContext();
  HostResourceGetCurrent(context, &before);
  HostResourceSetCurrent(context, module);
  void* suite = nullptr;
  HostSuiteGetAccess()->acquire("QB Access Suite", 3, &suite);
  HostStringSource source = nullptr;
  static_cast<HostAccessSuite*>(suite)->getStringSource(context, &source);
  const HostText text = HostTextNew();
  HostZStringGet(source, key, text);
  const std::string result = HostTextGetEncoded(text, HostAppGetLanguageEncoding());
  HostTextDestroy(text);
  HostResourceSetCurrent(context, before);
  return result;
}

HostDoc document() { return HostViewDocGetDoc(HostAppGetActiveDoc()); }

void mark(void*) {
  void* data = nullptr;
  const HostProgressMonitor* const monitor = HostAppGetProgressMonitor(&data);
  monitor->begin(data);
  monitor->setDuration(200, data);
  monitor->setValue(100, data);
  const HostObjDoc objects = HostDocGetObjDoc(document());
  const ObxObj root = HostObjDocGetRoot(objects);
  HostDictPut(root, HostAtomFromString("TestMark"), HostObjNewInteger(objects, 0, 7));
  monitor->end(data);
}
void markTagged(void*) {
  const HostObjDoc objects = HostDocGetObjDoc(document());
  const ObxObj info = HostObjNewDict(objects, 0, 1);
  HostDictPut(info, HostAtomFromString("Marked"), HostObjNewBoolean(objects, 0, 1));
  HostDictPut(HostObjDocGetRoot(objects), HostAtomFromString("MarkInfo"), info);
}
void fail(void*) { tell("no fields here", kHostAlertError); }
void waitForCancel(void*) {
  void* data = nullptr;
  const HostCancelProc canceled = HostAppGetCancelProc(&data);
  tell("waiting");
  while (!canceled(data)) {
  }
}
void leaveError(void*) { hostRaise(0x1234); }
void leaveFrame(void*) { HostErrorPushHandler(nullptr, &miThrowExceptionToHandler); }
void throwOut(void*) { throw std::runtime_error("out of the plug-in"); }

HostBool always(const char* answer) { return answer[0] == 'y'; }
void closing(HostDoc, void*, void*) { tell("document closes"); }

std::int32_t work(HostCommand command) {
  const HostCab props = HostCabNew();
  HostCommandGetProps(command, props);
  const auto doc = static_cast<HostDoc>(HostCabGetPointer(props, "PDDoc", "PDDoc"));
  HostCabDestroy(props);
  if (doc == nullptr) return kHostCommandFailed;
  const ObxObj root = HostObjDocGetRoot(HostDocGetObjDoc(doc));
  const auto test = [&](const char* key) { return HostDictKnown(root, HostAtomFromString(key)) != 0; };
  static int before = 0;  // files of this process
  if (test("TestCrash") || (test("TestCrashLater") && before > 0)) std::raise(SIGKILL);
  ++before;
  if (test("TestCrashOnce") && !std::filesystem::exists("crashed")) {
    std::ofstream("crashed") << "once";
    std::raise(SIGKILL);
  }
  if (test("TestAwaitLast")) {
    for (int i = 0; i < 1000 && !std::filesystem::exists("last-tagged.pdf"); ++i) ::usleep(10000);
    if (!std::filesystem::exists("last-tagged.pdf")) return kHostCommandFailed;
  }
  if (test("TestWait")) {
    // Messages of a worker are told at its end.
    std::puts("waiting");
    std::fflush(stdout);
    while (!HostCommandGetCancelProc(command)(command)) {
    }
    return kHostCommandFailed;
  }
  void* const data = command;
  const HostText text = HostTextFromEncoded("batch", HostAppGetLanguageEncoding());
  HostCommandGetReportProc(command)(kHostReportWarning, 0, text, nullptr, nullptr, data);
  HostTextDestroy(text);
  return kHostCommandDone;
}

template <auto Procedure>
HostCallback callback() {
  return HostCallbackCreate(hostProc<Procedure>(), extension);
}

void addItem(HostMenu menu, const char* name, HostCallback execute, const char* enabled) {
  const HostMenuItem item =
      HostMenuItemNew(textOf("TITLE").c_str(), name, nullptr, 0, 0, 0, nullptr, extension);
  HostMenuItemSetExecuteProc(item, execute, nullptr);
  HostMenuItemSetEnabledProc(item, callback<always>(), enabled);
  HostMenuAddItem(menu, item, 10000);
  HostMenuItemRelease(item);
}

HostBool exportTables() {
  hostTry([] { tell("export"); });
  return 1;
}
HostBool importTables() {
  if (!hostImportTables()) return 0;
  tell("import");
  return 1;
}
HostBool initialize() {
  const HostMenu menu = HostMenubarFindMenu(HostAppGetMenubar(), "Accessibility");
  addItem(menu, "Vantor:Tagwright", callback<mark>(), "yes");
  addItem(menu, "Vantor:FindsFormFields", callback<fail>(), "yes");
  addItem(menu, "Vantor:AddFormFieldsToTags", callback<mark>(), "no");
  addItem(menu, "Vantor:OrderFormFields", callback<waitForCancel>(), "yes");
  addItem(menu, "Test:MarkTagged", callback<markTagged>(), "yes");
  addItem(menu, "Test:LeaveError", reinterpret_cast<HostCallback>(&leaveError), "yes");
  addItem(menu, "Test:LeaveFrame", reinterpret_cast<HostCallback>(&leaveFrame), "yes");
  addItem(menu, "Test:ThrowOut", reinterpret_cast<HostCallback>(&throwOut), "yes");
  HostMenuRelease(menu);
  HostNotificationRegister(kHostDocClosing, extension, callback<closing>(), nullptr);
  static HostCommandHandler handler{};
  handler.size = sizeof handler;
  handler.work = callback<work>();
  HostCommandRegisterHandler(HostAtomFromString("Test"), &handler);
  tell("initialise");
  return 1;
}
HostBool unload() {
  tell("unload");
  return 1;
}

HostBool handshake(std::uint32_t, HostHandshake* record) {
  record->name = HostAtomFromString("Test plug-in");
  record->exportTables = callback<exportTables>();
  record->importTables = callback<importTables>();
  record->initialize = callback<initialize>();
  record->unload = callback<unload>();
  return 1;
}

HostBool setUp(std::uint32_t, HostSetupData* data) {
  extension = data->extension;
  if (!hostFetchTables(data->core)) return 0;
  data->handshake = callback<handshake>();
  return 1;
}

/// A string table with the one key "TITLE".
constexpr char kTable[] =
    "ZString Binary Format\2\1\0\1"
    "\0\0\0\5en_US"
    "\0\0\0\0"
    "Y"
    "\0\0\0\1"
    "\0\0\0\1"
    "\0\0\0\1"
    "\0\0\0\5"
    "\0\0\0\6"
    "\0\0\0\0"
    "\0\5"
    "\0\0\0\0"
    "\0\6"
    "TITLE"
    "\0M\0\xE9\0n";
constexpr std::uint32_t kTableSize = sizeof kTable - 1;

}  // namespace

HOST_EXPORT HostBool PluginMain(std::uint32_t, std::uint32_t* version, HostSetupProc* setup,
                                void** hostData) {
  module = *hostData;
  *version = kHostHandshakeVersion;
  *setup = &setUp;
  return 1;
}
HOST_EXPORT std::int32_t _enumResourcesInType(void* context, const char* type, HostResourceProc each,
                                              void* data) {
  return std::string(type) == "ZDCT" ? each(context, type, 10000, data) : 0;
}
HOST_EXPORT HostResource _localFindResource(void*, std::int32_t id, const char*, const char*) {
  return id == 10000 ? reinterpret_cast<HostResource>(&kTable) : nullptr;
}
HOST_EXPORT const void* _localLoadResource(void*, HostResource resource) { return resource; }
HOST_EXPORT std::uint32_t _localSizeOfResource(void*, HostResource) { return kTableSize; }
