#pragma once
#include <bit>
#include <cstdint>

/// One word of an object for whoever works on it at the moment: 32 bits of marks or numbers, or a pointer.
/// All views share it, so two uses at a time overwrite each other.
class zqScratchWord {
 public:
  /// Bit 0 to 31; any higher number means all bits.
  void SetBool(bool on, uint16_t bit) {
    const uint32_t mask = bit < 32 ? 1u << bit : ~0u;
    SetNumber(on ? Number() | mask : Number() & ~mask);
  }
  bool Bool(uint16_t bit) const { return bit < 32 && (Number() >> bit & 1) != 0; }

  /// Half 0 is the low one, 1 the high one; any higher number means both.
  void SetHalf(uint16_t value, uint16_t half) {
    const uint32_t low = half == 1 ? Number() & 0xFFFF : value;
    const uint32_t high = half == 0 ? Number() >> 16 : value;
    SetNumber(high << 16 | low);
  }
  uint16_t Half(uint16_t half) const {
    return half > 1 ? 0 : static_cast<uint16_t>(Number() >> (half ? 16 : 0));
  }

  void SetNumber(uint32_t value) { m_word = value; }
  uint32_t Number() const { return static_cast<uint32_t>(m_word); }
  void SetFloat(float value) { m_word = std::bit_cast<uint32_t>(value); }
  float Float() const { return std::bit_cast<float>(Number()); }
  void SetPtr(void* value) { m_word = reinterpret_cast<uintptr_t>(value); }
  void* Ptr() const { return reinterpret_cast<void*>(m_word); }

 private:
  uintptr_t m_word = 0;  // numbers clear the upper half, else an old pointer would show through
};
