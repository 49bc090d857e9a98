/*
 * Answers the host's resource calls from two constants in memory. A resource is handed out as the
 * address of its constant, so loading returns the handle unchanged, and the size follows from
 * comparing the handle with the picture's address.
 */
#include <string>

#include "host/plugin.h"
#include "host/viewer_ui.h"

// A language library that translates one text and has one picture for every icon.

namespace {

constexpr char kTable[] =
    "ZString Binary Format\2\1\0\1"
    "\0\0\0\5de_DE"
    "\0\0\0\0"
    "Y"
    "\0\0\0\1"
    "\0\0\0\1"
    "\0\0\0\1"
    "\0\0\0\14"
    "\0\0\0\20"
    "\0\0\0\0"
    "\0\14"
    "\0\0\0\0"
    "\0\20"
    "IDS_MENU_PRO"
    "\0E\0i\0n\0f\0\xFC\0g\0e\0n";
// The table contains zero bytes, so its length comes from sizeof; the literal's own terminator is
// not counted.
constexpr std::uint32_t kTableSize = sizeof kTable - 1;
constexpr char kPicture[] = "picture";

}  // namespace

HOST_EXPORT std::int32_t _enumResourcesInType(void* context, const char* type, HostResourceProc each,
                                              void* data) {
  return std::string(type) == "ZDCT" ? each(context, type, 1, data) : 0;
}
HOST_EXPORT HostResource _localFindResource(void*, std::int32_t id, const char* type, const char*) {
  // The picture is found under any id. type may be null here, which std::string must not be given.
  if (type != nullptr && std::string(type) == "PNGI") return reinterpret_cast<HostResource>(&kPicture);
  return id == 1 ? reinterpret_cast<HostResource>(&kTable) : nullptr;
}
HOST_EXPORT const void* _localLoadResource(void*, HostResource resource) { return resource; }
HOST_EXPORT std::uint32_t _localSizeOfResource(void*, HostResource resource) {
  return resource == reinterpret_cast<HostResource>(&kPicture) ? sizeof kPicture : kTableSize;
}
