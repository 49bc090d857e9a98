/*
 * Takes the plug-in through its life in the host. PluginMain settles the version and hands over
 * PISetupSDK, which fetches the host's function tables and passes on PIHandshake; that one fills
 * the record with the callbacks for exporting, importing, starting and unloading. PISetupSDK and
 * PIHandshake answer 0 to any version but their own.
 */
#include "engine/factory.h"
#include "host/frame.h"
#include "host/plugin.h"
#include "host/support.h"
#include "host/tables.h"
#include "host/tools.h"
#include "host/viewer_ui.h"
#include "ks/catalogue.h"
#include "shell/commands/batch_commands.h"
#include "shell/commands/menus.h"
#include "shell/commands/processed_docs.h"
#include "shell/commands/struct_lib_table.h"
#include "shell/report/report_panel.h"
#include "shell/shell_atoms.h"
#include "shell/support/platform.h"

// How the host loads the plug-in and lets it go.

namespace {

HostBool ExportHostTables() {
  return HostTableServerCreate(StructLibTable::name, hostCallback<ProvideStructLibHFTServer>(), nullptr,
                               nullptr) != nullptr;
}

HostBool ImportHostTables() { return hostImportTables(); }

HostBool InitPlugInShell() {
  zqKSFactory::Add(zqKSCatalogue());
  RegisterShellAtoms();
  // When this fails, no menu item, panel or notification has been set up yet.
  if (!mdInit()) return 0;
  CreateMenuItems();
  void* const largeIcon = HostUIGetIconByName("LI_A_NavBarRecognReport_Lg_N.png");
  void* const smallIcon = HostUIGetIconByName("A_NavBarRecognReport_Sm_N.png");
  AccLogViewerPanelInit(TGW_Atoms::RecognitionReport_K, largeIcon, smallIcon);
  TagwrightLogRegisterNotifications();
  FormFieldsRegisterNotifications();
  Connect();
  return 1;
}

/// Also after an initialisation that came to nothing: every step ends only what there is.
HostBool UnloadPlugInShell() {
  // Each step runs in a hostTry of its own, so that an error in one does not keep the rest from
  // running. The plus makes a plain function pointer of the lambda, since the elements of the
  // braced list must share one type.
  for (void (*const step)() : {DestroyStructLibHFT, AccLogViewerPanelDestroy, mdTerm, Disconnect,
                               TagwrightLogUnregisterNotifications, FormFieldsUnregisterNotifications,
                               DestroyMenuCallbacks, +[] { ReleaseZStringSuites(); }})
    hostTry(step);
  // The module may stay in memory; the next load asks for the optional tables anew.
  hostSlots<FeatureTable> = hostSlots<FormTable> = hostSlots<SpellTable> = hostSlots<ScriptTable> = nullptr;
  return 1;
}

HostBool PIHandshake(std::uint32_t version, HostHandshake* record) {
  if (version != kHostHandshakeVersion) return 0;
  record->name = HostAtomFromString("Tagwright");
  record->exportTables = hostCallback<ExportHostTables>();
  record->importTables = hostCallback<ImportHostTables>();
  record->initialize = hostCallback<InitPlugInShell>();
  record->unload = hostCallback<UnloadPlugInShell>();
  return 1;
}

HostBool PISetupSDK(std::uint32_t version, HostSetupData* data) {
  if (version != kHostHandshakeVersion || data->version != kHostHandshakeVersion) return 0;
  hostExtension = data->extension;
  if (!hostFetchTables(data->core)) return 0;
  // hostTry answers 0 when no error was raised, so an error in making the callback becomes a
  // refusal.
  return hostTry([&] { data->handshake = hostCallback<PIHandshake>(); }) == 0;
}

}  // namespace

// The lower of the two versions is answered: a newer host gets kHostHandshakeVersion, an older one
// its own number back, which PISetupSDK would refuse.
HOST_EXPORT HostBool PluginMain(std::uint32_t hostVersion, std::uint32_t* version, HostSetupProc* setup,
                                void** hostData) {
  gHandle = *hostData;
  *version = hostVersion < kHostHandshakeVersion ? hostVersion : kHostHandshakeVersion;
  *setup = &PISetupSDK;
  return 1;
}
