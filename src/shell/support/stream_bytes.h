#pragma once
#include <string>

#include "host/frame.h"
#include "host/objects.h"
#include "host/support.h"

/// All that a stream object holds, decoded.
inline std::string decodedBytes(ObxObj object) {
  struct Open {
    HostStream stream;
    ~Open() {
      hostTry([this] { HostStreamClose(stream); });
    }
  } const open{HostStreamOpenDecoded(object, kHostStreamDecoded)};
  std::string bytes;
  char chunk[1024];
  for (std::int32_t got; (got = HostStreamRead(chunk, 1, sizeof chunk, open.stream)) > 0;)
    bytes.append(chunk, static_cast<std::size_t>(got));
  return bytes;
}
