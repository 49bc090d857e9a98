#include "host/tables.h"

#include <algorithm>
#include <iterator>

#include "host/content.h"
#include "host/doc_model.h"
#include "host/frame.h"
#include "host/objects.h"
#include "host/structure.h"
#include "host/support.h"
#include "host/texts.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "host/viewer_ui.h"

namespace {

// Tables that must exist and are never called.
struct SystemFontTable {
  static constexpr const char* name = "PDSysFont";
};
struct UnixPrivateTable {
  static constexpr const char* name = "UnixPrivate";
};

struct Request {
  const char* name;
  std::uint32_t minimum;
  std::uint32_t* version;
  HostTable* table;
};

template <class Tag>
Request request(std::uint32_t minimum) {
  return {Tag::name, minimum, &hostVersion<Tag>, &hostSlots<Tag>};
}

constexpr std::uint32_t kFirstCoreVersion = 0x20000;  ///< Of the table that set-up is given.

/// Earlier versions that a host with an old support table may have, newest first.
constexpr std::uint32_t kEarlierVersions[] = {0x50001, 0x50000, 0x40005, 0x40000, 0x20003, 0x20002, 0x20001};

template <class Tag>
HostTable fromTools(std::uint32_t minimum) {
  return HostToolTableGet(HostAtomFromString(Tag::name), minimum);
}
template <class Tag>
HostTable fromCore(std::uint32_t minimum) {
  return HostTableGet(HostAtomFromString(Tag::name), minimum);
}

}  // namespace

HostBool GetRequestedHFT(const char* name, std::uint32_t minimum, std::uint32_t* version, HostTable* table) {
  const HostAtom atom = HostAtomFromString(name);
  HostTable found = nullptr;
  std::uint32_t have = 0;
  if (hostVersion<SupportTable> >= 0x60000) {
    found = HostTableGet(atom, minimum);
    if (found != nullptr) have = HostTableGetVersion(found);
  }
  if (found == nullptr) {
    for (const std::uint32_t earlier : kEarlierVersions) {
      if (earlier < minimum) break;
      found = HostTableGet(atom, earlier);
      if (found == nullptr) continue;
      have = earlier;
      break;
    }
  }
  *version = have;
  *table = found;
  return have != 0;
}

bool hostFetchTables(HostTable core) {
  hostSlots<CoreTable> = core;
  hostVersion<CoreTable> = kFirstCoreVersion;
  bool complete = false;
  hostTry([&] {
    hostSlots<SupportTable> = fromCore<SupportTable>(0x60000);
    if (hostSlots<SupportTable> != nullptr)
      hostVersion<SupportTable> = HostTableGetVersion(hostSlots<SupportTable>);
    const Request requests[] = {
        request<SupportTable>(0x60000),      request<CoreTable>(0x50000),
        request<ObxTable>(0x60000),          request<DocModelTable>(0x60000),
        request<ContentWriteTable>(0x60000), request<ContentReadTable>(0x60000),
        request<SystemFontTable>(0x40000),   request<PageContentTable>(0x60000),
        request<ViewerTable>(0x60000),       request<StructWriteTable>(0x60000),
        request<StructReadTable>(0x60000),   request<UnixTable>(0x40001),
        request<ExtraTable>(0x60000),        request<SuiteTable>(0x50000),
    };
    complete = std::all_of(std::begin(requests), std::end(requests), [](const Request& r) {
      // The search itself calls through these variables, so they change only when it is over.
      std::uint32_t version = 0;
      HostTable table = nullptr;
      if (!GetRequestedHFT(r.name, r.minimum, &version, &table)) return false;
      *r.version = version;
      *r.table = table;
      return true;
    });
  });
  return complete;
}

bool hostImportTables() {
  bool complete = false;
  hostTry([&] {
    hostSlots<ReflowTable> = fromCore<ReflowTable>(1);
    hostSlots<ToolTable> = fromCore<ToolTable>(0x80080001);
    if (hostSlots<ToolTable> == nullptr) return;

    hostSlots<StructReadTable> = fromCore<StructReadTable>(0x80000);
    hostSlots<StructWriteTable> = fromTools<StructWriteTable>(0x80000);
    hostSlots<ContentReadTable> = fromTools<ContentReadTable>(0x80001);
    hostSlots<ContentWriteTable> = fromTools<ContentWriteTable>(0x80000);
    hostSlots<ContentPrivateTable> = fromTools<ContentPrivateTable>(0x80000);
    // Asked for at the version of set-up: the table from there still holds.
    if (const HostTable again = fromTools<PageContentTable>(0x60000)) hostSlots<PageContentTable> = again;
    hostSlots<DocModelTable> = fromTools<DocModelTable>(0x80000);
    if (hostSlots<DocModelTable> == nullptr) hostSlots<DocModelTable> = fromCore<DocModelTable>(0x80000);
    hostSlots<ViewerUITable> = fromTools<ViewerUITable>(0x60000);
    hostVersion<ViewerUITable> = hostSlots<ViewerUITable> != nullptr ? 0x60000 : 0x60000 - 1;
    hostSlots<UnixPrivateTable> = fromTools<UnixPrivateTable>(0x70000);

    // An earlier table is no substitute: what the commands call may lie behind its end.
    const HostTable needed[] = {hostSlots<StructReadTable>,  hostSlots<StructWriteTable>,
                                hostSlots<ContentReadTable>, hostSlots<ContentWriteTable>,
                                hostSlots<PageContentTable>, hostSlots<DocModelTable>,
                                hostSlots<ViewerUITable>,    hostSlots<UnixPrivateTable>};
    complete =
        std::none_of(std::begin(needed), std::end(needed), [](HostTable table) { return table == nullptr; });
  });
  return complete;
}
