#pragma once
#include <bit>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "foundation/tmpstr.h"
#include "model/color.h"

// The bytes of a quark file. Numbers are big-endian and as wide as their type; enums take four bytes and
// flags one. A colour is one byte, 0, when it is unset, else 1 and its RGB form. A text is its length, then
// its characters.

/// Collects the bytes of quarks. Its calls answer true, to be chained as those of the reader.
class zqQuarkWriter {
 public:
  template <class T>
  bool operator()(T value) requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) {
    if constexpr (std::is_same_v<T, float>) {
      return (*this)(std::bit_cast<uint32_t>(value));
    } else {
      for (size_t i = sizeof(T); i-- > 0;) {
        m_bytes.push_back(static_cast<uint8_t>(static_cast<uint64_t>(value) >> (8 * i)));
      }
      return true;
    }
  }
  bool operator()(const zqColor& color);
  template <class C>
  bool operator()(const zqTmpStr<C>& text) {
    (*this)(text.length());
    for (int32_t i = 0; i < text.length(); ++i) (*this)(static_cast<const C*>(text)[i]);
    return true;
  }

  const std::vector<uint8_t>& Bytes() const { return m_bytes; }

 private:
  std::vector<uint8_t> m_bytes;
};

/// Takes quarks from bytes. A call that finds too few of them left answers false and leaves its argument
/// alone.
class zqQuarkReader {
 public:
  zqQuarkReader(const uint8_t* data, size_t size) : m_at(data), m_left(size) {}

  template <class T>
  bool operator()(T& value) requires(std::is_arithmetic_v<T> || std::is_enum_v<T>) {
    if (m_left < sizeof(T)) return false;
    uint64_t bits = 0;
    for (size_t i = 0; i < sizeof(T); ++i) bits = bits << 8 | *m_at++;
    m_left -= sizeof(T);
    if constexpr (std::is_same_v<T, float>) {
      value = std::bit_cast<float>(static_cast<uint32_t>(bits));
    } else {
      value = static_cast<T>(bits);
    }
    return true;
  }
  bool operator()(zqColor& color);
  template <class C>
  bool operator()(zqTmpStr<C>& text) {
    int32_t n = 0;
    if (!(*this)(n)) return false;
    if (n > 0 && static_cast<size_t>(n) > m_left / sizeof(C)) return false;
    std::vector<C> characters(static_cast<size_t>(n > 0 ? n : 0));
    for (C& c : characters) (*this)(c);
    text.Clear();
    if (n > 0) text.SetStr(characters.data(), n, false);
    return true;
  }

  size_t Left() const { return m_left; }

 private:
  const uint8_t* m_at;
  size_t m_left;
};
