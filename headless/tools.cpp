/*
 * Converts between encodings and UTF-16, finds one text in another and gives the local time, all
 * through a table of functions. Both converters deliver through hand(), which reports the size
 * even when the caller's buffer is too small. Some entries just give a fixed answer, and two more
 * tables are registered with an empty entry each.
 */
#include "host/tools.h"

#include <algorithm>

#include "headless/calls.h"
#include "headless/texts.h"
#include "host/core.h"

// The small tables that every host has.

namespace headless {

namespace {

HostTable tableGet(HostAtom name, std::uint32_t version) { return own(HostTableGet)(name, version); }

// The count is written before the room is checked, so a caller can ask for the size with a null
// buffer and call again. With 5 units and room for 3 it sets the count to 5, copies nothing and
// returns kHostConvertNoRoom. No closing zero is added.
template <class Unit, class Source>
std::int32_t hand(const Source& converted, Unit* out, std::int32_t capacity, std::int32_t* count) {
  if (count != nullptr) *count = static_cast<std::int32_t>(converted.size());
  if (out == nullptr || capacity < 0 || static_cast<std::size_t>(capacity) < converted.size())
    return kHostConvertNoRoom;
  std::copy(converted.begin(), converted.end(), out);
  return kHostConverted;
}

std::int32_t convert(const char* bytes, std::int32_t length, HostEncoding encoding, std::uint16_t* out,
                     std::int32_t capacity, std::int32_t* count) {
  if (length < 0 || (bytes == nullptr && length > 0)) raise(kErrorArgument, "nothing to convert");
  return hand(fromEncoded({bytes, static_cast<std::size_t>(length)}, encoding), out, capacity, count);
}

std::int32_t convertBack(const std::uint16_t* units, std::int32_t count, HostEncoding encoding, char* out,
                         std::int32_t capacity, std::int32_t* length, HostBool* loss) {
  if (count < 0 || (units == nullptr && count > 0)) raise(kErrorArgument, "nothing to convert");
  bool lost = false;
  const std::string bytes = toEncoded(std::u16string(units, units + count), encoding, &lost);
  // Written before the room check, so it holds even when just the size was asked for.
  if (loss != nullptr) *loss = lost;
  return hand(bytes, out, capacity, length);
}

const std::uint16_t* findUnits(const std::uint16_t* text, const std::uint16_t* pattern) {
  if (text == nullptr || pattern == nullptr) return nullptr;
  for (;; ++text) {
    // The zero that ends the text differs from any pattern unit still to be matched, so this loop
    // cannot run past it.
    std::size_t i = 0;
    while (pattern[i] != 0 && text[i] == pattern[i]) ++i;
    // Tested before the end of the text, so an empty pattern is found even in an empty text.
    if (pattern[i] == 0) return text;
    if (*text == 0) return nullptr;
  }
}

const TablePart<ToolTable> tools(0x80080001, [](auto& table) {
  table.provide(HostEncodingConvert, guarded<convert>)
      .provide(HostEncodingConvertEx, guarded<convertBack>)
      .provide(HostUnitsFind, findUnits)
      .provide(HostEncodingGetBest,
               [](const std::uint16_t*, std::int32_t) -> HostEncoding { return nullptr; })
      .provide(HostToolTableGet, tableGet)
      .provide(HostPageDrawArea, [](HostPage, ObxObj, HostDrawing*, void*) -> void* { return nullptr; })
      .provide(HostTimeGetLocal, [](HostDateTime* out) { *out = now(); })
      .provide(HostDocForbidsFontEdits, [](HostDoc) -> std::int32_t { return 0; });
});

// Asked for by every plug-in and never called.
const HostEntry noEntries[2] = {};
struct EmptyTables {
  EmptyTables() {
    registerTable("PDSysFont", 0x40000, noEntries);
    registerTable("UnixPrivate", 0x70000, noEntries + 1);
  }
} const emptyTables;

}  // namespace

}  // namespace headless
