#pragma once
#include "host/op.h"

// How the host loads a plug-in: it calls PluginMain, the set-up procedure that this answers, the handshake
// that set-up registers, and then the four callbacks in their order. A false answer ends the sequence.

/// Before a function that the host finds by its name. src/host/plugin.map lists them.
#define HOST_EXPORT extern "C" __attribute__((visibility("default")))

inline constexpr std::uint32_t kHostHandshakeVersion = 0x20000;

/// What set-up gets. The words are as wide as a pointer.
struct HostSetupData {
  std::uint32_t version;
  HostExtension extension;
  HostTable core;
  HostCallback handshake;  ///< Out: HostBool(std::uint32_t version, HostHandshake*)
};

/// What the handshake fills.
struct HostHandshake {
  std::uint32_t version;
  HostAtom hostAtom;  ///< The host's own.
  HostAtom name;
  HostCallback exportTables;  ///< Each is HostBool().
  HostCallback importTables;
  HostCallback initialize;
  HostCallback unload;
};

using HostSetupProc = HostBool (*)(std::uint32_t version, HostSetupData*);

/// "PluginMain", exported with C linkage. hostData leads to one word: what dlopen answered for the plug-in.
using HostPluginMain = HostBool (*)(std::uint32_t hostVersion, std::uint32_t* version, HostSetupProc* setup,
                                    void** hostData);
