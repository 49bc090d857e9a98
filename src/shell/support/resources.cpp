#include <strings.h>

#include <cstring>

#include "host/plugin.h"
#include "host/viewer_ui.h"

// The resources that the plug-in carries, and the functions by which the host finds them.

extern "C" {
// The string tables: the texts of batch commands, and all others.
#include "resources/string_tables.inc"
}

namespace {

struct LocalResourceRecord {
  std::int32_t id;
  char type[255];
  char name[257];
  std::uint32_t size;
  const void* data;
};

// A zero byte behind each table does not count.
const LocalResourceRecord gLocalResources[] = {
    {10000, "ZDCT", "", sizeof _RefValue00000004 - 1, _RefValue00000004},
    {10001, "ZDCT", "", sizeof _RefValue00000005 - 1, _RefValue00000005},
};

const LocalResourceRecord* recordOf(HostResource resource) {
  return reinterpret_cast<const LocalResourceRecord*>(resource);
}

bool fits(const char* wanted, const char* text) {
  return wanted == nullptr || ::strcasecmp(wanted, text) == 0;
}

}  // namespace

HOST_EXPORT HostResource _localFindResource(void*, std::int32_t id, const char* type, const char* name) {
  for (const LocalResourceRecord& one : gLocalResources) {
    if (one.id == id && fits(type, one.type) && fits(name, one.name))
      return reinterpret_cast<HostResource>(&one);
  }
  return nullptr;
}

HOST_EXPORT const void* _localLoadResource(void*, HostResource resource) {
  return resource != nullptr ? recordOf(resource)->data : nullptr;
}

HOST_EXPORT std::uint32_t _localSizeOfResource(void*, HostResource resource) {
  return resource != nullptr ? recordOf(resource)->size : 0;
}

/// Unlike the look-up above, minds the case of the type.
HOST_EXPORT std::int32_t _enumResourcesInType(void* context, const char* type, HostResourceProc each,
                                              void* data) {
  std::int32_t answer = 0;
  for (const LocalResourceRecord& one : gLocalResources) {
    if (type != nullptr && std::strcmp(type, one.type) != 0) continue;
    answer = each(context, one.type, one.id, data);
    if (answer == 0) return 1;
  }
  return answer;
}
