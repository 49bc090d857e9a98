/*
 * Fills four of the host's function tables, so that string code runs without the whole host.
 * Memory comes from malloc, raised errors go to miThrowExceptionToHandler, and lookups of tables,
 * encodings and the file system answer null. It has to run before the first call through these
 * slots; running it again for each input fills them with the same functions.
 */
#pragma once
#include <algorithm>
#include <cstdlib>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/support.h"
#include "host/tools.h"

/// As much of a host as strings need: errors, memory, and one encoding, Latin-1. The fuzzer's compiler cannot
/// build the whole one.
inline void installSmallHost() {
  using std::int32_t, std::uint16_t, std::uint32_t;
  static HostTableImpl<CoreTable> core;
  hostSlots<CoreTable> =
      core.provide(HostErrorRaise, miThrowExceptionToHandler)
          .provide(HostErrorPushHandler, [](void*, HostErrorHandler) {})
          .provide(HostErrorPopHandler, [] {})
          .provide(HostErrorGetCode, [] { return 1; })
          .provide(HostAtomFromString, [](const char* name) -> HostAtom { return name[0]; })
          .provide(HostTableGet, [](HostAtom, uint32_t) -> HostTable { return nullptr; })
          .slots();

  static HostTableImpl<SupportTable> support;
  hostSlots<SupportTable> =
      support.provide(HostMemAlloc, [](uint32_t size) { return std::malloc(size); })
          .provide(HostMemRealloc, [](void* block, uint32_t size) { return std::realloc(block, size); })
          .provide(HostFileSysGetDefault, []() -> HostFileSys { return nullptr; })
          .provide(HostMemFree, [](void* block) { std::free(block); })
          .slots();

  static HostTableImpl<DocModelTable> model;
  hostSlots<DocModelTable> =
      model.provide(HostEncodingGetHost, []() -> HostEncoding { return nullptr; }).slots();

  const auto decode = [](const char* bytes, int32_t length, HostEncoding, uint16_t* out, int32_t room,
                         int32_t* count) -> int32_t {
    // The count is told even where there is no room, so a caller can ask for the size first and
    // allocate then.
    if ((*count = length) > room) return kHostConvertNoRoom;
    // Read as unsigned, byte 0xE9 becomes 0x00E9; as a signed char it would be widened to 0xFFE9.
    std::copy_n(reinterpret_cast<const unsigned char*>(bytes), length, out);
    return kHostConverted;
  };
  // A unit above 0xFF sets the loss flag but is written all the same, cut to its low byte: 0x0141
  // becomes 0x41.
  const auto encode = [](const uint16_t* units, int32_t count, HostEncoding, char* out, int32_t room,
                         int32_t* length, HostBool* loss) -> int32_t {
    *loss = std::any_of(units, units + count, [](uint16_t unit) { return unit > 0xFF; });
    if ((*length = count) > room) return kHostConvertNoRoom;
    std::copy_n(units, count, out);
    return kHostConverted;
  };
  static HostTableImpl<ToolTable> tools;
  hostSlots<ToolTable> =
      tools.provide(HostEncodingConvert, decode).provide(HostEncodingConvertEx, encode).slots();
}
