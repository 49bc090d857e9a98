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

/// The scratch word of the objects of a tree, for marks within one knowledge source or one of its stages.
/// recurse sets all objects below as well; for that the class of the objects has ForEachBelow.
template <class Node>
class zqScratchMarks {
 public:
  void SetTempBool(bool value, uint16_t bit, bool recurse = false) {
    ChangeTemp(recurse, [=](zqScratchWord& word) { word.SetBool(value, bit); });
  }
  void SetTempShort(int16_t value, uint16_t half, bool recurse = false) {
    SetTempUnsShort(static_cast<uint16_t>(value), half, recurse);
  }
  void SetTempUnsShort(uint16_t value, uint16_t half, bool recurse = false) {
    ChangeTemp(recurse, [=](zqScratchWord& word) { word.SetHalf(value, half); });
  }
  void SetTempLong(int32_t value, bool recurse = false) {
    SetTempUnsLong(static_cast<uint32_t>(value), recurse);
  }
  void SetTempUnsLong(uint32_t value, bool recurse = false) {
    ChangeTemp(recurse, [=](zqScratchWord& word) { word.SetNumber(value); });
  }
  void SetTempFloat(float value, bool recurse = false) {
    ChangeTemp(recurse, [=](zqScratchWord& word) { word.SetFloat(value); });
  }
  void SetTempPtr(void* value, bool recurse = false) {
    ChangeTemp(recurse, [=](zqScratchWord& word) { word.SetPtr(value); });
  }

  bool TempBool(uint16_t bit) const { return m_temp.Bool(bit); }
  int16_t TempShort(uint16_t half) const { return static_cast<int16_t>(m_temp.Half(half)); }
  uint16_t TempUnsShort(uint16_t half) const { return m_temp.Half(half); }
  int32_t TempLong() const { return static_cast<int32_t>(m_temp.Number()); }
  uint32_t TempUnsLong() const { return m_temp.Number(); }
  float TempFloat() const { return m_temp.Float(); }
  void* TempPtr() const { return m_temp.Ptr(); }

 protected:
  zqScratchWord m_temp;

 private:
  template <class Change>
  void ChangeTemp(bool recurse, Change change) {
    change(m_temp);
    if (recurse) static_cast<Node*>(this)->ForEachBelow([&](zqScratchMarks& below) { change(below.m_temp); });
  }
};
