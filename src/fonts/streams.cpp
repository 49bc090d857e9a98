#include "fonts/streams.h"

#include "fonts/font_atoms.h"
#include "host/object_read.h"

HostBytes StreamToChar(ObxObj stream, std::int32_t* length) {
  constexpr std::int32_t kMostBytes = 256 << 20;
  *length = 0;
  if (!hostIs(stream, kHostStreamObj)) return nullptr;
  const OpenStream open(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  std::int32_t room = 4096;
  std::int32_t used = 0;
  HostBytes block(static_cast<std::uint8_t*>(HostMemAlloc(static_cast<std::uint32_t>(room))));
  while (block) {
    if (used == room) {
      if (room >= kMostBytes) return nullptr;
      void* larger = HostMemRealloc(block.get(), static_cast<std::uint32_t>(room) * 2);
      if (!larger) return nullptr;
      static_cast<void>(block.release());
      block.reset(static_cast<std::uint8_t*>(larger));
      room *= 2;
    }
    const std::int32_t read = HostStreamRead(block.get() + used, 1, room - used, open.get());
    if (read <= 0) break;
    used += read;
  }
  if (block) *length = used;
  return block;
}

ObxObj CharToStream(HostObjDoc document, const std::uint8_t* bytes, std::int32_t length, bool compress) {
  const ObxObj attributes = HostObjNewDict(document, 0, 3);
  if (compress) HostDictPut(attributes, FT_Filter_K, HostObjNewName(document, 0, FT_FlateDecode_K));
  const OpenStream source(HostStreamOpenMemory(reinterpret_cast<const char*>(bytes), length));
  return HostObjNewStream(document, 1, source.get(), 0, 1, attributes, HostObjNewNull(), length);
}
