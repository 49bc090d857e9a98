#pragma once
#include <cstdint>

/// The bytes of a font program with a big-endian reader that never leaves them: what lies outside reads as 0.
struct Bytes {
  const std::uint8_t* data = nullptr;
  std::uint32_t size = 0;

  bool has(std::uint64_t at, std::uint64_t count) const { return at <= size && count <= size - at; }
  std::uint8_t u8(std::uint64_t at) const { return at < size ? data[at] : std::uint8_t{0}; }
  std::uint16_t u16(std::uint64_t at) const {
    return has(at, 2) ? static_cast<std::uint16_t>(data[at] << 8 | data[at + 1]) : std::uint16_t{0};
  }
  std::uint32_t u32(std::uint64_t at) const {
    return has(at, 4) ? static_cast<std::uint32_t>(u16(at)) << 16 | u16(at + 2) : 0;
  }
  /// The part that begins there, at most count bytes.
  Bytes from(std::uint64_t at, std::uint64_t count = 0xFFFFFFFF) const {
    if (at > size) return {};
    const std::uint64_t rest = size - at;
    return {data + at, static_cast<std::uint32_t>(count < rest ? count : rest)};
  }
};
