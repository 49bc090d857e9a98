#pragma once
#include <cstdint>
#include <memory>

#include "host/support.h"

// PDF streams as bytes, and bytes as PDF streams.

struct HostMemDeleter {
  void operator()(void* block) const { HostMemFree(block); }
};
using HostBytes = std::unique_ptr<std::uint8_t[], HostMemDeleter>;

/// The decoded bytes of a stream. Null and length 0 for an object that is no stream; null when the host has
/// not enough memory or the stream unpacks to more than 256 MB.
HostBytes StreamToChar(ObxObj stream, std::int32_t* length);

/// A new indirect stream object that holds the bytes.
ObxObj CharToStream(HostObjDoc, const std::uint8_t* bytes, std::int32_t length, bool compress);

/// An open stream of the host, closed on every way out.
class OpenStream {
 public:
  explicit OpenStream(HostStream stream) : stream_(stream) {}
  ~OpenStream() {
    if (stream_ && HostStreamClose) HostStreamClose(stream_);
  }
  OpenStream(const OpenStream&) = delete;
  OpenStream& operator=(const OpenStream&) = delete;
  HostStream get() const { return stream_; }

 private:
  HostStream stream_;
};
