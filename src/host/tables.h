#pragma once
#include "host/core.h"

// Fetching the host's tables. Afterwards the operations of every header here can be called.

/// The version of a table as the host told it when the table was fetched; 0 while it is missing.
template <class Tag>
inline std::uint32_t hostVersion = 0;

/// Asks for a table at a version or any later one. Both outputs are always written: 0 and null when the host
/// has no such table.
HostBool GetRequestedHFT(const char* name, std::uint32_t minimum, std::uint32_t* version, HostTable* table);

/// Set-up's part: fetches the tables without which a plug-in cannot start. False when one is missing.
bool hostFetchTables(HostTable core);

/// Import's part: fetches the tables anew at the versions that the commands need, and the further ones.
/// False when one of them is missing.
bool hostImportTables();

/// Fetches a table that a host may lack, at its first use.
template <class Tag>
bool hostOffers(std::uint32_t minimum) {
  if (hostSlots<Tag> == nullptr) hostSlots<Tag> = HostTableGet(HostAtomFromString(Tag::name), minimum);
  return hostSlots<Tag> != nullptr;
}
